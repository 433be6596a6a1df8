#include "core/text/formatString.h"
#include "core/time/PKDate.h"
#include "journey/driver/Journey.h"
#include "journey/recordings.h"
#include "journey/steps.h"
#include "mainwindow/root/PKStatusWidget.h"
#include "support/StandInService.h"

#include <algorithm>

namespace {

std::string addressesFile(const PKAddresses& addresses)
{
    return formatString(
        R"({ "mapTiles": "", "serviceApi": "%s", "serviceToken": "%s", "serviceClientSecret": "%s" })",
        addresses.serviceApi, addresses.serviceToken, addresses.serviceClientSecret);
}

// Adds a workout with its recording at the service and returns its id, for later changes on that
// side. The totals match the file: 5 minutes at 10 m/s are 5 * 600 = 3000 m, and the point in 60.
// keeps the hours a fraction, 0.083 and not 0.
int addRide(StandInService& service, const std::string& title, int daysAgo, unsigned minutes)
{
    const int id = service.addWorkout(StandInService::ann,
        formatString(R"({ "workoutDay": "%sT00:00:00", "workoutTypeValueId": 2, "title": "%s" })",
            (PKDate::today() - daysAgo).isoString(), title));
    service.attach(
        id, { title + ".fit", recordRide(daysAgo, { { minutes, 200 } }), { minutes / 60., minutes * 600. } });
    return id;
}

// Begins among the workouts and ends there: the account is set on the athletes' page, and the
// double click on Ann opens her list again. The field must name the linked athlete before she
// leaves.
void linksToService(Person& she)
{
    goesToAthletes(she);
    opensTab(she, "Athlete Details");
    she.clicks("qmbutton");
    she.types("user", "ann");
    she.types("pass", "ann");
    she.picks("athlete", "Ann Smith");
    she.clicks("close");
    she.sees("qm", "Ann Smith (via ann, Upload & Download)");
    she.doubleClicksRow("athletelist", "Ann Smith");
}

void syncs(Person& she)
{
    she.choosesFromMenuBar("Tools", "Sync with CobaltMeadows");
    waitsForBackgroundJobs(she);
}

void isToldOfFailure(Person& she)
{
    // The shown widgets are of many kinds, so the cast picks out the status lines, and one with an
    // error is enough.
    she.waitsUntil("a status line tells of an error", [] {
        return std::ranges::any_of(shownWidgets(), [](const PKWidgetBase* widget) {
            const auto* line = dynamic_cast<const PKStatusWidget*>(widget);
            return line && line->isError();
        });
    });
}

void opensDetailsOf(Person& she, const std::string& distance)
{
    // The distance names the row and also appears among the ranges. Waiting for it there makes
    // sure that the details belong to this workout before she edits them.
    she.clicksRow("workoutlist", distance);
    she.sees("workoutrangelist", distance);
    opensTab(she, "Workout Details");
}

void givesWorkoutTitle(Person& she, const std::string& title)
{
    she.types("viewsplit/title", title);
    she.sees("workoutlist", title);
    waitsForBackgroundJobs(she);
}

// The order does not matter but the number does: a workout uploaded twice would put its title in
// twice and fail the comparison.
std::multiset<std::string> titlesAt(const StandInService& service)
{
    std::multiset<std::string> titles;
    for (const int id : service.workoutIds(StandInService::ann))
        titles.insert(service.workout(id).lookupMember("title").stringValue());
    return titles;
}

} // namespace

TEST_F(Journey, SheSyncsEditsOnBothSidesAndLosesTheServerMidway)
{
    using Titles = std::multiset<std::string>;
    StandInService service;
    const std::string ride = write("ride.fit", recordRide(1, { { 10, 250 } }));
    run(
        [&](Person& she) {
            setsUpLibrary(she);
            opensDetailsOf(she, "6.0 km");
            givesWorkoutTitle(she, "Commute");
        },
        { ride });

    // Written between the runs, so the first one has a library without the service, and Commute is
    // there before the two are linked.
    write("addresses.json", addressesFile(service.addresses()));
    run([&](Person& she) {
        const int hills = addRide(service, "Hills", 3, 5);
        linksToService(she);
        syncs(she);
        she.seesRows("workoutlist", { "Commute", "Hills" });
        EXPECT_EQ(titlesAt(service), Titles({ "Commute", "Hills" }));

        opensDetailsOf(she, "3.0 km");
        givesWorkoutTitle(she, "Steep hills");
        // Her title waits in the program while the comment and the planned stress change at the
        // service, so a single sync has to carry edits both ways without losing either.
        service.addComment(hills, "Well ridden");
        service.set(hills, "tssPlanned", "45");
        syncs(she);
        she.sees("ptss", "45");
        she.sees("notes", "Well ridden");
        EXPECT_EQ(titlesAt(service), Titles({ "Commute", "Steep hills" }));
    });

    expectErrorsInLog(true);
    run([&](Person& she) {
        addRide(service, "Long", 5, 20);
        opensDetailsOf(she, "6.0 km");
        givesWorkoutTitle(she, "Way home");
        // The stop hangs on a PUT to a workout, so the server goes away once the sync is under way
        // and not before it. Her new title gives the program something to send.
        service.server().order("PUT", StandInService::workoutPath, 1, { [&] { service.server().stop(); } });
        syncs(she);
        isToldOfFailure(she);
        // The server is up again before this run ends, so the next one can reach it.
        service.server().startAgain();
    });

    expectErrorsInLog(false);
    run([&](Person& she) {
        syncs(she);
        // Her unsent title and the ride she had not yet received must both come through, and each
        // workout must be there once.
        she.seesRows("workoutlist", { "Way home", "Steep hills", "Long" });
        EXPECT_EQ(titlesAt(service), Titles({ "Way home", "Steep hills", "Long" }));
    });
}
