/*
 * Answers questions about the schema model by searching its lists; the pointers it hands out lead
 * into the model itself.
 */
#include "generator/model.h"

#include <algorithm>

namespace generator {

// Gives the first match, or null. The pointer holds as long as the range keeps its elements in
// place.
template <class Range> static auto find(Range& range, std::string_view name)
{
    const auto found = std::ranges::find(range, name, &Range::value_type::name);
    return found == range.end() ? nullptr : &*found;
}

bool Relation::holds(const Type& type) const
{
    return link ? link == &type : std::ranges::count(children, &type) > 0;
}

bool Relation::findsByName() const
{
    return form == Form::Plain && children.front()->isNamed();
}

const Property* Type::property(std::string_view name) const
{
    return find(properties, name);
}

std::vector<const Relation*> Type::relations() const
{
    std::vector<const Relation*> all;
    for (const Relation& relation : children)
        all.push_back(&relation);
    // The link type states the second end, so this type comes to it by way of its parents.
    for (const Parent& line : parents)
        if (line.relation->isSecondEndOf(*this))
            all.push_back(line.relation);
    return all;
}

bool Type::replaces(std::string_view operation) const
{
    // For such a type, qualifiedName writes these two operations itself.
    const Property* const name = property("Name");
    if (name && name->qualifier && (operation == "SetName" || operation == "GetShortName"))
        return true;
    return std::ranges::any_of(rules, [&](const Rule& rule) { return rule.isMember() && rule.operation == operation; });
}

const Type* Model::type(std::string_view name) const
{
    return find(types, name);
}

} // namespace generator
