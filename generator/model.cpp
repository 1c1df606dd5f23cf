#include "generator/model.h"

#include <algorithm>

namespace generator {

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

const Type* Relation::knownChild() const
{
    return children.size() == 1 && (hasGetter || link) ? children.front() : nullptr;
}

const Property* Type::property(std::string_view name) const
{
    return find(properties, name);
}

const Type* Model::type(std::string_view name) const
{
    return find(types, name);
}

} // namespace generator
