/*
 * Plays a coach's work in three tests: keeping several athletes and their workouts, changing a
 * threshold that training load depends on, and moving a plan in the calendar until a ride fulfils
 * it. The steps wait for what a click should bring up before they act on it, and those that leave
 * the athletes' page mostly go back there, so that they can be joined. Each test ends with a
 * second run, which checks that the results outlast a restart.
 */
#include "charts/contents/plots/PKPlotContent.h"
#include "core/text/formatString.h"
#include "journey/driver/hands.h"
#include "journey/driver/Journey.h"
#include "journey/recordings.h"
#include "journey/steps.h"
#include "panels/calendar/PKCalendar5Content.h"
#include "panels/calendar/PKCalendar5Day.h"

#include <QDrag>

#include <cmath>

namespace {

void addsAthlete(Person& she, const std::string& first, const std::string& last)
{
    she.clicks("explorerwidget/gridadd");
    // The new athlete must be the open one before she types, or the names would go to whoever was
    // open before.
    she.sees("athleteinfo", "New Athlete");
    opensTab(she, "Athlete Details");
    she.types("first", first);
    she.types("last", last);
    she.sees("athleteinfo", first + ' ' + last);
    she.sees("athletelist", first + ' ' + last);
}

void importsFor(Person& she, const std::string& name, const Person::Texts& paths)
{
    she.drops(paths);
    // She names the owner of the files in the dialog, whoever happens to be open. The name seen at
    // the end confirms where they went.
    she.picks("athlete", name);
    she.clicks("close");
    waitsForBackgroundJobs(she);
    she.sees("athleteinfo", name);
}

void filtersWorkouts(Person& she, const std::string& filter, const Person::Texts& rows)
{
    she.types("explorerwidget/filterwidget", filter);
    she.seesRows("workoutlist", rows);
}

// Ben rode 6 km two days ago and 12 km forty days ago, and ran 4 km in between.
void searchesBensWorkouts(Person& she)
{
    // The ride of forty days ago is not in the list until she asks for all workouts.
    she.seesRows("workoutlist", { "6.0 km", "4.0 km" });
    filtersWorkouts(she, "All Workouts", { "6.0 km", "4.0 km", "12.0 km" });
    filtersWorkouts(she, "run", { "4.0 km" });
    // The filter counts seconds: the three last 600, 1200 and 1200, so the short ride drops out.
    filtersWorkouts(she, "duration > 900", { "4.0 km", "12.0 km" });
    filtersWorkouts(she, "Last 7 Days", { "6.0 km" });
}

void leavesOutBensRuns(Person& she)
{
    // 6 + 4 + 12 = 22 km, and 18 without the run.
    she.sees("athleterangelist", "22.0 km");
    she.clicks("sportfilterwidget/Run");
    she.sees("athleterangelist", "18.0 km");
}

void deletesAthlete(Person& she, const std::string& name)
{
    she.clicksRow("athletelist", name);
    // The delete button works on the selected athlete, so she makes sure that it is the right one.
    // The question must name him too.
    she.sees("athleteinfo", name);
    she.clicks("explorerwidget/griddelete");
    she.answers("Delete " + name + '?', "Delete");
}

// What one workout should lead to, as the program writes it: the figures are rounded, and the
// intensity is text because its two decimals are compared as they stand.
struct Load {
    std::string intensity;
    int stress, fitness, fatigue;
};

// Looks for the same load in the tiles, the chart and the workout list. It starts and ends among
// the athletes, so it can be called again after a change.
void seesLoad(Person& she, const Load& load)
{
    const std::string tiles = formatString("%d CTL %d ATL", load.fitness, load.fatigue);
    she.sees("athleteinfo", tiles);
    she.sees("athletelist", tiles);
    opensTab(she, "Fitness and Form");
    she.waitsUntil(formatString("the chart has a workout of %d TSS", load.stress), [&] {
        const PKPlotContent* const plot = drawnPlot("Workouts");
        // The chart keeps fractions where the lists show whole numbers: 156.25 counts as 156.
        return plot && std::lround(plot->maxY()) == load.stress;
    });
    she.doubleClicksRow("athletelist", "Ann Smith");
    she.seesRows(
        "workoutlist", { formatString("%s IF 1:00:00 36.0 km %d TSS", load.intensity, load.stress) });
    goesToAthletes(she);
}

void setsThreshold(Person& she, const std::string& watts)
{
    opensTab(she, "Athlete Details");
    she.clicksText("sftpgroup", "FTP");
    // The double click opens the cell with its old value. Selecting everything lets the new number
    // replace it, and Return ends the editing.
    she.doubleClicksRow("sftpgrid", "250 W");
    she.presses(Qt::CTRL | Qt::Key_A);
    she.types(watts);
    she.presses(Qt::Key_Return);
    she.sees("athleteinfo", watts + " sFTP");
}

// Null while the calendar is not shown or does not have the day. Callers ask again at each try and
// do not keep the pointer, as the calendar may rebuild its days.
const PKCalendar5Day* calendarDay(int daysAhead)
{
    const auto* widget = shown<PKCustomWidget>("calendar");
    const auto* calendar = widget ? dynamic_cast<PKCalendar5Content*>(widget->rootContent()) : nullptr;
    return calendar ? calendar->findDay(PKDate::today() + daysAhead) : nullptr;
}

FoundSpot spotInCalendar(const PKContent* content)
{
    // A content comes from calendarDay, which has just found the widget, so the widget is there
    // whenever the content is.
    return content ? middleOf(*shown<PKCustomWidget>("calendar"), content) : std::nullopt;
}

void plansTempoRide(Person& she, int daysAhead)
{
    opensTab(she, "Calendar");
    she.doubleClicks("Add New", [=] {
        const PKCalendar5Day* const day = calendarDay(daysAhead);
        return spotInCalendar(day ? day->addNew() : nullptr);
    });
    // The new workout must be open before its title and planned stress are typed.
    she.sees("workoutlist", "Planned for");
    opensTab(she, "Workout Details");
    she.types("viewsplit/title", "Tempo");
    she.types("ptss", "60");
    she.sees("workoutlist", "60 TSS Tempo");
    goesToAthletes(she);
}

// The invisible screen lets go of a drag at once, so she carries what it holds the rest of the way.
void movesPlanToToday(Person& she, int daysAhead)
{
    opensTab(she, "Calendar");
    she.waitsUntil("she has dragged her plan to today", [=] {
        const PKCalendar5Day* const day = calendarDay(daysAhead);
        // The plan is the first workout of its day; while there is none the spot is empty, reach
        // says no, and the wait tries again.
        const FoundSpot from = spotInCalendar(day && !day->workouts().empty() ? day->workouts()[0] : nullptr);
        const FoundSpot to = spotInCalendar(calendarDay(0));
        if (!reach(from))
            return false;
        dragMouse(*from, *to);
        // The drag object still holds the data of the plan after Qt has ended the gesture, and the
        // drop hands over that same data.
        const auto* drag = mainWindow()->findChild<QDrag*>();
        return drag && reach(to) && dropAt(*to, *drag->mimeData());
    });
    // Looking at both days tells a move from a copy: today has exactly one workout and the old day
    // none.
    she.waitsUntil("the plan stands at today alone", [=] {
        return calendarDay(0) && calendarDay(0)->workouts().size() == 1
            && calendarDay(daysAhead)->workouts().empty();
    });
}

void fulfilsPlan(Person& she, const std::string& ride)
{
    imports(she, ride);
    // Two rows and not three: the ride has joined the plan. Distance and stress are the ride's,
    // the title is the plan's, and the planned 60 stays beside the 21 that were ridden.
    she.seesRows("workoutlist", { "12.0 km 21 TSS Tempo", "36.0 km" });
    she.sees("workoutrangelist", "Avg 200 W");
    opensTab(she, "Workout Details");
    she.sees("ptss", "60");
}

void deletesWorkout(Person& she, const std::string& row)
{
    // The row is named by its distance, which must show among the ranges before she deletes, so
    // that the right workout goes.
    she.clicksRow("workoutlist", row);
    she.sees("workoutrangelist", row);
    she.clicks("explorerwidget/griddelete");
    she.answers("Are you sure you want to delete", "Delete");
}

} // namespace

