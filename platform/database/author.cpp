/*
 * Keeps the present author of each thread, which is Host until an Authorship changes it, and makes
 * each of the two note ids once, when first asked for.
 */
#include "platform/database/author.h"

#include "platform/database/store/schema.h"

namespace qor_ns::SDBAIF {

constinit thread_local Author Authorship::s_present = Author::Host;

static DBUID Note(const char* key)
{
    DBUID id{key};
    Schema::Number(id, true);
    Schema::DeclareNote(id.id);
    return id;
}

const DBUID& ClientNameID()
{
    static const DBUID id = Note("?Client\nName");
    return id;
}

const DBUID& ClientOwnerID()
{
    static const DBUID id = Note("?Client\nOwner");
    return id;
}

} // namespace qor_ns::SDBAIF
