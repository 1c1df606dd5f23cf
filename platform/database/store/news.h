#pragma once

#include "platform/core/event.h"
#include "platform/database/store/space.h"

#include <map>
#include <vector>

namespace qor_ns::SDBAIF {

// The news that listeners are still to be told. They hear of each object once, however often it has changed: millions
// may wait.
class News {
public:
    using MaskNumber = std::uint32_t; // 0 without a mask

    struct Item {
        std::uint64_t holder; // the parent whose list is concerned, as Design::HolderOf tells it; 0 for a type's list
        Space::Number object; // 0 where the news is of all
        int event;            // 0 when it has been undone
        MaskNumber mask;
        std::uint16_t id; // the type or relation
        bool isOfList;    // an event of a container; else one about the objects of the type
    };

    bool IsEmpty() const { return m_items.empty(); }
    const std::vector<Item>& Items() const { return m_items; }
    const SCL::iEventMask* Mask(const Item& item) const { return item.mask ? &m_masks[item.mask - 1] : nullptr; }

    void AddOfList(int id, std::uint64_t holder, Space::Number object, int event);
    void Add(int type, Space::Number object, int event, const SCL::iEventMask* mask);

private:
    // The news that is already there of the same, or else the given one.
    Item& Join(const Item& item);
    std::size_t PlaceOf(const Item& item) const;
    MaskNumber With(MaskNumber mask, int id);

    std::vector<Item> m_items;
    std::vector<std::uint32_t> m_places; // of items by their hash, each one higher; a power of two of them

    // Many objects have changed in the same properties, so each such set is kept once.
    std::vector<SCL::cEventMask> m_masks;
    std::map<std::pair<MaskNumber, int>, MaskNumber> m_larger; // by a mask and the id that it lacks
};

} // namespace qor_ns::SDBAIF
