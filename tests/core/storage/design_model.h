/*
 * Mirrors the content of a database in plain lists, so that tests can change or compare designs
 * without relying on the storage code's own bookkeeping. Loading a tree fills the database and
 * then rebuilds the model from it, with one entry for each edited object and one for each relation
 * between two objects. AsSaved removes from a copy what a save would leave out, and Text turns a
 * model into sorted lines, so equal content gives equal text whatever the order in the lists. The
 * entries hold raw pointers into the database and are valid only as long as its objects are.
 */
#pragma once

#include "core/exchange_database.h"
#include "core/storage/own_keys.h"
#include "platform/core/storage_tree.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/table.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <set>

// A design as two plain lists, for types and relations that stand for all the ways of being stored.
namespace design_model {

using namespace qor_ns;
using sdb::AnyHandle;
using sdb::ChildFacts;
using sdb::iDBObject;
using sdb::TypeFacts;
using SYSDB::External::cLoader;

// The types that are edited, each with one of its properties.
inline const std::map<std::string, const char*> Sorts = {
    {"AssemblyVariant", "Group"},  {"AttributeName", "Hidden"}, {"BeoComponent", "ReportedType"},
    {"BeoPin", "PadStackName"},    {"BeoVariant", nullptr},     {"CoupledElecNet", "CoupledLength"},
    {"ElecNetDiffPair", "Source"}, {"ElectricalNet", "Color"},  {"GoAttribute", "Value"},
    {"PhysicalNet", "NetType"},    {"PinPair", "PinPairType"},  {"RuleParam", "Value"},
};

// Both lookups are dereferenced unchecked, so the type and the name of the relation must exist in
// the schema tables. Child gives just the first type that the relation allows.
struct Relation {
    const TypeFacts& parent;
    const ChildFacts& facts;

    Relation(const char* type, const char* name) : parent(*sdb::TypeNamed(type)), facts(*parent.Child(name)) {}
    const TypeFacts& Child() const { return *facts.types[0]; }
};

inline const std::vector<Relation>& Relations()
{
    // Ties keep pointers to these elements, so the list is built once and must not change
    // afterwards.
    static const std::vector<Relation> relations = {
        {"BeoComponent", "BeoPin"},
        {"PhysicalNet", "BeoPin"},
        {"ElectricalNet", "BeoNet"},
        {"RuleParam", "RuleParam"},
        {"AssemblyVariant", "ChildVariant"},
        {"BeoComponent", "GoAttribute"},
        {"BeoPin", "GoAttribute"},
        {"AssemblyVariant", "GoAttribute"},
        {"PhysicalNet", "AttributeReference"},
        {"ElecNetDiffPair", "Net"},
        {"PinPair", "BeoPin"},
        {"BeoVariant", "BeoComponent"},
        {"AssemblyVariant", "BeoComponent"},
        {"ElectricalNet", "CoupledNet"},
    };
    return relations;
}

inline const TypeFacts& TypeOf(const iDBObject* object)
{
    // Callers compare the addresses of the result to tell types apart, so it has to be the table's
    // own entry and not a copy.
    return *sdb::TypeOf(object->GetTypeID()->id);
}

inline AnyHandle HandleOf(iDBObject* object)
{
    return {TypeOf(object), object};
}

inline std::string NameOf(iDBObject* object)
{
    return std::get<SYS_String>(HandleOf(object).GetValue(*TypeOf(object).Property("Name")));
}

inline const sdb::PropertyFacts* EditedProperty(const TypeFacts& type)
{
    // Throws for a type that Sorts doesn't list. A listed type without an edited property, such as
    // BeoVariant, gives null.
    const char* const name = Sorts.at(type.id->key);
    return name ? type.Property(name) : nullptr;
}

inline std::string TextOf(const sdb::Value& value)
{
    // Handles int and SYS_String, so 7 becomes "7"; a value of another kind makes std::get throw.
    const int* const number = std::get_if<int>(&value);
    return number ? std::to_string(*number) : std::string(std::get<SYS_String>(value));
}

// A snapshot taken at construction: later changes to the object don't reach it. The uid stays -1
// unless GetUID writes one, and a negative uid is read as having none.
struct Thing {
    iDBObject* object;
    std::string name;
    std::int64_t uid = -1;
    std::string value;
    std::string shape;

    explicit Thing(iDBObject* read) : object(read), name(NameOf(read))
    {
        object->GetUID(uid);
        if (const sdb::PropertyFacts* property = EditedProperty(TypeOf(object)))
            value = TextOf(HandleOf(object).GetValue(*property));
        // The geometry is written to a temporary tree just to get it as one string that can be
        // compared.
        const SCL::cStorageTree tree;
        cLoader::SaveGeometry(tree.GetRoot(), HandleOf(object));
        shape = tree.GetRoot()->GetStringAttribute("shape");
    }
};

// One parent and one child in a relation. Where the relation is kept by an object of its own, link
// points to that object; otherwise it is null.
struct Tie {
    const Relation* relation;
    iDBObject* parent;
    iDBObject* child;
    // For an indexed relation 1 if the child stands at index 1, else 0; -1 for the other forms.
    int position = -1;
    iDBObject* link = nullptr;
};

// The content of a design. The ties of a child stand in the order of its parents.
struct Model {
    std::vector<Thing> things;
    std::vector<Tie> ties;

    Thing* Find(const iDBObject* object)
    {
        // The result points into the vector, so adding or removing things invalidates it. It is
        // null for objects that the model doesn't list.
        const auto thing = std::ranges::find(things, object, &Thing::object);
        return thing == things.end() ? nullptr : &*thing;
    }

