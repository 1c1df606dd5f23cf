/*
 * Answers questions about types and relations from the tables of type facts, which are searched by
 * an id's number, not by its address. TypeOf and RelationOf do the searching for the methods of
 * the database, and a null id or one that they don't find gives null. Only GetRelationshipChildID
 * asks the object beneath before it turns to the tables.
 */
#include "core/database.h"
#include "schema/common/collection.h"
#include "schema/common/handle.h"
#include "schema/common/property_node.h"

#include <algorithm>

using namespace qor_ns;
using sdb::ChildFacts;
using sdb::ParentFacts;
using sdb::TypeFacts;

namespace {

using SDBAIF::DBUID;

// An id that has no number is nothing's.
const TypeFacts* TypeOf(const DBUID* id)
{
    return id && id->id >= 0 ? sdb::TypeOf(id->id) : nullptr;
}

struct Relation {
    const TypeFacts* parent = nullptr;
    const ChildFacts* facts = nullptr;
};

// The second end of a link is no relation of its own.
Relation RelationOf(const DBUID* id)
{
    // A linear search through all types, whose order decides if a number occurs twice. What it
    // returns points into the tables themselves.
    if (id && id->id >= 0)
        for (const TypeFacts* type : sdb::AllTypes)
            for (const ChildFacts& relation : type->children)
                if (relation.id->id == id->id && relation.form != ChildFacts::Form::SecondEnd)
                    return {type, &relation};
    return {};
}

bool ReadsParent(const TypeFacts& child, const ChildFacts& relation)
{
    // Addresses can be compared here, as the relation comes from the tables too and not from a
    // caller.
    return std::ranges::any_of(
        child.parents, [&](const ParentFacts& parent) { return parent.type && parent.relation == relation.id; });
}

} // namespace

SCC_PropNode* SDB_Database::GetPropList(const DBUID* type) const
{
    const TypeFacts* const facts = TypeOf(type);
    return facts ? sdb::PropertyNodes(*facts) : nullptr;
}

const DBUID* SDB_Database::GetSelectionPropId(const DBUID* type) const
{
    const TypeFacts* const facts = TypeOf(type);
    return facts ? facts->Property("Selected")->id : nullptr;
}

const DBUID* SDB_Database::GetHighlightPropId(const DBUID* type) const
{
    const TypeFacts* const facts = TypeOf(type);
    return facts ? facts->Property("Highlighted")->id : nullptr;
}

const DBUID* SDB_Database::GetRelationshipParentID(const DBUID* relation) const
{
    const TypeFacts* const parent = RelationOf(relation).parent;
    return parent ? parent->id : nullptr;
}

const DBUID* SDB_Database::GetRelationshipChildID(const DBUID* relation) const
{
    if (const DBUID* child = GetObject() ? GetObject()->GetRelationshipChildID(relation) : nullptr)
        return child;
    const ChildFacts* const facts = RelationOf(relation).facts;
    // With several types of children, or none, there is no single id to give.
    if (!facts || facts->types.size() != 1)
        return nullptr;
    const TypeFacts& child = *facts->types.front();
    return facts->link || ReadsParent(child, *facts) ? child.id : nullptr;
}

SCL::cCollection* SDB_Database::CreateSelector(const DBUID* type)
{
    const TypeFacts* const facts = TypeOf(type);
    // The caller gets a new collection, made with the id from the tables instead of the pointer
    // that it passed.
    return facts ? new sdb::OwnCollection(this, *facts->id, true) : nullptr;
}

SYSDB::External::cInterface* SDB_Database::GetInterface(const DBUID* type)
{
    const TypeFacts* const facts = TypeOf(type);
    return facts ? facts->makeHandle() : nullptr;
}

void SDB_Database::DeleteInterface(SYSDB::External::cInterface* handle)
{
    delete handle;
}
