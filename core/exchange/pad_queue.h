#pragma once

#include "platform/database/handle.h"

#include <list>
#include <unordered_map>

namespace sdb {

// The pads that wait for their deletion, each once. One that is deleted meanwhile waits no longer.
class PadQueue {
public:
    using Pad = qor_ns::SDBAIF::iDBObject;

    // A pad that waits already keeps its place.
    void Add(Pad* pad);
    void Remove(const Pad* pad);
    // In the order in which they came. Whoever hears of a deletion may still add and remove others.
    void DeleteAll();

private:
    struct Entry {
        const Pad* address; // by now it may be that of another pad
        SYSDB::External::cHandle pad;
    };

    std::list<Entry> m_entries;
    std::unordered_map<const Pad*, std::list<Entry>::iterator> m_byAddress;
};

} // namespace sdb
