/*
 * Writes the constant tables that describe a type: rows for its properties, children and parents,
 * and the TypeFacts that refer to them. The row functions collect designated initializers in a
 * Row, and writeFacts joins the rows into tables, which must precede the facts that name them. C++
 * wants designated initializers in the order in which the struct declares its members, so the
 * sequence of the calls to add, text and flag must follow those structs.
 */
#include "generator/write/layout.h"
#include "generator/write/words.h"
#include "generator/write/writers.h"

#include <algorithm>

namespace generator {

namespace {

// The members of a table row. Those that have their default are left out.
class Row {
public:
    void add(const std::string& member, const std::string& value) { m_members.push_back("." + member + " = " + value); }
    void text(const std::string& member, const std::string& value) { add(member, "\"" + value + "\""); }
    // usual must equal the member's default in the struct, because a value equal to it isn't
    // written. With usual true, a false is written out and a true leaves no trace.
    void flag(const std::string& member, bool value, bool usual = false)
    {
        if (value != usual)
            add(member, value ? "true" : "false");
    }
    std::string line() const { return fill("    {", m_members, ",", "},", "     ") + "\n"; }
    // For the facts themselves, which writeFacts wraps in its own head and end instead of the
    // braces of a row.
    const std::vector<std::string>& members() const { return m_members; }

private:
    std::vector<std::string> m_members;
};

std::string factsOf(const Type& type)
{
    return "&" + generatedClass(type) + "::Facts";
}

std::string propertyRow(const Type& type, const Property& property)
{
    Row row;
    row.text("name", property.name);
    row.add("id", "&" + schemaId(type, property));
    row.add("kind", "Kind::" + kindName(property));
    row.flag("isIndexed", property.isIndexed());
    if (property.enumeration) {
        row.text("enumeration", property.enumeration->name);
        row.add("names", property.enumeration->name + "Strings");
    }
    // Stays the number as read, even for an enumeration, whose names are given by the table beside
    // it.
    if (!property.initial.empty())
        row.add("initial", property.initial);
    if (!property.quantity.empty())
        row.add("unit", "&SUM::" + property.quantity);
    if (property.code)
        row.add("code", std::to_string(*property.code));
    row.flag("isOwnCode", property.isOwnCode);
    row.flag("isStored", property.storage == Property::Storage::Kept, true);
    row.flag("hasSetter", property.storage != Property::Storage::Computed, true);
    row.flag("hasNode", property.hasNode, true);
    row.flag("hasItem", property.hasItem, true);
    // The range any comes out as Range{-2147483648, 2147483647} where int has 32 bits.
    if (const auto& range = property.range)
        row.add("range", "Range{" + std::to_string(range->first) + ", " + std::to_string(range->second) + "}");
    row.flag("isEmptyZero", property.isEmptyZero);
    if (!property.implies.empty())
        row.text("implies", property.implies);
    if (!property.reaches.empty())
        row.text("reaches", property.reaches);
    if (!property.substitute.empty())
        row.text("substitute", property.substitute);
    if (property.qualifier)
        row.add("qualifier", "&" + schemaId(*property.qualifier->relation));
    const Words words = {{"Type", concreteClass(type)},
                         {"Getter", property.getter},
                         {"Name", property.name},
                         {"Value", valueType(property)}};
    // A replaced accessor is called through the concrete class, so that access by way of the table
    // reaches the type's own function. Without a replacement the member is left at its default.
    if (type.replaces(property.getter))
        row.add("get", filledIn("[](const Handle& handle) { return Pack(As<{Type}>(handle).{Getter}()); }", words));
    if (type.replaces("Set" + property.name))
        row.add("set", filledIn("[](Handle& handle, const Value& value) -> bool "
                                "{ return As<{Type}>(handle).Set{Name}(Unpack<{Value}>(value)); }",
                                words));
    return row.line();
}

std::string childRow(const Type& type, const Relation& relation)
{
    // Two children Pin and Via give SDB_Pin, SDB_Via as the arguments of TypesOf.
    std::string types;
    for (const Type* child : relation.children)
        types += (types.empty() ? "" : ", ") + generatedClass(*child);

    Row row;
    row.text("name", relation.name);
    row.add("id", "&" + schemaId(relation));
    if (relation.isCounted())
        row.add("count", "&" + schemaId(relation) + "Count");
    // Indexed by the number of the form, so the names must stand in the order of Relation::Form.
    static constexpr const char* Forms[] = {"Plain", "Single", "Indexed", "FirstEnd", "SecondEnd"};
    if (relation.form != Relation::Form::Plain)
        row.add("form", std::string("ChildFacts::Form::") + Forms[int(relation.form)]);
    row.add("types", "TypesOf<" + types + ">");
    if (relation.link) {
        const Relation& firstEnd = *relation.link->firstEnd;
        row.add("link", factsOf(*relation.link));
        // The far end is whichever end this relation is not. The ends are compared by address, so
        // the relation must be the very object that the link refers to, not a copy.
        row.add("farEnd", "&" + schemaId(&relation == &firstEnd ? *relation.link->secondEnd : firstEnd));
    }
    row.flag("isShared", relation.shared);
    row.flag("isOwned", relation.owned);
    row.flag("isTelling", relation.telling);
    row.flag("addsGeometry", std::ranges::count(type.composite, &relation) > 0);
    // A relation joined with itself has no other one to refer to, so the member is left out.
    if (relation.joinedWith && relation.joinedWith != &relation)
        row.add("joinedWith", "&" + schemaId(*relation.joinedWith));
    // {Child} is the first child type, so where there are several the lambdas take the handle as
    // one of the first.
    const Words words = {{"Type", concreteClass(type)},
                         {"Child", concreteClass(*relation.children.front())},
                         {"Name", relation.name},
                         {"Then", relation.then}};
    // The child becomes a named object first, so that Include can take it by a non-const
    // reference.
    if (type.replaces("Include" + relation.name))
        row.add("include", filledIn("[](Handle& parent, Handle& child) "
                                    "{ auto object = As<{Child}>(child); As<{Type}>(parent).Include{Name}(object); }",
                                    words));
    if (type.replaces("Exclude" + relation.name))
        row.add("exclude", filledIn("[](Handle& parent, Handle& child) "
                                    "{ auto object = As<{Child}>(child); As<{Type}>(parent).Exclude{Name}(object); }",
                                    words));
    if (type.replaces("On" + relation.name + "Moved"))
        row.add("moved", filledIn("{Type}::On{Name}Moved", words));
    if (!relation.then.empty())
        row.add("then", filledIn("[](Handle& child) { As<{Child}>(child).{Then}(); }", words));
    return row.line();
}

std::string parentRow(const Type& type, const Parent& parent)
{
    Row row;
    row.text("getter", parent.getter);
    // A parent can lack a type, but its relation is dereferenced in either case and must be set.
    if (parent.type)
        row.add("type", factsOf(*parent.type));
    row.add("relation", "&" + schemaId(*parent.relation));
    if (parent.relation->isSecondEndOf(type))
        row.add("link", factsOf(*parent.relation->link));
    if (!parent.item.empty())
        row.text("item", parent.item);
    row.flag("isItemReadOnly", parent.isItemReadOnly);
    row.flag("isOwner", parent.isOwner);
    return row.line();
}

std::string table(const std::string& kind, const std::string& name, const std::string& rows)
{
    // C++ has no arrays of size zero, so a table without rows is left out, and writeFacts then
    // omits childrenOf or parentsOf from the facts as well.
    return rows.empty() ? "" : "static constexpr " + kind + " " + name + "[] = {\n" + rows + "};\n\n";
}

} // namespace

std::string writeFacts(const Type& type)
{
    std::string properties, children, parents;
    for (const Property& property : type.properties)
        properties += propertyRow(type, property);
    for (const Relation* relation : type.relations())
        children += childRow(type, *relation);
    for (const Parent& parent : type.parents)
        parents += parentRow(type, parent);

    Row facts;
    facts.text("name", type.name);
    facts.add("id", "&" + schemaId(type));
    if (type.code)
        facts.add("code", std::to_string(*type.code));
    // Section 0 counts as none and isn't written.
    if (type.section)
        facts.add("section", std::to_string(type.section));
    if (type.saves == Type::Saves::Full)
        facts.add("saves", "TypeFacts::Saves::OnlyInFull");
    if (type.saves == Type::Saves::None)
        facts.add("saves", "TypeFacts::Saves::Nothing");
    facts.flag("isNamed", type.isNamed());
    facts.flag("hasUID", type.hasUid);
    facts.flag("hasLastingUIDs", type.hasLastingUids);
    facts.flag("hasShape", type.hasShape);
    // Named without a check, since addFlags sees to it that a type has at least Selected and
    // Highlighted.
    facts.add("properties", "propertiesOf" + type.name);
    if (!children.empty())
        facts.add("children", "childrenOf" + type.name);
    if (!parents.empty())
        facts.add("parents", "parentsOf" + type.name);
    facts.add("makeHandle", "MakeHandle<" + concreteClass(type) + ">");
    // The same condition makes writeConcreteClass declare GetDVQLoader, so the two must change
    // together.
    if (type.hasOwnLoader)
        facts.add("makeOwnLoader", concreteClass(type) + "::GetDVQLoader");
    if (type.replaces("OnLoaded"))
        facts.add("loaded", concreteClass(type) + "::OnLoaded");
    if (type.replaces("OnDeletion"))
        facts.add("deletion", concreteClass(type) + "::OnDeletion");

    // A type Pad gives propertiesOfPad, childrenOfPad and parentsOfPad, then SDB_Pad::Facts.
    // constinit makes the compiler reject facts that would need code to run at start-up.
    return table("PropertyFacts", "propertiesOf" + type.name, properties) +
           table("ChildFacts", "childrenOf" + type.name, children) +
           table("ParentFacts", "parentsOf" + type.name, parents) +
           fill("constinit const TypeFacts " + generatedClass(type) + "::Facts{", facts.members(), ",", "};", "    ") +
           "\n";
}

} // namespace generator
