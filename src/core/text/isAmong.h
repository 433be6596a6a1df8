#pragma once

#include <algorithm>
#include <string_view>

// Whether a table has the name, byte for byte.
template <size_t size> bool isAmong(std::string_view name, const std::string_view (&names)[size])
{
    return std::ranges::find(names, name) != std::end(names);
}
