#include "core/storage/client_view.h"

#include "core/database.h"
#include "core/storage/object_item.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

// Those that no client has sent again.
template <class Visit> void ClientView::ForDeleted(const TypeFacts& type, Visit visit) const
{
    const iDatabase& root = *design.GetObject();
    for (const auto& [item, deletion] : deletions.Of(type))
        if (deletion.isDecided && !deletion.SentAgain(type, root))
            visit(deletion, deletions.NameOf(type, deletion, root), deletion.Owner(root));
}

ClientView::Namesakes ClientView::Called(const TypeFacts& type, std::size_t key)
{
    const auto [entry, isNew] = m_objects.try_emplace(&type);
    std::vector<Known>& all = entry->second;
    if (isNew) {
        const StorageTable& table = StorageTable::Of(type);
        ForChildren(*design.GetObject(), type.id, [&](iDBObject& object) {
            all.push_back({ClientKeyOf(ClientNameOf(table, object), ClientOwner(table, object)), &object,
                           IsKnownToClients(object)});
        });
        ForDeleted(type, [&](const Deletions::Deletion& deletion, const SYS_String& name, const ClientOwner& owner) {
            all.push_back({ClientKeyOf(name, owner), nullptr, !deletion.isGone});
        });
        std::ranges::stable_sort(all, {}, &Known::key);
    }
    return {std::ranges::lower_bound(all, key, {}, &Known::key), std::ranges::upper_bound(all, key, {}, &Known::key)};
}

bool ClientView::AreSeveralCalled(const TypeFacts& type, std::size_t key)
{
    int count = 0;
    for (const Known& known : Called(type, key)) // maybe thousands
        if (known.isSent && ++count > 1)
            return true;
    return false;
}

bool ClientView::MayBeCalled(const TypeFacts& type, std::size_t key)
{
    return std::ranges::any_of(Called(type, key), [](const Known& known) { return known.isSent || !known.object; });
}

bool ClientView::IsOfDeleted(iDBObject& part) const
{
    const StorageTable& table = StorageTable::Of(part);
    iDBObject* const owner = PresentOwnerOf(table, part);
    return owner ? IsOfDeleted(*owner) : deletions.OfOwner(ClientOwner(table, part)) != nullptr;
}

iDBObject* ClientView::LastIn(const TypeFacts& type, const SYS_String& item)
{
    const auto [entry, isNew] = m_items.try_emplace(&type);
    auto& items = entry->second;
    if (isNew)
        ForChildren(*design.GetObject(), type.id, [&](iDBObject& object) {
            if (IsUIDLocked(object))
                return;
            items.insert_or_assign(LastItem(object), &object);
            items.try_emplace(LastItemRead(object), &object);
        });
    const auto found = item.empty() ? items.end() : items.find(item);
    return found == items.end() ? nullptr : found->second;
}

void ClientView::Enter(const SYS_String& item, iDBObject& made)
{
    m_items[&StorageTable::Of(made).type][item] = &made;
}

// All objects that clients have given UIDs, whether the host has deleted them or not.
template <class Visit> void ClientView::ForNumbered(const TypeFacts& type, Visit visit) const
{
    const StorageTable& table = StorageTable::Of(type);
    ForChildren(*design.GetObject(), type.id, [&](iDBObject& object) {
        if (const auto uid = ClientUIDOf(object); uid && IsKnownToClients(object))
            visit(*uid, ClientNameOf(table, object), ClientOwner(table, object));
    });
    ForDeleted(type, [&](const Deletions::Deletion& deletion, const SYS_String& name, const ClientOwner& owner) {
        if (deletion.uid && !deletion.isGone)
            visit(*deletion.uid, name, owner);
    });
    const iDatabase& root = *design.GetObject();
    if (const auto taken = gone.find(&type); taken != gone.end())
        for (const auto& [uid, object] : taken->second)
            if (!object.SentAgain(type, root))
                visit(uid, object.name, object.Owner(root));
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
    ForNumbered(type, [&](std::int64_t uid, const SYS_String& name, const ClientOwner& owner) {
        numbering.uids.push_back(uid);
        std::string text = std::to_string(uid) + '\n' + name + '\n';
        if (owner.type && owner.uid < FirstOwnUID)
            text += std::to_string(owner.uid);
        if (owner.type)
            text += '\n' + deletions.NameOf(owner, *design.GetObject());
        sum += HashOf(text);
    });
    const auto former = IsFromFiles(type) ? m_former.find(&type) : m_former.end();
    numbering.checksum = former == m_former.end() ? SYS_String(std::to_string(sum)) : former->second;
    return numbering;
}

void ClientView::WriteNumbering(const TypeFacts& type, iStorageItem& section)
{
    if (design.HasLastingUIDs(type.id))
        section.SetStringAttribute("uids", "");
    if (!type.hasLastingUIDs)
        section.SetStringAttribute("numbering", NumberingOf(type).checksum);
}

} // namespace sdb
