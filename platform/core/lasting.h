#pragma once

namespace qor_ns {

// For what a function keeps in a static reference. It is never destroyed: an object of static storage may hold a
// design, and still use it while the program ends.
template <class Make> auto& Lasting(Make make)
{
    return *new auto(make());
}

} // namespace qor_ns
