/*
 * Backs the live collections of database objects, with their counts and the comparison by name. An
 * OwnCollection makes a checked container over a parent and a relation, and either attaches to it
 * or stays empty. Given a database, it takes the root object as the parent.
 */
#include "schema/common/collection.h"

#include "core/database.h"
#include "platform/utility/name_compare.h"
#include "schema/common/any_handle.h"

#include <algorithm>

namespace sdb {

namespace {

// The database would include an object of any type, and the parent's handle would then hand it out as one of its own.
class CheckedContainer : public SYSDB::External::cDBContainer {
public:
    CheckedContainer(iDBObject* parent, const DBUID& relation) : cDBContainer(parent, &relation)
    {
        // Without a parent, or where its type doesn't list the relation, m_types stays empty and
        // AddHandle refuses every object.
        const DBUID* const id = parent ? parent->GetTypeID() : nullptr;
        if (const TypeFacts* type = id ? TypeOf(id->id) : nullptr)
            for (const ChildFacts& children : type->children)
                if (children.id->id == relation.id)
                    m_types = children.types;
    }

    bool AddHandle(void* object) override
    {
        // The empty handle is there just to ask whether its type accepts the object; one matching
        // type is enough.
        const auto isOfType = [&](const TypeFacts* type) { return AnyHandle(*type, nullptr).Reach(object); };
        return std::ranges::any_of(m_types, isOfType) && cDBContainer::AddHandle(object);
    }

private:
    std::span<const TypeFacts* const> m_types;
};

} // namespace

std::int64_t CountOf(const TypeFacts& type, const SDB_Database* database)
{
    return database ? database->GetCount(type.id) : 0;
}

int CompareNames(const void* a, const void* b)
{
    // Both names start empty, so a null object compares like one without a name.
    SYS_String first, second;
    if (a)
        static_cast<const iDBObject*>(a)->GetName(first);
    if (b)
        static_cast<const iDBObject*>(b)->GetName(second);
    return qor_ns::_tcsnumcmp(first, second);
}

OwnCollection::OwnCollection(const SDB_Database* database, const DBUID& type, bool attached)
    : OwnCollection(RootOf(database), type, attached)
{
}

OwnCollection::OwnCollection(iDBObject* parent, const DBUID& relation, bool attached)
    : m_container(new CheckedContainer(parent, relation))
{
    Load(attached);
}

} // namespace sdb
