#pragma once

#include "platform/database/store/index.h"

#include <map>
#include <string>

namespace qor_ns::SDBAIF {

class Relation;

// Finds the objects of one type by the names that clients know. Only those that somebody else has renamed are listed:
// the others bear their names.
class ClientNames {
public:
    explicit ClientNames(Population& population) : m_population(population) {}

    bool IsEmpty() const { return m_isWhole && m_renamed.empty(); }
    // Null for a name that clients don't know.
    Object* Find(std::string_view name);
    Object* FindChild(const Relation& relation, Object& parent, std::string_view name);

    // To be called after an object has got a client's name, and before it loses it. Without one nothing happens.
    void Enter(const Object& object);
    void Leave(const Object& object);

private:
    using Bearers = Index<ByName>::Bearers;

    const Bearers* RenamedFrom(std::string_view name);

    Population& m_population;
    std::map<std::string, Bearers, std::less<>> m_renamed;
    bool m_isWhole = true; // or else there was no memory, and the next search lists them anew
};

} // namespace qor_ns::SDBAIF
