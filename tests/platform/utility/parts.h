/*
 * Supplies a simple object, a property for any of its fields and a container of such objects.
 * PartProperty gets its objects as void pointers and casts them unchecked, so only a Part may be
 * passed to its raw methods. Parts hands out handles by position or by continuing from the last
 * one, which lets callers walk it without knowing the element type.
 */
#pragma once

#include "platform/utility/prop_filter.h"
#include "platform/utility/property.h"

#include <deque>

// A few objects with properties, and property objects over them.

enum class EStatus { New, Checked, Released };
// In the order of EStatus, so that a status is the index of its name.
inline constexpr const char* statusNames[] = {"New", "Checked", "Released", nullptr};

struct Part {
    qor_ns::SYS_String name = "U1";
    double frequency = 1e6;
    int pins = 2;
    bool selected = false;
    EStatus status = EStatus::New;
    // A number and not a flag, since IsLocked passes it on as it is and tests tell 1 from 2.
    int locked = 0;
};

template <auto Field> class PartProperty : public qor_ns::SCC_StdProperty {
    using V = std::decay_t<decltype(Part().*Field)>;

public:
    int GetRawValue(void* object, qor_ns::SCC_Variant& value, void* /*context*/) override
    {
        // Without an object the answer is 0 and value keeps what it held.
        if (object)
            value = static_cast<Part*>(object)->*Field;
        return object != nullptr;
    }
    int HasSetMethod() const override { return 1; }
    int IsLocked(void* object) const override { return static_cast<Part*>(object)->locked; }
    void SetLocked(void* object, int state) override { static_cast<Part*>(object)->locked = state; }
    qor_ns::SCC_StdPropFilter* GetFilter() override { return qor_ns::SCC_GetPropFilter<V>(this); }

protected:
    int SetRawValue(void* object, const qor_ns::SCC_Variant& value, int validateOnly, void* /*context*/) override
    {
        // Converting into a local variable first means that an unsuitable value changes nothing,
        // and that mere validation gives the same answer as a real write.
        V own{};
        if (!value.Get(own))
            return 0;
        if (!validateOnly)
            static_cast<Part*>(object)->*Field = own;
        return 1;
    }
    int GetRawDefault(qor_ns::SCC_Variant& value) const override
    {
        // A new Part supplies the default, so it follows the initializers above: 2 for pins.
        value = Part().*Field;
        return 1;
    }
};

class Parts : public qor_ns::SCL::tEvent<qor_ns::SCL::iContainer> {
public:
    Parts(std::initializer_list<Part> parts) : m_parts(parts) {}
    Part& operator[](std::size_t position) { return m_parts[position]; }

    std::int64_t GetSize() override { return m_parts.size(); }
    bool GetHandleAt(std::int64_t position, qor_ns::SCL::iHandle& handle) override
    {
        const bool found = position >= 0 && position < GetSize();
        // A position out of range also empties the handle. The handles have no locker, so they
        // don't keep a part alive beyond its container.
        handle.Attach(found ? &m_parts[position] : nullptr, nullptr, nullptr);
        return found;
    }
    bool GetNextHandle(qor_ns::SCL::iHandle& handle) override
    {
        std::int64_t next = 0;
        // The increment comes before the comparison, so next ends one past the part that the
        // handle is at: from position 1 it stops at 2. An empty handle starts at 0. After the last
        // part, or with a foreign one, next equals the size and GetHandleAt ends the walk.
        while (handle && next < GetSize() && &m_parts[next++] != handle)
            ;
        return GetHandleAt(next, handle);
    }
    bool FindHandle(void*) override { return false; }
    iContainer* GetSelection() override { return nullptr; }
    bool AddHandle(void*) override { return false; }
    bool RemoveHandle(void*) override { return false; }
    void Clear() override {}
    iContainer* GetParent() const override { return nullptr; }
    void SetParent(iContainer*) override {}

private:
    std::deque<Part> m_parts;
};
