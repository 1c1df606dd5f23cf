#pragma once

#include <cmath>

namespace qor_ns {

struct SYS_Point {
    int x = 0;
    int y = 0;

    bool operator==(const SYS_Point&) const = default;
};

struct SYS_DoublePoint {
    double x = 0;
    double y = 0;

    bool operator==(const SYS_DoublePoint&) const = default;

    // The nearest whole point, halves away from zero.
    SYS_Point GetSysPoint() const { return {int(std::lround(x)), int(std::lround(y))}; }
};

// A box is empty until a corner or another box widens it; the empty box is not valid.
struct SYS_Box {
    static constexpr int limit = 1066800000;

    int left = limit;
    int bottom = limit;
    int right = -limit;
    int top = -limit;

    bool operator==(const SYS_Box&) const = default;

    bool IsValid() const { return left <= right && bottom <= top; }
    void Combine(const SYS_Box& other)
    {
        left = other.left < left ? other.left : left;
        bottom = other.bottom < bottom ? other.bottom : bottom;
        right = other.right > right ? other.right : right;
        top = other.top > top ? other.top : top;
    }
};

} // namespace qor_ns
