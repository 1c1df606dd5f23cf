#pragma once

#include "platform/core/handle.h"
#include "platform/database/object.h"
#include "platform/utility/point.h"

namespace SYSDB::External {

class cDatabase;

// Refers to one object of the design. It owns nothing, and it knows when the object has been deleted.
class cHandle : public qor_ns::SCL::tHandle<qor_ns::SDBAIF::iDBObject> {
public:
    using Object = qor_ns::SDBAIF::iDBObject;
    using DBUID = qor_ns::SDBAIF::DBUID;

    explicit cHandle(const DBUID* type = nullptr) : m_type(type) {}
    cHandle(const cHandle& other) : tHandle(other), m_type(other.m_type), m_generation(other.m_generation) {}
    cHandle& operator=(const cHandle& other)
    {
        *this = static_cast<const tHandle&>(other);
        return *this;
    }
    // Another object may have taken the place of a deleted one, so the copy of an invalid handle is empty.
    tHandle& operator=(const tHandle& other) override
    {
        if (other.IsValid())
            Attach(other, other.GetHandleLocker(), nullptr);
        else
            Invalidate();
        return *this;
    }

    void Attach(void* target, qor_ns::SCL::iHandleLocker* locker, qor_ns::SCL::iHandleCloner* cloner) final
    {
        tHandle::Attach(target, locker, cloner);
        m_generation = tHandle::IsValid() ? m_target->Generation() : 0;
    }
    bool IsValid() const final { return m_generation & 1 && Object::GenerationAt(m_target) == m_generation; }

    void SetHandle(Object* object) { Attach(object, nullptr, nullptr); }
    // Null when the handle is empty or the object has been deleted.
    Object* GetHandle() const { return IsValid() ? m_target : nullptr; }

    virtual qor_ns::SYS_String GetName() const;
    // Refers to the first object of the handle's type that bears the name, or else to none.
    virtual int GetByName(const cDatabase* database, const char* name);
    // Of the handle; where it may refer to objects of any type, of its object.
    virtual const DBUID* GetTypeId() const;

private:
    const DBUID* m_type;
    std::uint32_t m_generation = 0;
};

// The base of the handles that have a type.
class cInterface : public cHandle {
public:
    using cHandle::cHandle;

    // The box round the object: here, round its shape. False when there is nothing to enclose; the box is then empty.
    virtual bool GetExtents(qor_ns::SYS_Box* box) const;
    bool GetChildExtents(const cInterface& child, qor_ns::SYS_Box* box) const { return child.GetExtents(box); }

    // Sends the event about one property of the object.
    void Notify(const DBUID* property, int event) const;
};

} // namespace SYSDB::External
