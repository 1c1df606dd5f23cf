#include "core/storage/design_finder.h"

#include "core/storage/matching.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

DesignFinder::Section& DesignFinder::SectionOf(const TypeFacts& type)
{
    const auto [entry, isNew] = m_sections.try_emplace(&type);
    Section& section = entry->second;
    if (!isNew)
        return section;
    section.item = m_root ? m_root->GetChild(type.id->key) : nullptr;
    std::vector<iDBObject*> free;
    ForChildren(m_database, type.id, [&](iDBObject& object) {
        const SYS_String last = LastItem(object);
        iStorageItem* const item = Item(type, last);
        const bool isOfOtherDesign = item && UIDIn(*item) != SavedUID(object);
        if (isOfOtherDesign)
            SetItemRead(object, "");
        else if (!last.empty())
            section.objects.Put(last, object);
        if (!item || isOfOtherDesign)
            free.push_back(&object);
    });
    if (section.item && !free.empty())
        MatchItems(StorageTable::Of(type), *section.item, free, *this);
    return section;
}

bool DesignFinder::IsFree(const iDBObject& object)
{
    return !Item(StorageTable::Of(object).type, LastItem(object));
}

iStorageItem* DesignFinder::Item(const TypeFacts& type, const SYS_String& name)
{
    return ItemIn(SectionOf(type).item, name);
}

void DesignFinder::Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item)
{
    if (LastItemRead(object) == item)
        return;
    SetItemRead(object, item);
    SectionOf(type).objects.Put(item, object);
}

iDBObject* DesignFinder::Find(const TypeFacts& type, iStorageItem& item)
{
    iDBObject* const known = Known(type, item.GetName());
    return known ? known : FindNameless(StorageTable::Of(type), item);
}

// A user may have named an object that clients send without a name.
iDBObject* DesignFinder::FindNameless(const StorageTable& table, iStorageItem& item)
{
    const char* const substitute = table.name ? table.name->substitute : nullptr;
    const iStorageItem* const told = substitute ? item.GetChild(substitute) : nullptr;
    const auto named = told ? OwnerIn(table, item) : std::nullopt;
    const iDBObject* const owner = named ? Find(*named) : nullptr;
    if (!owner)
        return nullptr;
    const DBUID* const relation = table.OwnerOfType(named->type)->id;
    const DBUID* const property = table.type.Property(substitute)->id;
    SYS_String text;
    for (iDBObject* object = owner->GetChild(relation, 0); object; object = object->GetNextPeer(relation))
        if (object->GetProp(property, text) && text == told->GetStringAttribute("value") && IsFree(*object))
            return object;
    return nullptr;
}

// Not where the item's name tells of an owner that neither the document nor the design has.
bool DesignFinder::Makes(const StorageTable& table, iStorageItem& item)
{
    const auto owner = ItemPath(table, item.ViewName()).owner ? OwnerIn(table, item) : std::nullopt;
    // Without an item, an owner was there but could not be saved.
    return !owner || owner->item.empty() || Find(*owner, Item(owner->type, owner->item) != nullptr);
}

iDBObject* DesignFinder::Find(const Reference& reference, bool make)
{
    const TypeFacts& type = reference.type;
    const StorageTable& table = StorageTable::Of(type);
    if (!table.isFoundByName || reference.item.empty())
        return nullptr;
    iStorageItem* const item = Item(type, reference.item);
    iDBObject* object = item ? Find(type, *item) : Known(type, reference.item);
    if (!object && !item) {
        const auto told = ItemPath(table, reference.item).owner;
        if (!told)
            object = m_database.GetByName(type.id, reference.name.c_str());
        else if (const iDBObject* owner = Find(*told))
            object = owner->GetByName(table.OwnerOfType(told->type)->id, reference.name.c_str());
    }
    if (object || !make || (item && (IsDeleted(*item) || !Makes(table, *item))))
        return object;

    AnyHandle made(type, m_database.Create(type.id));
    made.Assign(*table.name, item ? NameIn(table, *item) : reference.name);
    // What it owns may tell of it by its UID before its own item is read.
    if (const auto uid = item ? UIDIn(*item) : std::nullopt; uid && !m_database.GetByUID(type.id, *uid))
        made.GetHandle()->SetUID(*uid);
    made.GetHandle()->SetMadeByHost(!item || !item->IsInherited());
    Assign(type, *made.GetHandle(), reference.item);
    return made.GetHandle();
}

} // namespace sdb
