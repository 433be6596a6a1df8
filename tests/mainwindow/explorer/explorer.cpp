/*
 * Checks the explorer, the list that shows an athlete's workouts, the athletes of a library or the
 * ranges of a document, together with its filter box, its sport filter and the menu for ranges.
 * The explorer tests start from a fresh library with one athlete, put a document into a
 * TestExplorer, change a filter, a selection or the data, and compare the listed names and the
 * reported selection changes. Changed data reaches the list through announce or onUpdate, so a
 * test has to call one of them after an edit. Conditions are worked out in the background, which
 * is why waitForExpression comes before many checks. The menu test needs no library and compares
 * the items as text.
 */
#include "athlete/library/PKHomeDocument.h"
#include "charts/userRanges.h"
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "mainwindow/explorer/PKSportFilterWidget.h"
#include "mainwindow/explorer/rangeMenu.h"
#include "mainwindow/TestExplorer.h"
#include "platform/controls/grids/PAGridWindow.h"

#include <algorithm>
#include <QAbstractButton>

namespace {
using Kind = PKExplorerWidget::Kind;

// Ann has two rides in the last 30 days, and one before.
class Explorer : public testing::Test {
protected:
    // Returns the key of the new workout, which the tests use for selecting, removing and finding
    // it again. The date counts back from today, so the fixed ranges such as "Last 30 Days" hold
    // whenever the tests run.
    std::string add(int daysAgo, std::string_view title, const WorkoutEdit& edit = {})
    {
        return addWorkout(ann, PKDate::today() - daysAgo, title, edit);
    }
    // A key is relative to the athlete's folder, while the explorer reports its changes as full
    // paths, so the two are compared through this.
    std::string pathOf(const std::string& key) const { return ann.folderPath() + '/' + key; }
    std::string annsSelection() const { return PKExplorerWidget::selectionSettingsKey(ann.relativePath()); }

    // Has to stay the first member: members are initialised in the order of their declaration, and
    // both ann and the workouts below need the library.
    TestLibrary library;
    // A reference to the document that the library hands out, so edits made here are seen by
    // whatever else uses that document.
    PKAthleteDocument& ann = *library.addAthlete("Smith", "Ann");
    // 60 days back puts it outside "Last 30 Days" and inside "Last 90 Days"; many expected lists
    // rest on that difference.
    const std::string older = add(60, "Spring classic");
    const std::string hills = add(5, "Hills");
    const std::string newest = add(1, "Recovery");
};

// Presses the real Qt button behind a segment. The segment must exist, as the result of childNamed
// is dereferenced; a window that is no button ends the test with std::bad_cast.
void click(PKWidgetBase& filter, std::string_view segment)
{
    dynamic_cast<QAbstractButton&>(*windowOf(*filter.childNamed(segment))).click();
}

// Writes a menu as one line, so that a whole menu can be compared at once. An item without a title
// is a separator and gives "-", one with a key gives the key, and one without a key gives its
// title with its submenu in brackets, by recursion. A "!" stands before such a title if the item
// has flags.
std::string keysOf(const std::vector<PKMenuItem>& items)
{
    Texts keys;
    for (const PKMenuItem& item : items) {
        keys.push_back(item.title.empty() ? "-"
                : item.key.empty() ? (item.flags ? "!" : "") + item.title + '(' + keysOf(item.subItems) + ')'
                                   : item.key);
    }
    return joinStrings(" ", keys);
}
} // namespace

TEST_F(Explorer, TellsOnceWhatIsSelectedAlsoWhereItIsAlready)
{
    TestExplorer explorer(Kind::Documents);
    // The second visit sets the document that is set already, and the selection has to be told
    // again, once. Charts that wait for a change after setDocument would otherwise get none.
    for (int visit = 0; visit < 2; ++visit) {
        EXPECT_TRUE(explorer->setDocument(ann.path()));
        EXPECT_EQ(explorer.names(), (Texts { "Recovery", "Hills" }));
        EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(newest) });
    }
    // Nothing about the athlete has changed, so an update alone must not report the same selection
    // again.
    explorer.announce(ann);
    EXPECT_EQ(explorer.takeChanges(), Texts());

    // While updates are held, two selections and an announcement pass without a report. The
    // release then gives one change, for the last selection.
    explorer->holdListUpdates(true);
    explorer->selectRow(1);
    explorer.announce(ann);
    explorer->selectKeys({ hills });
    EXPECT_EQ(explorer.takeChanges(), Texts());
    explorer->holdListUpdates(false);
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(hills) });

    // Once the selected workout is gone, the selection moves to the newest one, and this is a
    // change to report.
    ann.safeRemoveWorkoutFromCache(hills);
    explorer.announce(ann);
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(newest) });

    // Bob has no workouts. The change is still reported, with an empty path, so that Ann's workout
    // does not stay in use elsewhere.
    EXPECT_TRUE(explorer->setDocument(library.addAthlete("Jones", "Bob")->path()));
    EXPECT_EQ(explorer.takeChanges(), Texts { "" });
    // A document that cannot be found leaves the explorer without one and with an empty filter
    // box. No change follows, since the last reported path was empty already.
    EXPECT_FALSE(explorer->setDocument(library.path("Nobody/Nobody.zeq4athlete")));
    EXPECT_FALSE(explorer->document());
    EXPECT_EQ(explorer.box().text(), "");
    EXPECT_EQ(explorer.takeChanges(), Texts());
}

