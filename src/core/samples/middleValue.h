#pragma once

#include <algorithm>
#include <vector>

// The one that as many lie below as above; of an even number, the upper of the two. There must be one.
template <class Value> Value middleValue(std::vector<Value> values)
{
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}
