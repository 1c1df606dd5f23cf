#pragma once

#include "schema/common/handle.h"

// The sources of the types make their tables of these.
namespace sdb {

template <class... Types> constexpr const TypeFacts* TypesOf[] = {&Types::Facts...};

template <class Concrete> Handle* MakeHandle()
{
    return new Concrete;
}

// The operations that are written by hand belong to the concrete handle, whichever handle the caller has.
template <class Concrete> Concrete As(const Handle& handle)
{
    Concrete concrete;
    concrete.SetHandle(handle.GetHandle());
    return concrete;
}

template <class V> Value Pack(const V& value)
{
    if constexpr (std::is_enum_v<V>)
        return std::int32_t(value);
    else
        return value;
}

template <class V> V Unpack(const Value& value)
{
    if constexpr (std::is_enum_v<V>)
        return V(std::get<std::int32_t>(value));
    else
        return std::get<V>(value);
}

} // namespace sdb
