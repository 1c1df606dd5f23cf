#pragma once

#include "platform/core/container.h"

#include <memory>

namespace qor_ns::SCL {

// A live view of a parent container: its elements in the order of the sort, without those that the filter refuses.
//
// Without a sort and a filter it only passes on what the parent answers. With either it keeps a list. It builds that
// list, and begins to follow the parent, when it is first read; what changes later is gathered until the next read.
//
// The parent isn't counted. The caller that sets it has to take it away again before it goes.
class cCollection : public virtual tRefCounted<iRefCounted>,
                    public virtual tEvent<iContainer>,
                    public virtual cFiltered,
                    public tListener<iListener> {
public:
    // Selectors pass false and all other collections true. It makes no difference here.
    explicit cCollection(iContainer* parent = nullptr, bool flag = true, iComparator* sort = nullptr);
    // Has the same parent, sort and filter.
    cCollection(const cCollection& other);
    cCollection& operator=(const cCollection&) = delete;
    ~cCollection() override;

    std::int64_t GetSize() override;
    bool GetHandleAt(std::int64_t position, iHandle& handle) override;
    // A walk keeps its order until the collection is read in another way. So it meets every element once while it edits
    // them, and passes over those that have left. From an object that the filter refuses by now it goes on where that
    // would stand, and from any other that isn't an element it starts again.
    bool GetNextHandle(iHandle& handle) override;
    bool FindHandle(void* object) override;
    iContainer* GetSelection() override;

    // These change the parent.
    bool AddHandle(void* object) override;
    bool RemoveHandle(void* object) override;

    iContainer* GetParent() const override { return m_parent; }
    void SetParent(iContainer* parent) override;
    iComparator* GetSort() const override { return m_sort.get(); }
    void SetSort(iComparator* sort) override;
    void SetFilter(iFilter* filter) override;
    // The ids on which the filter depends; the mask stays the caller's. The collection follows all changes anyway.
    const iEventMask* GetFilterEventMask() const { return m_filterMask; }
    void SetFilterEventMask(const iEventMask* mask) { m_filterMask = mask; }

    void AddListener(iListener* listener, const iEventMask* mask = nullptr, iHandleUpdater* updater = nullptr) override;
    void OnDisconnect(void* hint) override;
    void UpdateView(int event, void* data, void* context) override;
    void OnEvent(int event, void* data, void* context) override;

private:
    struct List;

    bool PassesThrough() const { return m_parent && !GetSort() && !GetFilter(); }
    void FollowParent();
    void StartAgain();
    List& Read();
    void Build();
    void Merge();

    iContainer* m_parent;
    cKeptPtr<iComparator> m_sort;
    const iEventMask* m_filterMask = nullptr;
    std::unique_ptr<List> m_list; // null until the first read
    bool m_isOvertaken = false;   // by a change since the list was last begun: a sort or a filter may make some
};

} // namespace qor_ns::SCL
