/*
 * Holds the steps that several stories share, and the look into the program's widgets on which
 * they rest. The way leads from the root to the open view, from there to its tab strip and current
 * panel, and on to charts, facets and plots. Lookups give nothing while something is missing or
 * still at work, so that a waiting step simply tries again; pointers are fetched anew each time
 * and not kept. Steps that open or import something return after it has been drawn or finished.
 */
#include "journey/steps.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/widget/PKGraphWidget.h"
#include "charts/widget/PKReportWidget.h"
#include "core/app/waitUntilIdle.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/app/PAApp.h"
#include "platform/controls/menus/PATabStrip.h"
#include "platform/controls/PANativePeer.h"
#include "platform/drawing/PADrawingContext.h"
#include "widgets/menus/PKMenubarWidget.h"

#include <algorithm>

namespace {

PKViewWidget* shownView()
{
    const auto* root = shown<PKRootWidget>("root");
    return root ? root->mainView() : nullptr;
}

PATabStrip* tabStrip()
{
    return shownView() ? dynamic_cast<PATabStrip*>(windowOf(shownView()->menubar())) : nullptr;
}

enum class TabPart { Label, Arrow };

// The stories have so few tabs that none is scrolled away.
FoundSpot spotOfTab(const std::string& title, TabPart part)
{
    constexpr int arrowFromEnd = 10;
    PATabStrip* const strip = tabStrip();
    if (!strip)
        return std::nullopt;
    int left = 0;
    for (const PATabStrip::Tab& tab : strip->tabs()) {
        if (tab.label == title) {
            // With 100 pixels of tabs to the left and a tab 90 wide, the label is clicked at 130
            // and the arrow at 180. A third of the width keeps the first click off the arrow.
            const int x = left + (part == TabPart::Label ? tab.width / 3 : tab.width - arrowFromEnd);
            return Spot { strip, { x, strip->height() / 2 } };
        }
        left += tab.width;
    }
    return std::nullopt;
}

// The charts of the selected tab. Nothing while anything in it is at work.
std::optional<std::vector<PKGraphWidget*>> finishedCharts()
{
    PKCustomWidget* const panel = shownView() ? shownView()->currentPanel() : nullptr;
    if (!panel)
        return std::nullopt;
    // An empty list is an answer too, for a finished tab without charts, while no list at all
    // means not yet.
    std::vector<PKGraphWidget*> charts;
    for (PKWidgetBase* widget : shownWidgetsIn(*panel)) {
        if (widget->isBusy())
            return std::nullopt;
        if (auto* chart = dynamic_cast<PKGraphWidget*>(widget))
            charts.push_back(chart);
    }
    return charts;
}

// The plot rectangle counts from the corner of its facet, so the facet's own corner is added to
// get a place in the widget.
QRect plotArea(const PKFacetContent& facet)
{
    return pixelRect(facet.plotRect()).translated(pixelRect(facet.frame()).topLeft());
}

// Thin lines and areas are blended with the ground, which leaves their hue.
bool hasHueOf(const std::set<QRgb>& painted, const PKPlotContent& plot)
{
    // Greys have no useful hue, so weakly coloured pixels such as text and grid lines are passed
    // over. A plot of hue 200 is found by pixels from 188 to 212.
    constexpr int leastSaturation = 60, hueTolerance = 12;
    const int hue = qtColor(plot.color()).hue();
    return std::ranges::any_of(painted, [&](const QColor& color) {
        return color.saturation() >= leastSaturation && std::abs(color.hue() - hue) <= hueTolerance;
    });
}

bool showsData(const PKGraphWidget* chart)
{
    // A chart without a graph may show a report in words instead, and then its text is what
    // counts.
    if (!chart->graphContent())
        return chart->reportWidget().isVisible() && !chart->reportWidget().text().empty();
    return std::ranges::any_of(chart->graphContent()->facets(), [&](const PKFacetContent* facet) {
        if (facet->isBlank())
            return false;
        // Having data does not mean that it is drawn, so the colour of a plot must also be found
        // among the pixels of its facet.
        const std::set<QRgb> painted = colorsIn(*windowOf(*chart), plotArea(*facet));
        return std::ranges::any_of(facet->plots(),
            [&](const PKPlotContent* plot) { return plot->hasData() && hasHueOf(painted, *plot); });
    });
}

// A dashboard may have tiles for sports that she does not do, but they say so.
bool isTabDrawn(const std::string& title)
{
    const auto charts = finishedCharts();
    // Right after a click the old tab may still be open and drawn, so the label of the current one
    // is compared as well. The strip is there whenever the charts are, since both come from the
    // open view.
    if (!charts || tabStrip()->tabs()[tabStrip()->current()].label != title)
        return false;
    QWidget& panel = *windowOf(*shownView()->currentPanel());
    // A page without charts is judged by its colours alone: ground, text and lines make a few, and
    // a fifth counts as content.
    constexpr size_t colorsOfAnEmptyPage = 4;
    if (charts->empty())
        return colorsIn(panel, panel.rect()).size() > colorsOfAnEmptyPage;
    return std::ranges::any_of(*charts, showsData)
        && std::ranges::none_of(*charts, [](PKGraphWidget* chart) { return textOf(*chart).empty(); });
}

} // namespace

