/*
 * Follows a chart of the user's own from its making to another library. She builds it from two
 * series, saves it, closes it, puts it into a dashboard and exports that; then the same steps run
 * in a new home with a ride of other power. One check of the curves serves all three places, with
 * the watts as its argument, so the chart must draw from the workout at hand and not from the one
 * it was made with.
 */
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "core/text/formatString.h"
#include "journey/driver/Journey.h"
#include "journey/recordings.h"
#include "journey/steps.h"

#include <algorithm>

namespace {

void createsChart(Person& she, const std::string& kind)
{
    she.pointsAt("the chart picker", [] { return middleOf(shownWidget("chartpicker")); });
    she.clicks("chartpicker/secondary");
    she.chooses("Create a New Chart");
    she.chooses(kind);
}

// The title field belongs to whatever row is selected in the list, and addsSeries types into a
// field of the same name. Without the click on Chart Settings she would rename a series.
void givesTitle(Person& she, const std::string& title)
{
    she.clicksRow("objectlist", "Chart Settings");
    she.types("dialogpage/title", title);
    she.sees("menubar", title);
}

void addsSeries(Person& she, const std::string& title, const std::string& expression)
{
    she.clicks("dialogpage/gridadd");
    she.types("dialogpage/title", title);
    she.types("expr", expression);
    she.sees("objectlist", title);
}

// The automatic top is switched off before the new one is typed. The 500 is checked again wherever
// the chart appears, so the setting must travel with it.
void fixesTopOfPowerAxis(Person& she, const std::string& watts)
{
    she.clicksRow("objectlist", "Y Axis: W");
    she.clicks("autoscalemax");
    she.types("maxscale", watts);
}

void closesConfiguration(Person& she)
{
    // A key goes to whatever has the focus, which is the last text field until she turns to the
    // list.
    she.turnsTo("objectlist");
    she.presses(Qt::Key_Escape);
    she.seesNo("objectlist");
}

// The recordings have a pulse of 120 and a tenth of the power.
void seesHerChartOfARideAt(Person& she, double watts)
{
    // At 250 W the spare power is 400 - 250 = 150 and the pulse 120 + 25 = 145; at 100 W they are
    // 300 and 130. The power is even, so the highest value is the same as any other and can be
    // compared exactly. The two series must not share an axis.
    she.waitsUntil(formatString("her chart is drawn of a ride at %g W", watts), [&] {
        const PKPlotContent *const spare = drawnPlot("Spare"), *const pulse = drawnPlot("Pulse");
        return spare && spare->maxY() == 400 - watts && spare->yAxis()->maximum() == 500 && pulse
            && pulse->maxY() == 120 + watts / 10 && pulse->yAxis() != spare->yAxis();
    });
}

void makesHerChart(Person& she)
{
    createsChart(she, "Custom Chart");
    addsSeries(she, "Spare", "400-power");
    addsSeries(she, "Pulse", "heartrate");
    fixesTopOfPowerAxis(she, "500");
    givesTitle(she, "Reserve");
    closesConfiguration(she);
}

void savesToMyCharts(Person& she, const std::string& title)
{
    // The tab bears a bullet until the chart is saved. Looking for the title without it therefore
    // also waits for the saving to be done.
    opensTabMenu(she, "• " + title);
    she.chooses("Save Chart to My Charts");
    opensTab(she, title); // without the bullet
}

void closesChart(Person& she, const std::string& title)
{
    opensTabMenu(she, title);
    she.chooses("Close Chart");
    // Whole labels are compared, so a tab with a bullet before the title does not count.
    she.waitsUntil(title + " has no tab", [&] { return std::ranges::count(tabTitles(), title) == 0; });
}

void picksFromMyCharts(Person& she, const std::string& title)
{
    she.types("search", title);
    she.seesRows("charts", { "" }); // one row, which draws its texts itself
    she.doubleClicksRow("charts", "");
}

void makesDashboardWith(Person& she, const std::string& chart)
{
    createsChart(she, "Dashboard Chart");
    // This text tells that the new dashboard is the open tab, before she goes for its menu.
    she.sees("panel", "This dashboard has no charts.");
    opensTabMenu(she, "• Dashboard");
    she.chooses("Configure...");
    givesTitle(she, "Board");
    she.clicksRow("objectlist", "Linked Charts");
    she.clicks("linkedcharts/gridadd");
    picksFromMyCharts(she, chart);
    she.seesRows("grid", { chart });
    closesConfiguration(she);
}

std::string exportsChart(Person& she, const std::string& tab)
{
    opensTabMenu(she, tab);
    she.chooses("Export...");
    std::string path;
    // The condition also fetches the path: it is copied out of the field at each try, and the wait
    // ends when it is no longer empty. It must be read before the click closes the dialog.
    she.waitsUntil("the dialog says where the file goes", [&] {
        PKWidgetBase* const location = shownWidget("location");
        return location && !(path = location->text()).empty();
    });
    she.clicks("close");
    she.seesNo("location");
    return path;
}

} // namespace

TEST_F(Journey, AChartOfHerOwnGoesIntoADashboardAndToAnotherLibrary)
{
    const std::string ride = write("ride.fit", recordRide(1, { { 10, 250 } }));
    // Declared outside the runs, as the path from the first one is needed in the second.
    std::string exported;
    run(
        [&](Person& she) {
            setsUpLibrary(she);
            she.sees("workoutrangelist", "Avg 250 W");
            makesHerChart(she);
            seesHerChartOfARideAt(she, 250);
            savesToMyCharts(she, "Reserve");
            closesChart(she, "Reserve");
            makesDashboardWith(she, "Reserve");
            seesHerChartOfARideAt(she, 250);
            // The dashboard has not been saved to her charts, so its tab still has the bullet.
            exported = exportsChart(she, "• Board");
        },
        { ride });

    moveToAnotherHome();
    // The friend's ride has another power than hers, so a chart that brought her values along
    // would be noticed.
    const std::string friendsRide = write("ride.fit", recordRide(1, { { 10, 100 } }));
    run([&](Person& friendOfHers) {
        setsUpLibrary(friendOfHers);
        imports(friendOfHers, friendsRide);
        friendOfHers.sees("workoutrangelist", "Avg 100 W");
        imports(friendOfHers, exported);
        opensTab(friendOfHers, "Board");
        seesHerChartOfARideAt(friendOfHers, 100);
    });
}
