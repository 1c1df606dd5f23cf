#include "platform/database/store/news.h"

#include "platform/core/container.h"

namespace qor_ns::SDBAIF {

namespace {

// The one event that says the same as two that follow each other.
int Joined(int former, int event)
{
    using List = SCL::iContainer;
    if (former == List::ElementAdded)
        return event == List::ElementRemoved ? 0 : former;
    return former == List::ElementRemoved && event == List::ElementAdded ? List::ElementChanged : event;
}

bool IsOfTheSame(const News::Item& a, const News::Item& b)
{
    return a.object == b.object && a.holder == b.holder && a.id == b.id && a.isOfList == b.isOfList &&
           (a.isOfList || a.event == b.event);
}

} // namespace

void News::AddOfList(int id, std::uint64_t holder, Space::Number object, int event)
{
    const std::size_t count = m_items.size();
    Item& item = Join({holder, object, event, 0, std::uint16_t(id), true});
    if (m_items.size() == count)
        item.event = Joined(item.event, event);
}

void News::Add(int type, Space::Number object, int event, const SCL::iEventMask* mask)
{
    Item& item = Join({0, object, event, 0, std::uint16_t(type), false});
    if (!mask)
        return;
    struct Adder : SCL::cEventMask {
        Adder(News& theNews, MaskNumber& theMask) : news(theNews), sum(theMask) {}
        void AddId(int id) override { sum = news.With(sum, id); }
        News& news;
        MaskNumber& sum;
    } adder(*this, item.mask);
    if (m_masks.empty())
        m_masks.emplace_back(); // of no properties
    item.mask = std::max(item.mask, MaskNumber(1));
    mask->AddTo(adder);
}

News::MaskNumber News::With(MaskNumber mask, int id)
{
    if (m_masks[mask - 1].Contains(id))
        return mask;
    MaskNumber& larger = m_larger[{mask, id}];
    if (!larger) {
        m_masks.push_back(m_masks[mask - 1]);
        m_masks.back().AddId(id);
        larger = MaskNumber(m_masks.size());
    }
    return larger;
}

std::size_t News::PlaceOf(const Item& item) const
{
    const std::uint64_t key = (item.holder ^ item.id) * 0x9E3779B97F4A7C15 + item.object;
    std::size_t place = std::size_t(key * 0x9E3779B97F4A7C15 >> 32) & (m_places.size() - 1);
    while (m_places[place] && !IsOfTheSame(m_items[m_places[place] - 1], item))
        place = (place + 1) & (m_places.size() - 1);
    return place;
}

News::Item& News::Join(const Item& item)
{
    if (3 * (m_items.size() + 1) > 2 * m_places.size()) {
        m_places.assign(std::max<std::size_t>(16, 2 * m_places.size()), 0);
        for (std::size_t i = 0; i < m_items.size(); ++i)
            m_places[PlaceOf(m_items[i])] = std::uint32_t(i + 1);
    }
    std::uint32_t& place = m_places[PlaceOf(item)];
    if (!place) {
        m_items.push_back(item);
        place = std::uint32_t(m_items.size());
    }
    return m_items[place - 1];
}

} // namespace qor_ns::SDBAIF
