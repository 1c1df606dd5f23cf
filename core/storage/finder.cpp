#include "core/storage/finder.h"

#include "core/storage/attributes.h"
#include "core/storage/item_name.h"
#include "core/storage/namesakes.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "schema/common/storage/value.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

bool IsClaimed(const iDBObject& object, iStorageItem* section)
{
    const SYS_String item = LoadedItemName(object);
    return section && !item.empty() && section->GetChild(item.c_str());
}

} // namespace

bool IsMarked(std::string_view item)
{
    return item.find('\n') != std::string_view::npos;
}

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

void ItemFinder::CatchUp()
{
    while (!m_postponed.empty()) {
        const std::function<void()> work = std::move(m_postponed.front());
        m_postponed.pop_front();
        work();
    }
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
            section.objects.PutUnlessBorne(item, *object);
        else if (item = ItemName(*object); IsMarked(item))
            section.saved.emplace(std::move(item), object);
    return section;
}

iStorageItem* ItemFinder::Item(const TypeFacts& type, const SYS_String& name)
{
    iStorageItem* const section = SectionOf(type).item;
    return section ? section->GetChild(name.c_str()) : nullptr;
}

bool ItemFinder::HasDeletions(const TypeFacts& type)
{
    Section& section = SectionOf(type);
    if (!section.hasDeletions) {
        bool found = false;
        iStorageItem* item;
        for (SCL::tHandle<void> cursor; !found && section.item && section.item->GetNextChild(cursor, &item);)
            found = IsDeleted(*item);
        section.hasDeletions = found;
    }
    return *section.hasDeletions;
}

iDBObject* ItemFinder::ReadFrom(const TypeFacts& type, const SYS_String& item)
{
    return SectionOf(type).objects.Find(item);
}

iDBObject* ItemFinder::SavedTo(const Reference& reference)
{
    const auto& saved = SectionOf(reference.type).saved;
    const auto found = saved.find(reference.item);
    if (found == saved.end() || ItemName(*found->second) != reference.item)
        return nullptr;
    return StoredName(*found->second) == reference.name ? found->second : nullptr;
}

iDBObject* ItemFinder::PairedWith(const TypeFacts& type, const iStorageItem& item)
{
    Section& section = SectionOf(type);
    if (!section.pairs)
        Pair(type, section);
    const auto pair = section.pairs->find(&item);
    return pair == section.pairs->end() ? nullptr : pair->second.GetHandle();
}

// All at once, or an early item could take the object that suits a later one better.
void ItemFinder::Pair(const TypeFacts& type, Section& section)
{
    section.pairs.emplace();
    std::vector<iDBObject*> objects;
    for (iDBObject* object = m_database->GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
        if (!IsClaimed(*object, section.item) && !ItemOf(StorageTable::Of(type), *object).empty())
            objects.push_back(object);
    if (objects.empty() || !section.item)
        return;
    std::vector<iStorageItem*> items;
    iStorageItem* next;
    for (SCL::tHandle<void> cursor; section.item->GetNextChild(cursor, &next);)
        if (!ReadFrom(type, next->GetName()))
            items.push_back(next);

    section.isPairing = true;
    for (const auto& [item, object] : PairNamesakes(type, items, objects, *this)) {
        (*section.pairs)[item].SetHandle(object);
        section.paired.insert(object);
    }
    section.isPairing = false;
}

bool ItemFinder::IsTaken(const TypeFacts& type, const iDBObject& object, iStorageItem* section)
{
    return IsClaimed(object, section) || SectionOf(type).paired.contains(&object);
}

// The name alone takes no attribute from its owner.
bool ItemFinder::IsFreeForName(const TypeFacts& type, const iDBObject& object, iStorageItem* section)
{
    return !IsTaken(type, object, section) && !OwnerOfAttribute(object);
}

void ItemFinder::Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item)
{
    if (item.empty() || LoadedItemName(object) == item)
        return;
    SectionOf(type).objects.Put(item, object);
    SetLoadedItemName(object, item);
}

iDBObject* ItemFinder::Find(const TypeFacts& type, iStorageItem& item)
{
    if (!m_database)
        return nullptr;
    if (iDBObject* known = ReadFrom(type, item.GetName()))
        return known;
    if (iDBObject* namesake = PairedWith(type, item))
        return namesake;
    const SYS_String name = SoughtName(item);
    iDBObject* const first = m_database->GetByName(type.id, name.c_str());
    if (!first)
        return nullptr;

    iStorageItem* const section = item.GetParent();
    const iStorageItem* const uidItem = item.GetChild("-UID");
    if (const auto uid = uidItem ? ReadUID(*uidItem) : std::nullopt)
        if (iDBObject* object = m_database->GetByUID(type.id, *uid))
            if (StoredName(*object) == name && !IsTaken(type, *object, section))
                return object;
    if (IsMarked(item.ViewName()))
        return nullptr;
    return IsFreeForName(type, *first, section) ? first : NextUnclaimed(type, name, section);
}

iDBObject* ItemFinder::NextUnclaimed(const TypeFacts& type, const SYS_String& name, iStorageItem* section)
{
    std::optional<Bearers>& unclaimed = SectionOf(type).unclaimed;
    if (!unclaimed) {
        unclaimed.emplace();
        for (iDBObject* object = m_database->GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
            if (IsFreeForName(type, *object, section))
                unclaimed->emplace(StoredName(*object), object);
    }
    auto next = unclaimed->lower_bound(name);
    for (; next != unclaimed->end() && next->first == name; next = unclaimed->erase(next))
        if (StoredName(*next->second) == name && IsFreeForName(type, *next->second, section))
            return next->second;
    return nullptr;
}

iDBObject* ItemFinder::Resolve(const Reference& reference, bool make)
{
    const TypeFacts& type = reference.type;
    if (!m_database || !StorageTable::Of(type).isFoundByName)
        return nullptr;
    // Most parents have been met before, and their items could only say that they are deleted.
    if (iDBObject* known = ReadFrom(type, reference.item); known && !HasDeletions(type))
        return known;
    iStorageItem* item = Item(type, reference.item);
    if (item && IsDeleted(*item)) {
        if (item->GetLevel("deleted") <= reference.level)
            return nullptr;
        item = nullptr;
    }

    iDBObject* object = item ? Find(type, *item) : ReadFrom(type, reference.item);
    if (!object && !item) {
        const bool isByName = reference.item == reference.name || !IsMarked(reference.item);
        if (iDBObject* bearer = isByName ? m_database->GetByName(type.id, reference.name.c_str()) : SavedTo(reference))
            return bearer;
    }
    if (!make)
        return object;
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
