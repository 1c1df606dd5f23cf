#pragma once

#include <set>
#include <tuple>
#include <vector>

namespace qor_ns::SDBAIF {

class iDBObject;

// Clients fill the lists of parents and links that an object can have several of, and do so again in each session. What
// users take out of them has to stay out, so a design keeps it as long as both are there.
class TakenOut {
public:
    // The list is told by the number of its relation.
    void Enter(iDBObject& object, int list, iDBObject& other);
    void Leave(iDBObject& either);

    // In no order. Some may be in the list again by now.
    std::vector<iDBObject*> Of(iDBObject& object, int list) const;
    // The objects from whose lists the other one has been taken.
    std::vector<iDBObject*> From(iDBObject& other, int list) const { return Of(other, -list); }

private:
    std::set<std::tuple<iDBObject*, int, iDBObject*>> m_all; // each twice, from both sides
};

} // namespace qor_ns::SDBAIF