    // Links go with either end.
    void Remove(const iDBObject* object, bool namedLinksStay = false)
    {
        const auto isOfObject = [&](const Tie& tie) {
            return tie.parent == object || tie.child == object || tie.link == object;
        };
        // Has to run before the ties are erased, since they alone tell which links belong to the
        // object. With namedLinksStay a link that has a name keeps its entry and loses just the
        // tie.
        for (const Tie& tie : ties)
            std::erase_if(things, [&](const Thing& thing) {
                return isOfObject(tie) && thing.object == tie.link && !(namedLinksStay && !thing.name.empty());
            });
        std::erase_if(ties, isOfObject);
        std::erase_if(things, [&](const Thing& thing) { return thing.object == object; });
    }

    // Objects without a name aren't saved, but a link is with its ends.
    Model AsSaved() const
    {
        Model saved = *this;
        // Walks the original lists while removing from the copy, so the loop isn't disturbed. A
        // nameless link is skipped here and goes only if one of its ends does.
        for (const Thing& thing : things)
            if (thing.name.empty() && std::ranges::find(ties, thing.object, &Tie::link) == ties.end())
                saved.Remove(thing.object, true);
        return saved;
    }
};

struct Design {
    DVQ_Database database{SDBAIF::CreateDatabase().get()};
    Model model;
    // Set for a document of decisions. It changes both how Id names objects and which attributes
    // AsSaved leaves out.
    bool goesByKeys = false;

    Design() { database.SetGeomStackup("Main", 1); }

    std::vector<iDBObject*> All(const TypeFacts& type) const
    {
        std::vector<iDBObject*> objects;
        for (AnyHandle object(type, nullptr); object.GetNext(&database);)
            objects.push_back(object.GetHandle());
        return objects;
    }

    // The model is then what the database holds.
    void Load(SCL::cStorageTree& tree)
    {
        database.Load(tree.GetRoot());
        // Rebuilt from the whole database rather than from the tree, because entries from before
        // the load may point to objects that are gone.
        model = {};
        for (const auto& [type, property] : Sorts)
            for (iDBObject* object : All(*sdb::TypeNamed(type)))
                model.things.emplace_back(object);
        // Goes from the held object up to its parents until GetParentAt gives null, which puts the
        // ties of a child in the order of its parents. In a relation with a link the held object
        // is the link, and the child is found at its far end. Without one, parents of another type
        // are passed over: an attribute of a pin must not count for the relation of components,
        // which has the same name.
        for (const Relation& relation : Relations())
            for (iDBObject* held : All(relation.facts.link ? *relation.facts.link : relation.Child()))
                for (int i = 0; iDBObject* parent = held->GetParentAt(relation.facts.id, i); ++i)
                    if (relation.facts.link)
                        model.ties.push_back({&relation, parent, held->GetParent(relation.facts.farEnd), -1, held});
                    else if (&TypeOf(parent) == &relation.parent)
                        model.ties.push_back({&relation, parent, held, PositionOf(relation, *parent, held)});
    }

    static int PositionOf(const Relation& relation, const iDBObject& parent, const iDBObject* child)
    {
        return relation.facts.form == ChildFacts::Form::Indexed ? parent.GetChild(relation.facts.id, 1) == child : -1;
    }

    // Whether an attribute is left out with its owner depends on what is inherited, which the model doesn't know. In
    // decisions, nothing is.
    Model AsSaved()
    {
        Model saved = model.AsSaved();
        // Removing a nameless owner drops its ties but leaves its attributes in the list, so they
        // are removed here. One with a uid of 0 or more stays. Find is used unchecked, which holds
        // because the attributes and their owners are all types in Sorts.
        for (const Tie& tie : model.ties)
            if (tie.relation->facts.name == std::string("GoAttribute") && model.Find(tie.parent)->name.empty() &&
                model.Find(tie.child)->uid < 0 && (goesByKeys || Item(tie.child).empty()))
                saved.Remove(tie.child);
        return saved;
    }

    std::string Item(iDBObject* object)
    {
        return sdb::StorageLoader(&database, TypeOf(object)).GetObjectId(HandleOf(object));
    }

    // Objects are told apart by their items, or in a document of decisions by their keys.
    std::string Id(iDBObject* object)
    {
        const std::string item = Item(object);
        // An object with an empty item keeps the empty text even when keys are used. PrintToString
        // adds quotes and escapes line breaks, so an id that contains them doesn't split a line.
        return TypeOf(object).name +
               testing::PrintToString(goesByKeys && !item.empty() ? std::string(sdb::KeyOf(*object)) : item);
    }

    std::string Text(Model shown)
    {
        const auto contents = [](const Thing* thing) {
            return !thing ? ""
                          : testing::PrintToString(std::tuple(thing->name, thing->uid, thing->value, thing->shape));
        };
        // A multiset sorts the lines but keeps duplicates, so two objects that look the same still
        // differ from one.
        std::multiset<std::string> lines;
        for (const Thing& thing : shown.things)
            lines.insert(Id(thing.object) + contents(&thing));
        std::set<std::pair<const Relation*, iDBObject*>> placed;
        for (const Tie& tie : shown.ties) {
            // Of the order of parents, only the first is shown, and only for shared relations.
            // With parents P, Q and R, swapping Q and R leaves the text as it was, while moving Q
            // to the front changes it.
            const bool isFirst = tie.relation->facts.isShared && placed.emplace(tie.relation, tie.child).second;
            lines.insert(Id(tie.parent) + ' ' + tie.relation->facts.name + ' ' + Id(tie.child) + " at " +
                         std::to_string(tie.position) + (isFirst ? " first" : "") + contents(shown.Find(tie.link)));
        }
        std::string text;
        for (const std::string& line : lines)
            text += line + '\n';
        return text;
    }
};

} // namespace design_model
