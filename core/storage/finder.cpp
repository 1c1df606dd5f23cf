#include "core/storage/finder.h"

#include "core/storage/item_name.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "schema/common/storage/value.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

bool IsClaimed(const iDBObject& object, iStorageItem* section)
{
    const SYS_String item = LoadedItemName(object);
    return section && !item.empty() && section->GetChild(item.c_str());
}

// Such an item was written for one of several bearers of a name.
bool IsMarked(std::string_view item)
{
    return item.find('\n') != std::string_view::npos;
}

} // namespace

bool IsDeleted(const iStorageItem& item)
{
    return item.GetIntAttribute("deleted") && item.GetLevel() >= item.GetLevel("deleted");
}

SYS_String SoughtName(iStorageItem& item)
{
    const iStorageItem* const child = item.GetChild("Name", false, true);
    SYS_String name = child ? child->GetStringAttribute("value") : item.GetStringAttribute("Name");
    return name.empty() ? item.GetName() : name;
}

ItemFinder::~ItemFinder()
{
    for (const auto& [handle, isModified] : m_modified)
        if (iDBObject* object = handle.GetHandle())
            object->SetFlag(&DBUID_Modified, WholeObject, isModified);
}

void ItemFinder::SetModified(iDBObject& object, bool isModified)
{
    object.SetFlag(&DBUID_Modified, WholeObject, isModified);
    m_modified.emplace_back(cHandle(), isModified).first.SetHandle(&object);
}

ItemFinder::Section& ItemFinder::SectionOf(const TypeFacts& type)
{
    const auto [entry, isNew] = m_sections.try_emplace(&type);
    Section& section = entry->second;
    if (!isNew)
        return section;
    section.item = m_root ? m_root->GetChild(type.id->key) : nullptr;
    for (iDBObject* object = m_database->GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
        if (SYS_String item = LoadedItemName(*object); !item.empty())
            section.objects.emplace(std::move(item), object);
    return section;
}

iStorageItem* ItemFinder::Item(const TypeFacts& type, const SYS_String& name)
{
    iStorageItem* const section = SectionOf(type).item;
    return section ? section->GetChild(name.c_str()) : nullptr;
}

iDBObject* ItemFinder::ReadFrom(const TypeFacts& type, const SYS_String& item)
{
    const auto& objects = SectionOf(type).objects;
    const auto found = objects.find(item);
    return found != objects.end() && LoadedItemName(*found->second) == item ? found->second : nullptr;
}

void ItemFinder::Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item)
{
    if (item.empty() || LoadedItemName(object) == item)
        return;
    SectionOf(type).objects[item] = &object;
    SetLoadedItemName(object, item);
}

iDBObject* ItemFinder::Find(const TypeFacts& type, iStorageItem& item)
{
    if (!m_database)
        return nullptr;
    if (iDBObject* known = ReadFrom(type, item.GetName()))
        return known;
    const SYS_String name = SoughtName(item);
    iDBObject* const first = m_database->GetByName(type.id, name.c_str());
    if (!first)
        return nullptr;

    iStorageItem* const section = item.GetParent();
    const iStorageItem* const uidItem = item.GetChild("-UID");
    if (const auto uid = uidItem ? ReadUID(*uidItem) : std::nullopt)
        if (iDBObject* object = m_database->GetByUID(type.id, *uid))
            if (StoredName(*object) == name && !IsClaimed(*object, section))
                return object;
    if (IsMarked(item.ViewName()))
        return nullptr;
    return IsClaimed(*first, section) ? NextUnclaimed(type, name, section) : first;
}

iDBObject* ItemFinder::NextUnclaimed(const TypeFacts& type, const SYS_String& name, iStorageItem* section)
{
    std::optional<Bearers>& unclaimed = SectionOf(type).unclaimed;
    if (!unclaimed) {
        unclaimed.emplace();
        for (iDBObject* object = m_database->GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
            if (!IsClaimed(*object, section))
                unclaimed->emplace(StoredName(*object), object);
    }
    auto next = unclaimed->lower_bound(name);
    for (; next != unclaimed->end() && next->first == name; next = unclaimed->erase(next))
        if (StoredName(*next->second) == name && !IsClaimed(*next->second, section))
            return next->second;
    return nullptr;
}

iDBObject* ItemFinder::FindOrMake(const Reference& reference)
{
    const TypeFacts& type = reference.type;
    if (!m_database || !StorageTable::Of(type).isFoundByName)
        return nullptr;
    iStorageItem* item = Item(type, reference.item);
    if (item && IsDeleted(*item)) {
        if (item->GetLevel("deleted") <= reference.level)
            return nullptr;
        item = nullptr;
    }

    iDBObject* object = item ? Find(type, *item) : ReadFrom(type, reference.item);
    if (!object && !item && (reference.item == reference.name || !IsMarked(reference.item)))
        if (iDBObject* bearer = m_database->GetByName(type.id, reference.name.c_str()))
            return bearer;
    if (!object)
        object = Make(type, item ? SoughtName(*item) : reference.name);
    if (object)
        Assign(type, *object, reference.item);
    return object;
}

iDBObject* ItemFinder::Make(const TypeFacts& type, const SYS_String& name)
{
    AnyHandle made(type, m_database->Create(type.id));
    made.Assign(*StorageTable::Of(type).name, name);
    if (made.IsValid())
        SetModified(*made.GetHandle(), false);
    return made.GetHandle();
}

} // namespace sdb
