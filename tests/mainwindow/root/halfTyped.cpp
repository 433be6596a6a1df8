/*
 * Types into the fields of a ride or an athlete, lets something disturb the page, often before the
 * entry is finished, and checks where the text ends up and which page is shown. Where textsInFile
 * does the comparing, the text must have reached the saved file and not just the document in
 * memory. Other tests keep a weak pointer to the field, or ask for the focused one again, to see
 * whether typing can go on in the same place. Changes reach the pane with a delay, so the tests
 * settle or poll before they look.
 */
#include "core/app/waitUntilIdle.h"
#include "core/encoding/PKReader.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestRoot.h"
#include "support/waitUntil.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>
#include <QTest>

using testing::HasSubstr;
using testing::Not;

namespace {

// All that the user can have typed into a ride, as its file has it.
std::string textsInFile(const std::string& path)
{
    // EXPECT and not ASSERT, because a fatal assertion can only stand in a function that returns
    // void. A failed read is reported and the rest still runs.
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << error;
    PKMemoryReader reader(bytes);
    PKWorkoutDocument file;
    EXPECT_TRUE(file.loadDocument(reader, workoutExtension, error)) << error;
    const PKWorkoutFields fields = file.fields();
    // The bars let a caller tie a match to the start or end of a part. A planned stress of 511
    // comes out as "|511", since %g writes no trailing zeros.
    std::string texts = formatString(
        "%s|%s|%s|%g", fields.start.isoString(), fields.title, fields.description, fields.planned.stress);
    for (const std::string& tag : fields.tags)
        texts += '|' + tag;
    for (const PKWorkoutNote& note : file.notes())
        texts += '|' + note.text();
    return texts;
}

} // namespace

// Tries six ways of leaving the page with six fields each. No Return or Tab follows the typing, so
// leaving itself has to finish the entry.
TEST(HalfTyped, StaysWithItsRideWhateverTakesThePageAway)
{
    const auto& app = *PKApp::current();
    TestRoot root(TestRoot::Charts::Default);
    PKAthleteDocument& ann = root.addAthlete("Ann");
    const std::string shown = TestRoot::addRide(ann, 2), next = TestRoot::addRide(ann, 1);
    const std::pair<const char*, std::function<void()>> ways[] = {
        { "another row", [&] { root->explorer().selectRow(0); } },
        { "an import or a link", [&] { root->exploreToWorkout(next); } },
        { "the list of athletes", [&] { root->exploreTo(app.toUniformPath(root.library.home->path())); } },
        { "another chart", [&] { root->selectChartTab("Map.zeq4chart"); } },
        { "a sync", [&] { root->sendAction("burgermenu", "clicked", "synccobaltmeadows"); } },
        { "the exit",
            [&] {
                root.close();
                root.open();
            } },
    };
    root.open();
    int number = 10;
    for (const auto& [way, leave] : ways) {
        // Runs from 11 to 16, so that a value left by an earlier way cannot pass for a new one. It
        // also has to be a valid day: 3/11/26 is looked for as 2026-03-11.
        ++number;
        const std::string day = formatString("%d", number);
        const struct {
            const char* entry;
            std::string typed, stored;
        } edits[] = { { "title", "title" + day, "title" + day }, { "desc", "desc" + day, "desc" + day },
            { "notes", "note" + day, "note" + day }, { "tags", "tag" + day, "tag" + day },
            { "ptss", "5" + day, "|5" + day }, { "date", "3/" + day + "/26", "2026-03-" + day } };
        for (const auto& [entry, typed, stored] : edits) {
            root.showWorkout(shown);
            root->selectChartTab("Workout Details.zeq4chart");
            // Looked up anew for each edit, because the page that held the last field has been
            // left or closed since.
            QWidget* const field = windowOf(*root->mainView()->descendantNamed(entry));
            if (std::string_view("date") != entry) { // where typing begins with the month
                // End and then Shift+Home select the old text, so that typing replaces it.
                // Otherwise the second way would add its 512 to the 511 that the first one left.
                QTest::keyClick(field, Qt::Key_End);
                QTest::keyClick(field, Qt::Key_Home, Qt::ShiftModifier);
            }
            QTest::keyClicks(field, QString::fromStdString(typed));
            leave();
            TestRoot::settle();
            waitUntilIdle();
            EXPECT_THAT(textsInFile(shown), HasSubstr(stored)) << way;
            // Text that is finished late must not land in the ride that is shown next.
            EXPECT_THAT(textsInFile(next), Not(HasSubstr(stored))) << way;
        }
    }
}

