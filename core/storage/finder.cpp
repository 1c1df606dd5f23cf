/*
 * Tells which owner an item names for its object, and works off what a load has postponed.
 */
#include "core/storage/finder.h"

#include "schema/common/storage/relations.h"

namespace sdb {

std::optional<Reference> ItemFinder::OwnerIn(const StorageTable& table, iStorageItem& item)
{
    const ItemPath path(table, item.ViewName());
    for (const StorageTable::Entry& entry : table.owners)
        if (const iStorageItem* const child = entry.item.empty() ? nullptr : item.GetChild(entry.item.data())) {
            // A child that yields no owner doesn't end the search.
            if (auto owner = ParentIn(entry, *child))
                return owner;
        } else if (path.owner && table.OwnerOfType(path.owner->type) == &entry) {
            return path.owner;
        }
    return {};
}

void ItemFinder::CatchUp()
{
    while (!m_postponed.empty()) {
        const std::function<void()> work = std::move(m_postponed.front());
        // Off the queue before it runs, as the work may postpone more.
        m_postponed.pop_front();
        work();
    }
}

} // namespace sdb
