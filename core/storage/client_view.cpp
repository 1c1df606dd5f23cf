#include "core/storage/client_view.h"

#include "core/database.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

ClientView::Namesakes ClientView::Called(const TypeFacts& type, std::size_t key)
{
    const auto [entry, isNew] = m_objects.try_emplace(&type);
    std::vector<Known>& all = entry->second;
    if (isNew) {
        const iDatabase& root = *design.GetObject();
        const StorageTable& table = StorageTable::Of(type);
        for (iDBObject* object = root.GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
            all.push_back({ClientKeyOf(table, *object), object});
        for (const auto& [item, deletion] : deletions.Of(type))
            if (deletion.isDecided && !(deletion.uid && root.GetByUID(type.id, *deletion.uid))) // or else it is back
                all.push_back(
                    {ClientKeyOf(deletion.name, ClientOwner(deletion.ownerType, deletion.ownerUID, root).object),
                     nullptr});
        std::ranges::stable_sort(all, {}, &Known::key);
    }
    return {std::ranges::lower_bound(all, key, {}, &Known::key), std::ranges::upper_bound(all, key, {}, &Known::key)};
}

bool ClientView::AreCalled(const TypeFacts& type, std::size_t key, int atLeast)
{
    for (const auto& [same, object] : Called(type, key))
        if ((!object || IsKnownToClients(*object)) && --atLeast == 0)
            return true;
    return false;
}

iDBObject* ClientView::LastIn(const TypeFacts& type, const SYS_String& item)
{
    const auto [entry, isNew] = m_items.try_emplace(&type);
    auto& items = entry->second;
    if (isNew)
        for (iDBObject* object = design.GetObject()->GetChild(type.id, 0); object;
             object = object->GetNextPeer(type.id))
            if (!IsUIDLocked(*object)) {
                items.insert_or_assign(LastItem(*object), object);
                items.try_emplace(LastItemRead(*object), object);
            }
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
    const iDatabase& root = *design.GetObject();
    const StorageTable& table = StorageTable::Of(type);
    for (iDBObject* object = root.GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
        if (const auto uid = ClientUIDOf(*object); uid && IsKnownToClients(*object))
            visit(*uid, ClientNameOf(table, *object), ClientOwner(table, *object));
    for (const auto& [item, deletion] : deletions.Of(type))
        if (deletion.uid && deletion.isDecided && !root.GetByUID(type.id, *deletion.uid))
            visit(*deletion.uid, deletion.name, ClientOwner(deletion.ownerType, deletion.ownerUID, root));
}

std::vector<std::int64_t> ClientView::UIDsOf(const TypeFacts& type) const
{
    std::vector<std::int64_t> uids;
    ForNumbered(type, [&](std::int64_t uid, const SYS_String&, const ClientOwner&) { uids.push_back(uid); });
    return uids;
}

const SYS_String& ClientView::NumberingOf(const TypeFacts& type)
{
    const auto [entry, isNew] = m_numberings.try_emplace(&type);
    SYS_String& numbering = entry->second;
    if (!isNew)
        return numbering;
    const iDBObject* sent = design.GetObject()->GetChild(type.id, 0);
    while (sent && !IsUIDLocked(*sent))
        sent = sent->GetNextPeer(type.id);
    if (const auto former = m_former.find(&type); !sent && former != m_former.end())
        return numbering = former->second;

    std::uint64_t sum = 0; // whatever the order
    ForNumbered(type, [&](std::int64_t uid, const SYS_String& name, const ClientOwner& owner) {
        std::string text = std::to_string(uid) + '\n' + name + '\n';
        if (owner.type && owner.uid < FirstOwnUID)
            text += std::to_string(owner.uid);
        if (owner.object)
            text += '\n' + ClientNameOf(StorageTable::Of(*owner.object), *owner.object);
        else if (const auto* const deleted = owner.type ? deletions.WithUID(*owner.type, owner.uid) : nullptr)
            text += '\n' + deleted->name;
        std::uint64_t hash = 14695981039346656037u; // FNV-1a
        for (const char letter : text)
            hash = (hash ^ std::uint8_t(letter)) * 1099511628211u;
        // A sum of such hashes often stays the same when two objects swap their last letters.
        hash = (hash ^ hash >> 32) * 0x9E3779B97F4A7C15u;
        sum += hash ^ hash >> 29;
    });
    return numbering = std::to_string(sum);
}

void ClientView::WriteNumbering(const TypeFacts& type, iStorageItem& section)
{
    const auto isLasting = [&](const TypeFacts* each) { return design.HasLastingUIDs(each->id); };
    if (isLasting(&type))
        section.SetStringAttribute("uids", "");
    if (!type.hasLastingUIDs && !std::ranges::all_of(AllTypes, isLasting)) // an owner's type, maybe
        section.SetStringAttribute("numbering", NumberingOf(type));
}

} // namespace sdb