TEST_F(Explorer, AWorkoutThatTheFilterHidesIsListedWhileItIsSelected)
{
    // The title in this stored selection has a " | " in it, and the bar also separates the keys of
    // a stored selection. The value has to select the older workout all the same.
    const std::string link = PKApp::current()->toUniformPath(older) + "\tClimb | top\t120\t30";
    // Has to be stored before the explorer gets its document, because setDocument is what restores
    // the selection.
    storeViewSetting("explorerwidget", annsSelection(), link);
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    explorer.announce(ann);
    EXPECT_EQ(explorer.box().text(), "Last 30 Days");
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(older) });
    // Restoring and announcing must leave the stored text as it was, including what follows the
    // path.
    EXPECT_EQ(storedViewSetting("explorerwidget", annsSelection()), link);

    // The older workout was listed for the sake of its selection, so it leaves the list as soon as
    // another row is selected.
    explorer->selectRow(1);
    EXPECT_EQ(explorer.names(), (Texts { "Recovery", "Hills" }));
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(hills) });

    // Selecting by key works for a workout that the filter hides, and the result is true.
    EXPECT_TRUE(explorer->selectKeys({ older }));
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(older) });
    explorer.filter("Last 7 Days"); // but not against a filter that the user has just chosen
    EXPECT_EQ(explorer.names(), (Texts { "Recovery", "Hills" }));
    EXPECT_EQ(explorer.takeChanges(), Texts { pathOf(newest) });
}

TEST_F(Explorer, WhatIsSelectedStaysListedWhateverBecomesOfIt)
{
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    explorer->selectKeys({ hills });
    // The filter matches the title "Hills" at first. The new title "Repeats" no longer does, so
    // from then on the selection alone keeps the row.
    explorer.search("hills");
    const OpenedDocument<PKWorkoutDocument> ride(pathOf(hills));
    ride->setTitle("Repeats");
    ride->updateDocument(nullptr);
    ann.updateFromChildDocument(*ride);
    // Drops the changes reported so far, so that the next check sees only what the announcement
    // causes.
    explorer.takeChanges();
    explorer.announce(ann);
    EXPECT_EQ(explorer.takeChanges(), Texts());
    explorer.waitForExpression();
    EXPECT_EQ(explorer.names(), Texts { "Repeats" });
    EXPECT_EQ(explorer.takeChanges(), Texts());
    explorer.search("date < today");
    explorer.search("hills"); // but not against a filter that she has just given
    EXPECT_EQ(explorer.names(), Texts());

    // Replaces Ann's tags, passes them on to the home document and then announces that one, since
    // it is the home document that the explorer lists here.
    const auto tag = [&](PKTagSet tags) {
        ann.editFields([&](PKAthleteFields& fields) { fields.tags = tags; });
        library.home->updateFromChildDocument(ann);
        explorer.announce(*library.home);
    };
    // Gives the filter someone to hide. With Ann alone, a list without any filter would look the
    // same.
    library.addAthlete("Jones", "Bob");
    explorer->setDocument(library.home->path());
    explorer->selectKeys({ ann.relativePath() });
    tag({ "Juniors" });
    explorer.filter("Juniors");
    // Nobody has the tag any more, yet the filter is still "Juniors": Ann stays because she is
    // selected.
    tag({});
    EXPECT_EQ(explorer.names(), Texts { "Ann Smith" });
}

