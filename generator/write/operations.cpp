/*
 * Turns the relations and parents of a type into the operations of its generated handle. Patterns,
 * chosen by the form of a relation, are copied into groups while the words in braces give way to
 * the names and ids at hand. operations() puts the groups in order, and both the header and the
 * source are written from its result.
 */
#include "generator/write/operations.h"

#include "generator/write/words.h"

#include <algorithm>

namespace generator {

namespace {

// The operations of a relation, by its form. The names in braces are filled in.
const std::vector<Operation> Plain = {
    {"void", "Include{Relation}({Child}& child)", "AddChild({id}, child);"},
    {"void", "Exclude{Relation}({Child}& child)", "RemoveChild({id}, child);"},
    {"bool", "Is{Relation}Included(const {Child}& child) const", "return HasChild({id}, child);"},
    {"std::int64_t", "Get{Relation}Count() const", "return CountChildren({id});"},
    {"bool", "GetNext{Relation}({Child}* child) const", "return NextChild({id}, child);"},
};
// Goes behind Plain when the relation can be searched by name; the other forms don't get it.
const std::vector<Operation> Named = {
    {"bool", "Get{Relation}ByName({Child}* child, const char* name) const", "return ChildByName({id}, child, name);"},
};
const std::vector<Operation> Indexed = {
    {"bool", "Include{Relation}({Child}& child, std::uint64_t position)", "return PutChild({id}, child, position);"},
    {"bool", "Exclude{Relation}({Child}& child)", "return RemovePlaced({id}, child);"},
    {"bool", "Exclude{Relation}(std::uint64_t position)", "return RemoveChildAt({id}, position);"},
    {"bool", "GetChild{Relation}({Child}* child, std::uint64_t position) const",
     "return ChildAt({id}, child, position);"},
    {"std::int64_t", "Get{Relation}Count() const", "return CountChildren({id});"},
    {"bool", "GetNext{Relation}({Child}* child) const", "return NextPlaced({id}, child);"},
};
const std::vector<Operation> Single = {
    {"bool", "Set{Relation}({Child}& child)", "return SetSingle({id}, child);"},
    {"bool", "Get{Relation}({Child}* child) const", "return Single({id}, child);"},
};
const std::vector<Operation> OfSeveralTypes = {
    {"int", "Get{Relation}Type() const", "return SingleType({id});"},
};
// {links} is the constant that the source defines with the ids of both ends and of the link, while
// {id} is that of this end alone. The default argument must be spelled exactly like this, since
// the source searches for that text to take it out.
const std::vector<Operation> Linked = {
    {"void", "Include{Relation}({Child}& other, {Link}* link = nullptr)", "AddLink({links}, other, link);"},
    {"void", "Exclude{Relation}({Link}& link)", "DeleteLink(link);"},
    {"void", "Exclude{Relation}({Child}& other)", "DeleteLinkTo({links}, other);"},
    {"void", "ExcludeAll{Relation}s()", "DeleteAllLinks({links});"},
    {"bool", "Get{Relation}Link(const {Child}& other, {Link}* link) const", "return LinkTo({links}, other, link);"},
    {"bool", "GetNext{Relation}({Link}* link) const", "return NextChild({id}, link);"},
    {"bool", "GetNext{Relation}({Child}* other, {Link}* link) const", "return NextLink({links}, other, link);"},
    {"std::int64_t", "Get{Relation}Count() const", "return CountChildren({id});"},
};

// The operations of a child.
const std::vector<Operation> Parents = {
    {"bool", "Get{Getter}({Parent}* parent) const", "return Parent({id}, parent);"},
};
const std::vector<Operation> IndexedParents = {
    {"void", "ExcludeFrom{Item}()", "LeaveParent({id});"},
};
// For a type that is itself the link: its parents are the ends, so End() is called instead of
// Parent().
const std::vector<Operation> LinkEnds = {
    {"bool", "Get{Getter}({Parent}* parent) const", "return End({id}, parent);"},
};
const std::vector<Operation> AnyParents = {
    {"bool", "Get{Getter}(SYSDB::External::cInterface* parent) const", "return Parent({id}, parent);",
     "of any type, whatever that of the handle"},
    {"bool", "Get{Getter}Handle(SYSDB::External::cHandle& parent) const", "return Parent({id}, &parent);"},
    {"int", "Get{Getter}Type() const", "return ParentType({id});"},
};

void add(Group& group, const std::vector<Operation>& operations, const Words& words)
{
    for (const Operation& operation : operations)
        group.operations.push_back(filledIn(operation, words));
}

Group ofRelation(const Relation& relation)
{
    // Words that a pattern doesn't use do no harm, but a missing one would leave its braces in the
    // generated code. "Link" is therefore added before the Linked patterns are filled in.
    Words words = {{"Relation", relation.name}, {"id", schemaId(relation)}, {"links", linksName(relation)}};
    words["Child"] = concreteClass(*relation.children.front());
    Group group{"Children: " + relation.name, {}};
    switch (relation.form) {
    case Relation::Form::Plain:
        add(group, Plain, words);
        if (relation.findsByName())
            add(group, Named, words);
        break;
    case Relation::Form::Single:
        group.title = "Child: " + relation.name;
        // A relation Shape with the children A and B gets SetShape and GetShape for DVQ_A, the
        // same two for DVQ_B, and GetShapeType once at the end. The overloads differ only in the
        // class of their argument.
        for (const Type* child : relation.children) {
            words["Child"] = concreteClass(*child);
            add(group, Single, words);
        }
        if (relation.children.size() > 1)
            add(group, OfSeveralTypes, words);
        break;
    case Relation::Form::Indexed:
        group.title += ", by position";
        add(group, Indexed, words);
        break;
    case Relation::Form::FirstEnd:
    case Relation::Form::SecondEnd:
        group.title = "Linked through " + relation.link->name + ": " + relation.name;
        words["Link"] = concreteClass(*relation.link);
        add(group, Linked, words);
        break;
    }
    if (relation.hasCollection()) {
        group.collectionName = "c" + relation.name + "Collection";
        group.collection =
            "sdb::ChildCollection<" + generatedClass(*relation.children.front()) + ", " + schemaId(relation) + ">";
    }
    return group;
}

void addParent(Group& group, const Type& type, const Parent& parent)
{
    Words words = {{"Getter", parent.getter}, {"Item", parent.item}, {"id", schemaId(*parent.relation)}};
    // A parent of any type has no class to fill in. It is done here, so it gets no ExcludeFrom
    // either.
    if (!parent.type)
        return add(group, AnyParents, words);
    words["Parent"] = concreteClass(*parent.type);
    add(group, parent.relation->link == &type ? LinkEnds : Parents, words);
    // A child with a position can also leave its parent, under the name of the item rather than
    // that of the getter.
    if (parent.relation->form == Relation::Form::Indexed)
        add(group, IndexedParents, words);
}

} // namespace

Operation filledIn(Operation operation, const Words& words)
{
    // The note and the comment are passed on as they are, so words in braces may stand only in
    // these three.
    for (std::string* text : {&operation.result, &operation.signature, &operation.body})
        *text = filledIn(*text, words);
    return operation;
}

std::vector<Group> operations(const Type& type)
{
    std::vector<Group> groups = {accessors(type, false)};
    for (const Relation* relation : type.relations())
        if (relation->hasOperations())
            groups.push_back(ofRelation(*relation));
    Group parents{"Parents", {}};
    for (const Parent& parent : type.parents)
        if (!parent.relation->isSecondEndOf(type))
            addParent(parents, type, parent);
    groups.push_back(parents);
    // The accessors come in two groups because a group is virtual as a whole or not at all.
    groups.push_back(accessors(type, true));
    // A type may have no parents or no accessors of one kind; without this, a title would stand
    // alone in the class.
    std::erase_if(groups, [](const Group& group) { return group.operations.empty(); });
    return groups;
}

} // namespace generator
