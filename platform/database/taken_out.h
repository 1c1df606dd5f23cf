#pragma once

#include "platform/database/object.h"

#include <vector>

// Clients fill the lists of parents and links that an object can have several of, and do so again in each session. What
// users take out of them has to stay out, so both sides note it while the program runs.
namespace qor_ns::SDBAIF {

void NoteTakenOut(iDBObject& object, const DBUID& list, iDBObject& other);
// The UIDs of the others, whether they are there again by now or not.
std::vector<std::int64_t> TakenOutOf(const iDBObject& object, const DBUID& list);
// Those of the objects from whose lists the other one has been taken.
std::vector<std::int64_t> TakenFrom(const iDBObject& other, const DBUID& list);

} // namespace qor_ns::SDBAIF
