#pragma once

#include "core/objects/PKObject.h"
#include "core/text/text.h"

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
    virtual std::vector<std::string>& linkedCharts() = 0; // file names, in the order shown
};

// A chart file may come from anywhere and names the class of what it holds, so only the classes registered
// here are ever made from one. The first registration of a name stays.
using PKPanelConfigCreator = std::unique_ptr<PKPanelConfig> (*)();
void registerPanelConfig(std::string_view className, PKPanelConfigCreator);
template <class Config> void registerPanelConfig(std::string_view className)
{
    registerPanelConfig(
        className, []() -> std::unique_ptr<PKPanelConfig> { return std::make_unique<Config>(); });
}
// Null for any other name.
std::unique_ptr<PKPanelConfig> createPanelConfig(std::string_view className);
