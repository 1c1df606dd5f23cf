/*
 * Looks up types, properties and relations in the constant tables, and tells a database how to
 * keep the relations. The lookups are linear and return pointers into the tables, which nobody has
 * to free. Declare must run after the schema ids have their numbers; it goes through all types
 * first to collect what children say about their relations, then declares each relation from its
 * parent's side.
 */
#include "schema/common/facts.h"

#include "platform/database/object.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <unordered_set>

namespace sdb {

// Names are compared by their text, and the first match wins.
template <class Facts> static const Facts* Find(std::span<const Facts> facts, std::string_view name)
{
    const auto found = std::ranges::find(facts, name, &Facts::name);
    return found == facts.end() ? nullptr : &*found;
}

const PropertyFacts* TypeFacts::Property(std::string_view sought) const
{
    return Find(properties, sought);
}

std::int16_t TypeFacts::CodeOf(std::string_view sought) const
{
    const PropertyFacts* const property = Property(sought);
    // A property that exists but isn't exchanged has the code -1 and throws just like a missing
    // one.
    if (!property || property->code == -1)
        throw std::invalid_argument(std::string(name) + " has no code for a property '" + std::string(sought) + "'");
    return property->code;
}

const ChildFacts* TypeFacts::Child(std::string_view relation) const
{
    return Find(children, relation);
}

const TypeFacts* TypeOf(int id)
{
    const auto type = std::ranges::find(AllTypes, id, [](const TypeFacts* each) { return each->id->id; });
    // A negative id gives null even if a type's own id holds that very number.
    return id < 0 || type == AllTypes.end() ? nullptr : *type;
}

void Declare(qor_ns::SDBAIF::iDatabase& database)
{
    std::unordered_set<const DBUID*> ofOwners, ofQualifiers;
    for (const TypeFacts* type : AllTypes)
        for (const ParentFacts& parent : type->parents)
            if (parent.isOwner)
                ofOwners.insert(parent.relation);
    // Properties without a qualifier put a null into the set, which no relation with an id
    // matches.
    for (const TypeFacts* type : AllTypes)
        for (const PropertyFacts& property : type->properties)
            ofQualifiers.insert(property.qualifier);
    // A relation that qualifies names thus counts as an owner's, too.
    ofOwners.insert(ofQualifiers.begin(), ofQualifiers.end());
    for (const TypeFacts* type : AllTypes) {
        // Parent facts name the first of several joined relations. If B is joined with A, `within`
        // for B is therefore looked up under A. Both ends of a link report the same `firstEnd`:
        // the first its own id, the second its farEnd.
        for (const ChildFacts& relation : type->children)
            database.DeclareRelation(
                relation.id, {.parentType = type->id,
                              .shared = relation.isShared,
                              .owned = relation.isOwned,
                              .positioned = relation.form == ChildFacts::Form::Indexed,
                              .telling = relation.isTelling,
                              .naming = ofQualifiers.contains(relation.id),
                              .within = ofOwners.contains(relation.joinedWith ? relation.joinedWith : relation.id),
                              .joinedWith = relation.joinedWith,
                              .firstEnd = relation.form == ChildFacts::Form::SecondEnd ? relation.farEnd
                                          : relation.link                              ? relation.id
                                                                                       : nullptr,
                              .moved = relation.moved});
        // A type may lack any of these properties, and one that has an item in storage isn't
        // declared transient.
        for (const char* name : {"Selected", "Highlighted", "SdvqClientId"})
            if (const PropertyFacts* property = type->Property(name); property && !property->hasItem)
                database.DeclareTransient(property->id);
    }
}

} // namespace sdb
