#pragma once

#include "core/storage/item_path.h"

#include <deque>
#include <functional>
#include <list>

namespace sdb {

// An object whose new name may be that of another one until all has been read.
struct Renaming {
    SYSDB::External::cHandle object;
    const PropertyFacts& property;
    SYS_String name;
    const DBUID* qualifier; // the parent whose name belongs in front, if any
    SYS_String former = {};
    bool isRefused = false; // so far
};
using Renamings = std::list<Renaming>;

// Finds the objects that the items of one document speak of, as long as a load lasts.
class ItemFinder {
public:
    virtual ~ItemFinder() = default;

    // Null for one that the document says is deleted, unless it is still there.
    virtual iDBObject* Find(const Reference& reference, bool make = false) = 0;
    // Null when the document has none of the name.
    virtual iStorageItem* Item(const TypeFacts& type, const SYS_String& name) = 0;
    // Whether a relation names only objects that may still come. Until then, it stays as it is.
    virtual bool Waits(const StorageTable::Entry& /*relation*/, iStorageItem& /*child*/) { return false; }
    // Whether the document has nothing but what users have decided.
    virtual bool HasOnlyDecisions() const { return false; }
    // Whether what users have decided meanwhile counts more than what the document says.
    virtual bool IsLate() const { return false; }
    bool Spares(const Handle& object, const DBUID* id) const { return IsLate() && object.IsModified(id); }

    // What can't be done yet, since another object stands in the way until its item has been read. All of it is tried
    // again at the end of the section, in order.
    void Postpone(std::function<void()> work) { m_postponed.push_back(std::move(work)); }
    void CatchUp()
    {
        while (!m_postponed.empty()) {
            const std::function<void()> work = std::move(m_postponed.front());
            m_postponed.pop_front();
            work();
        }
    }

    Renamings renamings;

private:
    std::deque<std::function<void()>> m_postponed;
};

} // namespace sdb
