#pragma once

#include <memory>
#include <string>
#include <string_view>

class PKDocumentBase;
class PKPanelConfig;

// Where My Charts keeps that chart for a kind of document; empty without a library.
std::string myChartsPath(std::string_view kind, std::string_view fileName);
// A copy of its definition. Null when My Charts has none that opens.
std::unique_ptr<PKPanelConfig> myChartsDefinition(std::string_view kind, std::string_view fileName);
// Whether My Charts has had the chart replaced since the athlete's copy was last changed.
bool isNewerInMyCharts(std::string_view kind, const PKDocumentBase& copy);
// The first of "Title", "Title #2" and so on that neither My Charts nor that folder of an athlete has, in
// whatever capitals. The chart's own name counts as free, and so does its first one while only My Charts has
// it. Empty when the title is no file name.
std::string freeChartName(std::string_view kind, std::string_view folder, std::string_view title,
    std::string_view ownName = {}, std::string_view firstName = {});
