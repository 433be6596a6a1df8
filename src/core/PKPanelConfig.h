#pragma once

#include "core/PKObject.h"
#include "core/text.h"

#include <set>
#include <vector>

struct NoCaseOrder {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return compareNoCase(a, b) < 0; }
};
using PKTagSet = std::set<std::string, NoCaseOrder>;

// A stored chart or panel. Chart files hold one by class name; the kinds live in the rooms that show them.
// The name is the file name of the chart document, which sets it after reading.
class PKPanelConfig : public PKObject {
public:
    virtual std::unique_ptr<PKPanelConfig> clone() const = 0;
    virtual PKTagSet tagSet() const = 0;
    virtual std::vector<std::string> linkedCharts() const = 0;
};
