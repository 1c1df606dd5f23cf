#pragma once

#include "platform/utility/property.h"

namespace qor_ns {

// Whether variants carry the handles of a type. The layer above says so for its concrete handles; a property over any
// other handle type has only the typed operations.
template <class Handle> constexpr bool SCC_IsConcreteHandle = false;

// A property whose value is an object, handed over as a handle.
template <class Handle> class SCC_TypedProperty : public SCC_StdProperty {
public:
    // Where a typed operation that moves a handle keeps what it was before. With a place to restore, it goes back there
    // when the reading is over.
    struct cStateSaver {
        Handle handle;
        Handle* restore = nullptr;
    };

    int GetRawValue(void* object, SCC_Variant& value, void* context = nullptr) override
    {
        if constexpr (SCC_IsConcreteHandle<Handle>) {
            Handle handle;
            cStateSaver saver;
            const int found = GetTypedValue(object, handle, saver, context);
            if (found)
                value = handle;
            if (saver.restore)
                *saver.restore = saver.handle;
            return found != 0;
        }
        return 0;
    }

    using SCC_StdProperty::SetValue;
    int SetValue(void* object, const SCC_Variant& value, int validateOnly = 0, void* context = nullptr) override
    {
        if (!SCC_IsConcreteHandle<Handle> || !HasSetMethod())
            return 1;
        return SCC_StdProperty::SetValue(object, value, validateOnly, context);
    }

protected:
    virtual int GetTypedValue(void* /*object*/, Handle& /*value*/, cStateSaver& /*saver*/, void* /*context*/)
    {
        return 0;
    }
    virtual int SetTypedValue(void* /*object*/, Handle& /*value*/, void* /*context*/) { return 0; }

    int SetRawValue(void* object, const SCC_Variant& value, int validateOnly, void* context) override
    {
        void* target = nullptr;
        if (!value.Get(target))
            return 0;
        if (validateOnly)
            return 1;
        Handle handle;
        handle.Attach(target, nullptr, nullptr);
        return SetTypedValue(object, handle, context);
    }
};

} // namespace qor_ns
