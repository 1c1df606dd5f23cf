#include "core/storage/decisions.h"

#include "core/database.h"
#include "core/storage/object_item.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/relations.h"

namespace sdb {

using Entry = StorageTable::Entry;

bool Decisions::AreDue()
{
    bool isDue = false;
    ForItems(document.Root(),
             [&](const TypeFacts& type, iStorageItem& item) { isDue = isDue || IsDue(StorageTable::Of(type), item); });
    return isDue;
}

void Decisions::Apply()
{
    ForSections(document.Root(), [&](const TypeFacts& type, iStorageItem& section) {
        const StorageTable& table = StorageTable::Of(type);
        const std::unique_ptr<Handle> object(type.makeHandle());
        ForChildren(section, [&](iStorageItem& item) {
            if (!IsDue(table, item))
                return;
            object->SetHandle(objects.Of(item));
            if (IsDeleted(item)) {
                LogObject("Deleting", *object);
                object->Delete();
                return;
            }
            if (!item.GetIntAttribute("sent")) {
                SetItemRead(*object->GetHandle(), item.GetName());
                object->GetHandle()->SetMadeByHost(true);
            }
            LogObject("Loading", *object);
            ReadObject(table, *object, item, m_design, *this);
        });
        CatchUp();
    });
}

// Whether the item has something to say to an object that is there.
bool Decisions::IsDue(const StorageTable& table, iStorageItem& item)
{
    iDBObject* const object = table.comesBack ? objects.Of(item) : nullptr;
    if (!object)
        return false;
    bool isDue = IsDeleted(item) || !IsReference(item);
    ForChildren(item, [&](iStorageItem& child) {
        const Entry* const entry = table.Find(child.ViewName());
        const bool waits = entry && entry->parent && Waits(*entry, child);
        isDue = isDue || (child.ViewName() != "-UID" && (!waits || TakesOut(*entry, *object, child)));
    });
    return isDue;
}

Decisions::Named Decisions::Count(const Entry& relation, iStorageItem& child, bool isOwnerThere)
{
    Named named;
    ForReferences(relation, child, [&](const Reference& other, iStorageItem& told) {
        const bool isThere = isOwnerThere && Find(other);
        const bool mayCome = document.Item(other); // no more when the host has deleted its own since
        if (!isThere || !IsTakenOut(told))
            ++(isThere ? named.there : mayCome ? named.awaited : named.gone);
    });
    return named;
}

bool Decisions::Waits(const Entry& relation, iStorageItem& child)
{
    const Named named = Count(relation, child, true);
    const bool isList = child.HasAttribute("whole");
    return !named.there && (named.awaited || (named.gone && !isList));
}

// What users have taken out of a list stays out, also while the list waits.
bool Decisions::TakesOut(const Entry& relation, iDBObject& object, iStorageItem& child)
{
    bool takesOut = false;
    ForReferences(relation, child, [&](const Reference& other, iStorageItem& told) {
        iDBObject* const found = IsTakenOut(told) ? Find(other) : nullptr;
        takesOut |= found && IsToTakeOut(relation, object, *found, *this);
    });
    return takesOut;
}

} // namespace sdb
