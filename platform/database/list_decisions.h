#pragma once

#include <set>
#include <tuple>
#include <vector>

namespace qor_ns::SDBAIF {

class iDBObject;

// Clients fill the lists of parents and links that an object can have several of, and do so again in each session. So a
// design keeps which members users have put in or taken out, as long as both objects are there.
class ListDecisions {
public:
    // The list is told by the number of its relation.
    void Enter(iDBObject& object, int list, iDBObject& other);
    // By the present author. What a client puts in is its own from then on.
    void OnPutIn(iDBObject& object, int list, iDBObject& other);
    void Forget(iDBObject& either);

    bool Has(iDBObject& object, int list, iDBObject& other) const { return m_all.contains({&object, list, &other}); }
    // In no order, the same ones whether they are in or out by now.
    std::vector<iDBObject*> Of(iDBObject& object, int list) const;
    // The objects in whose lists users have put the other one, or from which they have taken it.
    std::vector<iDBObject*> About(iDBObject& other, int list) const { return Of(other, -list); }

private:
    std::set<std::tuple<iDBObject*, int, iDBObject*>> m_all; // each twice, from both sides
};

} // namespace qor_ns::SDBAIF