TEST_F(Journey, ACoachAddsAthletesSearchesTheirWorkoutsAndDeletesOne)
{
    const std::string anns = write("ann.fit", recordRide(1, { { 5, 250 } }));
    const Person::Texts bens { write("short.fit", recordRide(2, { { 10, 200 } })),
        write("run.fit", recordRun(10, 20)), write("long.fit", recordRide(40, { { 20, 180 } })) };
    run([&](Person& she) {
        setsUpLibrary(she);
        goesToAthletes(she);
        addsAthlete(she, "Ben", "Novak");
        addsAthlete(she, "Cora", "Adler");
        importsFor(she, "Ann Smith", { anns });
        // Five minutes at 10 m/s. Cora was the last athlete added, so this also shows that the
        // file went to Ann.
        she.seesRows("workoutlist", { "3.0 km" });
        goesToAthletes(she);
        importsFor(she, "Ben Novak", bens);
        searchesBensWorkouts(she);
        goesToAthletes(she);
        she.sees("athleteinfo", "Ben Novak");
        leavesOutBensRuns(she);
        deletesAthlete(she, "Ben Novak");
        she.seesRows("athletelist", { "Cora Adler", "Ann Smith" });
    });
    run([](Person& she) {
        waitsForBackgroundJobs(she); // the scan must not bring him back
        she.seesRows("athletelist", { "Cora Adler", "Ann Smith" });
        she.doubleClicksRow("athletelist", "Ann Smith");
        she.seesRows("workoutlist", { "3.0 km" });
    });
}

