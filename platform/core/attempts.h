#pragma once

#include <exception>
#include <utility>

namespace qor_ns::SCL {

// Does several things although one of them throws, and passes the first exception on at the end.
class cAttempts {
public:
    template <class Do> void Try(Do work)
    {
        try {
            work();
        } catch (...) {
            if (!m_first)
                m_first = std::current_exception();
        }
    }
    void Finish()
    {
        if (m_first)
            std::rethrow_exception(std::exchange(m_first, nullptr));
    }

private:
    std::exception_ptr m_first;
};

} // namespace qor_ns::SCL
