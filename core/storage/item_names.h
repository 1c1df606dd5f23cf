#pragma once

#include "core/storage/deletions.h"
#include "core/storage/object_item.h"

namespace sdb {

// What the items of a document are called while a design is saved to it.
class ItemNames {
public:
    virtual ~ItemNames() = default;
    // Empty for an object that isn't saved.
    virtual SYS_String Of(iDBObject& object) { return ItemOf(StorageTable::Of(object), object); }
    // Or else clients may put in more, and the document tells what users have taken out.
    virtual bool AreListsWhole() const { return true; }
};

// Before a design is saved to a document that is to hold all of it, or that was loaded: gives the objects the names of
// their items. Those that the document has stay in their items, and the items of former objects go, or tell that these
// are deleted. No section is made.
void NameItems(const SDB_Database& design, iStorageItem& root, bool modifiedOnly, Deletions& deletions);

} // namespace sdb
