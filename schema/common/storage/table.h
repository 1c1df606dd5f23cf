#pragma once

#include "schema/common/handle.h"

#include <optional>
#include <vector>

namespace sdb {

// Null for a text that is no type's schema name.
const TypeFacts* TypeNamed(std::string_view schemaName);

// A negative one isn't saved.
std::optional<std::int64_t> SavedUID(const iDBObject& object);

// The child items that an object of one type has in storage, in their order.
class StorageTable {
public:
    struct Entry {
        enum class Form { Shape, UID, Property, Parent, Links };

        Form form;
        std::string_view item;
        const DBUID* id; // carries the flags
        const PropertyFacts* property = nullptr;
        const ParentFacts* parent = nullptr;
        const ChildFacts* relation = nullptr; // null where the parent is of any type

        bool IsShared() const { return relation && relation->isShared; }
        bool IsIndexed() const { return relation && relation->form == ChildFacts::Form::Indexed; }
    };

    static const StorageTable& Of(const TypeFacts& type);
    static const StorageTable& Of(const iDBObject& object) { return Of(*TypeOf(object.GetTypeID()->id)); }
    explicit StorageTable(const TypeFacts& type);

    // Null for an unknown name. Items mostly come in their order, so the one after the last is tried first.
    const Entry* Find(std::string_view item, const Entry* last = nullptr) const;
    // Null for a type that owns none of these objects.
    const Entry* OwnerOfType(const TypeFacts& owner) const;
    // As the concrete handle answers it.
    SYS_String NameOf(iDBObject& object) const;

    const TypeFacts& type;
    const PropertyFacts* const name; // null where there is none
    const DBUID* const qualifier;    // the parent with whose name that of an object begins, or null
    const bool isFoundByName;        // objects of other types are never loaded
    const bool comesBack;            // from a section of its own
    std::vector<Entry> entries;
    // The parents within which the name counts: the first that an object has. Those without names have no item.
    std::vector<Entry> owners;
    // Where the objects are links: what a list of them says of each one.
    std::vector<const PropertyFacts*> linkValues;
};

} // namespace sdb