TEST_F(Explorer, AFilterIsARangeATagAConditionOrAText)
{
    // Each field gets a word of its own, so that a match shows which field was searched. The
    // title, tag, description, code and note are all covered.
    add(2, "Track", [](PKWorkoutDocument& workout) {
        // A steady 300 keeps this workout out of "max(power) < 250".
        recordSteadily(workout, { { Channel::power, 300 } });
        workout.addTag("Race");
        workout.setDescription("Windy ÜBERALL, 10 x 30/30 over the distance");
        workout.setCode("T1");
        workout.addNote({}, "flat tyre => 2nd");
    });
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    // Blanks around a range's name and the case of its letters do not matter. 90 days take in the
    // workout of 60 days ago, which makes four.
    explorer.filter(" last 90 days ");
    EXPECT_EQ(explorer.names().size(), 4u);

    // Text is found without regard to case, also for "Ü", and beyond the last 30 days, as
    // "CLASSIC" shows. "date < today - 3" takes the workouts of 5 and 60 days ago and leaves those
    // of 1 and 2. What parses but is no condition is looked up as text: "30/30" is a division, yet
    // it finds the description.
    const std::pair<const char*, Texts> cases[] = {
        { "race", { "Track" } },
        { "überall", { "Track" } },
        { "t1", { "Track" } },
        { "Tyre", { "Track" } },
        { "tyre => 2nd", { "Track" } }, // an expression with an error
        { "CLASSIC", { "Spring classic" } },
        { "max(power) < 250", { "Recovery", "Hills", "Spring classic" } },
        { "date < today - 3", { "Hills", "Spring classic" } },
        // Expressions, but no conditions
        { "10", { "Track" } },
        { "30/30", { "Track" } },
        { "distance", { "Track" } },
        { "sum(distance) > 5", {} },
        { "power", {} },
        { "(((", {} },
    };
    for (const auto& [filter, expected] : cases) {
        explorer.search(filter);
        EXPECT_EQ(explorer.names(), expected) << filter;
    }
    // An empty filter goes back to the last 30 days and does not list everything: "Spring classic"
    // is missing.
    explorer.filter("");
    EXPECT_EQ(explorer.names(), (Texts { "Recovery", "Track", "Hills" }));
}

TEST_F(Explorer, AConditionSelectsWhatLiesBeyondTheWorkoutsSoFar)
{
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    explorer.search("max(power) < 250");
    const HeldUpdates held(ann); // as during an import
    // The workouts lay between 60 days and 1 day ago. One moves to 90 days ago and the other to 3
    // days ahead, so an answer limited to the old span of dates would miss both.
    for (const auto& [key, day, title] : { std::tuple(older, -90, "First"), { newest, 3, "Last" } }) {
        const OpenedDocument<PKWorkoutDocument> ride(pathOf(key));
        ride->setTitle(title);
        ride->setStartDateTime({ PKDate::today() + day, PKTime(9, 0, 0) });
        ann.updateFromChildDocument(*ride);
    }
    explorer.announce(ann);
    explorer.waitForExpression();
    EXPECT_EQ(explorer.names(), (Texts { "Last", "Hills", "First" }));
}

TEST_F(Explorer, AConditionFollowsTheUnits)
{
    TestExplorer explorer(Kind::Documents);
    // Changing the setting does not reach this explorer by itself here, so the notice is passed to
    // it directly.
    const auto setUnits = [&](int system) {
        library.home->setDefaultUnitsSystem(system);
        explorer->onUpdate(Notice::unitsOrWeekChanged, nullptr);
    };
    setUnits(1);
    explorer->setDocument(ann.path());
    explorer.search("distance > 4.5"); // the rides have 5 km, or 3.1 miles
    EXPECT_EQ(explorer.names().size(), 3u);
    explorer.window.actions.clear();
    // In miles 3.1 > 4.5 is false for all three rides. The one name left is that of the selected
    // workout, which stays listed although it no longer matches.
    setUnits(0);
    explorer.waitForExpression();
    EXPECT_EQ(explorer.names(), Texts { explorer.selectedNames() });
}

