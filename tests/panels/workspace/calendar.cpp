/*
 * Tests the calendar of an athlete's workouts: which weeks it spans, what each day shows, and how
 * workouts are added, opened, moved and copied with the mouse. The fixture shows the panel, waits
 * for its build in the background and finds days by date. Drags are made of hand-built Qt events:
 * dragOver puts a workout's path into the drag and returns whether the day takes it, and dropOn
 * then drops that same data. Results are checked in the calendar, in the athlete's list and in the
 * saved files.
 */
#include "../details/DetailsPageTest.h"
#include "core/app/PKNotices.h"
#include "expression/linkText.h"
#include "panels/calendar/PKCalendar5Panel.h"
#include "panels/calendar/PKCalendar5Thread.h"
#include "panels/calendar/PKCalendar5Widget.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "support/soakRounds.h"
#include "support/TestRoot.h"

#include <QDrag>
#include <QDropEvent>
#include <QMimeData>

#include <fstream>

namespace {

constexpr uint32_t monday = 1;

struct Calendar : DetailsPageTest {
    // The drag takes ownership of the data, and dragOver fills it anew each time.
    Calendar() { drag.setMimeData(new QMimeData); }
    void showCalendar(PKSize size = { 900, 600 })
    {
        show(athlete, PKCalendar5Config(), size);
        waitForBuild();
    }
    // A failed wait leaves only this helper, not the test that called it. Tests also come here
    // before they expect the panel to stay idle, so that an earlier build is not taken for a new
    // one.
    void waitForBuild()
    {
        settle();
        ASSERT_TRUE(eventually([&] { return !panel->isBusy(); }));
    }
    PKCalendar5Widget& weeks() { return dynamic_cast<PKCalendar5Panel&>(*panel).calendarWidget(); }
    // The day must be in the calendar, as the result of the search is used unchecked. It is looked
    // up at each call, which keeps this right after a rebuild.
    PKCalendar5Day& day(const PKDate& date) { return *weeks().calendar()->findDay(date); }
    // The loads of its workouts, without their label
    bool dayShows(const PKDate& date, const std::vector<std::string>& wanted)
    {
        // Titles are cut at the first character that is neither a digit nor a dash, so the load
        // stays and a missing one reads "--". The order counts too. A busy panel never matches,
        // since its days may be about to change.
        return eventually([&] {
            std::vector<std::string> titles;
            for (const auto* entry : day(date).workouts())
                titles.push_back(entry->title().substr(0, entry->title().find_first_not_of("-0123456789")));
            return !panel->isBusy() && titles == wanted;
        });
    }
    static QPoint middleOf(const PKContent& content)
    {
        return pixelRect(content.convertRectToAncestor(nullptr, content.frame())).center();
    }
    void doubleClick(const PKContent& content)
    {
        QTest::mouseDClick(windowOf(weeks()), Qt::LeftButton, {}, middleOf(content));
    }

    // Whether the day would take it
    bool dragOver(const PKDate& date, Qt::KeyboardModifiers keys = {}, const std::string& path = {})
    {
        // Without a path the fixture's own workout is dragged.
        drag.mimeData()->setData(QString::fromUtf8(PKCalendar5Widget::workoutFormat),
            QByteArray::fromStdString(path.empty() ? workout->relativePath() : path));
        // The enter event has to come first, because Qt passes moves and drops on to the widget
        // that accepted it.
        QDragEnterEvent enter(middleOf(day(date)), actions, drag.mimeData(), Qt::LeftButton, keys);
        QDragMoveEvent move(middleOf(day(date)), actions, drag.mimeData(), Qt::LeftButton, keys);
        QApplication::sendEvent(windowOf(weeks()), &enter);
        QApplication::sendEvent(windowOf(weeks()), &move);
        answer = move.dropAction();
        return move.isAccepted();
    }
    void dropOn(const PKDate& date, Qt::KeyboardModifiers keys = {})
    {
        QDropEvent drop(middleOf(day(date)), actions, drag.mimeData(), Qt::LeftButton, keys);
        QApplication::sendEvent(windowOf(weeks()), &drop);
    }
    static std::string bytesOf(const PKDocumentBase& document)
    {
        // Saves that are still under way have to end first, or the bytes would be those of an
        // older state.
        settle();
        std::string bytes, error;
        EXPECT_TRUE(PKApp::current()->readFile(document.path(), bytes, error));
        return bytes;
    }
    void setFtp(double watts)
    {
        // The value holds from the day of the ride on, so it also counts for later workouts. The
        // ride is an hour at 200 watts, which makes its load 100 * (200 / watts)²: 64 at 250, 100
        // at 200 and 25 at 400.
        athlete->setDatedValue(watts, "sftp", rideDay);
        athlete->startUpdateDocument();
    }

