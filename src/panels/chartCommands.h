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

// Where an athlete keeps her charts for a kind of document
struct ChartShelf {
    PKAthleteDocument* athlete = nullptr;
    std::string kind;
    std::string sportGroup;
};

// For a kind of document. Null: a chart that does not open.
std::vector<PKMenuItem> chartMenuItems(std::string_view kind, const PKChartDocument*);

// The dialog is named after its owner. The tag names the row to select first; empty for the first row.
void showChartConfigDialog(PKWidgetBase& owner, PKWidgetBase& panel, PKChartDocument&, std::string_view tag);
void closeChartConfigDialog(const PKWidgetBase& owner);
// Call this before a chart's file is copied: its dialog, if there is one, takes the picture only when it
// ends, too late for the copy.
void renewConfiguredPicture(const PKWidgetBase& owner);
void openChartHelp(const PKChartDocument&);

// The charts that nothing shows any more once this one has left the list of its owner, which is the athlete
// for a tab, or else the chart that links it: itself, and after it those that only it led to. Charts that do
// not open are left out, so that their files stay.
std::vector<std::string> chartsClosedWith(
    std::string_view chartFileName, PKDocumentBase& listOwner, const ChartShelf&);

// The owner of the following, which lies in a pane, may be gone afterwards.

// Asks what becomes of the changes to charts that are about to be closed, and says which of them would be
// lost as a whole: none that are kept, as a dashboard shows them. False when one is to stay, or when the
// owner has gone.
[[nodiscard]] bool mayCloseCharts(PKWidgetBase& owner, const ChartShelf&,
    const std::vector<std::string>& chartFileNames, bool areKept = false);
// Puts the chart into My Charts, in place of the one of its name, and with it those that it leads to and that
// My Charts lacks. False when one of them could not be saved.
bool saveChartToMyCharts(PKWidgetBase& owner, const ChartShelf&, std::string_view chartFileName);
// Asks where to, and writes the chart's file or a zip of it and the charts that it leads to.
void exportChart(PKWidgetBase& owner, ChartShelf, std::string_view chartFileName);
