/*
 * Keeps the order of waiting pads in a list, and finds them through a map from address to list
 * entry.
 */
#include "core/exchange/pad_queue.h"

namespace sdb {

void PadQueue::Add(Pad* pad)
{
    // An address may be used again. If the handle under it is no longer valid, the old entry goes
    // and the pad joins at the end.
    if (const auto known = m_byAddress.find(pad); known != m_byAddress.end() && known->second->pad.IsValid())
        return;
    Remove(pad);
    const auto entry = m_entries.emplace(m_entries.end());
    entry->address = pad;
    entry->pad.SetHandle(pad);
    m_byAddress.emplace(pad, entry);
}

void PadQueue::Remove(const Pad* pad)
{
    if (const auto known = m_byAddress.extract(pad))
        m_entries.erase(known.mapped());
}

void PadQueue::DeleteAll()
{
    while (!m_entries.empty()) {
        Pad* const pad = m_entries.front().pad.GetHandle();
        // Removed before the deletion, so listeners meet a consistent queue.
        Remove(m_entries.front().address);
        if (pad)
            pad->Delete();
    }
}

} // namespace sdb
