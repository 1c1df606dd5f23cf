#include "platform/database/author.h"

namespace qor_ns::SDBAIF {

constinit thread_local Author Authorship::s_present = Author::Host;

} // namespace qor_ns::SDBAIF
