#pragma once

#include "platform/core/counted.h"
#include "platform/utility/variant.h"

namespace qor_ns {

template <class C> using SCC_SharedPointer = SCL::cSharedPtr<C>;

// Converts the values of a property between the stored and the displayed form.
class SCC_Convertor : public SCL::tRefCounted<SCL::iRefCounted> {
public:
    enum EDirection { ToDisplay = 0, ToStored = 1 };

    // Any other direction than ToDisplay converts back. A value that can't be converted gives an empty one.
    virtual SCC_Variant Convert(SCC_Variant value, int direction, void* object) = 0;
};

} // namespace qor_ns
