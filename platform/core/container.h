#pragma once

#include "platform/core/counted.h"
#include "platform/core/event_source.h"
#include "platform/core/handle.h"

#include <cstdint>

namespace qor_ns::SCL {

// An order of objects.
class iComparator {
public:
    virtual ~iComparator() = default;
    virtual bool IsLessThan(void* a, void* b) const = 0;
};

// A choice of objects.
class iFilter {
public:
    virtual ~iFilter() = default;
    virtual bool Meets(void* object) const = 0;
};

// It may have a filter. Without one, every object meets it.
class cFiltered : public iFilter {
public:
    bool Meets(void* object) const override { return !GetFilter() || GetFilter()->Meets(object); }
    virtual iFilter* GetFilter() const { return m_filter.get(); }
    virtual void SetFilter(iFilter* filter) { m_filter = filter; }

private:
    cKeptPtr<iFilter> m_filter;
};

// A sequence of objects that belong to someone else, and the source of the events about them.
class iContainer : public iEvent {
public:
    // The data of an event is the element. A container with a filter can't tell whether an element met it before: after
    // a change it reports one that meets it as changed, also when it just came in, and any other as removed. So a
    // window ignores the removal of what it doesn't have, and the addition of what it has.
    enum EEvent { ElementAdded = 1, ElementRemoved, ElementChanged, AllChanged };

    // A lookup that finds nothing answers false and empties the handle.
    virtual std::int64_t GetSize() = 0;
    virtual bool GetHandleAt(std::int64_t position, iHandle& handle) = 0;
    // Moves the handle on: from an empty one to the first element, from the last one to none.
    virtual bool GetNextHandle(iHandle& handle) = 0;
    virtual bool FindHandle(void* object) = 0;
    // The elements that are selected. Null where no selection is kept.
    virtual iContainer* GetSelection() = 0;

    virtual bool AddHandle(void* object) = 0;
    virtual bool RemoveHandle(void* object) = 0;
    // Removes each element that is here at the call. Elements that come meanwhile stay.
    virtual void Clear();

    virtual iContainer* GetParent() const = 0;
    virtual void SetParent(iContainer* parent) = 0;
    // The order that the elements are kept in, where a comparator tells it.
    virtual iComparator* GetSort() const { return nullptr; }
    virtual void SetSort(iComparator* /*sort*/) {}
    virtual iHandleLocker* GetHandleLocker() const { return GetParent() ? GetParent()->GetHandleLocker() : nullptr; }

protected:
    // Makes the handle refer to the element, or to none. Answers whether there is one.
    bool Refer(iHandle& handle, void* element) const
    {
        handle.Attach(element, element ? GetHandleLocker() : nullptr, nullptr);
        return element;
    }
};

extern template class tEvent<iContainer>;

} // namespace qor_ns::SCL