TEST_F(Explorer, AnEmptyListSaysWhatIsWrongWithTheFilter)
{
    TestExplorer explorer(Kind::Documents), ranges(Kind::Ranges);
    // The text is read from the grid itself. It matters only for an empty list, so that is checked
    // first.
    const auto answer = [](const TestExplorer& explorer) {
        EXPECT_EQ(explorer.names(), Texts());
        return dynamic_cast<PAGridWindow&>(*windowOf(explorer.list())).emptyText.toStdString();
    };
    // The hint depends on how the filter was meant: a comma inside a number gets the advice on
    // decimals, but the comma in "sweet, spot" does not. A condition that is sound but matches
    // nothing, such as "distance > 400", gets the general advice.
    const std::pair<const char*, const char*> ofWorkouts[] = {
        { "distance > 4,5", "Decimals have a point, not a comma." },
        { "distance > 4,1", "Decimals have a point, not a comma." },
        { "distance > 4 km", "Unexpected 'km' at end." },
        { "sport = run", "Unknown symbol 'run'." },
        { "distance > 400", "Change the workout filter above to see workouts." },
        { "sweet, spot", "Change the workout filter above to see workouts." },
        { "hill repeats", "Change the workout filter above to see workouts." },
    };
    explorer->setDocument(ann.path());
    for (const auto& [filter, expected] : ofWorkouts) {
        explorer.search(filter);
        EXPECT_EQ(answer(explorer), std::string("No workouts match the filter. ") + expected) << filter;
    }
    // Conditions do not work for athletes. A text that looks like one is answered with what does
    // work, and a plain name gets the general advice.
    const std::pair<const char*, const char*> ofAthletes[] = {
        { "tsb < -30", "Athletes are found by their names and tags only." },
        { "Bob", "Change the athlete filter above to see athletes." },
    };
    explorer->setDocument(library.home->path());
    for (const auto& [filter, expected] : ofAthletes) {
        explorer.filter(filter);
        EXPECT_EQ(answer(explorer), std::string("No athletes match the filter. ") + expected) << filter;
    }
    ranges->setDocument(pathOf(hills));
    ranges.box().setText("Lap");
    EXPECT_EQ(answer(ranges), "No ranges match the filter. Change the range filter above to see ranges.");
}

TEST_F(Explorer, TheSelectionStaysWhileAConditionIsWorkedOut)
{
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    explorer->selectRow(1);
    explorer.takeChanges();
    // Sets the text without waiting, so the condition is still unanswered in the checks that
    // follow.
    explorer.box().setText("date < today - 3");
    explorer.announce(ann); // lists her anew before any answer can arrive
    // With no answer yet, the list has just the selected workout. Keeping it avoids a change to
    // nothing and back again.
    EXPECT_EQ(explorer.names(), Texts { "Hills" });
    EXPECT_EQ(explorer.takeChanges(), Texts());
    explorer.waitForExpression();
    EXPECT_EQ(explorer.names(), (Texts { "Hills", "Spring classic" }));
    EXPECT_EQ(explorer.takeChanges(), Texts());

    // 10 days ago meets the condition, but the new workout is missing until the answer is worked
    // out again. Until then the list keeps the earlier answer and does not go empty.
    add(10, "Late upload");
    explorer.announce(ann);
    EXPECT_EQ(explorer.names(), (Texts { "Hills", "Spring classic" }));
    explorer.waitForExpression();
    EXPECT_EQ(explorer.names(), (Texts { "Hills", "Late upload", "Spring classic" }));

    explorer.filter("max(power) > 0"); // and the explorer may go before its worker
}

TEST_F(Explorer, AnotherFilterOrDateLeavesTheSelectedWorkoutInView)
{
    TestExplorer explorer(Kind::Documents, { 320, 180 }); // with room for one row
    explorer->setDocument(ann.path());
    auto& rows = dynamic_cast<PAGridWindow&>(*windowOf(explorer.list()));
    // True only if the whole row lies inside the viewport; a row that is cut off does not count.
    const auto isSelectedInView
        = [&] { return rows.viewport()->rect().contains(rows.visualRect(rows.currentIndex())); };
    explorer.filter("All Workouts");
    rows.showRow(2);
    // Makes sure that the selected first row really is out of view. Otherwise the check after the
    // next filter would hold without any scrolling.
    ASSERT_FALSE(isSelectedInView());
    explorer.filter("Last 30 Days");
    EXPECT_TRUE(isSelectedInView());

    explorer.search("classic");
    // The condition lists all three workouts, newest first, so the selected one moves from the
    // first row to the last and has to be scrolled to.
    explorer.search("date < today");
    EXPECT_EQ(explorer.selectedNames(), "Spring classic");
    EXPECT_TRUE(isSelectedInView()) << "once it is known what a condition selects";
    explorer->setDocument(ann.path());
    explorer.waitForExpression();
    EXPECT_TRUE(isSelectedInView()) << "also for who comes back to that filter";

    const OpenedDocument<PKWorkoutDocument> classic(pathOf(older));
    // From 60 days ago to 2 days ago puts it between "Recovery" (1 day) and "Hills" (5 days),
    // hence row 1.
    classic->setStartDateTime({ PKDate::today() - 2, PKTime(9, 0, 0) });
    classic->updateDocument(nullptr);
    ann.updateFromChildDocument(*classic);
    explorer.announce(ann);
    explorer.waitForExpression();
    EXPECT_EQ(explorer->selectedRow(), 1);
    EXPECT_TRUE(isSelectedInView()) << "on its new date";

    const PKPoint place = explorer.list().nativeWidget()->scrollOffset();
    // The new ride comes above the selected one, whose row goes from 1 to 2. The list must not
    // jump for that, so the offset stays the same.
    add(1, "Commute");
    explorer.announce(ann);
    explorer.waitForExpression();
    EXPECT_EQ(explorer->selectedRow(), 2);
    EXPECT_EQ(explorer.list().nativeWidget()->scrollOffset(), place) << "where only a row comes";
}

