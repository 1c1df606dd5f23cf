#pragma once

#include "platform/database/schema_id.h"

#include <cstdint>
#include <utility>

namespace qor_ns::SDBAIF {

// Who writes to a design: this host with its users; a client that sends one, or the library with what it derives from
// that; or a document that is being loaded, whose items tell what is modified.
enum class Author : std::uint8_t { Host, Client, Document };

// The time in which somebody is the author, on one thread. Only what the host writes becomes modified, and what a
// client writes over it no longer is.
class Authorship {
public:
    explicit Authorship(Author author) : m_former(std::exchange(s_present, author)) {}
    Authorship(const Authorship&) = delete;
    ~Authorship() { s_present = m_former; }

    static Author Present() { return s_present; }

private:
    // Each write asks for it: this model reads it without a call, also in a shared library.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local Author s_present;

    const Author m_former;
};

// A property of all types: the name by which clients know an object that somebody else has renamed.
const DBUID& ClientNameID();

} // namespace qor_ns::SDBAIF
