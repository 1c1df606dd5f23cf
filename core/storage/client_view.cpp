/*
 * Puts live objects, the host's deletions and what clients have taken away together into one
 * picture of the design as clients know it. ForKnown walks these three sources and feeds both the
 * list sorted by path key, which Called searches for the other queries, and the numbering with its
 * checksum. The lists, the map of keys and the numberings are filled by type at first use and then
 * kept, so what changes in the design afterwards doesn't show in them, except for what callers
 * enter through OfKey.
 */
#include "core/storage/client_view.h"

#include "core/database.h"
#include "core/storage/object_item.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

// All objects of a type as clients know them, then what the host has deleted and no client has sent again, and then
// what clients have taken away.
template <class Visit> void ClientView::ForKnown(const TypeFacts& type, Visit visit)
{
    const iDatabase& root = *design.GetObject();
    const StorageTable& table = StorageTable::Of(type);
    // 0 stands for no limit, also when no load has left a number yet.
    const std::int64_t latest = isOfLastLoad ? former[&type].latest : 0;
    ForChildren(root, type.id, [&](iDBObject& object) {
        if (!latest || object.GetCreationNumber() <= latest)
            visit(ClientNameOf(table, object), ClientOwnerOf(table, object),
                  IsKnownToClients(object) ? ClientUIDOf(object) : std::nullopt, Known{0, &object, !IsOwn(object)});
    });
    // What has been sent again is passed over, as its live object has been visited above and would
    // count twice.
    for (const auto& [item, deletion] : deletions.Of(type))
        if (deletion.isDecided && !IsOwnKey(deletion.key) && !deletion.SentAgain(root))
            visit(deletions.NameOf(deletion, root), deletion.Owner(root), deletion.isGone ? std::nullopt : deletion.uid,
                  Known{0, nullptr, !deletion.isGone});
    // The deletions may hold the same UID, and then they alone speak for it.
    for (const auto& [uid, object] : gone[&type])
        if (!object.SentAgain(root) && !deletions.WithUID(type, uid))
            visit(object.name.c_str(), object.Owner(root), object.uid, Known{0, nullptr, true});
}

std::size_t ClientView::PathKey(std::string_view name, const ClientObject& owner)
{
    // Within owner "U1", the name "U1.3" counts as "3", so the key survives a new name of the
    // owner. The owner itself goes into the key by type and UID, or by address if it has no UID.
    if (const SYS_String beginning = owner.type ? NameOf(owner) + "." : ""; name.starts_with(beginning))
        name.remove_prefix(beginning.size());
    // The type's number starts at bit 48, above the UID, so that equal UIDs of two types stay
    // apart.
    const std::size_t place = owner.uid < 0 ? std::hash<const void*>()(owner.object)
                                            : (std::size_t(owner.type->id->id) << 48) + std::size_t(owner.uid);
    return std::hash<std::string_view>()(name) * 31 + place;
}

ClientView::Namesakes ClientView::Called(const TypeFacts& type, std::size_t key)
{
    const auto [entry, isNew] = m_objects.try_emplace(&type);
    std::vector<Known>& all = entry->second;
    if (isNew) {
        all.reserve(design.GetObject()->GetCount(type.id));
        ForKnown(type, [&](const SYS_String& name, const ClientObject& owner, const auto& /*uid*/, Known known) {
            known.key = PathKey(name, owner);
            all.push_back(known);
        });
        // Within one key, the host's own go last and the rest keep their order. MayBeCalled relies
        // on this when it looks at the first entry only.
        std::ranges::stable_sort(all, {}, [](const Known& each) { return std::pair(each.key, each.IsOwn()); });
    }
    return {std::ranges::lower_bound(all, key, {}, &Known::key), std::ranges::upper_bound(all, key, {}, &Known::key)};
}

bool ClientView::AreSeveralCalled(const TypeFacts& type, std::size_t key)
{
    // Deletions with isGone set don't count here, whereas MayBeCalled takes them into account:
    // they have no object, so they aren't the host's own.
    int count = 0;
    for (const Known& known : Called(type, key)) // maybe thousands
        if (known.isSent && ++count > 1)
            return true;
    return false;
}

