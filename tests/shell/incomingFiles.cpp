/*
 * Brings recordings, tables, links and devices to the running program as a user would, and checks
 * what is imported, shown and told. The fixture writes small rides to a folder of its own, hands
 * their paths to the window or the program, and lets settle() wait for the import and what follows
 * it on the window's thread. Results are read from the athlete's workouts, the day shown, the
 * error lines, the message boxes and the log. To fix the order of events, an obstacle in the
 * thread queue holds an import back while the test acts as the user, and a replaced fsync() plays
 * a full disk.
 */
#include "core/app/PKCoreHooks.h"
#include "core/app/PKNotices.h"
#include "core/app/waitUntilIdle.h"
#include "core/objects/PKClassRegistry.h"
#include "core/text/countOf.h"
#include "import/FitRecording.h"
#include "import/intake/importReport.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/import/PKDeviceAgentPage.h"
#include "mainwindow/import/PKDroppedFilesDialog.h"
#include "mainwindow/import/PKGarminPage.h"
#include "mainwindow/root/PKStatusWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "panels/calendar/PKCalendar5Widget.h"
#include "platform/qtTexts.h"
#include "shell/RunningProgram.h"
#include "support/StandInServer.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/PKStaticWidget.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QTest>

#include <sys/inotify.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The program finds this before the C library's own: many disks notice only here that they are full.
static std::atomic<bool> isDiskFull = false;
// Saves may run on other threads, hence the atomic flag. It outlives the test, so whoever sets it
// has to clear it again.
extern "C" int fsync(int file)
{
    // The system call is made directly, since calling fsync() here would only come back to this
    // function.
    if (!isDiskFull)
        return int(syscall(SYS_fsync, file));
    errno = ENOSPC;
    return -1;
}

namespace {

// Keeps the queue from going on until it is let go.
struct Obstacle : PKThread {
    // Occupies the thread it runs on until requestQuit() is called on its control. What is queued
    // behind it, such as an import, starts after that.
    void run() override
    {
        waitUntil([this] { return shouldQuit(); });
    }
    static std::shared_ptr<PKThreadControl> queue()
    {
        auto obstacle = std::make_unique<Obstacle>();
        // Taken before the move, after which the pointer is empty.
        auto control = obstacle->control();
        PKApp::current()->queueThread(std::move(obstacle));
        return control;
    }
};

// How often somebody has read the names in a folder since.
class ListCounter {
public:
    explicit ListCounter(const std::string& folder)
        : _events(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        inotify_add_watch(_events, folder.c_str(), IN_OPEN);
    }
    ~ListCounter() { close(_events); }
    ListCounter(const ListCounter&) = delete;
    ListCounter& operator=(const ListCounter&) = delete;

    // Reading takes the events out of the queue, so each call counts from the one before. A call
    // whose result is dropped sets the count back to zero.
    int count()
    {
        int lists = 0;
        // Events are read in place through a cast pointer, which needs their alignment.
        alignas(inotify_event) char buffer[4096];
        for (ssize_t size; (size = read(_events, buffer, sizeof buffer)) > 0;)
            for (ssize_t position = 0; position < size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(buffer + position);
                // Opening a file in the folder raises IN_OPEN as well. Only the opening of a
                // folder carries IN_ISDIR, and that comes before reading its names.
                lists += event->mask & IN_ISDIR ? 1 : 0;
                // A name of event->len bytes may follow the fixed part, so events differ in size
                // and the next one starts behind both.
                position += ssize_t(sizeof *event + event->len);
            }
        return lists;
    }

private:
    int _events;
};

// Walks the tree of widgets depth first and takes the text from the last child of each status line
// that shows an error. Such a line is not searched further, any other custom widget is.
void collectErrorLines(const PKCustomWidget& parent, std::vector<std::string>& lines)
{
    for (const PKWidgetBase* child : parent.children()) {
        const auto* line = dynamic_cast<const PKStatusWidget*>(child);
        if (line && line->isError())
            PKApp::current()->replace(lines.emplace_back(line->children().back()->text()), "\u200B",
                ""); // where long names may break
        else if (const auto* custom = dynamic_cast<const PKCustomWidget*>(child))
            collectErrorLines(*custom, lines);
    }
}

// One error line can hold the messages for several files, with an empty line between them. Tests
// therefore often expect one line and look for several texts in it.
class IncomingFiles : public RunningProgram {
protected:
    // Writes a recording with one pulse value per second and returns its path. Day 0 is
    // 2021-09-08, so 3 gives 2021-09-11. An existing file of that name is written anew, which lets
    // tests use a name again for another ride.
    std::string ride(std::string_view name, int daysAfterTheFirst = 0, int length = 120)
    {
        FitRecording recording;
        recording.start += 86400. * daysAfterTheFirst;
        // The last number comes back as the unit ID of the device, 77, when the file lies on a
        // device as its device file.
        recording.fileId(1, 2067, 77);
        // Day 0 goes from 80 to 99, day 1 from 100 to 119, so no two days share a value. Day 5,
        // the last one used here, reaches 199, which UInt8 still holds.
        for (int second = 0; second <= length; ++second) // with the same pulse it would be the same ride
            recording.record(
                second, { { FitRecord::heartRate, UInt8, 80.0 + 20 * daysAfterTheFirst + second % 20 } });
        recording.session(length);
        write(folder / name, recording.finish());
        return folder / name;
    }
    // Returns when the window has been free once, the background work is done and its results have
    // reached the window. The steps keep this order, as the files are taken up only by a free
    // window, and only then is there work to wait for.
    void settle()
    {
        bool isTaken = false;
        app.whenWindowIsFree([&] { isTaken = true; });
        EXPECT_TRUE(runUntil([&] { return isTaken; }));
        waitUntilIdle();
        // Each step posts the next one to the event queue, so one call would not be enough.
        for (int hop = 0; hop < 3; ++hop) // report, explore, open
            QCoreApplication::processEvents();
    }
    // The first ten characters of the ISO form are the date, as in 2021-09-08. Without a document
    // the cast gives null, which counts as no workout.
    std::string shownDay() const
    {
        const auto* workout = dynamic_cast<const PKWorkoutDocument*>(root().document());
        return workout ? workout->startDateTime().isoString().substr(0, 10) : "no workout";
    }
    std::vector<std::string> errorLines() const
    {
        std::vector<std::string> lines;
        collectErrorLines(root(), lines);
        return lines;
    }

