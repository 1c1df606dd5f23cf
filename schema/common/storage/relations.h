#pragma once

#include "core/storage/finder.h"
#include "schema/common/storage/table.h"

// Reads the parents and links of an object. No listener must come in between.
namespace sdb {

// The first parent that one child item names. Nothing for an empty name, or a type that isn't found by name.
std::optional<Reference> ParentIn(const StorageTable::Entry& entry, const iStorageItem& item);

// What an item tells of its object's owner, in a parent's item or by its own name.
std::optional<Reference> OwnerIn(const StorageTable& table, iStorageItem& item);

// Visits what a relation names: the first parent, which its item itself tells, and the objects that it lists.
template <class Visit> void ForReferences(const StorageTable::Entry& relation, iStorageItem& item, Visit visit)
{
    if (const auto first = relation.parent->link ? std::nullopt : ParentIn(relation, item))
        visit(*first, item);
    if (relation.parent->type)
        ForChildren(item, [&](iStorageItem& listed) {
            const SYS_String name = listed.GetName();
            visit(Reference{*relation.parent->type, name, name}, listed);
        });
}

// Of the objects that a list names: users have taken it out.
bool IsTakenOut(const iStorageItem& listed);
// Not when a user has put it in again since.
bool IsToTakeOut(const StorageTable::Entry& list, iDBObject& object, iDBObject& other, const ItemFinder& finder);
// Does so again.
void TakeOut(const StorageTable::Entry& list, iDBObject& object, iStorageItem& item, ItemFinder& finder);

// Does so with what users had put in before and the list doesn't name. What clients have put in stays.
void TakeOutFormer(const StorageTable::Entry& list, iDBObject& object, iStorageItem& item, ItemFinder& finder);

// A link that the host deletes, while it is still whole.
void NoteDeletedLink(const iDBObject& link);

// Puts the object under the parents that one child item names. False when it names a type that there isn't.
bool ReadParents(const StorageTable::Entry& entry, iDBObject& object, iStorageItem& item, ItemFinder& finder);

// Puts the object under the owner that only the name of its item tells.
void EnterOwnerTold(const StorageTable& table, iDBObject& object, iStorageItem& item, ItemFinder& finder);

// Links the object to those that one child item lists.
void ReadLinks(const StorageTable::Entry& entry, iDBObject& object, iStorageItem& list, ItemFinder& finder);

} // namespace sdb