// The sport of the ride changes in the middle of a title. The field has to last until Return, and
// then the view must go over to the charts for running.
TEST(HalfTyped, IsFinishedBeforeTheChartsOfAnotherSportCome)
{
    TestRoot root(TestRoot::Charts::Default);
    const std::string ride = TestRoot::addRide(root.addAthlete("Ann"), 1);
    root.open();
    root.showWorkout(ride);
    root->selectChartTab("Workout Details.zeq4chart");
    // Becomes null if the widget is destroyed, so the assertion further down tells whether the
    // user kept the very same field.
    const PKWeakPointer<PKWidgetBase> title(root->mainView()->descendantNamed("title"));
    QTest::keyClicks(windowOf(*title.get()), "Long ");
    auto& workout = dynamic_cast<PKWorkoutDocument&>(*root->document());
    workout.setSportType(Sport::run); // as a sync does
    workout.sendDocumentChanged();
    TestRoot::settle();
    ASSERT_TRUE(title);
    QTest::keyClicks(windowOf(*title.get()), "run");
    QTest::keyClick(windowOf(*title.get()), Qt::Key_Return);
    // The comma operator lets the pane settle at each poll before the sport group is compared.
    EXPECT_TRUE(
        waitUntil([&] { return TestRoot::settle(), root->mainView()->sportGroup() == SportGroup::run; }));
    waitUntilIdle();
    // With a bar on both sides the whole title is compared: both halves, and nothing around them.
    EXPECT_THAT(textsInFile(ride), HasSubstr("|Long run|"));
}

TEST(HalfTyped, KeepsItsRideFromTheClickOnWhenASlowFilterLeavesThatOut)
{
    TestRoot root(TestRoot::Charts::Default);
    PKAthleteDocument& ann = root.addAthlete("Ann");
    const std::string ride = TestRoot::addRide(ann, 2);
    TestRoot::addRide(ann, 1);
    root.open();
    root.showWorkout(ride);
    root->selectChartTab("Workout Details.zeq4chart");
    root->explorer().childNamed("filterwidget")->setText("date > today - 1");
    const PKWeakPointer<PKWidgetBase> title(root->mainView()->descendantNamed("title"));
    // Nothing settles between setting the filter and this click, so the field is in use before the
    // filter's result is awaited.
    QTest::mouseClick(windowOf(*title.get()), Qt::LeftButton);
    EXPECT_TRUE(waitUntil([&] { return TestRoot::settle(), root->explorer().rowCount() == 2; }));
    EXPECT_EQ(root.shownPath(), ride);
    ASSERT_TRUE(title);
    QTest::keyClicks(windowOf(*title.get()), "Long ride");
    EXPECT_THAT(title->text(), testing::EndsWith("Long ride"));
}

// Two rounds with opposite results: an athlete whose field is in use keeps her page, while one
// whose page is merely shown gives way to the new ride.
TEST(HalfTyped, KeepsTheAthletesPageWhenHerFirstRideComesIn)
{
    TestRoot root(TestRoot::Charts::Default);
    for (const bool isWorkedIn : { true, false }) {
        PKAthleteDocument& athlete = root.addAthlete(isWorkedIn ? "Ann" : "Bea");
        root.close();
        root.open();
        root->exploreTo(PKApp::current()->toUniformPath(athlete.path()));
        TestRoot::settle();
        root->selectChartTab("Athlete Details.zeq4chart");
        const PKWeakPointer<PKWidgetBase> first(root->mainView()->descendantNamed("first"));
        if (isWorkedIn) {
            QTest::mouseClick(windowOf(*first.get()), Qt::LeftButton);
            QTest::keyClicks(windowOf(*first.get()), "Mari");
        }
        const std::string ride = TestRoot::addRide(athlete, 1);
        EXPECT_TRUE(waitUntil([&] { return TestRoot::settle(), root->explorer().rowCount() == 1; }));
        TestRoot::settle();
        EXPECT_EQ(root.shownPath(), isWorkedIn ? athlete.path() : ride);
        if (isWorkedIn) {
            ASSERT_TRUE(first);
            QTest::keyClicks(windowOf(*first.get()), "anne");
            // Only the end is compared, since what the field held before may stand in front of the
            // typed text.
            EXPECT_THAT(first->text(), testing::EndsWith("Marianne"));
            // Choosing the ride by hand does leave the page, even though the field was in use.
            root->explorer().selectRow(0);
            TestRoot::settle();
            EXPECT_EQ(root.shownPath(), ride);
        }
    }
}

