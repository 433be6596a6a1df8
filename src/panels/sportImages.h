#pragma once

#include <string_view>

// The name of the figure that stands for a sport. Those without one of their own take their group's.
std::string_view sportImageName(std::string_view sport);
