#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The content of the schema files, with every name resolved. The code that writes from the schema reads only this.
namespace generator {

struct Type;
struct Parent;

struct Enumeration {
    std::string name;
    std::string family; // the folder of its file
    std::vector<std::string> values;
};

// The kinds from Int64 on have no property node.
enum class Kind {
    Bool,
    Flag,
    Int,
    Short,
    Double,
    Text,
    Enum,
    Int64,
    Measure,
    DMeasure,
    Angle,
    Point,
    IPoint,
    Uid,
    Points,
    Ints
};

struct Property {
    enum class Storage { Kept, Computed, Ignored }; // ignored: there is a setter, but it stores nothing

    std::string name;
    Kind kind = Kind::Bool;
    const Enumeration* enumeration = nullptr;
    std::string getter;
    std::string comment;
    std::string initial;  // what the getter answers when nothing is stored; empty for the natural value
    std::string quantity; // by which the node converts
    std::string unit;     // of the stored number
    std::optional<int> code;
    bool isOwnCode = false; // only for the type's own loader
    Storage storage = Storage::Kept;
    bool isVirtual = false;
    bool hasNode = true;
    bool hasItem = true;
    std::optional<std::pair<int, int>> range; // the numbers that storage keeps, where they aren't those of the kind
    bool isEmptyZero = false;
    std::string implies;               // the item of what the setter sets besides
    std::string reaches;               // the item of the parent to which the setter gives the value, too
    std::string substitute;            // of a name: the property that tells objects without one
    const Parent* qualifier = nullptr; // whose name stands in front of this one

    bool isIndexed() const { return kind == Kind::Points || kind == Kind::Ints; }
};

// A relation in which objects of one type hold others. The two ends of a link hold the link objects.
struct Relation {
    enum class Form { Plain, Single, Indexed, FirstEnd, SecondEnd };

    std::string name;
    const Type* parent = nullptr;
    std::vector<const Type*> children; // several only in a single relation; at the end of a link, the other end
    Form form = Form::Plain;
    const Type* link = nullptr;
    bool shared = false;
    bool owned = false;
    bool telling = false;
    const Relation* joinedWith = nullptr; // the first of the relations that a getter for any type reads as one
    std::string then;                     // what the child does once the exchange has put it here

    bool holds(const Type& type) const; // the link objects, where there is a link
    bool isCounted() const { return form == Form::Plain || form == Form::FirstEnd; }
    bool hasCollection() const { return form == Form::Plain || form == Form::Indexed; }
    bool findsByName() const;
    // The second end of a link between objects of one type has no operations.
    bool hasOperations() const { return form != Form::SecondEnd || parent != children.front(); }
    // Whether it is the type's end of a link that another type states.
    bool isSecondEndOf(const Type& type) const { return form == Form::SecondEnd && parent == &type; }
};

// A getter through which an object reads its parent in a relation.
struct Parent {
    std::string getter;
    const Type* type = nullptr;         // null: any type
    const Relation* relation = nullptr; // of any type: the first of the joined relations
    std::string item;                   // the storage item's name; empty when the parent is never stored
    bool isItemReadOnly = false;
    bool isOwner = false; // the object's name counts only within this parent
    bool isApart = false; // a getter for any type doesn't answer it, though the relation has that getter's name
};

// An operation that is written by hand.
struct Rule {
    std::string operation;
    std::string declaration;
    std::string text;

    // A declaration that begins so is that of a function beside the concrete handle. Everything else is a member of it,
    // or of its loader.
    static constexpr std::string_view Function = "extern ";
    bool isFunction() const { return declaration.starts_with(Function); }
    bool isMember() const { return !isFunction() && !isLoaderMember(); }
    static constexpr std::string_view Protected = "protected ";
    bool isProtected() const { return declaration.starts_with(Protected); }
    static constexpr std::string_view ExchangeLoader = "DVQLoader::";
    bool isLoaderMember() const { return operation.starts_with(ExchangeLoader); }
    bool isCallback() const { return operation.starts_with(std::string(ExchangeLoader) + "On"); }
};

struct Type {
    enum class Saves { All, Full, None };

    std::string place;
    std::string name;       // the class without SDB_
    std::string schemaName; // in keys, log lines and sections
    std::string family;
    std::string comment; // what the type is
    std::optional<int> code;
    int section = 0; // its place in storage; 0 without one
    Saves saves = Saves::All;
    bool hasUid = false;
    bool hasShape = false;
    bool hasLastingUids = false; // clients keep them
    bool hasAttachments = false;
    std::vector<const Relation*> composite; // whose children add their geometry to this type's
    std::vector<Property> properties;
    std::deque<Relation> children; // other types point at them while more are read
    std::deque<Parent> parents;
    bool hasOwnLoader = false;
    std::string loaderAlias;
    std::vector<Rule> rules;

    // Only a link type has these.
    const Relation* firstEnd = nullptr;
    std::optional<Relation> secondEnd;

    const Property* property(std::string_view name) const;
    // All in which objects of the type hold others: those that it states, then the second ends of links.
    std::vector<const Relation*> relations() const;
    // Whether the concrete handle has an operation of its own in place of the generated one.
    bool replaces(std::string_view operation) const;
    bool isNamed() const { return property("Name"); }
    bool hasGeometry() const { return hasShape || !composite.empty(); }
};

struct Model {
    Model() = default;
    Model(Model&&) = default; // the parts point at each other, so there is no copy

    std::vector<Type> types; // in the order of their schema records
    std::vector<Enumeration> enumerations;

    const Type* type(std::string_view name) const;
};

} // namespace generator