std::vector<std::string> tabTitles()
{
    std::vector<std::string> titles;
    if (const PATabStrip* const strip = tabStrip())
        std::ranges::transform(strip->tabs(), std::back_inserter(titles), &PATabStrip::Tab::label);
    return titles;
}

// Gives a chart only if it is the single one in the tab and has a graph, so that a spot in it
// cannot be meant for another.
PKGraphWidget* drawnChart()
{
    const auto charts = finishedCharts();
    return charts && charts->size() == 1 && charts->front()->graphContent() ? charts->front() : nullptr;
}

PKPlotContent* drawnPlot(const std::string& seriesTitle)
{
    for (const PKGraphWidget* chart : finishedCharts().value_or(std::vector<PKGraphWidget*>())) {
        if (!chart->graphContent())
            continue;
        // A plot knows the name of its series but not the title that the user sees; the
        // configuration leads from one to the other.
        const auto& definition = dynamic_cast<const PKGraphConfig&>(*chart->panelConfig());
        for (const PKFacetContent* facet : chart->graphContent()->facets()) {
            for (PKPlotContent* plot : facet->plots()) {
                const PKDataSeriesConfig* const series = definition.findSeries(plot->seriesName());
                if (series && series->title == seriesTitle)
                    return plot;
            }
        }
    }
    return nullptr;
}

// Takes x in the units of the axis and gives the spot at half height of the first facet. The axis
// counts pixels from the left edge of the plot area, which is therefore added.
FoundSpot spotInChart(double x)
{
    const PKGraphWidget* const chart = drawnChart();
    if (!chart || chart->graphContent()->facets().empty())
        return std::nullopt;
    const PKFacetContent& facet = *chart->graphContent()->facets().front();
    if (facet.isBlank() || !facet.xAxis())
        return std::nullopt;
    const QRect plots = plotArea(facet);
    return Spot { windowOf(*chart),
        { plots.left() + qRound(facet.xAxis()->valueToPixel(x)), plots.center().y() } };
}

void setsUpLibrary(Person& she)
{
    for (const std::string page : { "1 of", "2 of", "3 of", "4 of" }) {
        // The counter must show the new page before the next click, or two clicks could fall on
        // the same page.
        she.sees("pagecounter", page);
        she.clicks("next");
    }
    she.picks("type", "Multi-Sport");
    she.picks("gender", "Female");
    // Other stories reckon with these values: at a threshold of 250 W, an hour at 250 W makes 100
    // TSS.
    for (const auto& [field, text] : { std::pair { "first", "Ann" }, { "last", "Smith" }, { "weight", "60" },
             { "mhr", "190" }, { "thr", "170" }, { "ftp", "250" }, { "tpace", "5:00" } })
        she.types(field, text);
    she.clicks("next");
    she.sees("next", "Finished");
    she.clicks("next");
    she.sees("athleteinfo", "Ann Smith");
    she.sees("athleteinfo", "250 sFTP");
    waitsForBackgroundJobs(she); // an import ends by showing its workout, whatever is open then
}

// The jobs of the start and of dropped files are queued only when the window is free.
void waitsForBackgroundJobs(Person& she)
{
    // Idleness alone would be true too early, before the jobs are queued. The flag is set once the
    // window is free, and the callbacks share its ownership, so it lives as long as they may still
    // run.
    const auto areQueued = std::make_shared<bool>(false);
    PAApp* const app = PAApp::current();
    app->callLater([=] { app->whenWindowIsFree([=] { *areQueued = true; }); });
    she.waitsUntil("the program has done its work", [=] { return *areQueued && isProgramIdle(); });
}

void imports(Person& she, const std::string& path)
{
    she.drops({ path });
    waitsForBackgroundJobs(she);
}

void goesToAthletes(Person& she)
{
    she.clicks("backbutton");
    // Both pages have a list, so the wait for the workouts to go keeps the next step from acting
    // on the old page.
    she.seesNo("workoutlist");
}

void opensTab(Person& she, const std::string& title)
{
    she.clicks("the tab " + title, [=] { return spotOfTab(title, TabPart::Label); });
    // Waiting for the drawing lets callers use the charts at once.
    she.waitsUntil(title + " is drawn", [&] { return isTabDrawn(title); });
}

void opensTabMenu(Person& she, const std::string& title)
{
    she.clicks("the arrow of the tab " + title, [=] { return spotOfTab(title, TabPart::Arrow); });
}

void looksAtEveryTab(Person& she)
{
    std::vector<std::string> titles;
    // The titles are copied while waiting, so the loop does not depend on the strip as the tabs
    // change. The last one stays open afterwards.
    she.waitsUntil("there are tabs", [&] { return (titles = tabTitles()).size() > 1; });
    for (const std::string& title : titles)
        opensTab(she, title);
}
