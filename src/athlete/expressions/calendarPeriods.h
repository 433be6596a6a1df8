#pragma once

#include <optional>
#include <string_view>
#include <vector>

// The first day of the "week", "month" or "year" of a date; for any other period, the date's own day.
double firstDayOf(std::string_view period, double date);

// Sums by week, month or year lie on the first day of each period, also where a range begins later. Answers
// that day of the period in which the range begins. Nothing when the dates are no such days, when they lack
// it, or when the period begins with the range.
std::optional<double> periodBegunBefore(double rangeStart, const std::vector<double>& dates);
