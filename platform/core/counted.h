#pragma once

#include <cstddef>
#include <utility>

namespace qor_ns::SCL {

// An object that can be kept and deleted without knowing its type.
class iObject {
public:
    virtual ~iObject() = default;
};

// Every reference is taken and given back with its holder: the address of the variable that keeps it.
class iRefCounted {
public:
    virtual ~iRefCounted() = default;
    virtual unsigned AddRef(const void* holder) = 0;
    virtual unsigned Release(const void* holder) = 0;
};

// Counts the references; the last Release deletes the object.
template <class Interface> class tRefCounted : public Interface {
public:
    tRefCounted() = default;
    // Nobody refers to a copy yet.
    tRefCounted(const tRefCounted& other) : Interface(other) {}
    tRefCounted& operator=(const tRefCounted&) { return *this; }

    unsigned AddRef(const void*) override { return ++m_count; }
    unsigned Release(const void*) override
    {
        const unsigned left = --m_count;
        if (left == 0 && !m_disabled) {
            m_count = 1; // a reference that is taken and given back during the deletion must not start it again
            Delete();
        }
        return left;
    }

    // For objects of static storage, which no release may delete.
    virtual void DisableRefCount() { m_disabled = true; }
    virtual bool RefCountDisabled() const { return m_disabled; }
    virtual void Delete() { delete this; }

private:
    unsigned m_count = 0;
    bool m_disabled = false;
};

// Makes a slot refer to p. The new reference is taken first, so an object assigned to its own slot lives on.
template <class C> bool AssignRef(C** slot, C* p)
{
    if (!slot)
        return false;
    C* old = *slot;
    if (p)
        p->AddRef(slot);
    *slot = p;
    if (old)
        old->Release(slot);
    return true;
}

// A pointer that holds one counted reference.
template <class C> class cSharedPtr {
public:
    cSharedPtr(C* p = nullptr) { AssignRef(&m_p, p); }
    cSharedPtr(const cSharedPtr& other) : cSharedPtr(other.m_p) {}
    ~cSharedPtr() { AssignRef<C>(&m_p, nullptr); }
    cSharedPtr& operator=(C* p)
    {
        AssignRef(&m_p, p);
        return *this;
    }
    cSharedPtr& operator=(const cSharedPtr& other) { return *this = other.m_p; }

    C* get() const { return m_p; }
    C* operator->() const { return m_p; }
    C& operator*() const { return *m_p; }
    explicit operator bool() const { return m_p != nullptr; }
    bool operator==(const C* p) const { return m_p == p; }

    // The emptied slot, for a call that hands out an object with a reference of its own.
    C** Receive()
    {
        *this = nullptr;
        return &m_p;
    }

private:
    C* m_p = nullptr;
};

// A pointer to an object whose interface has no count. It holds a reference where the object's class has one; any other
// object has to outlive it.
template <class C> class cKeptPtr {
public:
    cKeptPtr(C* p = nullptr) : m_p(p), m_counted(dynamic_cast<iRefCounted*>(p)) {}
    C* get() const { return m_p; }

private:
    C* m_p;
    cSharedPtr<iRefCounted> m_counted;
};

} // namespace qor_ns::SCL