TEST_F(Explorer, WhatIsBeingTypedOutlastsAChangeAndStaysWithItsAthlete)
{
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(ann.path());
    // Typing alone does not apply a filter: an announcement leaves the unfinished text in place
    // and the list as it was, with two rows.
    explorer.type("Last 9");
    explorer.announce(ann);
    EXPECT_EQ(explorer.box().text(), "Last 9");
    EXPECT_EQ(explorer.names().size(), 2u);

    explorer.type("Last 90 Days");
    // Fires the timer by hand, so that the test need not wait for it. The typed range is then
    // applied, and the workout of 60 days ago is listed.
    PKApp::current()->fireTimer("completetimer");
    QCoreApplication::processEvents();
    EXPECT_EQ(explorer.names().size(), 3u);

    // The unapplied text belongs to Ann: Bob starts with the default range, and she finds her text
    // again.
    explorer.type("Hills");
    explorer->setDocument(library.addAthlete("Jones", "Bob")->path());
    EXPECT_EQ(explorer.box().text(), "Last 30 Days");
    explorer->setDocument(ann.path());
    EXPECT_EQ(explorer.box().text(), "Hills");
}

TEST_F(Explorer, AClickThatEndsTheTypingOfAFilterIsForTheRowThatSheSaw)
{
    TestExplorer explorer(Kind::Documents);
    const auto rows
        = [&]() -> PAGridWindow& { return dynamic_cast<PAGridWindow&>(*windowOf(explorer.list())); };
    // A point 10 pixels below the top of a row, on the assumption that the rows are equally high
    // and the list is not scrolled.
    const auto placeOf = [&](int row) { return QPoint(50, 10 + row * rows().rowHeight(0)); };
    // Press and release are sent apart, with the events handled in between. The press ends the
    // typing, so the filter can change the rows under the mouse before the button comes up.
    const auto click = [&](QPoint place) {
        QTest::mousePress(rows().viewport(), Qt::LeftButton, {}, place);
        QCoreApplication::processEvents(); // the list follows while the button is down
        QTest::mouseRelease(rows().viewport(), Qt::LeftButton, {}, place);
    };
    // Rows count in the full list: 0 is "Recovery", 1 "Hills", 2 "Spring classic". With "classic"
    // and a click on row 1, the list becomes "Hills", "Spring classic", so the release is over
    // "Spring classic"; "Hills" must stay selected. A click on 3 hits no row, so nothing is kept
    // and the one match is selected.
    const struct {
        const char* filter;
        int clicked; // of all workouts; 3 is below them
        const char* selected;
        Texts names;
    } cases[] = {
        { "Last 7 Days", 2, "Spring classic", { "Recovery", "Hills", "Spring classic" } },
        { "recovery", 1, "Hills", { "Recovery", "Hills" } }, // which was selected already
        { "classic", 1, "Hills",
            { "Hills", "Spring classic" } }, // the same, and another row is there at the release
        { "classic", 3, "Spring classic", { "Spring classic" } },
        { "classic", 0, "Recovery", { "Recovery", "Spring classic" } },
    };
    explorer->setDocument(ann.path());
    for (const auto& [filter, clicked, selected, names] : cases) {
        // Each case starts from all three workouts with "Hills" selected, whatever the case before
        // has left.
        explorer.filter("All Workouts");
        explorer->selectRow(1);
        explorer.type(filter);
        click(placeOf(clicked));
        // The comma operator handles the waiting events before each comparison; without that the
        // list would not change while the test waits.
        EXPECT_TRUE(waitUntil([&] { return QCoreApplication::processEvents(), explorer.names() == names; }))
            << filter << ": " << joinStrings(", ", explorer.names());
        EXPECT_EQ(explorer.selectedNames(), selected) << filter;
    }
    explorer.filter("hills"); // an older click keeps no row
    EXPECT_TRUE(
        waitUntil([&] { return QCoreApplication::processEvents(), explorer.names() == Texts { "Hills" }; }));

    library.addAthlete("Jones", "Bob");
    const PKAthleteDocument& cid = *library.addAthlete("Young", "Cid");
    explorer->setDocument(library.home->path());
    explorer.type("Bob");
    // Row 2 is Cid, as the athletes are sorted by last name: Jones, Smith, Young. After the click
    // the list has two rows and this point lies below them, yet the double click there must still
    // open him.
    const QPoint place = placeOf(2);
    click(place);
    EXPECT_EQ(explorer.names(), (Texts { "Bob Jones", "Cid Young" }));
    QTest::mouseDClick(rows().viewport(), Qt::LeftButton, {}, place); // where no row is any more
    EXPECT_EQ(std::ranges::count(explorer.window.actions, "explorerwidget doubleclicked " + cid.path()), 1);
}

