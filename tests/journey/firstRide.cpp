/*
 * Plays a cyclist's first two sessions with the program as one test. Small steps that point, drag,
 * wait for the chart's range or choose from a label's menu are joined into episodes, and an
 * episode starts from the page, ranges and workouts that the earlier ones left behind, so their
 * order matters. The second run gets no files and looks for what the first one stored.
 */
#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/legend/PKLegendItem.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/text/formatString.h"
#include "journey/driver/hands.h"
#include "journey/driver/Journey.h"
#include "journey/recordings.h"
#include "journey/steps.h"

#include <cmath>

namespace {

constexpr double minute = 60;

// The x axis counts seconds, so minute 5 is looked up at 300. The plot is asked for anew at each
// try, since drawnPlot gives nothing while the tab is at work.
void seesPowerUnderPointer(Person& she, double atMinute, const std::string& power)
{
    she.pointsAt("the chart", [=] { return spotInChart(atMinute * minute); });
    she.waitsUntil("the legend says " + power, [&] {
        const PKPlotContent* const plot = drawnPlot("Power");
        return plot && plot->legendItem() && says(textOf(*plot->legendItem()), power);
    });
}

void dragsAcrossMinutes(Person& she, double first, double last)
{
    she.waitsUntil("she can drag across the chart", [=] {
        // Whether a spot is found does not depend on x, so the second is there whenever the first
        // is. The comma makes the try a success once the drag is made, so she does not drag twice.
        const FoundSpot from = spotInChart(first * minute), to = spotInChart(last * minute);
        return reach(from) && (dragMouse(*from, *to), true);
    });
}

void choosesAtRangeLabel(Person& she, const std::string& label, const std::string& item)
{
    she.clicks("the label " + label, [=] { return spotOfText(drawnChart(), label); });
    she.chooses(item);
}

void seesMinutes(Person& she, double first, double last)
{
    // A drag ends on whole pixels and may miss the minute a little: a start at minute 11, which is
    // 660 s, passes between 654 and 666.
    constexpr double twoPixels = 6; // seconds
    she.waitsUntil(formatString("the chart shows the minutes from %g to %g", first, last), [&] {
        const PKPlotContent* const plot = drawnPlot("Power");
        return plot && std::fabs(plot->xAxis()->minimum() - first * minute) < twoPixels
            && std::fabs(plot->xAxis()->maximum() - last * minute) < twoPixels;
    });
}

// Half an hour at 36 km/h; (150 + 300 + 150) / 3 = 200 W on average.
void seesHerRide(Person& she)
{
    she.seesRows("workoutlist", { "18.0 km" });
    she.sees("workoutrangelist", "Avg 200 W");
    opensTab(she, "Activity");
    seesMinutes(she, 0, 30);
    seesPowerUnderPointer(she, 5, "150 W");
    seesPowerUnderPointer(she, 15, "300 W");
}

void savesClimbAsRange(Person& she)
{
    // The stretch at 300 W lasts from minute 10 to 20. A minute's distance from both ends keeps
    // the average at 300 W even if the drag lands a few pixels off.
    dragsAcrossMinutes(she, 11, 19);
    she.sees("workoutrangelist", "Selection 300 W");
    choosesAtRangeLabel(she, "Selection", "Save Selection");
    she.types("name", "Climb");
    she.clicks("close");
    she.sees("workoutrangelist", "Climb 300 W");
}

void zoomsToClimbAndBack(Person& she)
{
    choosesAtRangeLabel(she, "Climb", "Zoom Climb");
    seesMinutes(she, 11, 19);
    choosesAtRangeLabel(she, "Climb", "Zoom Previous");
    seesMinutes(she, 0, 30);
}

void looksAtHerRun(Person& she, const std::string& path)
{
    imports(she, path);
    she.sees("workoutrangelist", "5:00 min/km");
    // Twenty minutes at 5:00 a kilometre are 4.0 km. The run is a day older than the ride and
    // stands below it.
    she.seesRows("workoutlist", { "18.0 km", "4.0 km" });
    looksAtEveryTab(she);
}

void looksAtHerOwnTabs(Person& she)
{
    goesToAthletes(she);
    she.sees("athleterangelist", "22.0 km");
    looksAtEveryTab(she);
    she.doubleClicksRow("athletelist", "Ann Smith");
}

// She quits with the caret still in the note.
void describesHerRide(Person& she)
{
    she.clicksRow("workoutlist", "18.0 km");
    // The climb was saved on the ride, so seeing it tells that the ride is open, and not the run,
    // before she types a title.
    she.sees("workoutrangelist", "Climb");
    opensTab(she, "Workout Details");
    she.types("viewsplit/title", "Über den Berg");
    she.sees("workoutlist", "Über den Berg");
    she.clicks("notes");
    she.types("Good legs & a tailwind");
}

void findsAllAsSheLeftIt(Person& she)
{
    she.seesRows("workoutlist", { "Über den Berg", "4.0 km" });
    she.sees("workoutrangelist", "Climb 300 W");
    opensTab(she, "Workout Details");
    she.sees("viewsplit/title", "Über den Berg");
    she.sees("notes", "Good legs & a tailwind");
    opensTab(she, "Activity");
    seesPowerUnderPointer(she, 15, "300 W");
}

} // namespace

TEST_F(Journey, FromAnEmptyHomeToHerFirstRideAndBackTheNextTime)
{
    const std::string ride = write("ride.fit", recordRide(1, { { 10, 150 }, { 10, 300 }, { 10, 150 } }));
    const std::string herRun = write("run.fit", recordRun(2, 20));
    run(
        [&](Person& she) {
            setsUpLibrary(she);
            seesHerRide(she);
            looksAtEveryTab(she);
            // looksAtEveryTab ends on the last tab, while the drag needs the single chart of
            // Activity.
            opensTab(she, "Activity");
            savesClimbAsRange(she);
            zoomsToClimbAndBack(she);
            looksAtHerRun(she, herRun);
            looksAtHerOwnTabs(she);
            describesHerRide(she);
        },
        { ride });
    run(findsAllAsSheLeftIt);
}
