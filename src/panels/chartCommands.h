#pragma once

#include "widgets/menus/PKMenuItem.h"

class PKAthleteDocument;
class PKChartDocument;
class PKDocumentBase;
class PKWidgetBase;

// What the user can do with an athlete's chart, be it a tab of a view or a tile of a dashboard. Failures are
// shown to him.

// The keys of the menu's items
namespace ChartCommand {
inline constexpr std::string_view configure = "configure";
inline constexpr std::string_view exportChart = "exportchart";
inline constexpr std::string_view clone = "clone";
inline constexpr std::string_view copyToClipboard = "copytoclipboard";
inline constexpr std::string_view save = "save";
inline constexpr std::string_view close = "hide";
inline constexpr std::string_view help = "helpurl";
} // namespace ChartCommand

// Has a chart that draws whatever was recorded follow the shown workout. Call it before a panel gets the
// definition, and again when the workout's channels have changed.
void adaptChart(PKChartDocument&, PKDocumentBase* shown);

std::vector<PKMenuItem> chartMenuItems(const PKChartDocument*); // null: a chart that does not open

// The dialog is named after its owner. The tag names the row to select first; empty for the first row.
void showChartConfigDialog(PKWidgetBase& owner, PKWidgetBase& panel, PKChartDocument&, std::string_view tag);
void closeChartConfigDialog(const PKWidgetBase& owner);
// Call this before a chart's file is copied: its dialog, if there is one, takes the picture only when it
// ends, too late for the copy.
void renewConfiguredPicture(const PKWidgetBase& owner);
void openChartHelp(const PKChartDocument&);

// Afterwards the chart no longer differs from My Charts. What was there stays when this fails.
bool saveChartToMyCharts(PKChartDocument&);

// Asks where to, and writes the chart's file or a zip of it and its linked charts. The owner may be gone
// afterwards.
void exportChart(PKWidgetBase& owner, PKAthleteDocument&, std::string_view kind, std::string_view sportGroup,
    std::string_view chartFileName);