bool ClientView::MayBeCalled(const TypeFacts& type, std::size_t key)
{
    const Namesakes all = Called(type, key);
    return !all.empty() && !all.front().IsOwn();
}

bool ClientView::IsOfDeleted(iDBObject& part) const
{
    const StorageTable& table = StorageTable::Of(part);
    iDBObject* const owner = PresentOwnerOf(table, part);
    // Climbs to the topmost owner that is still there, and asks whether the one that clients know
    // above it is among the deletions.
    return owner ? IsOfDeleted(*owner) : deletions.Has(ClientOwnerOf(table, part));
}

iDBObject*& ClientView::OfKey(const TypeFacts& type, const SYS_String& key)
{
    const auto [entry, isNew] = m_keys.try_emplace(&type);
    auto& objects = entry->second;
    if (isNew)
        ForChildren(*design.GetObject(), type.id,
                    [&](iDBObject& object) { objects.try_emplace(KeyOf(object).c_str(), &object); });
    // An unknown key gets a null entry. As the result is a reference, a caller can enter an object
    // there. If several objects had the same key at first use, the first one stands.
    return objects[key.c_str()];
}

SYS_String ClientView::NameOf(const ClientObject& object)
{
    const iDatabase& root = *design.GetObject();
    const auto& left = gone[object.type];
    // For something deleted, the name that it had when a client took it away goes before what the
    // deletions say.
    const auto found = object.object ? left.end() : left.find(object.uid);
    return found == left.end() ? deletions.NameOf(object, root) : deletions.NameOf(found->second, root);
}

// Whether no client has sent an object of the type in this session.
bool ClientView::IsFromFiles(const TypeFacts& type) const
{
    const iDBObject* sent = design.GetObject()->GetChild(type.id, 0);
    while (sent && !IsUIDLocked(*sent))
        sent = sent->GetNextPeer(type.id);
    return !sent && std::ranges::none_of(deletions.Of(type), [](const auto& item) { return item.second.wasSent; });
}

// FNV-1a, mixed once more: a sum of such hashes often stays the same when two objects swap their last letters.
static std::uint64_t HashOf(std::string_view text)
{
    // std::hash may differ from one standard library to another, so it can't serve for a checksum
    // that is saved and compared later.
    std::uint64_t hash = 14695981039346656037u;
    for (const char letter : text)
        hash = (hash ^ std::uint8_t(letter)) * 1099511628211u;
    hash = (hash ^ hash >> 32) * 0x9E3779B97F4A7C15u;
    return hash ^ hash >> 29;
}

const ClientView::Numbering& ClientView::NumberingOf(const TypeFacts& type)
{
    const auto [entry, isNew] = m_numberings.try_emplace(&type);
    Numbering& numbering = entry->second;
    if (!isNew)
        return numbering;
    std::uint64_t sum = 0; // whatever the order
    ForKnown(type, [&](const SYS_String& name, const ClientObject& owner, const auto& uid, const Known& /*known*/) {
        if (!uid)
            return;
        numbering.uids.push_back(*uid);
        std::string text = std::to_string(*uid) + '\n' + name + '\n';
        if (owner.type && owner.uid < FirstOwnUID)
            text += std::to_string(owner.uid);
        if (owner.type)
            text += '\n' + NameOf(owner);
        sum += HashOf(text);
    });
    // As long as no client has sent anything of the type, the former checksum is passed on, though
    // the UIDs collected above are those of now.
    const SYS_String known = IsFromFiles(type) ? former[&type].checksum : SYS_String();
    numbering.checksum = known.empty() ? SYS_String(std::to_string(sum)) : known;
    return numbering;
}

void ClientView::WriteNumbering(const TypeFacts& type, iStorageItem& section)
{
    if (design.HasLastingUIDs(type.id))
        section.SetStringAttribute("uids", "");
    // The first call for a type walks all that is known of it, which types with lasting UIDs are
    // spared.
    if (!type.hasLastingUIDs)
        section.SetStringAttribute("numbering", NumberingOf(type).checksum);
}

} // namespace sdb
