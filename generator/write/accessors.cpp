/*
 * Makes the getters and setters of a type from templates whose braces are filled in for each
 * property. One call of accessors yields either the virtual group or the other, so both calls are
 * needed to get them all. The template depends on whether the property is indexed, stored or
 * neither.
 */
#include "generator/write/operations.h"
#include "generator/write/words.h"

namespace generator {

namespace {

// An empty initial leaves a bare {Value}(); an int with the default 5 reads with int(5).
const Operation Get = {"{Value}", "{Getter}() const", "return Read({id}, {Value}({initial}));"};
const Operation Set = {"bool", "Set{Name}(const {Value}& value)", "return Write({id}, value);"};

const Operation GetAt = {"{Value}", "{Getter}(int index) const", "return Read({id}, {Value}({initial}), index);"};
const Operation SetAt = {"bool", "Set{Name}(const {Value}& value, int index)", "return Write({id}, value, index);"};

// For properties that aren't stored.
const Operation GetNothing = {
    .result = "{Value}", .signature = "{Getter}() const", .body = "return {};", .isInline = true};
const Operation SetNothing = {
    .result = "bool", .signature = "Set{Name}(const {Value}&)", .body = "return true;", .isInline = true};

// A number of an enumeration is shown by its name, if it has one.
std::string noteOf(const Property& property)
{
    // With the unit V and the default 5 the note is: in V; 5 unless set.
    const std::string unit = property.unit.empty() ? "" : "in " + property.unit;
    if (property.initial.empty())
        return unit;
    std::string initial = property.initial;
    // A number beyond the names stays a number.
    if (property.kind == Kind::Enum)
        if (const std::size_t value = std::stoul(initial); value < property.enumeration->values.size())
            initial = property.enumeration->values[value];
    return (unit.empty() ? "" : unit + "; ") + initial + " unless set";
}

Operation fill(const Type& type, const Property& property, const Operation& operation)
{
    return filledIn(operation, {{"Name", property.name},
                                {"Getter", property.getter},
                                {"Value", valueType(property)},
                                {"initial", property.initial},
                                {"id", schemaId(type, property)}});
}

} // namespace

Group accessors(const Type& type, bool areVirtual)
{
    Group group{areVirtual ? "Properties that a derived handle may answer otherwise" : "Properties", {}};
    group.isVirtual = areVirtual;
    for (const Property& property : type.properties) {
        const bool isKept = property.storage == Property::Storage::Kept;
        // The getter of a name is virtual in every type, and so isn't the type's own.
        const bool isName = property.name == "Name";
        // A virtual Name is split: its getter goes to the plain group and is marked as an
        // override, its setter to the virtual one.
        if ((property.isVirtual && !isName) == areVirtual) {
            Operation get = fill(type, property, property.isIndexed() ? GetAt : isKept ? Get : GetNothing);
            get.note = noteOf(property);
            get.comment = property.comment;
            get.isOverride = isName;
            group.operations.push_back(get);
        }
        // Computed properties get no setter. One whose setter is ignored gets SetNothing, unless
        // it is indexed, and that answers true without storing the value.
        if (property.isVirtual == areVirtual && property.storage != Property::Storage::Computed)
            group.operations.push_back(fill(type, property, property.isIndexed() ? SetAt : isKept ? Set : SetNothing));
    }
    return group;
}

} // namespace generator
