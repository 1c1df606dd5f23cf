#pragma once

#include "platform/core/storage_item.h"
#include "schema/common/storage/table.h"

#include <array>

// An object's item in storage bears its path: the name, and where that counts only within an owner, a line feed, the
// owner's type, a line feed and the name of the owner's item, as in "Value\nBeoComponent\nC6". Where several objects
// have one path, a line feed and the UID or a number stand behind the name.
namespace sdb {

using qor_ns::SCL::iStorageItem;

template <class Visit> void ForChildren(iStorageItem& parent, Visit visit)
{
    iStorageItem* child;
    for (qor_ns::SCL::tHandle<void> cursor; parent.GetNextChild(cursor, &child);)
        visit(*child);
}
// Visits the sections of a document, each with its type.
template <class Visit> void ForSections(iStorageItem& root, Visit visit)
{
    ForChildren(root, [&](iStorageItem& section) {
        if (const TypeFacts* type = TypeNamed(section.ViewName()))
            visit(*type, section);
    });
}
// Of a design, also all objects of a type.
template <class Visit> void ForChildren(const iDBObject& parent, const DBUID* relation, Visit visit)
{
    for (iDBObject* child = parent.GetChild(relation, 0); child; child = child->GetNextPeer(relation, &parent))
        visit(*child);
}

bool IsDeleted(const iStorageItem& item);
// Unless an inherited document does so.
void MarkDeleted(iStorageItem& item);
// Null without a section or a name, and when there is none of the name.
iStorageItem* ItemIn(iStorageItem* section, const std::string& name);
iStorageItem* ItemIn(iStorageItem& root, const TypeFacts& type, const std::string& name);
// Null for an item that lies elsewhere.
iStorageItem* RootAbove(const iStorageItem& objectItem);

// How one item speaks of the object of another.
struct Reference {
    const TypeFacts& type;
    SYS_String name;
    SYS_String item;
};

// What stands behind the name: a mark that tells the object from others of its path, and then the owner.
std::string MarkOf(std::optional<std::int64_t> number);
std::string Marked(const StorageTable& table, const std::string& path, std::int64_t number);
std::string EndOf(const TypeFacts& ownerType, const SYS_String& ownerItem);

struct ItemPath {
    std::string_view name;
    std::optional<Reference> owner;

    ItemPath(const StorageTable& table, std::string_view item);
    // Without the UID that tells the object from others of its path.
    std::string_view NameWithout(std::optional<std::int64_t> uid) const;
};

// Those by which a host may speak of the item's object: each tells it from its namesakes by the UID, or doesn't.
std::array<std::string, 2> PathsOf(const StorageTable& table, iStorageItem& item);

// The name that an item gives its object.
SYS_String NameIn(const StorageTable& table, iStorageItem& item);
std::optional<std::int64_t> UIDIn(iStorageItem& item);

} // namespace sdb
