#pragma once

#include "platform/core/container.h"
#include "platform/database/handle.h"

namespace SYSDB::External {

// The live list of the objects of a type under the design's root, or of the children of one object in a relation. It
// answers from the database, and follows it once somebody listens.
class cDBContainer : public qor_ns::SCL::tRefCounted<qor_ns::SCL::iRefCounted>,
                     public qor_ns::SCL::tEvent<qor_ns::SCL::iContainer>,
                     public qor_ns::SCL::tListener<qor_ns::SCL::iListener>,
                     private qor_ns::SCL::iComparator {
public:
    using Object = qor_ns::SDBAIF::iDBObject;

    // Without an object the list is empty.
    cDBContainer(Object* object, const qor_ns::SDBAIF::DBUID* id);
    cDBContainer(const cDBContainer&) = delete;

    std::int64_t GetSize() override;
    bool GetHandleAt(std::int64_t position, qor_ns::SCL::iHandle& handle) override;
    // From an object that isn't in the list, or no more, it starts again.
    bool GetNextHandle(qor_ns::SCL::iHandle& handle) override;
    bool FindHandle(void* object) override;
    iContainer* GetSelection() override { return nullptr; }

    // Into and out of the relation. A type's objects are made by the database; removing one deletes it.
    bool AddHandle(void* object) override;
    bool RemoveHandle(void* object) override;

    iContainer* GetParent() const override { return nullptr; }
    void SetParent(iContainer*) override {}
    qor_ns::SCL::iHandleLocker* GetHandleLocker() const override { return ObjectLocker(); }
    // The order of the list itself.
    qor_ns::SCL::iComparator* GetSort() const override { return const_cast<cDBContainer*>(this); }

    void AddListener(qor_ns::SCL::iListener* listener, const qor_ns::SCL::iEventMask* mask = nullptr,
                     qor_ns::SCL::iHandleUpdater* updater = nullptr) override;
    void UpdateView(int event, void* object, void* context) override;
    void OnEvent(int event, void* object, void* context) override;

private:
    bool IsLessThan(void* a, void* b) const override;

    cHandle m_object;
    const qor_ns::SDBAIF::DBUID* m_id;
    qor_ns::SCL::cSharedPtr<qor_ns::SDBAIF::iDatabase> m_root;
    bool m_isRoot;
};

} // namespace SYSDB::External
