#pragma once

#include "platform/database/schema_id.h"

#include <cstdint>
#include <utility>

namespace qor_ns::SDBAIF {

// Who writes to a design decides what becomes modified.
enum class Author : std::uint8_t {
    Host,     // with its users: whatever it writes becomes modified
    Client,   // sends a design, or findings from within the host: whatever it writes over is no longer modified
    Library,  // completes what has been sent, and leaves alone what is modified
    Document, // is being loaded, and tells itself what is modified
    Nobody,   // a value merely follows from another one, as the number of a net's pins does, and isn't modified
};

// The time in which somebody is the author, on one thread.
class Authorship {
public:
    explicit Authorship(Author author) : m_former(std::exchange(s_present, author)) {}
    Authorship(const Authorship&) = delete;
    ~Authorship() { s_present = m_former; }

    static Author Present() { return s_present; }
    // The library completes a design as its client would have sent it.
    static bool CountsAsSent() { return s_present == Author::Client || s_present == Author::Library; }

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
