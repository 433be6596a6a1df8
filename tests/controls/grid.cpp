/*
 * Checks the grids through the QTableView beneath them: mouse, key and wheel events go to the
 * view, while selection, scroll offset, widths and values are read back from the grid and its
 * peer. The fixture fills three columns and twenty rows from a source that shows something other
 * than it stores, so that the two cannot be confused. Many tests are tables of steps or cases, and
 * in a table of steps each one starts from the selection that the one before it left. Edits are
 * opened in the view and ended by Return or by the window's commitPending.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/contents/PKDrawingContext.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <gtest/gtest.h>
#include <QClipboard>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QScrollBar>
#include <QTableView>
#include <QTest>
#include <QWheelEvent>
#include <random>

using Actions = std::vector<std::string>;

namespace {
// Shows its values in brackets; those of the columns "name" and "day" may be edited.
class Workouts : public PKGridDefaultDataSource {
public:
    // The brackets are only shown. An editor or a stored value that contains them has taken its
    // text from the wrong place.
    std::string cellText(int row, std::string_view column) const override
    {
        return '[' + rowValue(row, column) + ']';
    }
    bool isCellEditable(int, std::string_view column) const override { return column != "sport"; }
    // The word "refused" lets a test see what happens to an edit that the source turns down.
    bool setCellValue(int row, std::string_view column, std::string_view text) override
    {
        return text != "refused" && setCellText(row, column, text);
    }
};

struct Grid : testing::Test {
    Grid()
    {
        grid.addColumn("name", ColumnKind::Text, "Name", 12);
        grid.addColumn("day", ColumnKind::DateTime, "Day", 12);
        grid.addColumn("sport", ColumnKind::Text, "Sport", 8);
        grid.setFrame({ 0, 0, 380, 280 });
        fill(20);
    }
    // Replaces the whole source. The tags are the row numbers, so a second call offers the same
    // rows again and the grid can recognise them. Running the events lets the view lay out the
    // rows before anybody asks where a cell is.
    void fill(int rows)
    {
        auto source = std::make_unique<Workouts>();
        for (int row = 0; row < rows; ++row) {
            source->addRow(std::to_string(row));
            source->setCellText(row, "name", "ride " + std::to_string(row));
        }
        grid.setDataSource(std::move(source));
        QCoreApplication::processEvents();
    }
    QTableView& view() { return *static_cast<QTableView*>(windowOf(grid)); }
    // Counts as the model of the view does, where name, day and sport are 1, 2 and 3. The result
    // is in coordinates of the viewport, to which the mouse events are sent.
    QPoint cell(int row, int column)
    {
        return view().visualRect(view().model()->index(row, column)).center();
    }
    void click(int row, int column, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(view().viewport(), button, keys, cell(row, column));
    }
    // Clicks first, since mouseDClick stands for the second press alone. Steps that need a double
    // click without its first click call mouseDClick directly.
    void doubleClick(int row, int column, Qt::KeyboardModifiers keys = {})
    {
        click(row, column, Qt::LeftButton, keys);
        QTest::mouseDClick(view().viewport(), Qt::LeftButton, keys, cell(row, column));
    }

    // These three must stay in this order: the grid is made in the window, and the peer is asked
    // from the grid.
    ShownWindow window;
    PKGridWidget& grid = window.make<PKGridWidget>("grid");
    PKNativeGridWidget& peer = *grid.nativeWidget();
};
} // namespace

TEST_F(Grid, TellsEachThingThatTheUserDoesOnce)
{
    // The first rows of a grid select row 0 without being asked, and this is told once.
    EXPECT_EQ(window.actions, Actions { "grid changed 0" });
    // A click into the selected row is no change. A right click on row 4 keeps 3 to 5 selected,
    // because it is one of them, while one on row 6 moves the selection there. The number of a
    // double click tells its key: 0 for none, 1 for Shift, 2 for Ctrl. With Ctrl the first click
    // takes row 7 out of the selection, and the second press must not put it back.
    const struct {
        std::function<void()> act;
        Actions actions;
        std::set<int> selection;
    } steps[] = {
        { [&] { click(3, 1); }, { "grid changed 3", "grid clicked 0" }, { 3 } },
        { [&] { click(3, 3); }, { "grid clicked 0" }, { 3 } },
        { [&] { click(5, 1, Qt::LeftButton, Qt::ShiftModifier); }, { "grid changed 3", "grid clicked 0" },
            { 3, 4, 5 } },
        { [&] { click(4, 1, Qt::RightButton); }, { "grid secondaryclicked 0" }, { 3, 4, 5 } },
        { [&] { click(6, 1, Qt::RightButton); }, { "grid changed 6", "grid secondaryclicked 0" }, { 6 } },
        { [&] { QTest::keyClick(&view(), Qt::Key_Down); }, { "grid changed 7" }, { 7 } },
        { [&] {
             // A click at the right edge tells nothing and leaves row 7 selected.
             QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, { 370, 30 });
         },
            {}, { 7 } },
        { [&] { doubleClick(7, 3); }, { "grid clicked 0", "grid doubleclicked 0" }, { 7 } },
        { [&] { doubleClick(7, 3, Qt::ControlModifier); },
            { "grid changed", "grid clicked 0", "grid doubleclicked 2" }, {} },
        { [&] {
             // The mouse has been to a menu, which the first press closed.
             QEvent leave(QEvent::Leave);
             QCoreApplication::sendEvent(&view(), &leave);
             // The double click is the first that the rows see of the mouse, so it has to select
             // row 7 by itself, and "changed" comes before "doubleclicked" with no "clicked" at
             // all.
             QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, cell(7, 3));
             QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, cell(7, 3));
         },
            { "grid changed 7", "grid doubleclicked 0" }, { 7 } },
        { [&] {
             // The row that the first press selected has moved up.
             click(5, 3);
             // The mouse is still over row 5, but the row that was clicked is now row 4. The
             // second press must count for row 4 and not select 5 again.
             peer.selectRow(4);
             QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, cell(5, 3));
         },
            { "grid changed 5", "grid clicked 0", "grid changed 4", "grid doubleclicked 0" }, { 4 } },
        { [&] { doubleClick(4, 1, Qt::ShiftModifier); }, { "grid clicked 0", "grid doubleclicked 1" },
            { 4 } },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        window.actions.clear();
        steps[i].act();
        EXPECT_EQ(window.actions, steps[i].actions) << i;
        EXPECT_EQ(peer.selectedRows(), steps[i].selection) << i;
    }
    EXPECT_EQ(peer.clickedRow(), 4);
    EXPECT_EQ(peer.clickedColumnKey(), "name");
}

TEST_F(Grid, KeepsWhatIsSelectedWhenAPressSlips)
{
    // The first two places lie outside the viewport, to the right at the height of row 3 and above
    // the top; the third is below a grid that is 280 high.
    const QPoint right(1000, cell(3, 1).y());
    const QPoint above(50, -100);
    const QPoint below(50, 300); // where the list would go on
    // Slipping off to a side must not change the selection. With several rows allowed, drawing the
    // mouse from 3 to 5 selects 3 to 5, and going out to the right afterwards, at the height of
    // row 3, does not shrink it. Where one row is allowed, the pressed row stays, wherever the
    // mouse goes.
    const struct {
        bool isMultiple;
        std::set<int> selection;
        int pressed;
        std::vector<QPoint> way;
        Qt::MouseButton button;
        std::set<int> afterwards;
    } cases[] = {
        { true, { 3 }, 3, { right }, Qt::LeftButton, { 3 } },
        { true, { 3 }, 3, { above }, Qt::LeftButton, { 3 } },
        { true, { 3 }, 3, { right }, Qt::RightButton, { 3 } },
        { true, { 2, 3, 4 }, 3, { right }, Qt::LeftButton, { 2, 3, 4 } },
        { true, { 3 }, 3, { cell(5, 1), right }, Qt::LeftButton, { 3, 4, 5 } },
        { false, { 3 }, 3, { right }, Qt::LeftButton, { 3 } },
        { false, { 3 }, 3, { below }, Qt::LeftButton, { 3 } },
        { false, { 3 }, 3, { cell(5, 1) }, Qt::LeftButton, { 3 } },
    };
    for (const auto& test : cases) {
        peer.setMultipleSelection(test.isMultiple);
        peer.selectRows(test.selection);
        QWidget& rows = *view().viewport();
        QTest::mousePress(&rows, test.button, {}, cell(test.pressed, 1));
        for (const QPoint place : test.way) {
            // A move has no button as its cause, hence NoButton, but it carries the one that is
            // held down. Without that the view would not take it for a drag.
            QMouseEvent move(
                QEvent::MouseMove, place, rows.mapToGlobal(place), Qt::NoButton, test.button, {});
            QApplication::sendEvent(&rows, &move);
        }
        QTest::mouseRelease(&rows, test.button, {}, test.way.back());
        EXPECT_EQ(peer.selectedRows(), test.afterwards) << &test - cases;
    }
}

TEST_F(Grid, SelectsForTheProgram)
{
    // A list that is filled anew keeps those selected rows that still exist and stays silent about
    // the others: of 1, 2 and 9 the first two survive five rows, and none survives an empty list.
    // Row 77 does not exist, so selecting it clears the selection and tells a change without a
    // number. Filling the grid while nothing is selected brings row 0 back, and this is told.
    const struct {
        std::function<void()> act;
        Actions actions;
        std::set<int> selection;
    } steps[] = {
        { [&] { peer.selectRow(2); }, { "grid changed 2" }, { 2 } },
        { [&] { peer.selectRow(2); }, {}, { 2 } },
        { [&] {
             peer.selectRows({ 1, 2, 9 });
         },
            { "grid changed" }, { 1, 2, 9 } },
        { [&] { fill(5); }, {}, { 1, 2 } },
        { [&] { fill(0); }, {}, {} },
        { [&] {
             // What happens between the two calls is not made up for afterwards: row 3 ends up
             // selected and the log stays empty.
             peer.holdSelectionNotices(true);
             fill(5);
             peer.selectRow(3);
             peer.holdSelectionNotices(false);
         },
            {}, { 3 } },
        { [&] { peer.selectRow(77); }, { "grid changed" }, {} },
        { [&] { fill(6); }, { "grid changed 0" }, { 0 } },
        { [&] {
             peer.removeAllColumns();
             grid.addColumn("name", ColumnKind::Text, "Name", 12);
         },
            {}, { 0 } },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        window.actions.clear();
        steps[i].act();
        EXPECT_EQ(window.actions, steps[i].actions) << i;
        EXPECT_EQ(peer.selectedRows(), steps[i].selection) << i;
    }
    EXPECT_EQ(peer.columnCount(), 1);
    // Column 0 of the view has no key, and the numbers beyond the last column give an empty key
    // too. The added columns count from 1.
    EXPECT_EQ(peer.columnKey(0), "");
    EXPECT_EQ(peer.columnKey(1), "name");
    EXPECT_EQ(peer.columnKey(2), "");
}

TEST_F(Grid, GoesOnFromWhatTheProgramSelected)
{
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers keys = {}) {
        return [this, key, keys] { QTest::keyClick(&view(), key, keys); };
    };
    // Stands for a page that rebuilds its columns. The selected row must outlast it as the place
    // from which keys and clicks go on.
    const auto replaceColumns = [&] {
        peer.removeAllColumns();
        grid.addColumn("name", ColumnKind::Text, "Name", 12);
        grid.addColumn("sport", ColumnKind::Text, "Sport", 8);
    };
    const struct {
        std::function<void()> change, act;
        std::set<int> selection;
    } cases[] = {
        { [] {}, [&] { click(5, 1, Qt::LeftButton, Qt::ShiftModifier); }, { 2, 3, 4, 5 } },
        { [] {}, press(Qt::Key_Down, Qt::ShiftModifier), { 2, 3 } },
        { [] {}, press(Qt::Key_Home, Qt::ShiftModifier), { 0, 1, 2 } },
        { [] {}, press(Qt::Key_End), { 19 } },
        { replaceColumns, press(Qt::Key_Down), { 3 } },
        { replaceColumns, [&] { click(2, 1, Qt::LeftButton, Qt::ControlModifier); }, {} },
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        // The click leaves the view's own current row and the anchor of Shift at 7. selectRow(2)
        // has to move both: from 2 a Shift click on 5 gives 2 to 5, from a forgotten anchor it
        // would give 5 to 7.
        click(7, 1);
        peer.selectRow(2);
        cases[i].change();
        cases[i].act();
        EXPECT_EQ(peer.selectedRows(), cases[i].selection) << i;
    }
}

TEST_F(Grid, ScrollsToTheRowThatTheProgramSelectsUnlessHeld)
{
    // Wider than the grid, so that there is a sideways offset to lose.
    peer.setColumnWidth("name", 500);
    QCoreApplication::processEvents();
    const PKPoint place { 150, 0 };
    // Takes the method that holds as an argument, so both ways of holding go through the same
    // steps. Row 18 is out of sight, and selecting it would scroll if it were not held.
    const auto selectHeld = [&](void (PKNativeGridWidget::*hold)(bool)) {
        (peer.*hold)(true);
        peer.selectRow(18);
        (peer.*hold)(false);
    };
    peer.setScrollOffset(place);
    selectHeld(&PKNativeGridWidget::holdSelectionNotices);
    EXPECT_EQ(peer.scrollOffset(), place);
    // Row 18 is still selected from the first round. Only after going back to 0 is selecting it a
    // change again, which the second way of holding has to cope with.
    peer.selectRow(0);
    selectHeld(&PKNativeGridWidget::holdRedraw);
    EXPECT_EQ(peer.scrollOffset(), place);
    // Nothing is held now, so the list scrolls down to the row, but the 150 to the side must stay.
    peer.selectRow(17);
    EXPECT_EQ(peer.scrollOffset().x, place.x);
    EXPECT_GT(peer.scrollOffset().y, 0);
}

TEST_F(Grid, GivesColumnsTheWidthTheyNeed)
{
    grid.setCellText(3, "name", "Lange Ausfahrt auf die Höhe");
    view().resizeColumnToContents(1); // as a double click on the edge of its heading does
    const auto picture
        = [&] { return view().viewport()->grab(view().visualRect(view().model()->index(3, 1))); };
    // The cell is painted at the fitted width and again at twice that width. The left part of the
    // wide picture must equal the narrow one; a width that is a little too small would show in a
    // shortened text.
    const QImage fitted = picture().toImage();
    view().setColumnWidth(1, 2 * view().columnWidth(1));
    EXPECT_EQ(picture().toImage().copy(fitted.rect()), fitted) << "the text was cut off";

    // A drawn column fills the list only as long as it is the only one.
    peer.removeAllColumns();
    peer.addColumn("color", ColumnKind::Custom, "", 50);
    QCoreApplication::processEvents();
    peer.addColumn("name", ColumnKind::Text, "Name", 60);
    EXPECT_EQ(peer.columnWidth("color"), 50);
}

TEST_F(Grid, EditsTheValueAndNotWhatIsShown)
{
    // The widget that the view has laid over its current cell, or null while nothing is being
    // edited.
    const auto editor = [&] { return view().indexWidget(view().currentIndex()); };
    const auto pressReturn = [&] {
        QTest::keyClick(editor(), Qt::Key_Return);
        QCoreApplication::processEvents(); // Qt ends the edit when the key has been handled
    };
    doubleClick(1, 1);
    auto* field = qobject_cast<QLineEdit*>(editor());
    ASSERT_TRUE(field);
    // The editor begins with "ride 1", without the brackets, and with all of it selected, so that
    // "run" replaces it.
    EXPECT_EQ(field->selectedText(), "ride 1");
    window.actions.clear();
    QTest::keyClicks(field, "run");
    pressReturn();
    EXPECT_EQ(window.actions, Actions { "grid completed" });
    EXPECT_EQ(grid.cellValue(1, "name"), "run");

    // An edit that is under way when the page closes is kept; one that changed nothing is none.
    for (const auto& [text, actions] :
        { std::pair("walk", Actions { "grid completed" }), { "refused", {} }, { "", {} } }) {
        // "walk" is stored. "refused" is turned down by the source, and the empty text types
        // nothing, so both leave the "walk" of the first round and tell nothing.
        doubleClick(1, 1);
        QTest::keyClicks(editor(), text);
        window.actions.clear();
        // An open editor counts as a pending edit even if nothing has been typed into it.
        EXPECT_TRUE(grid.hasPendingEdit());
        window.commitPending();
        EXPECT_FALSE(grid.hasPendingEdit());
        EXPECT_EQ(window.actions, actions) << text;
        EXPECT_EQ(grid.cellValue(1, "name"), "walk");
    }

    // A day is stored as the number of days since 1901-01-01. The 118 years up to 2019 have 29
    // leap days, which makes 43099, and 120 more lead to the first of May: 43219. An empty or
    // unreadable value opens at day 0, and so does 99999, which would lie in 2174.
    const std::pair<const char*, QDate> days[] = {
        { "", { 1901, 1, 1 } },
        { "nonsense", { 1901, 1, 1 } },
        { "99999", { 1901, 1, 1 } },
        { "43219", { 2019, 5, 1 } },
    };
    for (const auto& [value, date] : days) {
        grid.setCellText(2, "day", value);
        doubleClick(2, 2);
        auto* const picker = qobject_cast<QDateTimeEdit*>(editor());
        ASSERT_TRUE(picker);
        // The wheel turned over the open picker must leave the date as it is.
        turnWheel(*picker, -120);
        EXPECT_EQ(picker->date(), date) << value;
        QTest::keyClicks(picker, "3/28/21");
        pressReturn();
        EXPECT_EQ(PKDate(uint32_t(std::stoi(grid.cellValue(2, "day")))).isoString(), "2021-03-28");
    }
}

TEST_F(Grid, AnEditThatEndsRightAfterReturnEndsOnce)
{
    doubleClick(1, 1);
    QWidget* const editor = view().indexWidget(view().currentIndex());
    QTest::keyClicks(editor, "run");
    window.actions.clear();
    // Qt complains about an editor that is ended twice only by a message, so any message fails the
    // test while this handler is in place. The usual one is put back before the results are
    // compared.
    const QtMessageHandler usual
        = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
              ADD_FAILURE() << text.toStdString();
          });
    QTest::keyClick(editor, Qt::Key_Return);
    // Return has only queued the end of the edit. commitPending ends it at once, and the queued
    // end then comes during processEvents and must find nothing left to do.
    window.commitPending();
    QCoreApplication::processEvents();
    qInstallMessageHandler(usual);
    EXPECT_EQ(window.actions, Actions { "grid completed" });
    EXPECT_EQ(grid.cellValue(1, "name"), "run");
}

// Fingers and wheels take turns, a second apart. Many wheels tell eighths of a notch, which is 120. Some
// steps of a finger are as long. Wayland tells a finger's pixels and phases, X11 those pixels of a wheel that
// are its angle.
TEST_F(Grid, FollowsAFingerByLinesOfTextAndAWheelByRows)
{
    constexpr int rowHeight = 64;
    peer.setRowHeight(rowHeight);
    // 2000 rows of 64 make a list 128000 high. Starting at 60000, the longest round of a wheel, 39
    // notches of 192, stays far from both ends, where the bar would stop short.
    fill(2000);
    QScrollBar& bar = *view().verticalScrollBar();
    uint64_t now = 0;
    // Sends one wheel event and tells whether it was accepted. Its time comes from the variable
    // now, which goes on by 10 ms for each event, so a pause is made by adding to now and not by
    // waiting.
    const auto turn = [&](int angle, int pixels, Qt::ScrollPhase phase) {
        QWheelEvent event({ 10, 10 }, view().mapToGlobal(QPointF(10, 10)), { 0, pixels }, { 0, angle },
            Qt::NoButton, Qt::NoModifier, phase, false);
        event.setTimestamp(now += 10);
        QApplication::sendEvent(view().viewport(), &event);
        return event.isAccepted();
    };
    // The order counts: a random number from 0 to 3 is cast to this type, and the comparison with
    // FineWheel further down picks out the two wheels.
    enum Device { Wheel, FineWheel, Finger, FingerOnX11 };
    // A fixed seed makes the rounds the same in each run, so a failure can be repeated by its
    // round number.
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        const auto device = Device(random() % 4);
        now += 1000;
        bar.setValue(60'000);
        int way = 0; // in steps of the wheel
        if (device == Finger)
            turn(0, 0, Qt::ScrollBegin);
        for (unsigned step = random() % 40; step > 0; --step) {
            // Three of four steps go down, so a round gets somewhere and still contains changes of
            // direction.
            const int sign = random() % 4 ? -1 : 1;
            if (device == FingerOnX11)
                now += random() % 400; // lifted now and then
            if (device == Finger) {
                const int pixels = sign * int(1 + random() % 40);
                // Ten pixels of a finger correspond to the 120 of one notch.
                turn(12 * pixels, pixels, Qt::ScrollUpdate);
                way += 12 * pixels;
            } else {
                // A fine wheel tells multiples of 15. A finger on X11 may tell any number, and
                // while way is 0 it tells 7, which is no multiple of 15 and so gives the finger
                // away from the start.
                const int length = device == Wheel ? 120
                    : device == FineWheel          ? 15 * int(1 + random() % 8)
                                                   : int(way ? 1 + random() % 240 : 7);
                const int angle = sign * length;
                turn(angle, round % 2 ? angle : 0, Qt::NoScrollPhase);
                way += angle;
            }
        }
        if (device == Finger)
            turn(0, 0, Qt::ScrollEnd);
        const double perNotch
            = device <= FineWheel ? 3 * rowHeight : 3 * PKApp::current()->standardFont()->lineHeight();
        // The bar runs against the angle: a notch of -120 moves a wheel's bar from 60000 to 60192,
        // and -120 * 192 / 120 is the same -192. Two pixels are allowed for rounding over the
        // whole round.
        EXPECT_NEAR(60'000 - bar.value(), way * perNotch / 120, 2) << round << ' ' << device;
    }

    int before = 0;
    turn(7, 0, Qt::NoScrollPhase);
    for (int step = 0; step < 5; ++step) {
        // The 7 has made the device look like a finger. Notches follow 210 ms apart, without the
        // long rest that parts the rounds above. Only the last of the five is measured, and it
        // must go by three rows, which is 192, again.
        now += 200;
        before = bar.value();
        turn(-120, 0, Qt::NoScrollPhase);
    }
    EXPECT_EQ(bar.value() - before, 3 * rowHeight) << "also a wheel that never rests gets its rows back";

    // At the bottom the event cannot move the bar and must be refused, because Qt passes a wheel
    // event on to the parent only if it was not accepted.
    bar.setValue(bar.maximum());
    EXPECT_FALSE(turn(-7, 0, Qt::NoScrollPhase)) << "the page around it goes on";
}

// A workout may come in while another one's name is typed.
TEST_F(Grid, GivesAnEditToTheRowWhereItBegan)
{
    // Builds a source whose rows are named like their tags, so that the names show which row was
    // written to.
    const auto list = [&](const std::vector<std::string>& tags) {
        auto source = std::make_unique<Workouts>();
        for (const std::string& tag : tags)
            source->setCellText(source->addRow(tag), "name", tag);
        grid.setDataSource(std::move(source));
    };
    // The list is a, b, c, and "walk" is typed over b when the list on the left takes its place.
    // If b has moved to row 2, the edit goes with it. If b is gone, the edit is dropped and must
    // not land on c, which is now in row 1.
    const std::pair<std::vector<std::string>, std::vector<std::string>> cases[] = {
        { { "new", "a", "b", "c" }, { "new", "a", "walk", "c" } },
        { { "a", "c", "d" }, { "a", "c", "d" } },
        { { "b" }, { "walk" } },
        { { "a" }, { "a" } },
    };
    for (const auto& [tags, names] : cases) {
        list({ "a", "b", "c" });
        doubleClick(1, 1);
        QTest::keyClicks(view().indexWidget(view().currentIndex()), "walk");
        list(tags);
        window.commitPending();
        std::vector<std::string> found;
        for (int row = 0; row < peer.rowCount(); ++row)
            found.push_back(grid.cellValue(row, "name"));
        EXPECT_EQ(found, names);
    }
}

// Many a page is built anew when a value is complete.
TEST(EditedGrid, MayBeDeletedByItsHandler)
{
    struct Page : ShownWindow {
        bool sendAction(std::string_view, std::string_view action, std::string_view) override
        {
            // The grid is deleted while it is still reporting the end of its edit. The pointer is
            // emptied first, and this is how the test sees that the handler has run.
            if (action == "completed")
                deleteChild(*std::exchange(grid, nullptr));
            return true;
        }
        PKGridWidget* grid = &make<PKGridWidget>("grid");
    };
    // Three calls that end an open edit from within the peer: selecting another row, selecting
    // several, and cutting the list to one row while row 2 is being edited. The peer is gone when
    // its notice returns, so none of them may go on using its members.
    const std::function<void(PKNativeGridWidget&)> acts[] = {
        [](PKNativeGridWidget& peer) { peer.selectRow(0); },
        [](PKNativeGridWidget& peer) {
            peer.selectRows({ 0, 1 });
        },
        [](PKNativeGridWidget& peer) { peer.setRowCount(1); },
    };
    for (const auto& act : acts) {
        Page page;
        page.grid->addColumn("name", ColumnKind::Text, "Name", 12);
        page.grid->setFrame({ 0, 0, 380, 280 });
        auto source = std::make_unique<Workouts>();
        for (const char* tag : { "a", "b", "c" })
            source->addRow(tag);
        page.grid->setDataSource(std::move(source));
        PKNativeGridWidget& peer = *page.grid->nativeWidget();
        peer.selectRow(2);
        auto& view = *static_cast<QTableView*>(windowOf(*page.grid));
        // F2 opens the editor in the current cell, which selectRow has set.
        QTest::keyClick(&view, Qt::Key_F2);
        QTest::keyClicks(view.indexWidget(view.currentIndex()), "walk");
        act(peer);
        EXPECT_FALSE(page.grid);
    }
}

TEST_F(Grid, KeepsItsPlaceWhenItIsListedAgain)
{
    fill(5000);
    peer.selectRow(4000);
    const PKPoint place = peer.scrollOffset();
    // Makes sure that the list has scrolled at all; at an offset of 0 the comparison below would
    // prove nothing.
    EXPECT_GT(place.y, 4000 * 10);
    window.actions.clear();
    fill(5000);
    EXPECT_EQ(peer.scrollOffset(), place);
    EXPECT_EQ(peer.selectedRow(), 4000);
    EXPECT_TRUE(window.actions.empty());

    // Also by hand, after a list that was empty for a moment
    peer.holdSelectionNotices(true);
    // An empty list has nowhere to scroll, so its offset falls to 0 and the grid no longer knows
    // the old place. It has to be set by hand further down.
    fill(0);
    EXPECT_EQ(peer.scrollOffset().y, 0);
    // Empty once more, this time without running events before the rows come back. The offset set
    // right after them must still be reached in full.
    grid.setDataSource(std::make_unique<Workouts>());
    fill(5000);
    peer.setScrollOffset(place);
    EXPECT_EQ(peer.scrollOffset(), place);
}

TEST_F(Grid, KeepsItsPlaceWhileItHasNoRoom)
{
    const PKPoint place { 0, 100 };
    const PKRect frame = grid.frame();
    const std::pair<const char*, std::function<void()>> ways[] = {
        { "closed by its split",
            [&] {
                grid.setFrame({ 0, 0, frame.width, 0 });
            } },
        { "of another size when it is shown again",
            [&] {
                grid.setVisible(false);
                grid.setFrame({ 0, 0, frame.width, frame.height - 50 });
            } },
    };
    for (const auto& [way, goAway] : ways) {
        peer.setScrollOffset(place);
        goAway();
        // Lets the view lay itself out without room, which is when it could lose its place.
        // Without this the old frame would be back before anything had happened.
        QCoreApplication::processEvents();
        grid.setVisible(true);
        grid.setFrame(frame);
        QCoreApplication::processEvents();
        EXPECT_EQ(peer.scrollOffset(), place) << way;
    }
}

TEST(DrawnList, HasRoomForItsScrollBarBeforeItHasRows)
{
    ShownWindow window;
    auto& list = window.make<PKVirtualGridWidget>("list");
    list.addColumn("row", ColumnKind::Custom, "", 10);
    list.setFrame({ 0, 0, 240, 200 });
    PKNativeGridWidget& peer = *list.nativeWidget();
    // Read while the list is empty, and already without the strip that a scroll bar needs. A
    // column of this width still fits when 50 rows bring the bar; if it were wider, a horizontal
    // bar would appear as well.
    const float width = peer.size().width;
    peer.setColumnWidth("row", width);
    peer.setRowCount(50);
    QCoreApplication::processEvents();
    const auto& view = *static_cast<QTableView*>(windowOf(list));
    EXPECT_TRUE(view.verticalScrollBar()->isVisible());
    EXPECT_FALSE(view.horizontalScrollBar()->isVisible());
    EXPECT_EQ(peer.columnWidth("row"), width);
    peer.setRowCount(1);
    // With one row the vertical bar goes, and the view widens the only column to 240 some time
    // later, hence the wait. The size that the peer reports stays the narrower one.
    EXPECT_TRUE(QTest::qWaitFor([&] { return peer.columnWidth("row") == 240; }))
        << "to the edge, as the selection is";
    EXPECT_EQ(peer.size().width, width);
}

TEST_F(Grid, TintsHighlightedRowsAsOftenAsTheyAreNamed)
{
    const PKColor white(1, 1, 1, 1);
    peer.setBackgroundColor(white);
    peer.setAlternateBackgroundColor(PKColor(0, 0, 0, 1));
    // Both ends belong to a range, so row 4 is in both and is tinted twice.
    peer.addHighlightRange(2, 4);
    peer.addHighlightRange(4, 4);
    // Odd rows are black and even ones white. The tint lets 179/255 of the ground through and adds
    // 6 to its red: 255 becomes 185 (b9), and a second time 185 becomes 136 (88), as in row 4. On
    // black only the 6 remains.
    const std::pair<int, const char*> rows[]
        = { { 1, "#000000" }, { 2, "#b9d8fc" }, { 3, "#062549" }, { 4, "#88bcfa" }, { 6, "#ffffff" } };
    for (const auto& [row, color] : rows) {
        // Looks 8 pixels above the middle of a cell that shows only an empty pair of brackets, to
        // meet the ground and not the text. The place has to be moved from the viewport to the
        // whole view first.
        const QPoint place = view().viewport()->mapTo(&view(), cell(row, 2));
        EXPECT_EQ(colorAt(grid, { float(place.x()), float(place.y()) - 8 }), color) << row;
    }
}

namespace {
class Charts : public PKGridWidget {
public:
    using PKGridWidget::PKGridWidget;
    // Draws a bar that grows by a ninth of the cell with each row, from 1/9 in row 0 to 6/9 in row
    // 5, while the hue goes on by 40.
    void drawCell(PKDrawingContext& context, int row, std::string_view, bool) override
    {
        const PKRect cell = context.bounds;
        context.setFillColor(PKColor::fromHSV(float(row) * 40, 0.7f, 0.9f));
        context.fillRect(cell.x + 4, cell.y + 4, cell.width * float(row + 1) / 9, cell.height - 8);
    }
};
} // namespace

TEST(Gallery, Grids)
{
    writeGalleryPicture("grids", { 620, 180 }, [](ShownWindow& window) {
        auto& grid = window.make<Charts>("grid");
        grid.setFrame({ 10, 10, 390, 160 });
        grid.addColumn("day", ColumnKind::Text, "Tag", 11);
        grid.addColumn("name", ColumnKind::Text, "Bezeichnung", 18);
        grid.addColumn("load", ColumnKind::Custom, "Belastung", 10);
        const char* const rows[][2] = { { "01.05.2019", "Lange Ausfahrt über die Höhenstraße" },
            { "02.05.2019", "Intervalle" }, { "04.05.2019", "Größe & Gewicht" }, { "05.05.2019", "Ruhetag" },
            { "06.05.2019", "Rennen" }, { "07.05.2019", "Schwimmen" } };
        for (const auto& row : rows) {
            const int index = grid.dataSource()->addRow("");
            grid.dataSource()->setCellText(index, "day", row[0]);
            grid.dataSource()->setCellText(index, "name", row[1]);
        }
        // The rows were added to the source behind the grid's back. It has to read them before row
        // 1 can be selected.
        grid.reloadData();
        grid.nativeWidget()->selectRow(1);
        grid.nativeWidget()->addHighlightRange(3, 4);
        // Enables all buttons but gridup. One side of the comparison is a std::string, because two
        // plain literals would be compared by address.
        for (const char* button : { "gridadd", "griddelete", "gridup", "griddown", "gridmenu" })
            grid.enableGridButton(button, button != std::string("gridup"));
        auto& empty = window.make<PKGridWidget>("empty");
        empty.setFrame({ 410, 10, 200, 160 });
        empty.addColumn("day", ColumnKind::Text, "Day", 11);
        empty.reloadData();
    });
}

TEST_F(Grid, TakesTheKeysAfterAClickOnItsButtons)
{
    grid.enableGridButton("griddelete", true);
    QTest::mouseClick(windowOf(*window.childNamed("griddelete")), Qt::LeftButton);
    // The key goes to whichever widget has the focus. It moves the selection from row 0 to 1 only
    // if the click on the button has left the focus with the list.
    QTest::keyClick(view().window()->focusWidget(), Qt::Key_Down);
    EXPECT_EQ(grid.selectedRow(), 1);
}

TEST_F(Grid, ADoubleClickOnAButtonLeavesTheCellOpenThatTheFirstClickOpened)
{
    grid.enableGridButton("gridadd", true);
    QWidget* const button = windowOf(*window.childNamed("gridadd"));
    QTest::mouseClick(button, Qt::LeftButton);
    // Does what a handler of the first click would do, which opens the cell of the row it has
    // added. The second press must neither end that edit nor take the focus from it, or "Race"
    // would go elsewhere.
    grid.editCell(3, "name");
    QTest::mouseDClick(button, Qt::LeftButton);
    QTest::keyClicks(view().window()->focusWidget(), "Race");
    window.commitPending();
    EXPECT_EQ(grid.cellValue(3, "name"), "Race");
    EXPECT_EQ(peer.selectedRows(), std::set { 3 });
}

TEST_F(Grid, OneDoubleClickAddsOrDeletesOneRow)
{
    // The number is how often a click followed by a double click may act: adding and deleting
    // once, since the second would hit another row, but moving up twice.
    for (const auto& [name, times] : { std::pair("gridadd", 1), { "griddelete", 1 }, { "gridup", 2 } }) {
        grid.enableGridButton(name, true);
        QWidget* const button = windowOf(*window.childNamed(name));
        // Plays the second half of a double click and counts the actions since the log was last
        // emptied. In the second check below this includes the one of the click before it.
        const auto clicksAfterSecondPress = [&] {
            QTest::mouseDClick(button, Qt::LeftButton);
            QTest::mouseRelease(button, Qt::LeftButton);
            return std::ranges::count(window.actions, std::string("grid ") + name + " 0");
        };
        window.actions.clear();
        EXPECT_EQ(clicksAfterSecondPress(), 1) << name << ", where the first press closed a menu";
        window.actions.clear();
        QTest::mouseClick(button, Qt::LeftButton);
        EXPECT_EQ(clicksAfterSecondPress(), times) << name;
    }
}

TEST_F(Grid, KeepsEveryCharacterOfACell)
{
    grid.setCellText(1, "name", "Alpe d'Huez 🚴");
    doubleClick(1, 1);
    QWidget* const field = view().indexWidget(view().currentIndex());
    // The editor opens with its text selected. End lets go of it, so the "!" is added after the
    // cyclist and does not replace the whole name.
    QTest::keyClick(field, Qt::Key_End);
    QTest::keyClicks(field, "!");
    window.commitPending();
    EXPECT_EQ(grid.cellValue(1, "name"), "Alpe d'Huez 🚴!");
}

TEST_F(Grid, CopiesACellOrTheSelectedRows)
{
    // With one row selected only the clicked cell is copied. With several each row is copied
    // whole, its cells parted by tabs and its end marked by a line break. What is copied is the
    // shown text, hence the brackets, also around the empty day and sport.
    const std::pair<int, const char*> cases[]
        = { { 2, "[ride 2]" }, { 3, "[ride 2]\t[]\t[]\n[ride 3]\t[]\t[]\n" } };
    for (const auto& [last, text] : cases) {
        click(2, 1);
        click(last, 1, Qt::LeftButton, Qt::ShiftModifier);
        QTest::keyClick(&view(), Qt::Key_C, Qt::ControlModifier);
        EXPECT_EQ(QGuiApplication::clipboard()->text(), text);
    }
}

TEST_F(Grid, LeavesTheClipboardAloneWhereRowsHaveNoText)
{
    QGuiApplication::clipboard()->setText("kept");
    peer.removeAllColumns();
    // A column of this kind is drawn and has no text, so the selected row offers nothing to copy.
    // Copying must then keep what is in the clipboard and not replace it with an empty text.
    peer.addColumn("color", ColumnKind::Custom, "", 50);
    grid.setCellText(3, "color", "");
    click(3, 1);
    QTest::keyClick(&view(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "kept");
}
