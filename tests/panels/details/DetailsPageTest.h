/*
 * Shows a workout details panel in a real window over a test library and plays the user, with keys
 * and clicks on widgets found by name. The constructor saves one ride; show() then opens a pane on
 * a document and finds the page in it, which the helpers for input and text need, so it has to
 * come before them. Since work goes on in the background, results are awaited with settle() or
 * eventually(), and fileOf() reads back what reached the disk.
 */
#pragma once

#include "charts/definitions/panelKinds.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "platform/controls/PANativePeer.h"
#include "support/NoticeRelay.h"
#include "support/TestLibrary.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gtest/gtest.h>
#include <QTest>

#include <numeric>

// Ann with one ride, an hour at 200 W, and a user at a pane that shows one of the two pages.
struct DetailsPageTest : testing::Test {
    DetailsPageTest()
    {
        library.home->setDefaultUnitsSystem(1);
        workout = addWorkout(Sport::roadBike, rideStart);
    }
    ~DetailsPageTest() override
    {
        // The pane goes before the documents it shows, and the wait comes while the library still
        // exists.
        closePane();
        _workouts.clear();
        waitUntilIdle();
    }

    PKWorkoutDocument* addWorkout(std::string_view sport, const PKDateTime& start, uint32_t seconds = 3600)
    {
        PKWorkoutDocument* const added = athlete->newWorkoutDocument(start);
        added->setSportType(sport);
        // With 0 seconds the workout has no samples at all.
        if (seconds) {
            std::vector<double> time(seconds);
            // Counts from 1, so an hour has 3600 samples and the last one is at 3600.
            std::iota(time.begin(), time.end(), 1);
            auto frame = std::make_unique<PKDataFrame>();
            frame->createVector(Channel::elapsedtime, seconds, seconds)->setValues(time);
            frame->createVector(Channel::power, seconds, seconds)
                ->setValues(std::vector<double>(seconds, 200));
            EXPECT_TRUE(added->addDataFrame(std::move(frame)));
        }
        added->updateDocument(nullptr);
        std::string handle;
        // The handle doubles as the text for a failure. On success it is what closeDocument needs
        // below.
        EXPECT_TRUE(added->saveDocumentAsNew(handle)) << handle;
        // Opened by its path before the first hold is given up, so that the document stays open
        // and the returned pointer good until the fixture ends.
        _workouts.emplace_back(added->path());
        added->closeDocument(handle);
        settle();
        return added;
    }

