#include "generator/read/draft.h"

#include <algorithm>

namespace generator {

namespace {

// A link relation has two ends, and both hold the link objects.
void readLink(Draft& draft, const Line& line, Relation& firstEnd)
{
    Type& link = draft.type(line, line.value("link"));
    draft.claim(line, "link", link.name);
    firstEnd.form = Relation::Form::FirstEnd;
    firstEnd.link = &link;
    link.firstEnd = &firstEnd;

    Relation& secondEnd = link.secondEnd.emplace();
    secondEnd.name = line.value("reverse", firstEnd.parent->name);
    secondEnd.parent = firstEnd.children.front();
    secondEnd.children = {firstEnd.parent};
    secondEnd.form = Relation::Form::SecondEnd;
    secondEnd.link = &link;
    draft.claim(line, secondEnd.parent->name, secondEnd.name);
}

void readChild(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    Relation& relation = type.children.emplace_back();
    relation.name = line.words.front();
    relation.parent = &type;
    relation.shared = line.has("shared");
    relation.owned = line.has("owned");
    relation.telling = line.has("telling");
    relation.then = line.value("then");
    draft.claim(line, type.name, relation.name);

    const std::string children = line.value("of", relation.name);
    for (const std::string& child : split(children, ','))
        relation.children.push_back(&draft.type(line, child));

    const bool isLink = !line.value("link").empty();
    if (line.has("single") + line.has("indexed") + isLink > 1)
        line.refuse("'" + relation.name + "' can only be one of single, indexed and link");
    if (relation.children.size() > 1 && !line.has("single"))
        line.refuse("only a single relation can hold '" + children + "'");
    if (line.value("reverse").empty() == (isLink && relation.children.front() == &type))
        line.refuse("'reverse' belongs to a link between objects of one type");
    if (line.has("single"))
        relation.form = Relation::Form::Single;
    if (line.has("indexed"))
        relation.form = Relation::Form::Indexed;
    if (isLink)
        readLink(draft, line, relation);
    if (relation.isCounted())
        draft.claim(line, type.name, relation.name + "Count");
}

// The second end of a link reads the links that it holds itself.
const Relation& findOwnEnd(Draft& draft, const Line& line, const Type& child, const Type& parent)
{
    const std::string link = line.value("link");
    const std::optional<Relation>& end = draft.type(line, link).secondEnd;
    if (!end || end->parent != &child || end->children.front() != &parent || end->name != line.words.front())
        line.refuse("'" + parent.name + "' has no child line for '" + child.name + "' with link=" + link);
    return *end;
}

const Relation& findRelation(Draft& draft, const Line& line, const Type& child, Type& parent)
{
    if (!line.value("link").empty())
        return findOwnEnd(draft, line, child, parent);

    const std::string name = line.value("relation", parent.name + "." + child.name);
    const auto isMeant = [&](const Relation& relation) { return parent.name + "." + relation.name == name; };
    // A link object hangs in both ends of its link, whatever they are called.
    if (child.firstEnd)
        for (const Relation* end : {child.firstEnd, &*child.secondEnd})
            if (end->parent == &parent && (isMeant(*end) || line.value("relation").empty()))
                return *end;
    for (Relation& relation : parent.children)
        if (isMeant(relation) && relation.holds(child))
            return relation;
    line.refuse("no relation '" + name + "' holds '" + child.name + "'");
}

// The parent's name is what is stored, so there has to be one.
std::string usualItem(const Type& type, const Parent& parent)
{
    if (!parent.type)
        return parent.getter;
    if (!parent.type->isNamed() || parent.relation->link == &type)
        return {};
    return parent.type == &type ? parent.getter : parent.type->name;
}

void readParent(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    Parent& parent = type.parents.emplace_back();
    parent.getter = line.words.front();
    parent.isApart = line.has("apart");
    draft.claim(line, "parents of " + type.name, parent.getter);

    const bool isOfAnyType = !line.value("anytype").empty();
    for (const std::string attribute : {"of", "relation", "link"})
        if (isOfAnyType && !line.value(attribute).empty())
            line.refuse("'" + attribute + "' means nothing for a parent of any type");
    if (!isOfAnyType) {
        Type& holder = draft.type(line, line.value("of", parent.getter));
        parent.type = &holder;
        parent.relation = &findRelation(draft, line, type, holder);
        parent.isItemReadOnly = holder.saves == Type::Saves::None;
    }
    if (line.value("item") != "none")
        parent.item = line.value("item", usualItem(type, parent));
}

// A getter for any type reads all relations of one name as a single one.
void joinRelations(Draft& draft, const Line& line)
{
    const std::string name = line.value("anytype");
    if (name.empty())
        return;
    Type& type = draft.owner(line);
    draft.claim(line, type.name, line.words.front());
    const auto isApart = [&](const Relation& relation) {
        return std::ranges::any_of(type.parents, [&](const Parent& p) { return p.isApart && p.relation == &relation; });
    };

    Parent& parent = *std::ranges::find(type.parents, line.words.front(), &Parent::getter);
    for (Type& holder : draft.model.types)
        for (Relation& relation : holder.children) {
            if (relation.name != name || !relation.holds(type) || isApart(relation))
                continue;
            if (!parent.relation)
                parent.relation = &relation;
            relation.joinedWith = parent.relation;
        }
    if (!parent.relation)
        line.refuse("no relation '" + name + "' holds '" + type.name + "'");
}

void findComposite(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    auto last = type.children.begin();
    for (const std::string& name : split(line.value("composite"), ',')) {
        const auto relation = std::ranges::find(type.children, name, &Relation::name);
        if (relation == type.children.end())
            line.refuse("there is no relation '" + name + "'");
        if (relation < last)
            line.refuse("'" + name + "' stands in another order than the child lines");
        type.composite.push_back(&*relation);
        last = relation;
    }
}

void findQualifier(Draft& draft, const Line& line)
{
    const std::string name = line.value("qualified");
    if (name.empty())
        return;
    Type& type = draft.owner(line);
    const auto parent = std::ranges::find(type.parents, name, &Parent::getter);
    if (parent == type.parents.end())
        line.refuse("there is no parent line for '" + name + "'");
    std::ranges::find(type.properties, line.words.front(), &Property::name)->qualifier = &*parent;
}

void findOwners(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    const auto canOwn = [](const Parent& parent) {
        return !parent.isItemReadOnly && parent.relation->form != Relation::Form::SecondEnd;
    };
    for (const std::string& name : split(line.value("within"), ',')) {
        bool isFound = false;
        for (Parent& parent : type.parents)
            if (canOwn(parent) && (name == "any" || (name == parent.getter && !parent.item.empty())))
                isFound = parent.isOwner = true;
        if (!isFound)
            line.refuse("no parent '" + name + "' is stored");
    }
}

void findImplied(Draft& draft, const Line& line)
{
    const std::string item = line.value("implies");
    const Type& type = draft.owner(line);
    if (!item.empty() && !type.property(item) && !std::ranges::count(type.parents, item, &Parent::item))
        line.refuse("there is no item '" + item + "'");
}

void checkReached(Draft& draft, const Line& line)
{
    const std::string item = line.value("reaches"), &name = line.words.front();
    const auto isReached = [&](const Parent& parent) {
        return parent.item == item && parent.type && parent.type->property(name);
    };
    if (!item.empty() && std::ranges::none_of(draft.owner(line).parents, isReached))
        line.refuse("no parent '" + item + "' has a '" + name + "'");
}

void checkSubstitute(Draft& draft, const Line& line)
{
    const std::string name = line.value("else");
    if (!name.empty() && !draft.owner(line).property(name))
        line.refuse("there is no property '" + name + "'");
}

} // namespace

void readRelations(Draft& draft)
{
    draft.each("child", readChild);
    draft.each("parent", readParent);
    draft.each("parent", joinRelations);
    draft.each("type", findComposite);
    draft.each("property", findQualifier);
    draft.each("property", findOwners);
    draft.each("property", findImplied);
    draft.each("property", checkReached);
    draft.each("property", checkSubstitute);
}

} // namespace generator
