#pragma once

#include "platform/database/handle.h"

#include <vector>

class DVQ_Database;

namespace sdb {

// The copper of a board as areas: one for each connected piece that the conductive shapes and the plane data of a net
// make on a layer, without the antipads there. Copper without a net goes to a net that is made for it.
class CopperAreas {
public:
    // The areas of the last time go first, unless they have been given a name.
    void Build(DVQ_Database& database);

private:
    void DeleteUnnamed();

    std::vector<SYSDB::External::cHandle> m_areas;
};

} // namespace sdb
