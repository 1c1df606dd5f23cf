#pragma once

#include "platform/database/schema_id.h"
#include "platform/exchange/values.h"
#include "platform/utility/point.h"
#include "platform/utility/unit.h"

#include <optional>
#include <span>
#include <string_view>
#include <variant>

class DVQ_InputInterface_DB;
class SDB_Database;

namespace qor_ns::SDBAIF {
class iDatabase;
}

// The facts of the object types at run time. Code that does the same for all types reads these tables.
namespace sdb {

using qor_ns::SYS_Point;
using qor_ns::SYS_String;
using qor_ns::SDBAIF::DBUID;
using qor_ns::SDBAIF::iDBObject;

class Handle;
struct TypeFacts;

// The value of a property. An enumeration is its number.
using Value = std::variant<bool, std::int16_t, std::int32_t, std::int64_t, double, SYS_String, DVQ_Measure,
                           DVQ_DMeasure, DVQ_Angle, DVQ_Point, SYS_Point, DVQ_UID>;

enum class Kind { Bool, Flag, Int, Short, Double, Text, Enum, Int64, Measure, DMeasure, Angle, Point, IPoint, Uid };

struct Range {
    int lowest;
    int highest;

    bool Holds(int number) const { return lowest <= number && number <= highest; }
};

struct PropertyFacts {
    const char* name;
    const DBUID* id;
    Kind kind;
    bool isIndexed = false;             // it holds a value at each index
    const char* enumeration = nullptr;  // its name
    const char* const* names = nullptr; // of its values, up to a null
    double initial = 0;                 // what the getter answers when nothing is stored
    const qor_ns::SUM::Unit* unit = nullptr;
    std::int16_t code = -1; // in the exchange
    bool isOwnCode = false; // only for the type's own loader, which gives the value to no other property of the code
    bool isStored = true;   // else the getter answers the initial value
    bool hasSetter = true;
    bool hasNode = true;
    // In storage.
    bool hasItem = true;
    std::optional<Range> range = {}; // the numbers that are kept, where they aren't those of the kind
    bool isEmptyZero = false;        // else the empty text of an enumeration sets nothing
    const char* implies = nullptr;   // the item of what the setter sets besides
    const char* reaches = nullptr;   // the item of the parent to which the setter gives the value, too
    // Only the property Name has this: another property, which tells apart objects without a name.
    const char* substitute = nullptr;
    // The parent's relation, where the name begins with that of a parent and no two objects share it.
    const DBUID* qualifier = nullptr;
    // Accessors that are written by hand; null where the common ones do.
    Value (*get)(const Handle&) = nullptr;
    bool (*set)(Handle&, const Value&) = nullptr;
};

// A relation in which objects of the type hold others.
struct ChildFacts {
    enum class Form { Plain, Single, Indexed, FirstEnd, SecondEnd };

    const char* name;
    const DBUID* id;
    const DBUID* count = nullptr; // null where the children aren't counted
    Form form = Form::Plain;
    std::span<const TypeFacts* const> types; // of the children; several only in a single relation
    const TypeFacts* link = nullptr;         // the type of the link objects between the ends
    const DBUID* farEnd = nullptr;           // under which the other end holds the link objects
    bool isShared = false;
    bool isOwned = false;
    bool isTelling = false;            // what the children answer depends on the values of their parent
    bool addsGeometry = false;         // of the children to that of their parent
    const DBUID* joinedWith = nullptr; // the first of the relations that share one parent
    // Operations that are written by hand; null where the common ones do.
    void (*include)(Handle& parent, Handle& child) = nullptr;
    void (*exclude)(Handle& parent, Handle& child) = nullptr;
    void (*moved)(iDBObject* child, iDBObject* from, iDBObject* to) = nullptr; // called by the database
    void (*then)(Handle& child) = nullptr; // what the child does once the exchange has put it here
};

// A relation in which objects of the type are held, as their handles read it.
struct ParentFacts {
    const char* getter;
    const TypeFacts* type = nullptr; // null: any type
    const DBUID* relation;           // of any type: the first of the joined relations
    const TypeFacts* link = nullptr; // of the second end of a link: the link objects, which are held here
    const char* item = nullptr;      // in storage; null when the parent is never stored
    bool isItemReadOnly = false;
    bool isOwner = false; // the object's name counts only within this parent
};

struct TypeFacts {
    enum class Saves { All, OnlyInFull, Nothing };

    const char* name;       // of the class, without SDB_
    const DBUID* id;        // its key is the schema name
    std::int16_t code = -1; // in the exchange
    int section = 0;        // its place in storage; 0 without one
    Saves saves = Saves::All;
    bool isNamed = false;
    bool hasUID = false;
    bool hasLastingUIDs = false; // by which clients know the objects from one session to the next
    bool hasShape = false;
    std::span<const PropertyFacts> properties;
    std::span<const ChildFacts> children = {};
    std::span<const ParentFacts> parents = {};
    Handle* (*makeHandle)(); // a new, empty concrete handle
    // Null where the standard loader receives the type.
    DVQ_InputInterface_DB* (*makeOwnLoader)(SDB_Database*) = nullptr;
    void (*loaded)(const SDB_Database&) = nullptr; // called when a document has been loaded
    void (*deletion)(iDBObject&) = nullptr;        // called when an object of the type goes

    // Null when there is none of the name.
    const PropertyFacts* Property(std::string_view name) const;
    // The property's code in the exchange. Throws std::invalid_argument when there is none.
    std::int16_t CodeOf(std::string_view property) const;
    const ChildFacts* Child(std::string_view relation) const;
};

// All types, in the order of their schema records.
extern const std::span<const TypeFacts* const> AllTypes;
// Null for an id that is no type's.
const TypeFacts* TypeOf(int id);

// Tells a database, once the schema ids have their numbers, how it has to keep the relations, and which properties last
// only as long as the program runs.
void Declare(qor_ns::SDBAIF::iDatabase& database);

} // namespace sdb
