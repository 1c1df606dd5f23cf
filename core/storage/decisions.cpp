/*
 * Applies one document to the objects that exist already, and copies what can't be applied yet
 * into another tree. Apply walks the items and, for those that IsDue lets through, deletes the
 * object or has ReadObject fill it. CopyRest walks the same items and takes what concerns present
 * objects as applied, apart from relations that still await something, so it belongs after Apply.
 * Both judge relations by Count and Waits. The copies grow through CopyHead under m_rest, which
 * CopyRest has to set first.
 */
#include "core/storage/decisions.h"

#include "core/database.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/relations.h"

#include <algorithm>

using namespace qor_ns;

namespace sdb {

using Entry = StorageTable::Entry;

bool Decisions::Apply()
{
    bool isAnyDue = false;
    ForSections(document.Root(), [&](const TypeFacts& type, iStorageItem& section) {
        const StorageTable& table = StorageTable::Of(type);
        // One handle serves the whole section. It is pointed at the object of each due item in
        // turn, and IsDue has made sure that there is one.
        const std::unique_ptr<Handle> object(type.makeHandle());
        ForChildren(section, [&](iStorageItem& item) {
            if (!IsDue(table, item))
                return;
            isAnyDue = true;
            object->SetHandle(objects.Of(item));
            if (IsDeleted(item)) {
                LogObject("Deleting", *object);
                object->Delete();
                return;
            }
            LogObject("Loading", *object);
            ReadObject(table, *object, item, m_design, *this);
        });
        CatchUp();
    });
    return isAnyDue;
}

// Whether the item has something to say to an object that is there.
bool Decisions::IsDue(const StorageTable& table, iStorageItem& item)
{
    iDBObject* const object = table.comesBack ? objects.Of(item) : nullptr;
    if (!object)
        return false;
    // A mere reference is due through its children alone. A UID doesn't count, and a waiting
    // relation counts just where TakesOut finds something to remove. The entry is read there only
    // when waits is true, so it isn't null.
    bool isDue = IsDeleted(item) || !IsReference(item);
    ForChildren(item, [&](iStorageItem& child) {
        const Entry* const entry = table.Find(child.ViewName());
        const bool waits = entry && entry->parent && Waits(*entry, child);
        isDue = isDue || (child.ViewName() != "-UID" && (!waits || TakesOut(*entry, *object, child)));
    });
    return isDue;
}

// Sorts the names of a relation into three counts. If a list names A, which is there, B, which is
// there but taken out, C, which only the document has, and D, which neither has, the result is
// there 1, awaited 1 and gone 1: B counts nowhere. Without the owner, nothing counts as there.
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
    // One present object is enough to end the waiting, even if others are still to come. With
    // none, an awaited one makes any relation wait, but names that are gone hold up only what
    // isn't a list. A relation that names nothing doesn't wait.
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

// Whether the item tells a name whose setter makes what the relation leads to.
static bool IsImplied(const TypeFacts& type, const Entry& relation, iStorageItem& item)
{
    return std::ranges::any_of(type.properties, [&](const PropertyFacts& property) {
        return property.implies && property.implies == relation.item && item.GetChild(property.name);
    });
}

void Decisions::CopyRest(iStorageItem& to, bool isForFile)
{
    m_rest = &to;
    m_isForFile = isForFile;
    ForItems(document.Root(), [&](const TypeFacts& type, iStorageItem& item) {
        const bool isThere = objects.Of(item);
        // An absent object needs its head even if no child is copied, or its deletion or its
        // making would be lost. A mere reference gets a head later, if something needs it.
        if (!isThere && (IsDeleted(item) || !IsReference(item)))
            CopyHead(type, item);
        ForChildren(item, [&](iStorageItem& child) {
            const Entry* const entry = StorageTable::Of(type).Find(child.ViewName());
            if (isThere && entry && IsImplied(type, *entry, item))
                return;
            if (entry && entry->parent)
                CopyRelation(type, *entry, item, child);
            else if (!isThere && child.ViewName() != "-UID")
                SCL::Copy(child, *CopyHead(type, item).GetChild(child.ViewName().data(), true));
        });
    });
}

static void CopyAttribute(const char* name, const iStorageItem& from, iStorageItem& to)
{
    if (from.HasAttribute(name))
        to.SetStringAttribute(name, from.GetStringAttribute(name));
}

// What tells which object an item is about, and what becomes of it as a whole. With that of what it belongs to.
iStorageItem& Decisions::CopyHead(const TypeFacts& type, iStorageItem& item)
{
    document.AnyUpwards(type, item, [&](const TypeFacts& each, iStorageItem& told) {
        // Stops at the first item that has been copied already, because the call that copied it
        // has gone on upwards from there. This also keeps a second call for the same item from
        // doing the work twice.
        if (ItemIn(*m_rest, each, told.GetName()))
            return true;
        iStorageItem& section = *m_rest->GetChild(each.id->key, true);
        CopyAttribute("numbering", *told.GetParent(), section);
        if (told.GetParent()->HasAttribute("uids") && !(m_isForFile && m_design.HadLastingUIDs(each.id)))
            section.SetStringAttribute("uids", ""); // the whole file lists them once
        iStorageItem& copy = *section.GetChild(told.ViewName().data(), true);
        for (const char* name : {"sent", "made", "owner", "beside"})
            CopyAttribute(name, told, copy);
        iDBObject* const object = objects.Of(told);
        if (object && !IsReference(told))
            copy.SetIntAttribute("made", 1);
        if (!object && IsDeleted(told))
            copy.SetIntAttribute("deleted", 1);
        if (const iStorageItem* const uid = told.GetChild("-UID"))
            SCL::Copy(*uid, *copy.GetChild("-UID", true));
        if (const auto uid = object && section.HasAttribute("uids") ? ClientUIDOf(*object) : std::nullopt)
            copy.GetChild("-UID", true)->SetStringAttribute("value", std::to_string(*uid)); // it may have been drawn again
        return false;
    });
    return *ItemIn(*m_rest, type, item.GetName());
}

void Decisions::CopyHeadOf(const Reference& reference)
{
    if (iStorageItem* const item = document.Item(reference))
        CopyHead(reference.type, *item);
}

// Without those that it names in vain, and those that count already.
void Decisions::CopyRelation(const TypeFacts& type, const Entry& relation, iStorageItem& item, iStorageItem& child)
{
    const bool isThere = objects.Of(item);
    const Named named = Count(relation, child, isThere);
    // Drops a relation that has nothing to wait for. If the owner is there, that means no awaited
    // name; if it is absent, a relation whose names are all gone is dropped, but one without names
    // is kept for the owner to come.
    if (!named.awaited && (isThere || named.gone))
        return;
    // If A is there and C awaited, the relation has been applied for A, so A is cut from the copy
    // and C stays. If A is there but taken out, the relation still waits, and A stays along with
    // its mark.
    const bool counts = isThere && !Waits(relation, child);
    iStorageItem& copy = *CopyHead(type, item).GetChild(child.ViewName().data(), true);
    SCL::Copy(child, copy);
    ForReferences(relation, copy, [&](const Reference& other, iStorageItem& told) {
        if (document.Item(other) && !(counts && Find(other)))
            return CopyHeadOf(other);
        // The relation's own element can stand for the reference. It is blanked rather than
        // removed, so that the copy still has the relation.
        if (&told != &copy)
            return told.Remove();
        copy.SetStringAttribute("value", "");
        copy.SetStringAttribute("item", "");
    });
}

} // namespace sdb
