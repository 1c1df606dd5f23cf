/*
 * Shows the elements of a parent container filtered and sorted, from a list that is built when it
 * is first needed. UpdateView() only notes what has changed, and the next Read() merges the
 * changes or builds the list anew. Changes that arrive during this work are caught by
 * m_isOvertaken, which marks the result as outdated. OnEvent() tells listeners what a change of
 * the parent means behind the filter. Collections can stand on each other, and their sorts then
 * work together.
 */
#include "platform/core/collection.h"

#include <boost/multi_index/hashed_index.hpp>
#include <boost/multi_index/identity.hpp>
#include <boost/multi_index/member.hpp>
#include <boost/multi_index/ranked_index.hpp>
#include <boost/multi_index_container.hpp>
#include <unordered_map>
#include <utility>
#include <vector>

namespace qor_ns::SCL {

namespace {

struct Element {
    void* object;
    std::uint64_t arrival;
};

// The sorts of a collection and of all above it, the uppermost first.
using Sorts = std::vector<const iComparator*>;

// Elements that a sort takes for equal stand as in the parent, and in the end in the order of arrival.
struct InOrder {
    const Sorts& sorts;

    bool operator()(const Element& a, const Element& b) const
    {
        // The last sort, that of the collection itself, has the final word. With the arrivals 1
        // and 2, a begins as the first; a sort that wants b before a turns this round, and one
        // that takes them for equal leaves it.
        bool isFirst = a.arrival < b.arrival;
        for (const iComparator* sort : sorts)
            isFirst = isFirst ? !sort->IsLessThan(b.object, a.object) : sort->IsLessThan(a.object, b.object);
        return isFirst;
    }
};

namespace mi = boost::multi_index;
using Elements =
    mi::multi_index_container<Element, mi::indexed_by<mi::ranked_unique<mi::identity<Element>, InOrder>,
                                                      mi::hashed_unique<mi::member<Element, void*, &Element::object>>>>;

} // namespace

struct cCollection::List {
    // The order refers to the sorts, and the index holds a copy of the order. The three members
    // must therefore be declared in this sequence, and a list can't be copied or moved to another
    // place.
    explicit List(Sorts theSorts)
        : sorts(std::move(theSorts)), order{sorts},
          elements(Elements::ctor_args_list(boost::make_tuple(mi::identity<Element>(), order),
                                            Elements::nth_index<1>::type::ctor_args()))
    {
    }

    // The hash finds an object even when its sort values have changed and it stands at a wrong
    // place. A missing one gives the end of the order.
    Elements::iterator Find(void* object) const { return elements.project<0>(elements.get<1>().find(object)); }

    void Gather(void* object)
    {
        outdated |= changed.size() > offered; // building it anew takes less than merging
        if (outdated)
            return;
        try {
            changed.try_emplace(object, arrivals++);
        } catch (const std::bad_alloc&) {
            // A change that can't be noted would leave the list wrong, so the next read builds it
            // anew.
            outdated = true;
        }
    }

    void Remove(void* object)
    {
        elements.get<1>().erase(object);
        changed.erase(object);
    }

    bool IsUpToDate() const { return changed.empty() && !outdated; }

