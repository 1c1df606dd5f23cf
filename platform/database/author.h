#pragma once

#include "platform/database/schema_id.h"

#include <cstdint>
#include <utility>

namespace qor_ns::SDBAIF {

// Who writes to a design: this host with its users; a client that sends one; the library, when it completes what has
// been sent; or a document that is being loaded, whose items tell what is modified.
enum class Author : std::uint8_t { Host, Client, Library, Document };

// The time in which somebody is the author, on one thread. Only what the host writes becomes modified. What a client
// writes over it no longer is, and the library leaves it as it is.
class Authorship {
public:
    explicit Authorship(Author author) : m_former(std::exchange(s_present, author)) {}
    Authorship(const Authorship&) = delete;
    ~Authorship() { s_present = m_former; }

    static Author Present() { return s_present; }
    // What the library completes counts as sent.
    static bool IsForClients() { return s_present == Author::Client || s_present == Author::Library; }

private:
    // Each write asks for it: this model reads it without a call, also in a shared library.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local Author s_present;

    const Author m_former;
};

// Properties of all types, by which clients know an object that somebody else has renamed or moved: its name; and the
// UID of the parent within which that counts, with the number of the parent's type or NoOwner at index 1. For an object
// that they don't name it is NoName.
const DBUID& ClientNameID();
const DBUID& ClientOwnerID();
inline constexpr char NoName[] = "\n";
inline constexpr int NoOwner = -1;

} // namespace qor_ns::SDBAIF
