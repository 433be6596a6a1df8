#pragma once

#include <cstddef>
#include <cstdint>

// 2021 for 21 in two digits, 1985 for 85; 0 where there are neither two digits nor four.
constexpr uint32_t fullYear(uint32_t number, size_t digits)
{
    if (digits == 4)
        return number;
    return digits == 2 ? number + (number < 50 ? 2000 : 1900) : 0;
}
