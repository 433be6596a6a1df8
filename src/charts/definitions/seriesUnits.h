#pragma once

#include <string>
#include <string_view>

class PKDocumentBase;

struct SeriesUnits {
    std::string x;
    std::string y;
};

// The units keys that an expression answers over a whole athlete or workout, without computing a value. Empty
// where it answers none.
SeriesUnits evaluateSeriesUnits(std::string_view expression, PKDocumentBase*);

// The key for the same quantity in the other system; one without a counterpart stays as it is.
std::string englishUnitsKey(std::string_view key);
std::string metricUnitsKey(std::string_view key);