    void show(PKDocumentBase* document, const PKPanelConfig& definition, PKSize size = { 900, 900 })
    {
        closePane();
        pane = std::make_unique<TestPane>(document, size);
        _relay = std::make_unique<NoticeRelay>(*pane);
        panel = pane->show(definition);
        page = dynamic_cast<PKDialogPageBase*>(panel->descendantNamed("page"));
        // Keys and focus reach only an active window. A failure here returns from show() alone,
        // not from the test.
        ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(*pane)));
    }
    void closePane()
    {
        // The relay was made from the pane, so it goes first. The panel and page pointers are not
        // reset and must not be used until the next show().
        _relay.reset();
        pane.reset();
    }

    template <class Widget = PKWidgetBase> Widget& widget(std::string_view name)
    {
        // A widget of another type throws std::bad_cast here, instead of failing somewhere later.
        return dynamic_cast<Widget&>(*page->childNamed(name));
    }
    std::string text(std::string_view name) { return widget(name).text(); }
    QWidget* enter(std::string_view name)
    {
        if (!windowOf(*pane)->isActiveWindow()) { // after a menu
            windowOf(*pane)->activateWindow();
            EXPECT_TRUE(QTest::qWaitForWindowActive(windowOf(*pane)));
        }
        windowOf(widget(name))->setFocus();
        return windowOf(widget(name));
    }
    void type(std::string_view name, const char* keys) { QTest::keyClicks(enter(name), keys); }
    void press(std::string_view name, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(enter(name), key, modifiers);
    }
    // In the place of what is there, and ends the edit.
    void put(std::string_view name, const char* keys)
    {
        // End comes first, so that Shift+Home selects the whole text wherever the cursor was.
        press(name, Qt::Key_End);
        press(name, Qt::Key_Home, Qt::ShiftModifier);
        press(name, Qt::Key_Delete);
        type(name, keys);
        leave();
    }
    // Some widget must have the focus, as it has after enter(), type() or press().
    static void leave() { QApplication::focusWidget()->clearFocus(); }
    // Fires the timer by hand, so that no test has to sit through the delay.
    static void pause() { PKApp::current()->fireTimer("completetimer"); }
    // Whatever lies on top there gets it.
    QWidget* windowAt(const PKWidgetBase& target, QPoint& point)
    {
        QWidget* const top = windowOf(*pane)->childAt(windowOf(target)->mapTo(windowOf(*pane), point));
        // The point goes in relative to the target and comes out relative to the widget on top,
        // which is what click() passes on.
        point = top->mapFromGlobal(windowOf(target)->mapToGlobal(point));
        return top;
    }
    void click(std::string_view name, QPoint point = { 10, 10 })
    {
        QWidget* const top = windowAt(widget(name), point);
        QTest::mouseClick(top, Qt::LeftButton, {}, point);
    }
    static void announce(PKDocumentBase* document) { document->sendDocumentChanged(); }
    static void settle()
    {
        waitUntilIdle();
        QCoreApplication::processEvents();
    }
    template <class Condition> static bool eventually(Condition condition)
    {
        // Keeps events running while it waits, up to 20 seconds, and returns as soon as the
        // condition holds.
        return QTest::qWaitFor(condition, 20000);
    }
    bool levelsShow(std::string_view part)
    {
        return eventually([&] { return text("zones").find(part) != std::string::npos; });
    }

    // What a program that is killed now would find.
    template <class Document> static std::unique_ptr<Document> fileOf(const Document* document)
    {
        // Lets a save that is still under way finish before the file is read.
        settle();
        std::string bytes, error;
        EXPECT_TRUE(PKApp::current()->readFile(document->path(), bytes, error)) << error;
        PKMemoryReader reader(bytes);
        auto stored = std::make_unique<Document>();
        EXPECT_TRUE(stored->loadDocument(reader, workoutExtension, error)) << error;
        return stored;
    }

    // Nothing that can be seen lies over anything else, but a group around its widgets, or outside the page.
    void expectNoOverlaps()
    {
        for (const PKWidgetBase* one : page->children()) {
            if (!one->isVisible() || !page->findItem(one->name()))
                continue;
            EXPECT_LE(one->frame().bottom(), page->frame().height) << one->name();
            for (const PKWidgetBase* other : page->children()) {
                // Exactly one of the two is a group and their names share the first three letters:
                // "abcgroup" may lie around "abcname", but not around "xyzname".
                const bool isAround = other->name().ends_with("group") != one->name().ends_with("group")
                    && other->name().starts_with(one->name().substr(0, 3));
                // Comparing the addresses takes each pair once and leaves out a widget paired with
                // itself.
                if (other < one && other->isVisible() && page->findItem(other->name()) && !isAround) {
                    EXPECT_FALSE(one->frame().intersectWith(other->frame()))
                        << one->name() << ' ' << other->name();
                }
            }
        }
    }
    void writePicture(
        const std::string& name, PKDocumentBase* document, const PKPanelConfig& definition, PKSize size,
        const std::function<void()>& prepare = [] {})
    {
        writeGalleryPicture(name, [&] {
            show(document, definition, size);
            prepare();
            // Waits until the levels are there, or the picture could show them unfinished.
            EXPECT_TRUE(levelsShow("Level"));
            expectNoOverlaps();
            return windowOf(*pane)->grab();
        });
    }

    // Moves along with today, so the ride is 20 days old whenever the tests run.
    const PKDateTime rideStart { PKDate::today() - 20, { 9, 30, 0 } };
    TestLibrary library;
    // Has to stay below library, from which it is initialised.
    PKAthleteDocument* athlete = library.addAthlete("Smith", "Ann");
    // Set in the constructor's body, because addWorkout() uses _workouts, which is declared
    // further down and does not exist before then.
    PKWorkoutDocument* workout;
    std::unique_ptr<TestPane> pane;
    PKCustomWidget* panel = nullptr;
    PKDialogPageBase* page = nullptr;

private:
    // Holds the added workouts open, and with them the pointers that addWorkout() gave out.
    std::vector<OpenedDocument<PKWorkoutDocument>> _workouts;
    std::unique_ptr<NoticeRelay> _relay;
};
