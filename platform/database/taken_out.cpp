/*
 * Keeps in a property of each object which others were taken out of its lists, or which lists it
 * was taken out of. NoteTakenOut writes both sides, and TakenOutOf and TakenFrom each read one
 * back.
 */
#include "platform/database/taken_out.h"

#include "platform/database/author.h"

#include <algorithm>
#include <sstream>

namespace qor_ns::SDBAIF {

// The note is a text of pairs: the number of the list, negative on the other side, and the UID.
static std::vector<std::int64_t> Noted(const iDBObject& object, int list)
{
    SYS_String all;
    std::vector<std::int64_t> uids;
    if (!object.GetProp(&TakenOutID(), all))
        return uids;
    std::istringstream text(all);
    std::int64_t uid;
    // Reading ends at the first pair that isn't whole; the UIDs before it still count.
    for (int number; text >> number >> uid;)
        if (number == list)
            uids.push_back(uid);
    return uids;
}

static void Note(iDBObject& object, int list, const iDBObject& other)
{
    std::int64_t uid;
    // An object without a UID can't be noted, so one side may be noted without the other.
    if (!other.GetUID(uid) || std::ranges::count(Noted(object, list), uid))
        return;
    SYS_String all;
    object.GetProp(&TakenOutID(), all);
    // The closing space parts this pair from the next: "5 70 " grows to "5 70 7 71 ".
    object.SetProp(&TakenOutID(), all + std::to_string(list) + ' ' + std::to_string(uid) + ' ');
}

void NoteTakenOut(iDBObject& object, const DBUID& list, iDBObject& other)
{
    Note(object, list.id, other);
    Note(other, -list.id, object);
}

std::vector<std::int64_t> TakenOutOf(const iDBObject& object, const DBUID& list)
{
    return Noted(object, list.id);
}

std::vector<std::int64_t> TakenFrom(const iDBObject& other, const DBUID& list)
{
    return Noted(other, -list.id);
}

} // namespace qor_ns::SDBAIF
