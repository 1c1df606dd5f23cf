#include "core/storage/decided_items.h"

#include <algorithm>
#include <map>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

static std::string MarkOf(std::optional<std::int64_t> uid)
{
    return '\n' + (uid ? std::to_string(*uid) : "");
}

SYS_String DecidedItems::Of(iDBObject& object)
{
    if (const auto known = m_names.find(&object); known != m_names.end())
        return known->second;
    const StorageTable& table = StorageTable::Of(object);
    const ClientOwner owner(table, object);
    const bool isKnown = IsKnownToClients(object), hasClientUID = ClientUIDOf(object).has_value();
    Name name{table.type, ClientNameOf(table, object).c_str(), SavedUID(object), isKnown, owner.type};
    if (isKnown || !table.owners.empty())
        name.owner = Of(owner);

    if (!isKnown && table.owners.empty())
        name.last = LastItemRead(object);

    const bool hasLostOwner = owner.type && !table.owners.empty() && name.owner.empty();
    const bool canBeFound = (!name.name.empty() && !hasLostOwner) || (hasClientUID && (isKnown || !name.name.empty()));
    SYS_String item;
    if (!table.comesBack)
        item = isKnown && hasClientUID ? MarkOf(name.uid) : "";
    else if (canBeFound)
        item = Make(name, ClientKeyOf(table, object));
    SetItemSaved(object, item);
    return m_names[&object] = item;
}

SYS_String DecidedItems::Of(const TypeFacts& type, const Deletions::Deletion& deletion)
{
    if (const auto known = m_names.find(&deletion); known != m_names.end())
        return known->second;
    const ClientOwner owner(deletion.ownerType, deletion.ownerUID, m_design);
    const Name name{type, deletion.name, deletion.uid, true, owner.type, Of(owner)};
    return m_names[&deletion] = Make(name, ClientKeyOf(deletion.name, owner.object));
}

SYS_String DecidedItems::Of(const ClientOwner& owner)
{
    if (owner.object)
        return Of(*owner.object);
    if (owner.type)
        for (const auto& [name, deletion] : m_deletions.Of(*owner.type))
            if (deletion.uid == owner.uid)
                return Of(*owner.type, deletion);
    return {};
}

SYS_String DecidedItems::Make(const Name& name, std::size_t key)
{
    iStorageItem& section = *m_root.GetChild(name.type.id->key, true);
    const bool isQualified = StorageTable::Of(name.type).name->qualifier, hasOwner = !name.owner.empty();
    const std::string end =
        hasOwner && !isQualified ? std::string("\n") + name.ownerType->id->key + '\n' + name.owner.c_str() : "";
    std::string item = name.name + end;
    if (!name.last.empty() && !section.GetChild(name.last.c_str()))
        item = name.last;
    else if (name.name.empty() || (name.uid && (HasNamesakes(name.type, key) || section.GetChild(item.c_str()))))
        item = name.name + MarkOf(name.uid) + end;
    for (int number = 2; section.GetChild(item.c_str()); ++number)
        item = name.name + '\n' + std::to_string(number) + end;
    iStorageItem& made = *section.GetChild(item.c_str(), true);
    if (name.uid)
        made.GetChild("-UID", true)->SetStringAttribute("value", std::to_string(*name.uid));
    if (name.isSent)
        made.SetIntAttribute("sent", 1);
    else if (name.type.hasLastingUIDs && name.uid.value_or(FirstOwnUID) < FirstOwnUID)
        made.SetIntAttribute("made", 1); // a tool in the host finds it again, or not
    if (name.isSent && hasOwner && isQualified)
        made.SetStringAttribute("owner", name.owner);
    return item;
}

bool DecidedItems::HasNamesakes(const TypeFacts& type, std::size_t key)
{
    const auto [entry, isNew] = m_keys.try_emplace(&type);
    std::vector<std::size_t>& keys = entry->second;
    if (isNew) {
        const StorageTable& table = StorageTable::Of(type);
        for (iDBObject* object = m_design.GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
            keys.push_back(ClientKeyOf(table, *object));
        for (const auto& [item, deletion] : m_deletions.Of(type))
            keys.push_back(
                ClientKeyOf(deletion.name, ClientOwner(deletion.ownerType, deletion.ownerUID, m_design).object));
        std::ranges::sort(keys);
    }
    const auto [first, end] = std::equal_range(keys.begin(), keys.end(), key);
    return end - first > 1;
}

void DecidedItems::AddDeletions()
{
    for (const TypeFacts* type : AllTypes)
        for (const auto& [item, deletion] : m_deletions.Of(*type)) {
            const iDBObject* const again = deletion.uid ? m_design.GetByUID(type->id, *deletion.uid) : nullptr;
            if (!deletion.isDecided || !StorageTable::Of(*type).comesBack || m_names.contains(again))
                continue;
            const SYS_String name = Of(*type, deletion);
            m_root.GetChild(type->id->key)->GetChild(name.c_str())->SetIntAttribute("deleted", 1);
        }
}

} // namespace sdb