TEST_F(Explorer, AthletesAreFoundByNameAndTag)
{
    // The small "j" checks the order as well: Bob comes before Smith, so case does not count in
    // sorting.
    PKAthleteDocument& bob = *library.addAthlete("jones", "Bob");
    bob.editFields([](PKAthleteFields& fields) {
        fields.firstName = "Bob "; // as the online service may have it
        fields.tags = { "Juniors" };
    });
    // The edit has to be complete before it is passed to the home document, or the list would show
    // the old name and tags.
    waitForUpdate(bob);
    library.home->updateFromChildDocument(bob);

    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(library.home->path());
    EXPECT_EQ(explorer.takeChanges(), Texts { bob.path() });
    EXPECT_EQ(explorer.box().nativeWidget()->itemText(1), "Juniors");
    // "n s" spans the first and the last name of "Ann Smith". "bob j" matches despite the extra
    // blank in the first name. A tag has to be given whole, though in any case: "juniors" finds
    // Bob and "junior" finds nobody.
    const std::pair<const char*, Texts> cases[] = { { "n s", { "Ann Smith" } }, { "bob j", { "Bob jones" } },
        { "juniors", { "Bob jones" } }, { "junior", {} }, { "ALL athletes", { "Bob jones", "Ann Smith" } } };
    for (const auto& [filter, expected] : cases) {
        explorer.filter(filter);
        EXPECT_EQ(explorer.names(), expected) << filter;
    }

    explorer->selectRow(1);
    // Ann is in row 1, so what is opened follows the selected row and not the "0" passed with the
    // event.
    explorer.list().raise("doubleclicked", "0");
    EXPECT_EQ(std::ranges::count(explorer.window.actions, "explorerwidget doubleclicked " + ann.path()), 1);
}

TEST_F(Explorer, AfterRepeatedCrashesNoAthleteIsOpenedUnasked)
{
    TestExplorer(Kind::Documents)->setDocument(library.home->path());
    library.settings->setCrashCounter(3);
    // The settings are written and loaded again, because the crash count is to work as it does at
    // a start.
    PKMemoryWriter file; // as a start after a crash finds it
    ASSERT_TRUE(library.settings->writeDocument(file));
    PKMemoryReader reader(file.bytes());
    std::string error;
    ASSERT_TRUE(library.settings->loadDocument(reader, {}, error));

    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(library.home->path());
    explorer.announce(*library.home);
    // Ann is there to be selected, but the one change reported has an empty path: no athlete is
    // chosen for the user.
    EXPECT_EQ(explorer.takeChanges(), Texts { "" });
    // A choice made by hand still counts, and setting the document again restores it.
    explorer->selectRow(0);
    explorer->setDocument(library.home->path());
    EXPECT_EQ(explorer.selectedNames(), "Ann Smith");

    TestExplorer ranges(Kind::Ranges); // those of what she opens by herself do not wait
    ranges->setDocument(pathOf(hills));
    EXPECT_EQ(ranges.selectedNames(), "Entire Workout");
}

TEST_F(Explorer, AnAthleteStartsOnTheLast90Days)
{
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ann.path());
    EXPECT_TRUE(std::ranges::count(explorer.names(), "Last 7 Days"));
    EXPECT_EQ(explorer.selectedNames(), "Last 90 Days");
    // A range of an athlete has no document to open, so the change comes with an empty path.
    EXPECT_EQ(explorer.takeChanges(), Texts { "" });

    // The keys are stored in sorted order with bars between them, whatever the order in which they
    // were given.
    explorer->selectKeys({ "last7days", "all" });
    EXPECT_EQ(storedViewSetting("filterexplorer", annsSelection()), "all|last7days");
    explorer->setDocument(ann.path());
    EXPECT_EQ(explorer->selectedKeys(), (PKTagSet { "all", "last7days" }));

    // Neither stored key has a row in this list, so the selection falls back to the default.
    storeViewSetting("filterexplorer", annsSelection(), "range99|\ttransient");
    explorer->setDocument(ann.path());
    EXPECT_EQ(explorer.selectedNames(), "Last 90 Days");
    // The filter hides the selected "Last 90 Days". A filter just chosen does not keep the old
    // selection, so it moves to a range that matches.
    explorer.filter("30");
    EXPECT_EQ(explorer.selectedNames(), "Last 30 Days");
}

