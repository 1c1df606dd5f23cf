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

void Deletions::OfOneType::Enter(const std::string& item, const Deletion& deletion)
{
    if (const auto former = items.find(item); former != items.end())
        Erase(former);
    const auto entered = items.emplace(item, deletion).first;
    if (deletion.uid)
        byUID[*deletion.uid] = entered;
}

Deletions::Items::iterator Deletions::OfOneType::Erase(Items::iterator item)
{
    const std::optional<std::int64_t> uid = item->second.uid;
    if (const auto known = uid ? byUID.find(*uid) : byUID.end(); known != byUID.end() && known->second == item)
        byUID.erase(known);
    return items.erase(item);
}

void Deletions::Register(const TypeFacts& type, const std::string& item, bool isDecided)
{
    if (!Of(type).contains(item))
        m_types[&type].Enter(item, {.name = item, .isDecided = isDecided});
}

void Deletions::Withdraw(const TypeFacts& type, const std::string& item)
{
    const StorageTable& table = StorageTable::Of(type);
    const auto partsOf = [&](const std::string& path, const Deletion& deletion) {
        const ItemPath parts(table, path);
        return std::pair(parts.NameWithout(deletion.uid), parts.owner ? parts.owner->item : SYS_String());
    };
    OfOneType& known = m_types[&type];
    for (auto each = known.items.begin(); each != known.items.end();) {
        const bool isIt = each->first == item || partsOf(each->first, each->second) == partsOf(item, each->second);
        each = isIt ? known.Erase(each) : std::next(each);
    }
}

const Deletions::Deletion* Deletions::WithUID(const TypeFacts& type, std::int64_t uid)
{
    const auto& byUID = m_types[&type].byUID;
    const auto found = byUID.find(uid);
    return found == byUID.end() ? nullptr : &found->second->second;
}

bool Deletions::Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner)
{
    const std::int64_t ownerUID = owner ? SavedUID(*owner).value_or(-1) : -1;
    return std::ranges::any_of(Of(type), [&](const auto& item) {
        return item.second.name == name && (!owner || item.second.ownerUID == ownerUID);
    });
}

void Deletions::OnDeleted(iDBObject& object)
{
    if (!Is(DBUID_Modified, object)) // by a client, or together with another object
        return;
    const StorageTable& table = StorageTable::Of(object);
    // An inherited item may still tell of the owner, and what the host has given it is nobody else's now.
    const bool isKnown = IsKnownToClients(object);
    for (const ChildFacts& relation : table.type.children)
        ForChildren(object, relation.id, [&](iDBObject& child) {
            if (OwnerOf(StorageTable::Of(child), child) != &object)
                return;
            if (Is(DBUID_Inherited, child))
                child.SetFlag(&DBUID_Modified, WholeObject, true);
            if (isKnown && !IsKnownToClients(child))
                SetClientOwner(child, object);
        });

    const auto uid = ClientUIDOf(object);
    const SYS_String name = ClientNameOf(table, object), last = LastItem(object);
    if (!(isKnown || Is(DBUID_Inherited, object)) || (name.empty() && !(isKnown && uid)))
        return;
    std::string item = last.empty() ? PathOf(table, object) : std::string(last);
    OfOneType& known = m_types[&table.type];
    // A client may have sent it again since.
    if (const auto former = uid ? known.byUID.find(*uid) : known.byUID.end();
        former != known.byUID.end() && former->second->second.name == name)
        known.Erase(former->second);
    const auto namesake = known.items.find(item);
    if ((item.empty() || (namesake != known.items.end() && namesake->second.uid)) && uid)
        item += '\n' + std::to_string(*uid);
    const ClientOwner owner(table, object);
    const bool isWithin = owner.uid >= 0;
    known.Enter(item,
                {isKnown || isWithin ? name.c_str() : item, uid, isWithin ? owner.type : nullptr, owner.uid, isKnown});
}

} // namespace sdb
