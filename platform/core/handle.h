#pragma once

#include <cstdint>

namespace qor_ns::SCL {

class iHandle;

// All bits set marks a target that is known to be invalid.
inline bool IsTarget(const void* address)
{
    return address && reinterpret_cast<std::uintptr_t>(address) != UINTPTR_MAX;
}

// Keeps the targets of handles in place while they are referred to. It belongs to whoever attaches the handle.
class iHandleLocker {
public:
    virtual ~iHandleLocker() = default;
    virtual void Lock(void* target, const iHandle* handle) = 0;
    virtual void Unlock(void* target, const iHandle* handle) = 0;
    // For targets that can go all the same: a number that changes when the target goes.
    virtual std::uint32_t GenerationOf(const void* /*target*/) const { return 0; }
};

// Travels with a handle for whoever attached it; handles never call it.
class iHandleCloner {
public:
    virtual ~iHandleCloner() = default;
};

// A small value that refers to one object owned by someone else.
class iHandle {
public:
    virtual ~iHandle() = default;
    virtual operator void*() const = 0;
    virtual iHandleLocker* GetHandleLocker() const = 0;
    virtual iHandleCloner* GetHandleCloner() const = 0;
    virtual void Attach(void* target, iHandleLocker* locker, iHandleCloner* cloner) = 0;
};

template <class T> class tHandle : public iHandle {
public:
    tHandle() = default;
    tHandle(const tHandle& other) : iHandle(other) { tHandle::Attach(other, other.GetHandleLocker(), nullptr); }
    ~tHandle() override
    {
        if (m_locker)
            m_locker->Unlock(m_target, this);
    }
    virtual tHandle& operator=(const tHandle& other)
    {
        Attach(other, other.GetHandleLocker(), nullptr);
        return *this;
    }

    // Null once the target has gone: another one may have taken its place.
    operator void*() const override
    {
        return m_locker && m_locker->GenerationOf(m_target) != m_generation ? nullptr : m_target;
    }
    iHandleLocker* GetHandleLocker() const override { return m_locker; }
    iHandleCloner* GetHandleCloner() const override { return m_cloner; }

    // Locks the new target before it unlocks the old one, so that attaching again never drops the last lock.
    void Attach(void* target, iHandleLocker* locker, iHandleCloner* cloner) override
    {
        void* const oldTarget = m_target;
        iHandleLocker* const oldLocker = m_locker;
        m_target = static_cast<T*>(target);
        m_locker = locker;
        m_cloner = cloner;
        if (locker) {
            m_generation = locker->GenerationOf(target);
            locker->Lock(target, this);
        }
        if (oldLocker)
            oldLocker->Unlock(oldTarget, this);
    }

    virtual bool IsValid() const { return IsTarget(*this); }
    virtual void Invalidate() { Attach(nullptr, nullptr, nullptr); }

protected:
    T* m_target = nullptr;
    iHandleCloner* m_cloner = nullptr;
    iHandleLocker* m_locker = nullptr;
    std::uint32_t m_generation = 0; // of the target, when the handle was attached
};

} // namespace qor_ns::SCL