TEST_F(Explorer, TheFilterOffersANewRangeAtOnce)
{
    const OpenedDocument<PKWorkoutDocument> ride(pathOf(hills));
    TestExplorer workouts(Kind::Documents), ranges(Kind::Ranges);
    workouts->setDocument(ann.path());
    ranges->setDocument(ride->path());
    const std::string season = addUserRange(ann, PKDateRange())->displayName();
    addUserRange(*ride, 60, 30);
    // A new date range of the athlete is offered as a filter for workouts, while a workout's own
    // ranges are offered under one common name.
    for (const auto& [explorer, offer] : { std::pair(&workouts, season), { &ranges, "User Ranges" } }) {
        (*explorer)->onUpdate(Notice::rangesChanged, nullptr);
        const PKNativeComboWidget& box = *explorer->box().nativeWidget();
        Texts offers;
        for (int item = 0; item < box.itemCount(); ++item)
            offers.push_back(box.itemText(item));
        // Exactly one, since refilling the box must not leave a second entry.
        EXPECT_EQ(std::ranges::count(offers, offer), 1) << offer;
    }
}

TEST_F(Explorer, WhatIsMarkedInAChartComesFirstAndIsSelected)
{
    const OpenedDocument<PKWorkoutDocument> ride(pathOf(hills));
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ride->path());
    EXPECT_EQ(explorer.selectedNames(), "Entire Workout");
    explorer.takeChanges();

    // Returns how many changes this one mark has caused; takeChanges empties the record each time.
    const auto mark = [&](double start, double length) {
        ride->setTransientRange(start, length);
        explorer->onUpdate(Notice::transientRangeChanged, nullptr);
        return explorer.takeChanges().size();
    };
    EXPECT_EQ(mark(120, 30), 1u);
    EXPECT_EQ(explorer.selectedNames(), "Selection, Entire Workout");
    // Two missing values take the mark away, and its row goes with it.
    EXPECT_EQ(mark(missingValue, missingValue), 1u);
    EXPECT_EQ(explorer.selectedNames(), "Entire Workout");
    // A length of 0 marks a moment and not a range, so it adds no row and reports nothing.
    EXPECT_EQ(mark(120, 0), 0u);
    explorer->selectKeys({ "all" });
    EXPECT_EQ(explorer.takeChanges().size(), 1u) << "an old moment keeps no lap from the charts";
}

TEST_F(Explorer, WhatIsMarkedInAChartIsShownHoweverFarTheListIsScrolled)
{
    const OpenedDocument<PKWorkoutDocument> ride(pathOf(hills));
    // Twenty ranges make the list long enough to be scrolled by 300.
    for (int lap = 0; lap < 20; ++lap)
        addUserRange(*ride, 30 * lap, 30);
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ride->path());
    PKNativeGridWidget& grid = *explorer.list().nativeWidget();
    const auto offsetAfterMarking = [&](double start, double length) {
        // Scrolls down before every mark, so that each result shows what that mark did and not
        // where the last one left the list.
        grid.setScrollOffset({ 0, 300 });
        ride->setTransientRange(start, length);
        explorer->onUpdate(Notice::transientRangeChanged, nullptr);
        return grid.scrollOffset().y;
    };
    EXPECT_EQ(offsetAfterMarking(120, 30), 0);
    EXPECT_EQ(offsetAfterMarking(300, 60), 0);
    EXPECT_EQ(offsetAfterMarking(missingValue, missingValue), 300) << "a click only ends the selection";
}