    const Sorts sorts;
    const InOrder order;
    Elements elements;
    // Arrivals start at 1, so that an element with 0 stands before all that the sorts take for its
    // equal.
    std::uint64_t arrivals = 1;
    std::size_t offered = 0;                          // how many elements the parent had
    std::unordered_map<void*, std::uint64_t> changed; // since the last read, with the arrival of each
    bool outdated = false;
};

cCollection::cCollection(iContainer* parent, bool /*flag*/, iComparator* sort) : m_parent(parent), m_sort(sort) {}

cCollection::cCollection(const cCollection& other)
    : tRefCounted<iRefCounted>(other), tEvent<iContainer>(other), cFiltered(other), tListener<iListener>(other),
      m_parent(other.m_parent), m_sort(other.m_sort), m_filterMask(other.m_filterMask)
{
}

// The list can be deleted only where List is complete, which is here.
cCollection::~cCollection() = default;

std::int64_t cCollection::GetSize()
{
    return PassesThrough() ? m_parent->GetSize() : static_cast<std::int64_t>(Read().elements.size());
}

bool cCollection::GetHandleAt(std::int64_t position, iHandle& handle)
{
    if (PassesThrough())
        return m_parent->GetHandleAt(position, handle);
    const Elements& elements = Read().elements;
    const auto found = position < 0 ? elements.end() : elements.nth(static_cast<std::size_t>(position));
    return Refer(handle, found == elements.end() ? nullptr : found->object);
}

bool cCollection::GetNextHandle(iHandle& handle)
{
    if (PassesThrough())
        return m_parent->GetNextHandle(handle);
    // A walk goes on through the list it has even while changes wait, so a loop that alters its
    // elements needn't merge at each step. Only a handle that this list doesn't hold leads to
    // Read().
    List* list = m_list ? m_list.get() : &Read();
    auto next = list->Find(handle);
    if (next == list->elements.end()) {
        list = &Read();
        next = list->Find(handle);
    }
    // An object that has left the list may still be with the parent; the walk then goes on from
    // the place that the sorts give it. One that the parent doesn't find starts from the
    // beginning.
    if (next != list->elements.end())
        ++next;
    else if (m_parent && m_parent->FindHandle(handle))
        next = list->elements.lower_bound(Element{handle, 0});
    else
        next = list->elements.begin();
    // While changes wait, the list may still hold elements that no longer meet the filter, so each
    // is checked before it is given out.
    while (!list->IsUpToDate() && next != list->elements.end() && !FindHandle(next->object))
        ++next;
    return Refer(handle, next == list->elements.end() ? nullptr : next->object);
}

bool cCollection::FindHandle(void* object)
{
    return m_parent && m_parent->FindHandle(object) && Meets(object);
}

iContainer* cCollection::GetSelection()
{
    return m_parent ? m_parent->GetSelection() : nullptr;
}

bool cCollection::AddHandle(void* object)
{
    return m_parent && m_parent->AddHandle(object);
}

bool cCollection::RemoveHandle(void* object)
{
    return m_parent && m_parent->RemoveHandle(object);
}

void cCollection::SetParent(iContainer* parent)
{
    // The parent is let go first, because OnDisconnect() takes one that is still set as being
    // destroyed and would come back here.
    m_parent = nullptr;
    Disconnect();
    m_parent = parent;
    if (HasListeners())
        FollowParent();
    StartAgain();
}

void cCollection::SetSort(iComparator* sort)
{
    m_sort = sort;
    StartAgain();
}

void cCollection::SetFilter(iFilter* filter)
{
    cFiltered::SetFilter(filter);
    StartAgain();
}

void cCollection::AddListener(iListener* listener, const iEventMask* mask, iHandleUpdater* updater)
{
    FollowParent();
    tEvent::AddListener(listener, mask, updater);
}

void cCollection::OnDisconnect(void* hint)
{
    tListener::OnDisconnect(hint);
    if (m_parent) // it is being destroyed
        SetParent(nullptr);
}

void cCollection::UpdateView(int event, void* data, void* context)
{
    // While Build() or Merge() is at work m_list is empty and can't note the change, so this flag
    // is the only trace of it.
    m_isOvertaken = true;
    if (event == AllChanged)
        m_list.reset();
    else if (m_list && event == ElementRemoved)
        m_list->Remove(data);
    else if (m_list)
        m_list->Gather(data);
    UpdateViews(event, data, context);
}

void cCollection::OnEvent(int event, void* data, void* context)
{
    Tell(data, context, [&]() -> int {
        if (event == AllChanged)
            return event;
        // A changed element that now fails the filter is told as removed. Adding one that fails,
        // or removing one that is still found, gives 0.
        if (FindHandle(data))
            return event == ElementRemoved ? 0 : event;
        return event == ElementAdded ? 0 : ElementRemoved;
    });
}

void cCollection::FollowParent()
{
    if (m_parent && !IsConnected())
        m_parent->AddListener(this);
}

void cCollection::StartAgain()
{
    m_list.reset();
    Notify(AllChanged, nullptr);
}

cCollection::List& cCollection::Read()
{
    if (!m_list || m_list->outdated)
        Build();
    else if (!m_list->changed.empty())
        Merge();
    return *m_list;
}

void cCollection::Build()
{
    m_list.reset();
    m_isOvertaken = false;
    // This has to come before the parent is read, so that a change in the middle of reading is
    // noticed.
    FollowParent();
    Sorts sorts;
    // Going upwards and inserting in front puts the uppermost sort first and this collection's own
    // last, as InOrder expects.
    for (const iContainer* each = this; each; each = each->GetParent())
        if (const iComparator* sort = each->GetSort())
            sorts.insert(sorts.begin(), sort);
    auto list = std::make_unique<List>(std::move(sorts));

    std::vector<Element> found;
    tHandle<void> handle;
    for (; m_parent && m_parent->GetNextHandle(handle); ++list->offered)
        if (Meets(handle))
            found.push_back({handle, list->arrivals++});
    // The parent already hands out its elements in its own order, so only a sort of this
    // collection calls for sorting.
    if (m_sort.get())
        std::stable_sort(found.begin(), found.end(), list->order);
    for (const Element& element : found)
        list->elements.insert(list->elements.end(), element);

    list->outdated = m_isOvertaken;
    m_list = std::move(list);
}

void cCollection::Merge()
{
    // Kept aside until it is whole: if the sort or the filter throws, the next read builds it anew.
    auto list = std::move(m_list);
    m_isOvertaken = false;

    // The order holds only among the unchanged, so all others leave before any of them is placed.
    std::vector<Element> placed;
    for (const auto& [object, arrival] : std::exchange(list->changed, {})) {
        Element element{object, arrival};
        const auto old = list->Find(object);
        const bool isNew = old == list->elements.end();
        if (!isNew) {
            // An element that was there before keeps its old arrival, so its place among equals
            // stays the same.
            element = *old;
            list->elements.erase(old);
        }
        if (!FindHandle(object))
            continue;
        if (isNew && list->sorts.empty())
            return Build(); // only the parent knows its place
        placed.push_back(element);
    }
    // Each finds its place much faster close to the one before.
    std::stable_sort(placed.begin(), placed.end(), list->order);
    for (const Element& element : placed)
        list->elements.insert(element);
    list->outdated = m_isOvertaken;
    m_list = std::move(list);
}

} // namespace qor_ns::SCL
