#pragma once

#include "core/storage/object_item.h"

#include <unordered_map>

namespace sdb {

// Gives each object that the host has made its key: the path that it has when it is first saved, with a number behind
// the name where another one of the type has had that.
class OwnKeys {
public:
    // Those that a document tells, whether their objects are there, wait or were deleted.
    void Learn(iStorageItem& root);
    void GiveAll(const qor_ns::SDBAIF::iDatabase& design);
    // Empty for what clients have sent, and while there is no name.
    SYS_String Give(iDBObject& object);
    void Clear() { m_taken.clear(); }

private:
    std::string PathOf(iDBObject& object);

    // By type, each with the number that a further bearer may get.
    std::unordered_map<const TypeFacts*, std::unordered_map<std::string, int>> m_taken;
};

} // namespace sdb
