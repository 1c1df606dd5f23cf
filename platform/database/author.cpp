#include "platform/database/author.h"

#include "platform/database/store/schema.h"

namespace qor_ns::SDBAIF {

constinit thread_local Author Authorship::s_present = Author::Host;

static DBUID Transient(const char* key)
{
    DBUID id{key};
    Schema::Number(id, true);
    Schema::DeclareTransient(id.id);
    return id;
}

const DBUID& ClientNameID()
{
    static const DBUID id = Transient("?Client\nName");
    return id;
}

const DBUID& ClientOwnerID()
{
    static const DBUID id = Transient("?Client\nOwner");
    return id;
}

} // namespace qor_ns::SDBAIF