TEST_F(Explorer, SportsCanBeChosenOnceThereAreTwo)
{
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ann.path());
    // With one sport there is nothing to choose, so the filter is absent, but the sport still
    // counts as selected.
    EXPECT_FALSE(explorer->childNamed("sportfilterwidget"));
    EXPECT_EQ(explorer->selectedSportTypes(), PKTagSet { "Road Bike" });

    add(3, "Jog", [](PKWorkoutDocument& workout) { workout.setSportType(Sport::run); });
    explorer.announce(ann);
    // Looked up anew for each use. It must not be called before a second sport is there, as the
    // result is dereferenced.
    const auto filter = [&]() -> PKWidgetBase& { return *explorer->childNamed("sportfilterwidget"); };
    const auto state = [&] {
        const PKTagSet sports = explorer->selectedSportTypes();
        const bool isAllChecked = dynamic_cast<PKButtonWidget&>(*filter().childNamed("all")).isChecked();
        return (isAllChecked ? "all: " : "") + joinStrings(", ", { sports.begin(), sports.end() });
    };
    EXPECT_EQ(state(), "all: Road Bike, Run");
    // Each click starts from the state that the one before has left. "all" selects everything, or
    // nothing if everything was selected. Adding "Run" to "Road Bike" completes the set, so "all"
    // becomes checked by itself.
    const std::pair<const char*, const char*> clicks[]
        = { { "Run", "Road Bike" }, { "all", "all: Road Bike, Run" }, { "all", "" },
              { "Road Bike", "Road Bike" }, { "Run", "all: Road Bike, Run" }, { "Road Bike", "Run" } };
    for (const auto& [segment, expected] : clicks) {
        click(filter(), segment);
        EXPECT_EQ(state(), expected);
        EXPECT_EQ(explorer.window.actions.back(), std::string("sportfilterwidget changed ") + segment);
    }

    explorer->setDocument(ann.path());
    EXPECT_EQ(state(), "Run");
    // Takes away the last chosen sport. An empty choice does not survive setting the document
    // again, which selects all sports.
    click(filter(), "Run");
    explorer->setDocument(ann.path());
    EXPECT_EQ(state(), "all: Road Bike, Run");
    // Off and on again: everything is selected, now by single clicks. A sport that is new after
    // this has to be selected too.
    click(filter(), "Run");
    click(filter(), "Run");
    const std::string swim
        = add(2, "First swim", [](PKWorkoutDocument& workout) { workout.setSportType(Sport::swim); });
    explorer->setDocument(ann.path());
    EXPECT_EQ(state(), "all: Road Bike, Run, Swim");

    // Clears the choice, so that the next click leaves "Swim" alone. When the only swim is
    // removed, no chosen sport is left, and all the remaining ones are selected.
    click(filter(), "all");
    click(filter(), "Swim");
    ann.safeRemoveWorkoutFromCache(swim);
    explorer.announce(ann);
    EXPECT_EQ(state(), "all: Road Bike, Run");
}

TEST(RangeMenu, OffersWhatFitsTheSelection)
{
    // The mark from a chart has a key of its own, which sets it apart from the user's saved ranges
    // and from the fixed range "all".
    const RangeMenuSubject::Range marked { "\ttransient", "Selection" }, own { "range13", "A" },
        other { "range14", "B" }, whole { "all", "W" };
    using Channels = std::set<std::string>;
    // Saving is offered once a mark is among the ranges, editing for a single user range, and
    // deleting for one or more. The flag in the middle adds the zoom items, though not to an empty
    // selection, and "zoomrange" comes with the mark but not with the two user ranges. Cut, copy
    // and the like need channels and are missing for two ranges.
    const std::pair<RangeMenuSubject, const char*> cases[] = {
        { { {}, true, {} }, "" },
        { { { whole }, false, {} }, "" },
        { { { marked }, true, {} }, "saverange - zoomrange zoomprev zoomall" },
        { { { marked, own }, false, {} }, "saverange" },
        { { { own }, false, {} }, "editrange deleterange" },
        { { { own, other }, true, Channels { "power" } }, "deleterange - zoomprev zoomall" },
        { { { whole }, false, Channels { "power" } },
            "Cut \"W\"(cutrange_all) Copy \"W\"(copyrange_all) Clear \"W\"(clearrange_all) - "
            "Snap \"W\"(snaprange_power) !New Segment from \"W\"(newsegment_power)" },
    };
    for (const auto& [subject, expected] : cases)
        EXPECT_EQ(keysOf(rangeMenuItems(subject)), expected);

    EXPECT_EQ(rangeMenuItems({ { own, other }, false, {} })[0].title, "Delete 2 Ranges");
    // With a position recorded besides power, the submenu lists the channels in the order of the
    // set, after the item for all of them.
    const auto items = rangeMenuItems({ { whole }, false, Channels { "power", "latitude", "longitude" } });
    EXPECT_EQ(
        keysOf(items[1].subItems), "copyrange_all - copyrange_latitude copyrange_longitude copyrange_power");
    // The "!" from the case with power alone is gone: the item for a new segment has no flags once
    // latitude and longitude are there.
    EXPECT_EQ(keysOf({ items.back() }), "New Segment from \"W\"(newsegment_power)");
}
