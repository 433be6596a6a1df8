#pragma once

#include <string>
#include <string_view>

bool isChartLink(std::string_view address);

// The file name in a path from outside, if it is sure to stay in the folder it is put in; else empty.
std::string safeFileName(std::string_view name);

// The file name that a chart from outside may have, or empty. Names come from links, archives, lists and
// charts themselves: none may lead out of the folder it is put in.
std::string safeChartName(std::string_view name);
