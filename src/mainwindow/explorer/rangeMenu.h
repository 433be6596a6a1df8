#pragma once

#include "widgets/menus/PKMenuItem.h"

#include <optional>
#include <set>

struct RangeMenuSubject {
    struct Range {
        std::string id;
        std::string name;
    };
    std::vector<Range> ranges; // those selected
    bool canZoom = false; // a chart highlights ranges
    std::optional<std::set<std::string>> channels; // of a workout
};

// What a secondary click on ranges offers; the root widget carries it out.
std::vector<PKMenuItem> rangeMenuItems(const RangeMenuSubject&);
