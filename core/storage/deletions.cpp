#include "core/storage/deletions.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

static bool Is(const DBUID& flag, const iDBObject& object)
{
    bool isSet = false;
    object.GetFlag(&flag, WholeObject, isSet);
    return isSet;
}

void Deletions::Register(const TypeFacts& type, const std::string& item, bool isDecided)
{
    m_items[&type].try_emplace(item, Deletion{.name = item, .isDecided = isDecided});
}

void Deletions::Withdraw(const TypeFacts& type, const std::string& item)
{
    const StorageTable& table = StorageTable::Of(type);
    const auto partsOf = [&](const std::string& path, const Deletion& deletion) {
        const ItemPath parts(table, path);
        return std::pair(parts.NameWithout(deletion.uid), parts.owner ? parts.owner->item : SYS_String());
    };
    std::erase_if(m_items[&type], [&](const auto& known) {
        return known.first == item || partsOf(known.first, known.second) == partsOf(item, known.second);
    });
}

bool Deletions::Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner)
{
    const std::int64_t ownerUID = owner ? SavedUID(*owner).value_or(-1) : -1;
    return std::ranges::any_of(Of(type), [&](const auto& item) {
        return item.second.name == name && (!owner || item.second.ownerUID == ownerUID);
    });
}

bool Deletions::OnDeleted(iDBObject& object)
{
    if (!Is(DBUID_Modified, object)) // by a client, or together with another object
        return false;
    const StorageTable& table = StorageTable::Of(object);
    // An inherited item may still tell of the owner, and what the host has given it is nobody else's now.
    const bool isKnown = IsKnownToClients(object);
    for (const ChildFacts& relation : table.type.children)
        for (iDBObject* child = object.GetChild(relation.id, 0); child;
             child = child->GetNextPeer(relation.id, &object)) {
            if (OwnerOf(StorageTable::Of(*child), *child) != &object)
                continue;
            if (Is(DBUID_Inherited, *child))
                child->SetFlag(&DBUID_Modified, WholeObject, true);
            if (isKnown && !IsKnownToClients(*child))
                SetClientOwner(*child, object);
        }

    const auto uid = ClientUIDOf(object);
    const SYS_String name = ClientNameOf(table, object), last = LastItem(object);
    if (!(isKnown || Is(DBUID_Inherited, object)) || (name.empty() && !(isKnown && uid)))
        return true;
    std::string item = last.empty() ? PathOf(table, object) : std::string(last);
    Items& items = m_items[&table.type];
    const auto namesake = items.find(item);
    if ((item.empty() || (namesake != items.end() && namesake->second.uid)) && uid)
        item += '\n' + std::to_string(*uid);
    const ClientOwner owner(table, object);
    const bool isWithin = owner.uid >= 0;
    items[item] = {isKnown || isWithin ? name.c_str() : item, uid, isWithin ? owner.type : nullptr, owner.uid, isKnown};
    return true;
}

} // namespace sdb
