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
    Name name{table.type, ClientNameOf(table, object).c_str(), SavedUID(object), {}};
    if (!table.owners.empty())
        name.owner = EndFor(owner);

    const bool isKnown = IsKnownToClients(object), hasClientUID = ClientUIDOf(object).has_value();
    const bool hasLostOwner = owner.type && !table.owners.empty() && name.owner.empty();
    const bool canBeFound = (!name.name.empty() && !hasLostOwner) || (hasClientUID && (isKnown || !name.name.empty()));
    SYS_String item;
    if (!table.comesBack) {
        item = isKnown && hasClientUID ? MarkOf(name.uid) : "";
    } else if (canBeFound) {
        iStorageItem& made = Make(name, HasNamesakes(table.type, ClientKeyOf(table, object)));
        if (isKnown)
            made.SetIntAttribute("sent", 1);
        if (isKnown && owner.object && table.name->qualifier)
            made.SetStringAttribute("owner", Of(*owner.object));
        item = made.GetName();
    }
    SetItemSaved(object, item);
    return m_names[&object] = item;
}

SYS_String DecidedItems::Of(const TypeFacts& type, const Deletions::Deletion& deletion)
{
    if (const auto known = m_names.find(&deletion); known != m_names.end())
        return known->second;
    ClientOwner owner;
    owner.type = deletion.ownerType;
    owner.uid = deletion.ownerUID;
    owner.object = owner.type ? m_design.GetByUID(owner.type->id, owner.uid) : nullptr;
    const bool isQualified = StorageTable::Of(type).name->qualifier;
    iStorageItem& made = Make({type, deletion.name, deletion.uid, isQualified ? "" : EndFor(owner)},
                              HasNamesakes(type, ClientKeyOf(deletion.name, owner.object)));
    made.SetIntAttribute("sent", 1);
    if (isQualified && owner.object)
        made.SetStringAttribute("owner", Of(*owner.object));
    return m_names[&deletion] = made.GetName();
}

std::string DecidedItems::EndFor(const ClientOwner& owner)
{
    SYS_String item;
    if (owner.object)
        item = Of(*owner.object);
    else if (owner.type)
        for (const auto& [name, deletion] : m_deletions.Of(*owner.type))
            if (deletion.uid == owner.uid)
                item = Of(*owner.type, deletion);
    return item.empty() ? "" : EndFor(*owner.type, item);
}

std::string DecidedItems::EndFor(const TypeFacts& owner, const SYS_String& item)
{
    return std::string("\n") + owner.id->key + '\n' + item.c_str();
}

iStorageItem* DecidedItems::Item(const TypeFacts& type, const SYS_String& name) const
{
    iStorageItem* const section = m_root.GetChild(type.id->key);
    return section ? section->GetChild(name.c_str()) : nullptr;
}

iStorageItem& DecidedItems::Make(const Name& name, bool hasNamesakes)
{
    iStorageItem& section = *m_root.GetChild(name.type.id->key, true);
    std::string item = name.name + name.owner;
    if (name.name.empty() || (name.uid && (hasNamesakes || section.GetChild(item.c_str()))))
        item = name.name + MarkOf(name.uid) + name.owner;
    for (int number = 2; section.GetChild(item.c_str()); ++number)
        item = name.name + '\n' + std::to_string(number) + name.owner;
    iStorageItem& made = *section.GetChild(item.c_str(), true);
    if (name.uid)
        made.GetChild("-UID", true)->SetStringAttribute("value", std::to_string(*name.uid));
    return made;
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
            keys.push_back(ClientKeyOf(deletion.name, deletion.ownerType
                                                          ? m_design.GetByUID(deletion.ownerType->id, deletion.ownerUID)
                                                          : nullptr));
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
            Item(*type, Of(*type, deletion))->SetIntAttribute("deleted", 1);
        }
}

// Where a client numbers its objects anew, the last ones move.
void DecidedItems::AddWitnesses()
{
    constexpr std::size_t Witnesses = 5;
    std::map<const TypeFacts*, bool> done;
    for (std::size_t before = 0; before != m_names.size();) { // with the owners, further types come
        before = m_names.size();
        for (const TypeFacts* type : AllTypes) {
            const iStorageItem* const section = m_root.GetChild(type->id->key);
            if (!section || !section->HasContent() || type->hasLastingUIDs || std::exchange(done[type], true))
                continue;
            std::map<std::int64_t, iDBObject*> last;
            for (iDBObject* object = m_design.GetChild(type->id, 0); object; object = object->GetNextPeer(type->id))
                if (const auto uid = ClientUIDOf(*object); uid && IsKnownToClients(*object)) {
                    last.emplace(*uid, object);
                    if (last.size() > Witnesses)
                        last.erase(last.begin());
                }
            for (const auto& [uid, object] : last)
                Of(*object);
        }
    }
}

} // namespace sdb
