#include "generator/read/checks.h"

#include "generator/read/line.h"

#include <algorithm>

namespace generator {

static void checkSections(const Model& model)
{
    int due = 0;
    for (const Type& type : model.types)
        if (type.section && type.section != ++due)
            refuse(type.place, "section " + std::to_string(type.section) + " stands where the order of the types has " +
                                   std::to_string(due));
}

// A link object reads the object at each end of its link, and so does the second end.
static void checkEnd(const Type& type, const Relation& end, const Type& parent)
{
    if (std::ranges::find(type.parents, &end, &Parent::relation) == type.parents.end())
        refuse(type.place, "'" + type.name + "' has no parent line for '" + parent.name + "', the end of a link");
}

void check(const Model& model)
{
    for (const Type& type : model.types) {
        if (type.family.empty())
            refuse(type.place, "there is no type line for '" + type.name + "'");
        if (!type.firstEnd)
            continue;
        checkEnd(type, *type.firstEnd, *type.firstEnd->parent);
        checkEnd(type, *type.secondEnd, *type.secondEnd->parent);
        checkEnd(*type.secondEnd->parent, *type.secondEnd, *type.firstEnd->parent);
    }
    checkSections(model);
}

} // namespace generator