    static constexpr Qt::DropActions actions = Qt::MoveAction | Qt::CopyAction;
    const PKDate rideDay = rideStart.date;
    QDrag drag { qApp };
    Qt::DropAction answer = Qt::IgnoreAction;
};

TEST_F(Calendar, ReachesFromTheFirstWorkoutToAMonthAhead)
{
    const PKDate today(2021, 6, 16);
    // June 16 is a Wednesday. A month ahead is July 16, and the calendar runs to the end of that
    // week: July 18 if weeks start on Monday, July 17 if on Sunday. A later workout moves the end,
    // here from July 1 to August 1. The first case spans 140 days, which are 20 weeks.
    const struct {
        const char* name;
        PKDate workout;
        uint32_t weekStart;
        size_t weeks;
        PKDate first, last;
    } cases[] = {
        { "Past", { 2021, 3, 3 }, monday, 20, { 2021, 3, 1 }, { 2021, 7, 18 } },
        { "None", {}, monday, 9, { 2021, 5, 17 }, { 2021, 7, 18 } },
        { "Future", { 2021, 7, 1 }, monday, 11, { 2021, 5, 17 }, { 2021, 8, 1 } },
        { "Sunday", { 2021, 6, 13 }, 0, 5, { 2021, 6, 13 }, { 2021, 7, 17 } },
    };
    for (const auto& [name, date, weekStart, count, first, last] : cases) {
        athlete = library.addAthlete(name, "Bea");
        if (date.isSet())
            addWorkout(Sport::run, { date, { 8, 0, 0 } }, 0);
        const auto calendar = buildCalendar(*athlete, athlete->sportTypesInUse(), today, weekStart);
        EXPECT_EQ(calendar->weeks().size(), count) << name;
        EXPECT_EQ(calendar->weeks().front()->firstDay(), first) << name;
        EXPECT_TRUE(calendar->findDay(last) && !calendar->findDay(last + 1)) << name;
        // Only the first of a month carries the month's name; other days have just their number.
        EXPECT_EQ(calendar->findDay({ 2021, 7, 1 })->title(), "July 1");
        EXPECT_EQ(calendar->findDay(today)->title(), "16");
    }
    EXPECT_EQ(PKCalendar5Content(monday).weeks().front()->children().back()->title(), "Sunday");
}

TEST_F(Calendar, FollowsAThresholdAlsoWhileHidden)
{
    setFtp(250);
    showCalendar();
    EXPECT_TRUE(dayShows(rideDay, { "64" }));
    setFtp(200);
    EXPECT_TRUE(dayShows(rideDay, { "100" }));

    // A hidden panel builds nothing when the athlete changes, but it must remember the change and
    // catch up when it is shown.
    panel->setVisible(false);
    setFtp(400);
    settle();
    announce(athlete);
    EXPECT_FALSE(panel->isBusy());
    panel->setVisible(true);
    EXPECT_TRUE(dayShows(rideDay, { "25" }));

    waitForBuild();
    // A notice about some other chart is no reason to build again.
    const PKStringObject other("Other.zeq4chart");
    pane->sendNotice(Notice::chartChanged, &other);
    EXPECT_FALSE(panel->isBusy());
}

TEST_F(Calendar, OpensAtTodayAndThenKeepsItsWeek)
{
    // How many pixels of the week are scrolled out at the top: 0 when it starts right at the edge.
    // The parent of a day is its week.
    const auto hiddenPartOfWeek = [&](const PKDate& date) {
        return weeks().nativeWidget()->scrollOffset().y - day(date).parent()->frame().y;
    };
    showCalendar({ 900, 300 });
    EXPECT_EQ(hiddenPartOfWeek(PKDate::today()), 0);

    weeks().nativeWidget()->setScrollOffset({ 0, day(rideDay).parent()->frame().y + 12 });
    // A workout 400 days earlier puts many weeks above the visible one. The scroll offset has to
    // grow by their height, or the view would jump to another week.
    addWorkout(Sport::run, rideStart - 400, 0);
    ASSERT_TRUE(eventually([&] { return weeks().calendar()->findDay(rideDay - 400) != nullptr; }));
    EXPECT_EQ(hiddenPartOfWeek(rideDay), 12);
}

TEST_F(Calendar, TwoNewWorkoutsOfOneDayEachOpenTheirOwn)
{
    showCalendar();
    const PKDate date = PKDate::today() + 2;
    const auto linkToNewest = [&](const char* name) {
        return PKLinkText { PKApp::current()->toUniformPath(pane->rememberedSelection), name }.text();
    };
    std::vector<std::string> links;
    for (size_t count : { 1, 2 }) {
        doubleClick(*day(date).addNew());
        ASSERT_TRUE(eventually([&] { return day(date).workouts().size() == count; }));
        // A new workout opens under the name "New Workout", one that exists already under
        // "Workout". That is why a second link is kept for the comparison below.
        EXPECT_EQ(pane->openedLinks.back(), linkToNewest("New Workout"));
        EXPECT_EQ(athlete->findWorkoutByPath(pane->rememberedSelection)->title(), "New Workout");
        links.push_back(linkToNewest("Workout"));
    }
    pane->openedLinks.clear();
    for (size_t index : { 0, 1 })
        doubleClick(*day(date).workouts()[index]);
    EXPECT_NE(links[0], links[1]);
    // Both belong to the same day, and which comes first there doesn't matter. It counts that each
    // opens its own file.
    EXPECT_TRUE(std::ranges::is_permutation(pane->openedLinks, links));
}

TEST_F(Calendar, ADragMovesToAnotherDayOnly)
{
    addWorkout(Sport::run, rideStart - 7, 0); // so that the ride's old day stays in the calendar
    setFtp(200);
    showCalendar();
    // Moving a ride to its own day would change nothing, so it is refused, whereas a copy to the
    // same day makes sense.
    EXPECT_FALSE(dragOver(rideDay));
    EXPECT_TRUE(dragOver(rideDay, Qt::ControlModifier));
    EXPECT_FALSE(dragOver(rideDay + 1, {}, "../nobody.zeq4"));
    EXPECT_TRUE(dragOver(rideDay + 1));
    EXPECT_TRUE(day(rideDay + 1).isDropTarget());
    EXPECT_FALSE(day(rideDay).isDropTarget());
    const PKContent& target = day(rideDay + 1);
    // The picture is one pixel larger than the day on each side. Column 1 is therefore the day's
    // own edge, where the white outline belongs, and column 0 lies outside.
    const QRect outline = pixelRect(target.convertRectToAncestor(nullptr, target.frame()));
    const QImage painted = windowOf(weeks())->grab(outline.adjusted(-1, -1, 1, 1)).toImage();
    EXPECT_EQ(painted.pixelColor(1, 2), Qt::white);
    EXPECT_NE(painted.pixelColor(0, 2), Qt::white); // which would stay behind

    announce(athlete); // a sync, in mid-air
    waitForBuild();
    // There is no second dragOver, so the drop has to work on a calendar that was rebuilt since
    // the last move.
    dropOn(rideDay + 1);
    EXPECT_EQ(fileOf(workout)->startDateTime(), PKDateTime(rideDay + 1, rideStart.time));
    EXPECT_TRUE(dayShows(rideDay + 1, { "100" }));
    EXPECT_TRUE(dayShows(rideDay, {}));
}

TEST_F(Calendar, ADragCopiesWhenTheDesktopSaysSo)
{
    addWorkout(Sport::run, rideStart - 7, 0); // so that the ride's old day stays in the calendar
    setFtp(200);
    showCalendar();
    PACustomWindow::letDesktopChoose(drag);
    const struct {
        Qt::DropAction choice;
        PKDate day;
        size_t workoutsLeft;
    } cases[] = { { Qt::CopyAction, rideDay + 1, 1 }, { Qt::MoveAction, rideDay + 2, 0 } };
    for (const auto& [choice, date, workoutsLeft] : cases) {
        // Over its own day the ride is accepted here without a key, since the desktop may still
        // turn the drag into a copy.
        ASSERT_TRUE(dragOver(rideDay)) << "The desktop would not choose.";
        drag.actionChanged(choice);
        ASSERT_TRUE(dragOver(date));
        drag.actionChanged(answer); // as Qt tells the drag
        dropOn(date);
        EXPECT_TRUE(dayShows(date, { "100" }));
        EXPECT_EQ(day(rideDay).workouts().size(), workoutsLeft);
    }
}

TEST_F(Calendar, ACopyIsUnknownToTheService)
{
    workout->addNote({}, "Well done");
    workout->editFieldsAndNotes([](PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
        fields.serviceWorkoutId = 77;
        fields.serviceAthleteId = 5;
        fields.serviceHasDeviceFile = true;
        fields.serviceSnapshot.title = "Ride";
        notes[0].serviceCommentId = 9;
        notes[0].serviceText = "Well done";
        return true;
    });
    workout->startUpdateDocument();
    showCalendar();
    // Taken before the copy is made, to prove at the end that copying writes nothing to the
    // original file.
    const std::string before = bytesOf(*workout);
    ASSERT_TRUE(dragOver(rideDay + 3, Qt::ControlModifier));
    dropOn(rideDay + 3, Qt::ControlModifier);
    ASSERT_TRUE(eventually([&] { return day(rideDay + 3).workouts().size() == 1; }));

    const OpenedDocument<PKWorkoutDocument> copy(
        athlete->folderPath() + '/' + day(rideDay + 3).workouts()[0]->path());
    const PKWorkoutFields fields = copy->fields();
    EXPECT_EQ(fields.start, PKDateTime(rideDay + 3, rideStart.time));
    EXPECT_FALSE(fields.serviceWorkoutId || fields.serviceAthleteId || fields.serviceHasDeviceFile);
    EXPECT_EQ(fields.serviceSnapshot, PKServiceSnapshot());
    EXPECT_EQ(copy->notes().at(0).text(), "Well done");
    // The note's text is copied, but not its link to the comment at the service.
    EXPECT_FALSE(copy->notes()[0].serviceCommentId || !copy->notes()[0].serviceText.empty());
    EXPECT_EQ(copy->recordedLength(), 3600);
    EXPECT_EQ(bytesOf(*workout), before);
}

// Else it would count as done there, and no ride could fill it.
TEST_F(Calendar, AfterTodayTheCopyOfAFinishedWorkoutIsAPlan)
{
    // A ride without a plan hands its recorded totals to the copy as the plan: an hour at the
    // threshold is a load of 100, and 200 watts for 3600 seconds are 720000 joules. If it has a
    // plan, that is copied as it stands, with nothing added from the recording.
    const std::pair<PKWorkoutTotals, PKWorkoutTotals> cases[] = {
        { {}, { .stress = 100, .duration = 3600, .work = 720000 } },
        { { .distance = 30 }, { .distance = 30 } },
    };
    setFtp(200);
    workout->editFields([](PKWorkoutFields& fields) {
        fields.title = "Hills";
        fields.code = "VO2";
        fields.description = "Six hills";
        fields.tags = { "race" };
    });
    workout->addNote({}, "Well done");
    showCalendar();
    PKDate date = PKDate::today();
    for (const auto& [planned, copied] : cases) {
        workout->setPlannedTotals(planned);
        workout->startUpdateDocument();
        settle();
        // Each case gets a day of its own, the first being tomorrow.
        ++date;
        ASSERT_TRUE(dragOver(date, Qt::ControlModifier));
        dropOn(date, Qt::ControlModifier);
        ASSERT_TRUE(dayShows(date, { "--" }));
        const auto listed = athlete->findWorkoutByPath(day(date).workouts()[0]->path());
        const PKWorkoutFields& fields = listed->fields;
        EXPECT_FALSE(listed->hasWorkoutData);
        EXPECT_EQ(fields.planned, copied);
        EXPECT_EQ(fields.start, PKDateTime(date, rideStart.time));
        EXPECT_EQ(
            fields.sport + fields.title + fields.code + fields.description, "Road BikeHillsVO2Six hills");
        // Tags and notes stay with the finished ride.
        EXPECT_TRUE(fields.tags.empty() && listed->notes.empty());
    }
}

TEST_F(Calendar, WhatCannotBeSavedIsToldAndLeavesNothingOpen)
{
    const PKDate nextYear(PKDate::today().year() + 1, 1, 1);
    // This workout lies a year further on, which makes the calendar long enough to include the day
    // used below.
    addWorkout(Sport::run, { PKDate(nextYear.year() + 1, 1, 1), {} }, 0);
    // A plain file takes the name of that year's folder, so no workout of the year can be saved.
    std::ofstream(athlete->folderPath() + '/' + std::to_string(nextYear.year())) << "not a folder";
    showCalendar();
    const size_t open = PKApp::current()->openDocuments().size();
    TestAnswers answers;
    const auto isTold = [&](std::string_view part) {
        std::string told;
        return eventually([&] {
            // Messages are collected over all rounds of the wait, because each call takes what has
            // been asked since the last one.
            told += joinStrings("\n", answers.takeAsked());
            return told.find(part) != std::string::npos;
        });
    };

    ASSERT_TRUE(dragOver(nextYear, Qt::ControlModifier));
    dropOn(nextYear, Qt::ControlModifier);
    EXPECT_TRUE(isTold("Unable to copy the workout. "));
    doubleClick(*day(nextYear).addNew());
    EXPECT_TRUE(isTold("Unable to add a workout. "));
    settle();
    // The failed copy and the failed new workout must both be closed again, and the athlete still
    // lists just the ride and the workout added above.
    EXPECT_EQ(PKApp::current()->openDocuments().size(), open);
    EXPECT_EQ(athlete->countWorkouts(), 2u);
    EXPECT_TRUE(pane->openedLinks.empty());
}

TEST_F(Calendar, ClosesWhileItIsBuilt)
{
    for (int round = 0; round < soakRounds(5); ++round) {
        TestPane window(athlete);
        window.show(PKCalendar5Config());
        // The pane is destroyed right after this, without a wait, so that the build is likely to
        // be still running.
        window.sendNotice(Notice::unitsOrWeekChanged);
    }
}

TEST_F(Calendar, ShortensNamesThatDoNotFit)
{
    const PKDate first(2025, 9, 1);
    PKCalendar5Content heading(1), month(first, first, first, 1);
    // The same contents are laid out narrow first and then wide, so the short names must also grow
    // back. September 1, 2025 is a Monday and therefore the first day of its week.
    const std::tuple<float, const char*, const char*> cases[]
        = { { 450, "Mon", "Sep 1" }, { 900, "Monday", "September 1" } };
    for (const auto& [width, weekday, day] : cases) {
        for (PKCalendar5Content* content : { &heading, &month }) {
            content->setFrame({ 0, 0, width, 0 });
            content->layout();
        }
        EXPECT_EQ(heading.children().front()->children().front()->title(), weekday);
        EXPECT_EQ(month.findDay(first)->title(), day);
    }
}

TEST_F(Calendar, AllDaysOfAWeekAreAsTallAsItsFullest)
{
    const PKDate date = PKDate::today() + 3;
    addWorkout(Sport::roadBike, { date, { 18, 0, 0 } }, 5400);
    addWorkout(Sport::roadBike, { date, { 7, 0, 0 } }, 1800);
    addWorkout(Sport::swim, { date, { 12, 0, 0 } }, 0);
    setFtp(200);
    writeGalleryPicture("calendar", [&] {
        showCalendar({ 800, 640 });
        // The day lists its workouts by start time, not in the order they were added. At the
        // threshold, the half hour at 7:00 is 50 and the hour and a half at 18:00 is 150; the swim
        // at noon has no recording.
        EXPECT_TRUE(dayShows(date, { "50", "--", "150" }));
        dragOver(date + 6);
        return windowOf(*pane)->grab();
    });
    EXPECT_LT(day(date).addNew()->frame().bottom(), day(date).frame().height);
    for (const PKContent* other : day(date).parent()->children())
        EXPECT_EQ(other->frame().height, day(date).frame().height);
}

} // namespace
