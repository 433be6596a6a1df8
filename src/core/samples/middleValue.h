#pragma once

#include <algorithm>
#include <vector>

// The median; of two middle values, the upper one. There must be a value.
template <class Value> Value middleValue(std::vector<Value> values)
{
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}
