#include "platform/database/author.h"

#include "platform/database/store/schema.h"

namespace qor_ns::SDBAIF {

constinit thread_local Author Authorship::s_present = Author::Host;

const DBUID& ClientNameID()
{
    static const DBUID id = [] {
        DBUID numbered{"?Client\nName"};
        Schema::Number(numbered, true);
        Schema::DeclareTransient(numbered.id);
        return numbered;
    }();
    return id;
}

} // namespace qor_ns::SDBAIF