// Here the place of the cursor has to survive too, and typing goes to whatever has the focus after
// the ride has come in.
TEST(HalfTyped, LeavesHerInHerFieldWhenHerFirstRidesComeIn)
{
    TestRoot root(TestRoot::Charts::Default);
    // The typed text only fits at the right cursor position. In Mai, End and Left put the cursor
    // before the i, so r makes Mari; Eva's Tab and Right lead to the day of her birth date, where
    // 17 turns 01-01 into 01-17.
    const struct {
        const char* name; // of the athlete
        const char* entry;
        std::vector<Qt::Key> keys; // that lead to her place, after a click on the entry
        const char* typed;
        const char* stored;
    } cases[] = {
        { "Ann", "first", { Qt::Key_End }, "ie", "Annie Smith 1901-01-01" },
        { "Mai", "first", { Qt::Key_End, Qt::Key_Left }, "r", "Mari Smith 1901-01-01" },
        { "Bea", "first", { Qt::Key_Tab }, "Jones", "Bea Jones 1901-01-01" }, // over the selected name
        { "Eva", "last", { Qt::Key_Tab, Qt::Key_Right }, "17", "Eva Smith 1901-01-17" },
    };
    for (const auto& [name, entry, keys, typed, stored] : cases) {
        PKAthleteDocument& athlete = root.addAthlete(name);
        root.close();
        root.open();
        root->exploreTo(PKApp::current()->toUniformPath(athlete.path()));
        TestRoot::settle();
        root->selectChartTab("Athlete Details.zeq4chart");
        // Asked again for each key, as Tab moves the focus and an arriving ride may replace
        // widgets.
        const auto focused = [&] { return windowOf(*root)->focusWidget(); };
        QTest::mouseClick(windowOf(*root->mainView()->descendantNamed(entry)), Qt::LeftButton);
        for (const Qt::Key key : keys)
            QTest::keyClick(focused(), key);

        // The number serves both as the argument for the ride and as the count of rows to wait
        // for, so calls must go 1, 2 and so on.
        const auto bringRide = [&](int number) {
            TestRoot::addRide(athlete, number);
            EXPECT_TRUE(waitUntil([&] { return TestRoot::settle(), root->explorer().rowCount() == number; }));
            TestRoot::settle();
            // A fatal failure leaves only this lambda, so the callers wrap it in
            // ASSERT_NO_FATAL_FAILURE to end the test as well.
            ASSERT_EQ(root.shownPath(), athlete.path()) << name;
        };
        ASSERT_NO_FATAL_FAILURE(bringRide(1));
        EXPECT_TRUE(root->mainView()->descendantNamed("sftpgrid"));
        QTest::keyClicks(focused(), typed);
        QTest::keyClick(focused(), Qt::Key_Return);
        const PKAthleteFields fields = athlete.fields();
        EXPECT_EQ(fields.firstName + ' ' + fields.lastName + ' ' + fields.birthDate.isoString().substr(0, 10),
            stored);
        // With the focus in the filter and no longer on the page, a second ride must still not
        // take the page away.
        windowOf(*root->explorer().childNamed("filterwidget"))->setFocus();
        ASSERT_NO_FATAL_FAILURE(bringRide(2));
    }
}