    // Being a member of the derived class, it is destroyed before the base class calls end().
    // Nothing that still runs then may count on these files.
    TestFolder folder;
};

// Four files are dropped at once. The ride has to come in although the others fail, and its
// extension in capitals must not matter.
TEST_F(IncomingFiles, ADropShowsItsRideAndNamesTheRest)
{
    start();
    write(folder / "noise.fit", std::string(500, '\x5a'));
    write(folder / "table.csv", "Minutes,Watts\n0,100\n");
    write(folder / "notes.txt", "Legs were heavy");
    QMimeData data;
    QList<QUrl> urls;
    for (const std::string& path :
        { ride("GOOD.FIT"), folder / "noise.fit", folder / "table.csv", folder / "notes.txt" })
        urls << QUrl::fromLocalFile(QString::fromStdString(path));
    data.setUrls(urls);
    auto* const field = window().findChild<QLineEdit*>(); // would take the drop as a text
    // Shift asks Qt for a move, and the source allows one. After a move the program the files came
    // from may delete them, so the drop has to end as a copy.
    QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
    QDropEvent drop({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
    // Sent to the text field, the least willing target: the files must reach the window all the
    // same. A real drag enters before it drops, and so does this one.
    QCoreApplication::sendEvent(field, &enter);
    QCoreApplication::sendEvent(field, &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);

    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
    EXPECT_EQ(ann->workouts().size(), 1u);
    // The three refusals share one line.
    ASSERT_EQ(errorLines().size(), 1u);
    for (const char* text : { "noise.fit: This is not a FIT file.", "like Ann_Smith_2018_04_27_10_30.csv",
             "notes.txt: ZEQ4 does not know" })
        EXPECT_THAT(errorLines().front(), HasSubstr(text));
    EXPECT_THAT(logText(), HasSubstr(folder / "GOOD.FIT: imported as " + library.path("Ann_Smith/2021/")));
}

// The format is registered when the window is already open. It takes two entries, a reader for the
// content and a sniffer for the date, and nothing else has to know the extension.
TEST_F(IncomingFiles, AFormatComesInAsSoonAsItIsRegistered)
{
    start();
    registerWorkoutReader("new", &PKWorkoutDocument::loadFIT);
    auto& sniffers = coreHooks().workoutDateSniffers;
    sniffers["new"] = sniffers.at("fit");
    root().openDroppedFiles({ ride("ride.new") });
    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
}

// The first name has an athlete of this library and a time, the second an athlete who is not in
// it, the third neither. Only the last two are told to use another name.
TEST_F(IncomingFiles, ATableIsAskedForAnotherNameOnlyIfItsOwnSaysTooLittle)
{
    start();
    // The first element spells out its type, from which the list takes the type of the others.
    for (const auto& [name, needsName] : { std::pair("Ann_Smith_2018_04_27_10_30.csv", false),
             { "Bob_Jones_2018_04_27_10_30.csv", true }, { "table.csv", true } }) {
        write(folder / name, "Minutes,Watts\n0,100\n");
        root().openDroppedFiles({ folder / name });
        // No wait is needed here: the refusal is there when openDroppedFiles() returns.
        ASSERT_EQ(errorLines().size(), 1u);
        // Keeps what follows the last line break. Without a break rfind() gives npos, and npos + 1
        // is 0, so the whole text stays.
        const std::string line = errorLines().front().substr(errorLines().front().rfind('\n') + 1);
        EXPECT_THAT(line, testing::EndsWith("It comes in at the next start or with the next import."));
        EXPECT_EQ((line.find("under a name that says") != line.npos), needsName) << line;
    }
}

// All three files hold the same single byte, so it can only be the name that decides which reason
// is given.
TEST_F(IncomingFiles, WhoBringsAFileThatIsNotReadLearnsWhatToDo)
{
    start();
    const std::pair<std::string, std::string> refusals[] = {
        { "ride.fit.gz", "It is packed. Unpack it, and drop what comes out." },
        { "EXPORT.ZIP", "It is packed. Unpack it, and drop what comes out." },
        { "walk.gpx", "ZEQ4 does not read GPX files. The user's guide (F1) has the command" },
    };
    std::vector<std::string> paths;
    // emplace_back() returns the new element, so the path is stored and written to in one go.
    for (const auto& [name, reason] : refusals)
        write(paths.emplace_back(folder / name), "1");
    app.openArguments(paths);
    settle();
    ASSERT_EQ(errorLines().size(), 1u);
    for (const auto& [name, reason] : refusals)
        EXPECT_THAT(errorLines().front(), HasSubstr(name + ": " + reason));
}

// Seven paths are opened. Two are copies of rides in the library's folders for failed and deleted
// files, and come in. Five fail, of which three are named and two only counted, but the log has
// them all.
TEST_F(IncomingFiles, OnlyThreeFailuresAreNamedAndWhatFailedOrWasDeletedMayBeTriedAgain)
{
    const std::string failed = library.path("Import/fail/second try.fit");
    const std::string deleted = library.path("Ann_Smith/Trash/2021/old.fit");
    std::string error;
    ASSERT_TRUE(
        app.makeFolder(app.parentFolder(failed), error) && app.copyFile(ride("a.fit"), failed, error));
    ASSERT_TRUE(
        app.makeFolder(app.parentFolder(deleted), error) && app.copyFile(ride("b.fit", 1), deleted, error));
    // Gives the folder a ride, so that it is refused for being a folder and not for being empty.
    ride("Card/3.fit");
    // Opened before there is a window. The paths have to be kept until start() has made one.
    app.openArguments({ folder / "1.fit", ann->path(), failed, deleted, folder / "Card", folder / "4.fit",
        folder / "5.fit" });
    start(); // they have waited for the window
    settle();
    EXPECT_THAT(errorLines(),
        ElementsAre(
            "1.fit: There is no such file.\n\nAnn_Smith.zeq4athlete: It lies inside the library already.\n\n"
            "Card: This is a folder. Open it, select the files in it, and drop those. The user's guide (F1) "
            "tells how a whole athlete comes in.\n\n... and 2 more. See Help > Locations > Log File."));
    EXPECT_THAT(logText(), HasSubstr("5.fit: not imported. There is no such file."));
    EXPECT_EQ(ann->workouts().size(), 2u);
    // The import works on a copy and leaves the file in the trash.
    EXPECT_TRUE(app.fileExists(deleted));
}

// Three rides fail one after the other and wait in the folder Import. The single line then counts
// 1, 2 and 3 of them, instead of a new line being added each time.
TEST_F(IncomingFiles, WhatCannotBeSavedIsToldOfOnceAndComesInWithALaterImport)
{
    start();
    const std::string year = library.path("Ann_Smith/2021");
    // With a file of that name the folder for the year cannot be made, so saving fails for every
    // ride of 2021.
    write(year, "a file in the folder's place");
    for (int waiting = 1; waiting <= 3; ++waiting) {
        root().openDroppedFiles({ ride("ride.fit", waiting) });
        settle();
        EXPECT_THAT(errorLines(),
            ElementsAre(testing::StartsWith(countOf(unsigned(waiting), "recording") + " could")));
    }
    std::string error;
    ASSERT_TRUE(app.deleteFile(year, error)) << error;
    // This is the ride of day 1 where it waits. A drop from inside the library is refused, and
    // does not start an import of what waits either, so the athlete still has no workout.
    root().openDroppedFiles({ library.path("Import/Ann_Smith_2021_09_09_01_46.fit") });
    settle();
    EXPECT_EQ(ann->workouts().size(), 0u);
    EXPECT_THAT(errorLines(), testing::Contains(testing::EndsWith(": It lies inside the library already.")));

    root().openDroppedFiles({ ride("ride.fit", 4) });
    settle();
    // The three that waited and the new one.
    EXPECT_EQ(ann->workouts().size(), 4u);
    EXPECT_THAT(errorLines(), Not(testing::Contains(HasSubstr("could not be saved"))));
}

// One file is missing and the other is no recording. Each message has to go when a file of the
// same path comes in, and the other one has to stay.
TEST_F(IncomingFiles, NothingIsSaidOfAFileThatHasComeInAtLast)
{
    start();
    write(folder / "b.fit", "no ride yet");
    root().openDroppedFiles({ folder / "a.fit", folder / "b.fit" });
    settle();
    // In the first round a.fit is written and one message remains, in the second b.fit and none
    // remains. The same number serves as the day, 1 and then 0, so that the rides differ.
    for (const auto& [name, remaining] : { std::pair("a.fit", 1u), { "b.fit", 0u } }) {
        ASSERT_EQ(errorLines().size(), 1u);
        EXPECT_THAT(errorLines().front(), testing::StartsWith(name));
        root().openDroppedFiles({ ride(name, int(remaining)) });
        settle();
        EXPECT_EQ(errorLines().size(), remaining);
    }
}

// Goes through the choice of what to show after an import: the newest of several, a new one before
// one that was there already, and one that was there already if it is alone. After that the user
// types or goes elsewhere, and the import must not take her away.
TEST_F(IncomingFiles, TheNewestIsShownUnlessTheUserHasGoneElsewhere)
{
    // Gives the views their charts, among them the one that is selected by name further down. It
    // has to come before the window opens.
    library.home->fillEmptyChartLibrary();
    start();
    // Days 1, 3 and 2: the newest is neither the first nor the last in the list.
    app.openArguments({ ride("a.fit", 1), ride("b.fit", 3), ride("c.fit", 2) });
    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-11"; }));
    app.openArguments({ folder / "b.fit", ride("first.fit") }); // she has the newer one
    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
    app.openArguments({ folder / "a.fit" });
    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-09"; }));

    // The click that brings a ride from elsewhere ends an edit. Who types now has gone on with it.
    root().selectChartTab("Workout Details.zeq4chart");
    root().openDroppedFiles({ ride("e.fit", 5) });
    PKWidgetBase* const title = root().mainView()->descendantNamed("title");
    ASSERT_TRUE(title);
    // Typed before settle() lets the import finish, so the ride arrives in the middle of an edit.
    QTest::keyClicks(windowOf(*title), "Long");
    settle();
    EXPECT_EQ(ann->workouts().size(), 5u);
    EXPECT_EQ(shownDay(), "2021-09-09");

    // Holds the import back until the double click has been handled. Otherwise the ride might be
    // shown first, and the test would pass or fail by chance.
    const auto obstacle = Obstacle::queue();
    root().openDroppedFiles({ ride("d.fit", 4) });
    root().sendAction("explorerwidget", "doubleclicked", library.home->path());
    QCoreApplication::processEvents();
    obstacle->requestQuit();
    settle();
    EXPECT_EQ(ann->workouts().size(), 6u);
    EXPECT_EQ(shownDay(), "no workout");
    EXPECT_THAT(errorLines(), ElementsAre());
}

// Each round imports a later ride while the user makes one choice in the workout on display. The
// ride has to come in, and the display has to stay at the first one.
TEST_F(IncomingFiles, WhoHasChosenAFieldATabARangeOrAMarkMeanwhileStaysThere)
{
    library.home->fillEmptyChartLibrary();
    start();
    root().openDroppedFiles({ ride("shown.fit") });
    ASSERT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
    settle();
    root().selectChartTab("Workout Details.zeq4chart");
    // The order matters: the second choice types into the field that the first has clicked, and
    // Return ends that edit.
    const std::pair<const char*, std::function<void()>> choices[] = {
        { "field",
            [&] {
                QTest::mouseClick(windowOf(*root().mainView()->descendantNamed("title")), Qt::LeftButton);
            } },
        { "title",
            [&] {
                QTest::keyClicks(window().focusWidget(), "Long");
                QTest::keyClick(window().focusWidget(), Qt::Key_Return);
            } },
        { "tab", [&] { EXPECT_TRUE(root().mainView()->selectTab("Map.zeq4chart")); } },
        { "range", [&] { EXPECT_TRUE(root().rangeExplorer().selectRow(1)); } },
        { "mark",
            [&] {
                root().document()->setTransientRange(10, 20);
                // The range is only set by the line before. The notice tells the widgets of it, as
                // a mark made with the mouse would.
                root().sendNotice(Notice::transientRangeChanged);
            } },
    };
    // Grows by one each round, so every ride is new. With shown.fit the athlete then has day + 1
    // workouts.
    int day = 0;
    for (const auto& [name, choose] : choices) {
        const auto obstacle = Obstacle::queue();
        root().openDroppedFiles({ ride(std::string(name) + ".fit", ++day) });
        choose();
        obstacle->requestQuit();
        settle();
        EXPECT_EQ(ann->workouts().size(), size_t(day) + 1);
        EXPECT_EQ(shownDay(), "2021-09-08") << name;
    }
}

// Qt keeps a bare pointer to the widget under a drag until it has told it that the drag has left.
class DragOverCalendar : public IncomingFiles, public testing::WithParamInterface<bool> { };
// True drags a file, false a workout in the calendar's own format.
INSTANTIATE_TEST_SUITE_P(, DragOverCalendar, testing::Bool());

// A drag stands over the calendar when an import replaces the view below it. The calendar has to
// be told that the drag has left before it is deleted, or Qt would send the next move to a deleted
// widget.
TEST_P(DragOverCalendar, EndsWithTheRideThatIsShown)
{
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override
        {
            hasSeenLeave |= event->type() == QEvent::DragLeave;
            // False passes the event on, so that watching changes nothing.
            return false;
        }
        bool hasSeenLeave = false;
    } watcher;
    library.home->fillEmptyChartLibrary();
    start();
    ASSERT_TRUE(root().exploreTo(app.toUniformPath(ann->path())));
    settle();
    root().selectChartTab("Calendar.zeq4chart");
    const PKWidgetBase* const calendar = root().mainView()->descendantNamed("calendar");
    ASSERT_TRUE(calendar);
    QWidget& weeks = *windowOf(*calendar);
    weeks.installEventFilter(&watcher);
    QPoint place;
    // The place is worked out anew at each look, since the calendar may move or grow until its
    // layout is done. It counts once the window finds the calendar itself there.
    ASSERT_TRUE(runUntil([&] { // once it is built
        place = weeks.mapTo(&window(), weeks.visibleRegion().boundingRect().center());
        return window().childAt(place) == &weeks;
    }));
    const bool isFile = GetParam(); // which the window takes
    QMimeData dragged;
    if (isFile)
        dragged.setUrls({ QUrl::fromLocalFile("/ride.fit") });
    else
        dragged.setData(toQString(PKCalendar5Widget::workoutFormat), "2021/ride.zeq4");
    const auto moveOn = [&](auto&& event) {
        // Sent to the native window and not to the widget, because it is there that Qt looks up
        // the widget under the drag and keeps the pointer to it.
        QCoreApplication::sendEvent(window().windowHandle(), &event);
        return event.isAccepted();
    };
    EXPECT_TRUE(moveOn(QDragEnterEvent(place, Qt::MoveAction, &dragged, Qt::LeftButton, {})));
    root().openDroppedFiles({ ride("a.fit") });
    ASSERT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
    EXPECT_TRUE(watcher.hasSeenLeave);
    // processEvents() does not carry out a deleteLater() that was called outside an inner loop.
    // This line does, so from here on the calendar may be gone and must not be used.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // as the drag's event loop would
    // Now the window itself is under the drag. It accepts files but has no use for a workout from
    // the calendar.
    EXPECT_EQ(moveOn(QDragMoveEvent(place, Qt::MoveAction, &dragged, Qt::LeftButton, {})), isFile);
}

// Both recordings start at the same time with the same pulse, so the second counts as the same
// ride. It is 100 seconds longer, which the message gives as 1 minute.
TEST_F(IncomingFiles, AWholeRideIsNotKeptOutByAPartOfItWithoutAWord)
{
    start();
    for (const auto& [name, length] : { std::pair("part.fit", 600), { "whole.fit", 700 } }) {
        root().openDroppedFiles({ ride(name, 0, length) });
        settle();
    }
    EXPECT_EQ(ann->workouts().size(), 1u);
    ASSERT_EQ(errorLines().size(), 1u);
    EXPECT_THAT(errorLines().front(),
        testing::StartsWith("whole.fit: The library has this workout already, but 1 minute less of it."));

    // Leaves the workout first, so that it is not on display when its file goes.
    root().exploreTo({});
    settle();
    std::string error;
    const std::string name = "Ann_Smith_2021_09_08_01_46";
    ASSERT_TRUE(app.trashFile(library.path("Ann_Smith/2021/" + name + ".zeq4"), error)) << error;
    // The file and the entry in the athlete's list are removed separately. The ride that was kept
    // out lies in Import/fail under the name made from athlete and start, and can come in now.
    ann->safeRemoveWorkoutFromCache("2021/" + name + ".zeq4");
    root().openDroppedFiles({ library.path("Import/fail/" + name + ".fit") });
    settle();
    EXPECT_EQ(ann->workouts().size(), 1u);
    EXPECT_THAT(errorLines(), ElementsAre());
}

// Two files wait in the folder Import. The import is held after the first, stopped with the button
// in its status line, and then let go, so exactly one file is left for the next import.
TEST_F(IncomingFiles, WhoStopsAnImportLearnsWhatBecomesOfTheRest)
{
    start();
    std::string error;
    ASSERT_TRUE(app.makeFolder(library.path("Import"), error)) << error;
    // Days 8 and 9 of the month are rides 0 and 1 of the fixture, so the names agree with the
    // start times in the files.
    for (const int day : { 8, 9 })
        ASSERT_TRUE(app.copyFile(ride("ride.fit", day - 8),
            library.path(formatString("Import/Ann_Smith_2021_09_%02d_01_46.fit", day)), error))
            << error;
    std::atomic<bool> isHeld = false, isStopped = false;
    // Called on the import's own thread, which it blocks while the window goes on handling events.
    // That is why both flags are atomic.
    setImportListener([&](const PKImportReport&) {
        isHeld = true;
        waitUntil([&] { return bool(isStopped); });
    });
    const auto import = [&] { app.queueThread(createByName<PKThread>("PAImportFilesThread")); };
    import();
    ASSERT_TRUE(runUntil([&] { return bool(isHeld); }));
    QCoreApplication::processEvents(); // shows its line
    QTest::mouseClick(windowOf(*root().descendantNamed("statusbutton")), Qt::LeftButton);
    // Only after the click, or the import could finish before it is told to stop. The flag stays
    // set, so the second import is not held at all.
    isStopped = true;
    // Gives an empty text as long as no message is shown, so it can be asked again and again.
    const auto message = [&] {
        const PKWidgetBase* const shown = root().descendantNamed("message");
        return shown ? shown->text() : std::string();
    };
    EXPECT_TRUE(runUntil([&] {
        return message()
            == "The import was stopped. What waits in " + library.path("Import")
            + " (1 file) comes in with the next import or at the next start, unless you delete it.";
    })) << message();
    EXPECT_EQ(ann->workouts().size(), 1u);

    import();
    EXPECT_TRUE(runUntil([&] { return message() == "Imported 1 workout."; })) << message();
    // The listener refers to variables of this test and must not outlive them.
    setImportListener(nullptr);
}

// The file of an imported ride is overwritten so that it no longer opens. Dropping the recording
// again has to bring the ride back and show it, although a modal box is open at that moment.
TEST_F(IncomingFiles, ADamagedWorkoutIsShownAgainWhileABoxTellsOfIt)
{
    start();
    app.openArguments({ ride("a.fit") });
    ASSERT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
    const std::string path = root().document()->path();
    root().exploreTo({});
    settle();
    write(path, "no workout");
    root().exploreToWorkout(path);
    settle();
    ASSERT_FALSE(root().document());

    const auto obstacle = Obstacle::queue();
    root().openDroppedFiles({ folder / "a.fit" });
    // A plain widget is neither a message box nor one of the program's dialogs, so the timer of
    // the fixture leaves it open.
    QWidget box; // the real one is answered too soon
    box.setWindowModality(Qt::ApplicationModal);
    box.show();
    obstacle->requestQuit();
    EXPECT_TRUE(runUntil([&] { return shownDay() == "2021-09-08"; }));
}

// Reads the names that the list offers at the moment, which become fewer as somebody types.
std::vector<std::string> itemsOf(const PKDialogPageBase& page)
{
    const auto& box = *dynamic_cast<PKComboWidget&>(*page.childNamed("athlete")).nativeWidget();
    std::vector<std::string> items;
    for (int index = 0; index < box.itemCount(); ++index)
        items.push_back(box.itemText(index));
    return items;
}

// Two athletes have the same name and differ only in their folders, so the dialog adds the folder
// to each. The ride has to go to the one chosen, and a file opened meanwhile is dealt with only
// when the dialog has closed.
TEST_F(IncomingFiles, ANamesakeGetsHerOwnRidesAndLaterFilesWaitForTheDialog)
{
    PKAthleteDocument* const namesake = library.addAthlete("Smith", "Ann");
    PKAthleteDocument* const joanna = library.addAthlete("Berg", "Joanna");
    library.addAthlete("Diaz", "Luis");
    const std::string label = "Ann Smith (" + app.fileName(namesake->folderPath()) + ')';
    start();
    // The athlete on display is the one the dialog proposes.
    ASSERT_TRUE(root().exploreTo(app.toUniformPath(joanna->path())));
    settle();
    inNextDialog = [&](PKDialogPageBase& page) {
        EXPECT_THAT(page.textForName("instructions"), HasSubstr("To import a.fit, please"));
        EXPECT_EQ(page.textForName("athlete"), "Joanna Berg");
        QLineEdit* const field = windowOf(*page.childNamed("athlete"))->findChild<QLineEdit*>();
        field->selectAll();
        // Fits both namesakes and, inside the word, Joanna too, but not Luis Diaz. The text has to
        // stay as typed, and as it names nobody in full, the dialog cannot be closed with it.
        QTest::keyClicks(field, "ANN");
        EXPECT_EQ(field->text(), "ANN");
        EXPECT_THAT(
            itemsOf(page), testing::UnorderedElementsAre("Ann Smith (Ann_Smith)", label, "Joanna Berg"));
        EXPECT_FALSE(page.childNamed("close")->isEnabled());
        // Types the rest of the label behind ANN, in small letters. Case does not count, so the
        // field now means the namesake.
        QTest::keyClicks(field, QString::fromStdString(label.substr(3)).toLower());
        EXPECT_EQ(page.textForName("athlete"), label);
        EXPECT_TRUE(page.childNamed("close")->isEnabled());

        app.openArguments({ folder / "late.fit" });
        QCoreApplication::processEvents();
        // The missing file is not complained about yet. Its message comes after the dialog, as
        // checked below.
        EXPECT_THAT(errorLines(), ElementsAre());
        page.sendAction("close", "clicked", {});
    };
    root().openDroppedFiles({ ride("a.fit") });
    settle();
    EXPECT_EQ(namesake->workouts().size(), 1u);
    EXPECT_EQ(ann->workouts().size(), 0u);
    EXPECT_THAT(errorLines(), ElementsAre("late.fit: There is no such file."));

    inNextDialog = [](PKDialogPageBase& page) { page.sendAction("cancel", "clicked", {}); };
    // The result is the name of the button that ended the dialog.
    EXPECT_EQ(PKDroppedFilesDialog::run({ ride("b.fit", 1) }), "cancel");
    inNextDialog = [](PKDialogPageBase& page) {
        page.setTextForName("athlete", "Ann_Smith");
        page.sendAction("close", "clicked", {});
    };
    // This dialog takes its paths in one text, each followed by a bar. The ride a.fit, which the
    // namesake has already, is new for the other athlete, and b.fit comes in although it was
    // cancelled before.
    EXPECT_EQ(PKDeviceAgentPage::run(folder / "a.fit|" + folder / "b.fit|"), "close");
    settle();
    EXPECT_EQ(ann->workouts().size(), 2u);
    EXPECT_EQ(namesake->workouts().size(), 1u);
}

// Keys meant for the search field could choose an athlete in a dialog that opens under the user's
// hands. The dialog therefore has to wait until she has paused.
TEST_F(IncomingFiles, NoQuestionTakesTheKeysOfWhoIsTyping)
{
    library.addAthlete("Berg", "Joanna");
    start();
    QTest::keyClicks(window().findChild<QLineEdit*>(), "Hill");
    // Started after the last key, so it measures the pause that the dialog has to keep.
    const QDeadlineTimer pause(1900);
    inNextDialog = [&](PKDialogPageBase& page) {
        EXPECT_TRUE(pause.hasExpired());
        // She has opened the file, and types at once whose it is.
        QTest::keyClick(windowOf(page)->window()->windowHandle(), Qt::Key_J);
        EXPECT_EQ(page.textForName("athlete"), "j");
        page.sendAction("cancel", "clicked", {});
    };
    app.openArguments({ ride("a.fit") });
    // The fixture empties the function when it calls it, which shows here that the dialog has
    // opened.
    EXPECT_TRUE(runUntil([&] { return !inNextDialog; }));
}

// Boxes are held back while somebody types. Those still held when the program ends have to be
// shown before it is gone.
TEST_F(IncomingFiles, NoNewsTakesTheKeysOfWhoIsTypingOrIsLostAtTheExit)
{
    start();
    auto* const field = window().findChild<QLineEdit*>();
    // The thread is joined before events are handled, so the news is certainly waiting for the
    // window by then.
    const auto tellFromThread = [&](const char* news) {
        std::thread([&] { app.showError(news); }).join();
        QCoreApplication::processEvents();
    };
    std::string error;
    QTest::keyClicks(field, "Hill");
    const QDeadlineTimer pause(1900);
    for (const int weekStart : { 3, 4, 5 }) { // of the two failures the first passes meanwhile
        // Full for 3, free for 4, full again for 5. The save in the middle settles the first
        // failure, so only one box may tell of a failed save.
        isDiskFull = weekStart != 4;
        library.home->setWeekStart(weekStart);
        // Succeeds even with a full disk, because the writing happens later in the background.
        // waitUntilIdle() waits for it, so that each round fails or succeeds on its own.
        EXPECT_TRUE(library.home->saveDocument(error)) << error;
        waitUntilIdle();
    }
    tellFromThread("There is news.");
    // The box of a failed save opens only inside an event loop.
    EXPECT_TRUE(waitUntil([&] { return app.waitSeconds(0.01f), !boxes.empty(); }));
    EXPECT_TRUE(pause.hasExpired());
    isDiskFull = false;
    // Exactly two boxes: the failure that still stands, and the news.
    EXPECT_TRUE(waitUntil([&] { return app.waitSeconds(0.01f), boxes.size() == 2; }));
    EXPECT_THAT(boxes,
        testing::UnorderedElementsAre(HasSubstr("could not be saved. The disk is full."), "There is news."));

    // Another key starts the pause anew, so both pieces of news are still held when end() is
    // called. They have to appear in the order in which they came.
    QTest::keyClicks(field, "s");
    tellFromThread("There is more.");
    tellFromThread("That is all.");
    end();
    EXPECT_THAT(boxes, ElementsAre(testing::_, testing::_, "There is more.", "That is all."));
}

// The dialog has to give up by itself: no function is set to answer it, only message boxes are
// answered.
TEST_F(IncomingFiles, AnAthleteWhoDoesNotOpenIsToldOf)
{
    library.restart();
    write(library.path("Ann_Smith/Ann_Smith.zeq4athlete"), "damaged");
    // The backups are damaged as well, so that none of them can take the place of the file.
    for (const char* backup : { ".1", ".2", ".3" })
        write(library.path("Ann_Smith/Ann_Smith.zeq4athlete") + backup, "damaged");
    EXPECT_EQ(PKDroppedFilesDialog::run({ ride("a.fit") }), "cancel");
    EXPECT_THAT(boxes, testing::Contains(HasSubstr("Unable to open athlete Ann_Smith. ")));
}

// The device is asked about at its first visit and remembered. At the second it is neither asked
// about nor are its rides copied again. The counter checks how often the folder with the rides is
// read on the way.
TEST_F(IncomingFiles, ARememberedDeviceIsNotAskedAboutAndCopiedOnce)
{
    ride("GARMIN/DEVICE.FIT");
    ride("GARMIN/ACTIVITY/1.FIT");
    ride("GARMIN/ACTIVITY/2.fit", 1);
    start();
    settle();
    // Over its cable a watch needs seconds for each list of its rides, and nobody else gets an answer
    // meanwhile.
    ListCounter lists(folder / "GARMIN/ACTIVITY");
    inNextDialog = [](PKDialogPageBase& page) {
        EXPECT_THAT(page.textForName("instructions"), HasSubstr("with unit ID 77 is attached"));
        dynamic_cast<PKButtonWidget&>(*page.childNamed("remember")).nativeWidget()->setChecked(true);
        page.sendAction("close", "clicked", {});
    };
    // The question is still to come when this returns. It opens during settle(), and the copying
    // starts after the answer.
    app.volumeMounted(folder.path());
    EXPECT_EQ(lists.count(), 0) << "on the window's own thread";
    EXPECT_FALSE(app.hasQueuedThreads()) << "while the window still asks";
    settle();
    EXPECT_EQ(lists.count(), 1);
    EXPECT_EQ(ann->workouts().size(), 2u);
    EXPECT_THAT(logText(), HasSubstr("is associated with athlete Ann_Smith"));
    app.volumeUnmounted(folder.path());

    // Set although no question is expected: should one come, the test fails and the dialog is
    // still closed.
    inNextDialog = [](PKDialogPageBase& page) {
        ADD_FAILURE() << "asked again";
        page.sendAction("cancel", "clicked", {});
    };
    app.volumeMounted(folder.path());
    settle();
    EXPECT_THAT(logText(), HasSubstr("No new files from"));
    // The second visit passes over the rides without importing them anew just to find that the
    // library has them.
    EXPECT_THAT(logText(), Not(HasSubstr("already in the library")));
    const std::string third = ride("GARMIN/ACTIVITY/3.fit", 2);
    // Writing the ride may have opened folders. Reading the count here leaves only what the drop
    // causes.
    lists.count(); // that write
    root().openDroppedFiles({ third });
    settle();
    EXPECT_EQ(ann->workouts().size(), 3u);
    EXPECT_EQ(lists.count(), 0) << "for a file beside the ride";
    // Nothing may still be at work on the device when it is taken away.
    EXPECT_TRUE(runUntil([&] { return app.quitBackgroundThreads(); }));
    app.volumeUnmounted(folder.path());
}

// The dialog asks about unit 77, but before it is answered the device file changes to unit 78,
// which belongs to Joanna. The answer was given for the first device, so it must not send the
// second one's ride to Ann.
TEST_F(IncomingFiles, ADeviceThatTakesThePlaceOfAnotherBringsItsRidesToItsOwnAthlete)
{
    ride("Garmin/Device.fit");
    ride("Garmin/Activity/1.fit");
    auto* joanna = library.addAthlete("Berg", "Joanna");
    joanna->editFields(
        [](PKAthleteFields& fields) { fields.devices = { PKDevice("Garmin", "EDGE520", "78") }; });
    std::string error;
    // Saved before the window opens, so that the library knows whose device 78 is.
    ASSERT_TRUE(joanna->saveDocumentNow(error)) << error;
    start();
    settle();
    inNextDialog = [&](PKDialogPageBase& page) {
        FitRecording other;
        other.fileId(1, 2067, 78);
        write(folder / "Garmin/Device.fit", other.finish());
        dynamic_cast<PKPullDownWidget&>(*page.childNamed("athlete")).selectValue("Ann_Smith");
        page.sendAction("close", "clicked", {});
    };
    app.volumeMounted(folder.path());
    settle();
    EXPECT_EQ(ann->workouts().size(), 0u);
    EXPECT_EQ(joanna->workouts().size(), 1u);
    app.volumeUnmounted(folder.path());
}

// "No space left on device" would have her delete rides from her watch.
TEST_F(IncomingFiles, AFullDiskIsNotTakenForAFullDevice)
{
    // The disk fills up just before the dialog closes. Then two things fail: the ride cannot be
    // copied into the library, and the athlete cannot be saved with the device she has just been
    // given.
    ride("Garmin/Device.fit");
    ride("Garmin/Activities/1.fit");
    start();
    inNextDialog = [](PKDialogPageBase& page) {
        dynamic_cast<PKButtonWidget&>(*page.childNamed("remember")).nativeWidget()->setChecked(true);
        isDiskFull = true;
        page.sendAction("close", "clicked", {});
    };
    app.volumeMounted(folder.path());
    // The box opens only inside an event loop.
    EXPECT_TRUE(waitUntil([&] { return app.waitSeconds(0.01f), !boxes.empty(); }));
    settle();
    // Both messages have to speak of the disk and name the place in the library.
    EXPECT_THAT(errorLines(),
        ElementsAre("1.fit: It could not be copied to " + library.path("Import") + ". The disk is full."));
    EXPECT_THAT(boxes,
        ElementsAre(testing::StartsWith(
            ann->path() + " could not be saved. The disk is full.\n\nThe changes are kept.")));

    // The next save takes along whose device it is.
    isDiskFull = false;
    std::string error;
    ASSERT_TRUE(library.home->saveDocumentNow(error)) << error;
    EXPECT_TRUE(runUntil(
        [&] { return library.home->findAthleteByDevice("Garmin", "EDGE520", "77") == "Ann_Smith"; }));
    app.volumeUnmounted(folder.path());
}

// So that rides which she deletes do not come back. But nobody's levels are written to a device unasked.
TEST_F(IncomingFiles, ADeviceIsTakenForThatOfTheOnlyAthlete)
{
    // Builds the dialog without running it, and returns the device as the text names it, up to the
    // word is, with the state of the check box. For one athlete and no model this gives A Garmin
    // with unit ID 77: always.
    const auto proposal = [](const char* model) {
        PKModalDialog dialog("Device", nullptr);
        const auto& page = dialog.make<PKGarminPage>("page", PKDevice("Garmin", model, "77"));
        dialog.prepare();
        const std::string text = page.textForName("instructions");
        return text.substr(0, text.find(" is "))
            + (page.isCheckedForName("remember") ? ": always" : ": once");
    };
    EXPECT_EQ(proposal(""), "A Garmin with unit ID 77: always");
    // With a model the box starts unchecked even for an only athlete.
    EXPECT_EQ(proposal("EDGE520"), "A Garmin EDGE520 with unit ID 77: once");
    library.addAthlete("Berg", "Joanna");
    EXPECT_EQ(proposal(""), "A Garmin with unit ID 77: once");
}

TEST_F(IncomingFiles, WithoutAnAthleteADeviceCannotBeImported)
{
    // The dialog is prepared but not run, so the button shows its state before anybody has chosen
    // anything.
    const auto canImport = [] {
        PKModalDialog dialog("Device", nullptr);
        const auto& page = dialog.make<PKGarminPage>("page", PKDevice("Garmin", "", "77"));
        dialog.prepare();
        return page.childNamed("close")->isEnabled();
    };
    EXPECT_TRUE(canImport());
    library.home->safeRemoveAthleteFromCache("Ann_Smith");
    EXPECT_FALSE(canImport());
}

// The link has the program's own scheme, and the file is fetched from the local server under the
// same path. The server answers 404 for it, and the box has to name the address that was tried and
// the error.
TEST_F(IncomingFiles, ALinkThatLeadsNowhereIsToldOf)
{
    const StandInServer server;
    start();
    app.openArguments({ formatString("zeq4://127.0.0.1:%d/Power.zeq4chart", server.port()) });
    EXPECT_TRUE(runUntil([&] { return !boxes.empty(); }));
    EXPECT_THAT(boxes,
        ElementsAre("Unable to load the chart " + server.url("/Power.zeq4chart") + ". HTTP error 404"));
}

// Each entry puts one page into whatever frame it is given. The same functions thus serve twice,
// for a picture of the finished dialog and for the check of the layout in a plain window.
TEST_F(IncomingFiles, TheDialogsFitAndLookRight)
{
    library.addAthlete("Berg", "Joanna");
    // A unit ID of ten digits, so that the text is as long as with a real device.
    const PKDevice device("Garmin", "Edge 520", "3912345678");
    const std::pair<const char*, std::function<void(PKCustomWidget&)>> pages[] = {
        { "droppedFiles",
            [](auto& frame) {
                // The type of the frame depends on the lambda's parameter, so the compiler needs
                // the word template to read the angle brackets as arguments.
                frame.template make<PKDroppedFilesPage>(
                    "dropped", std::vector<std::string> { "/2021-09-08-07-46-40.fit" });
            } },
        { "deviceAgent", [](auto& frame) { frame.template make<PKDeviceAgentPage>("agent"); } },
        { "deviceImport", [&](auto& frame) { frame.template make<PKGarminPage>("device", device); } },
    };
    for (const auto& [name, makePage] : pages) {
        writeGalleryPicture(name, [&] {
            PKModalDialog dialog(name, nullptr);
            makePage(dialog);
            dialog.prepare();
            return windowOf(dialog)->grab();
        });
    }
    checkPageLayouts([&](ShownWindow& frame) {
        for (const auto& [name, makePage] : pages)
            makePage(frame);
    });
}

} // namespace
