/*
 * Defines an exception that handlers for std::runtime_error catch too.
 */
#pragma once

#include <stdexcept>

namespace qor_ns {

class SYS_Exception : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

} // namespace qor_ns
