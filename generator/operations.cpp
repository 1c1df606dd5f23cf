#include "generator/operations.h"

#include "generator/words.h"

#include <algorithm>

namespace generator {

namespace {

bool isIndexed(const Property& property)
{
    return property.kind == Kind::Points || property.kind == Kind::Ints;
}

std::string readStored(const Type& type, const Property& property)
{
    const std::string value = valueType(property);
    std::string arguments = schemaId(type, property);
    if (const std::string initial = initialValue(property); !initial.empty())
        arguments += ", " + initial;
    else if (isIndexed(property))
        arguments += ", " + value + "()";
    if (isIndexed(property))
        arguments += ", index";
    return "return Read<" + value + ">(" + arguments + ");";
}

Operation getter(const Type& type, const Property& property)
{
    Operation get{valueType(property), property.getter + (isIndexed(property) ? "(int index) const" : "() const"), {}};
    get.isOverride = property.name == "Name";
    get.isInline = property.storage != Property::Storage::Kept;
    get.body = get.isInline ? "return {};" : readStored(type, property);
    if (const std::string initial = initialValue(property); !initial.empty())
        get.note = initial.substr(initial.rfind(':') + 1) + " unless set";
    return get;
}

Operation setter(const Type& type, const Property& property)
{
    const std::string name = "Set" + property.name;
    const std::string value = "const " + valueType(property) + "&";
    if (property.storage == Property::Storage::Ignored)
        return {.result = "bool", .signature = name + "(" + value + ")", .body = "return true;", .isInline = true};
    return {"bool", name + "(" + value + (isIndexed(property) ? " value, int index)" : " value)"),
            "return Write(" + schemaId(type, property) + (isIndexed(property) ? ", value, index);" : ", value);")};
}

// The getter of a name is virtual in every type, and so stands with the others that aren't the type's own.
Group accessors(const Type& type, bool areVirtual)
{
    Group group{areVirtual ? "Properties that a derived handle may answer otherwise" : "Properties", {}};
    group.isVirtual = areVirtual;
    for (const Property& property : type.properties) {
        const bool isName = property.name == "Name";
        if ((property.isVirtual && !isName) == areVirtual)
            group.operations.push_back(getter(type, property));
        if (property.isVirtual == areVirtual && property.storage != Property::Storage::Computed)
            group.operations.push_back(setter(type, property));
    }
    return group;
}

void addPlain(Group& group, const Relation& relation)
{
    const Type& type = *relation.children.front();
    const std::string& name = relation.name;
    const std::string child = concreteClass(type);
    const std::string id = schemaId(relation);
    group.operations = {
        {"void", "Include" + name + "(" + child + "& child)", "AddChild(" + id + ", child);"},
        {"void", "Exclude" + name + "(" + child + "& child)", "TakeChild(" + id + ", child);"},
        {"bool", "Is" + name + "Included(const " + child + "& child) const", "return HasChild(" + id + ", child);"},
        {"std::int64_t", "Get" + name + "Count() const", "return CountChildren(" + id + ");"},
        {"bool", "GetNext" + name + "(" + child + "* child) const", "return NextChild(" + id + ", child);"},
    };
    if (relation.findsByName())
        group.operations.push_back({"bool", "Get" + name + "ByName(" + child + "* child, const char* name) const",
                                    "return ChildByName(" + id + ", child, name);"});
}

void addIndexed(Group& group, const Relation& relation)
{
    const std::string& name = relation.name;
    const std::string child = concreteClass(*relation.children.front());
    const std::string id = schemaId(relation);
    group.operations = {
        {"bool", "Include" + name + "(" + child + "& child, std::uint64_t position)",
         "return PutChild(" + id + ", child, position);"},
        {"bool", "Exclude" + name + "(" + child + "& child)", "return TakePlaced(" + id + ", child);"},
        {"bool", "Exclude" + name + "(std::uint64_t position)", "return TakeChildAt(" + id + ", position);"},
        {"bool", "GetChild" + name + "(" + child + "* child, std::uint64_t position) const",
         "return ChildAt(" + id + ", child, position);"},
        {"std::int64_t", "Get" + name + "Count() const", "return CountChildren(" + id + ");"},
        {"bool", "GetNext" + name + "(" + child + "* child) const", "return NextPlaced(" + id + ", child);"},
    };
}

void addSingle(Group& group, const Relation& relation)
{
    const std::string& name = relation.name;
    const std::string id = schemaId(relation);
    for (const Type* type : relation.children) {
        group.operations.push_back(
            {"bool", "Set" + name + "(" + concreteClass(*type) + "& child)", "return SetSingle(" + id + ", child);"});
        group.operations.push_back({"bool", "Get" + name + "(" + concreteClass(*type) + "* child) const",
                                    "return Single(" + id + ", child);"});
    }
    if (relation.children.size() > 1)
        group.operations.push_back({"int", "Get" + name + "Type() const", "return SingleType(" + id + ");"});
}

void addLinks(Group& group, const Relation& end)
{
    const std::string& name = end.name;
    const std::string other = concreteClass(*end.children.front());
    const std::string link = concreteClass(*end.link);
    const std::string links = linksName(end);
    group.operations = {
        {"void", "Include" + name + "(" + other + "& other, " + link + "* link = nullptr)",
         "AddLink(" + links + ", other, link);"},
        {"void", "Exclude" + name + "(" + link + "& link)", "TakeLink(link);"},
        {"void", "Exclude" + name + "(" + other + "& other)", "TakeLinkTo(" + links + ", other);"},
        {"void", "ExcludeAll" + name + "s()", "TakeAllLinks(" + links + ");"},
        {"bool", "Get" + name + "Link(const " + other + "& other, " + link + "* link) const",
         "return LinkTo(" + links + ", other, link);"},
        {"bool", "GetNext" + name + "(" + link + "* link) const", "return NextChild(" + links + ".near, link);"},
        {"bool", "GetNext" + name + "(" + other + "* other, " + link + "* link) const",
         "return NextLink(" + links + ", other, link);"},
        {"std::int64_t", "Get" + name + "Count() const", "return CountChildren(" + links + ".near);"},
    };
}

Group ofRelation(const Relation& relation)
{
    Group group{"Children: " + relation.name, {}};
    switch (relation.form) {
    case Relation::Form::Plain:
        addPlain(group, relation);
        break;
    case Relation::Form::Single:
        group.title = "Child: " + relation.name;
        addSingle(group, relation);
        break;
    case Relation::Form::Indexed:
        group.title += ", by position";
        addIndexed(group, relation);
        break;
    case Relation::Form::FirstEnd:
    case Relation::Form::SecondEnd:
        group.title = "Linked through " + relation.link->name + ": " + relation.name;
        addLinks(group, relation);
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
    const std::string id = schemaId(*parent.relation);
    const std::string get = "Get" + parent.getter;
    if (parent.type) {
        const std::string lookup = parent.relation->link == &type ? "End(" : "Parent(";
        group.operations.push_back({"bool", get + "(" + concreteClass(*parent.type) + "* parent) const",
                                    "return " + lookup + id + ", parent);"});
        if (parent.relation->form == Relation::Form::Indexed)
            group.operations.push_back({"void", "ExcludeFrom" + parent.item + "()", "LeaveParent(" + id + ");"});
        return;
    }
    group.operations.push_back({"bool", get + "(SYSDB::External::cInterface* parent) const",
                                "return Parent(" + id + ", parent);", "any type"});
    group.operations.push_back(
        {"bool", get + "Handle(SYSDB::External::cHandle& parent) const", "return Parent(" + id + ", &parent);"});
    group.operations.push_back({"int", get + "Type() const", "return ParentType(" + id + ");"});
}

} // namespace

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
    groups.push_back(accessors(type, true));
    std::erase_if(groups, [](const Group& group) { return group.operations.empty(); });
    return groups;
}

} // namespace generator