// An hour at the threshold is 100 TSS, and one at 1.25 times the threshold 1.25 * 1.25 * 100 = 156. A day
// later fitness is TSS / 42 * 41 / 42, and fatigue TSS / 7 * 6 / 7.
TEST_F(Journey, TilesListsAndChartFollowAThreshold)
{
    const std::string ride = write("ride.fit", recordRide(1, { { 60, 250 } }));
    // From 250 to 200 W the same ride has 250 / 200 = 1.25. Fitness is 156 / 42 * 41 / 42 = 3.6,
    // shown as 4, and fatigue 156 / 7 * 6 / 7 = 19.1, shown as 19.
    const Load lowered { "1.25", 156, 4, 19 };
    run(
        [&](Person& she) {
            setsUpLibrary(she);
            she.seesRows("workoutlist", { "36.0 km" });
            goesToAthletes(she);
            seesLoad(she, { "1.00", 100, 2, 12 });
            setsThreshold(she, "200");
            seesLoad(she, lowered);
        },
        { ride });
    run([&](Person& she) { seesLoad(she, lowered); });
}

// Twenty minutes at 0.8 times the threshold are 0.8 * 0.8 * 100 / 3 = 21 TSS.
TEST_F(Journey, APlanMovesInTheCalendarAndARideFulfilsIt)
{
    const std::string yesterdays = write("yesterday.fit", recordRide(1, { { 60, 150 } }));
    // Written now but left out of the first import, since the plan has to stand at today before
    // its ride arrives.
    const std::string todays = write("today.fit", recordRide(0, { { 20, 200 } }));
    run(
        [&](Person& she) {
            setsUpLibrary(she);
            she.seesRows("workoutlist", { "36.0 km" });
            goesToAthletes(she);
            plansTempoRide(she, 2);
            movesPlanToToday(she, 2);
            fulfilsPlan(she, todays);
            deletesWorkout(she, "36.0 km");
            she.seesRows("workoutlist", { "Tempo" });
        },
        { yesterdays });
    run([](Person& she) {
        waitsForBackgroundJobs(she);
        // The deleted ride must not return with the scan, and the other must still be joined to
        // its plan.
        she.seesRows("workoutlist", { "12.0 km 21 TSS Tempo" });
    });
}
