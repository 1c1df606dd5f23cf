#include "platform/database/taken_out.h"

#include "platform/database/author.h"

#include <algorithm>
#include <sstream>

namespace qor_ns::SDBAIF {

void NoteTakenOut(iDBObject& object, const DBUID& list, const iDBObject& other)
{
    std::int64_t uid;
    if (!other.GetUID(uid) || std::ranges::count(TakenOutOf(object, list), uid))
        return;
    SYS_String all;
    object.GetProp(&TakenOutID(), all);
    object.SetProp(&TakenOutID(), all + std::to_string(list.id) + ' ' + std::to_string(uid) + ' ');
}

std::vector<std::int64_t> TakenOutOf(const iDBObject& object, const DBUID& list)
{
    SYS_String all;
    object.GetProp(&TakenOutID(), all);
    std::istringstream text(all);
    std::vector<std::int64_t> uids;
    std::int64_t uid;
    for (int id; text >> id >> uid;)
        if (id == list.id)
            uids.push_back(uid);
    return uids;
}

} // namespace qor_ns::SDBAIF
