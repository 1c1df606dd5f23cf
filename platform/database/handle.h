#pragma once

#include "platform/core/handle.h"
#include "platform/database/object.h"
#include "platform/utility/point.h"

namespace SYSDB::External {

class cDatabase;

// Locks nothing, but lets a handle of any class know when its object has been deleted.
qor_ns::SCL::iHandleLocker* ObjectLocker();

// Refers to one object of the design. It owns nothing, and it knows when the object has been deleted. Handles are equal
// when they refer to the same object, or to none.
class cHandle : public qor_ns::SCL::tHandle<qor_ns::SDBAIF::iDBObject> {
public:
    using Object = qor_ns::SDBAIF::iDBObject;
    using DBUID = qor_ns::SDBAIF::DBUID;

    explicit cHandle(const DBUID* type = nullptr) : m_type(type) {}
    cHandle(const cHandle& other) : tHandle(), m_type(other.m_type)
    {
        tHandle::Attach(other.m_target, other.m_locker, nullptr);
        m_generation = other.m_generation;
    }
    cHandle& operator=(const cHandle& other)
    {
        Attach(other.GetHandle(), other.m_locker, nullptr);
        return *this;
    }
    using tHandle::operator=;

    operator void*() const final { return GetHandle(); }
    qor_ns::SCL::iHandleLocker* GetHandleLocker() const final
    {
        return m_locker || !IsValid() ? m_locker : ObjectLocker();
    }
    void Attach(void* target, qor_ns::SCL::iHandleLocker* locker, qor_ns::SCL::iHandleCloner* cloner) final
    {
        tHandle::Attach(target, locker, cloner);
        m_generation = qor_ns::SCL::IsTarget(m_target) ? Object::GenerationAt(m_target) : 0;
    }
    bool IsValid() const final { return m_generation & 1 && Object::GenerationAt(m_target) == m_generation; }

    void SetHandle(Object* object) { Attach(object, nullptr, nullptr); }
    // These do the same, since objects know their database and nobody counts the references to them.
    void SetHandle(void* object, const cDatabase* /*database*/) { Attach(object, nullptr, nullptr); }
    void AttachNoAddRef(Object* object) { SetHandle(object); }
    // Null when the handle is empty or the object has been deleted.
    Object* GetHandle() const { return IsValid() ? m_target : nullptr; }

    virtual qor_ns::SYS_String GetName() const;
    // Refers to the first object of the handle's type that bears the name, or else to none.
    virtual int GetByName(const cDatabase* database, const char* name);
    // The handle's type or, where the handle may refer to objects of any type, that of its object.
    virtual const DBUID* GetTypeId() const;

private:
    const DBUID* m_type;
};

// The base of the handles that have a type.
class cInterface : public cHandle {
public:
    using cHandle::cHandle;

    // The box round the object: here, round its shape. False when there is nothing to enclose; the box is then empty.
    virtual bool GetExtents(qor_ns::SYS_Box* box) const;
    bool GetChildExtents(const cInterface& child, qor_ns::SYS_Box* box) const { return child.GetExtents(box); }

    // Adds up to three properties or relations to the mask.
    void GetEventMask(qor_ns::SCL::iEventMask& mask, const DBUID* first, const DBUID* second = nullptr,
                      const DBUID* third = nullptr) const;
    // Sends one event about them to the listeners of the object's type.
    void Notify(const qor_ns::SCL::iEventMask& mask, int event) const;
    void Notify(const DBUID* first, const DBUID* second, const DBUID* third, int event) const;
    void Notify(const DBUID* first, const DBUID* second, int event) const { Notify(first, second, nullptr, event); }
    void Notify(const DBUID* id, int event) const { Notify(id, nullptr, nullptr, event); }
};

} // namespace SYSDB::External
