#include "schema/common/collection.h"

#include "core/database.h"
#include "platform/utility/name_compare.h"

namespace sdb {

std::int64_t CountOf(const TypeFacts& type, const SDB_Database* database)
{
    return database ? database->GetCount(type.id) : 0;
}

int CompareNames(const void* a, const void* b)
{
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
    : m_container(new SYSDB::External::cDBContainer(parent, &relation))
{
    Load(attached);
}

} // namespace sdb
