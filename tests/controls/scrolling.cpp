/*
 * Tries out scrolling panes with wheel, keys, caret and program calls, and checks where the pane
 * stands afterwards. Pane lays out a canvas of a size the test chooses and remembers the clip it
 * was last asked to paint; its window sits inside a Qt scroll area, whose bars the tests read and
 * move. A new canvas size counts only after relayout(). LongPage gives several tests the same
 * start, a pane 200 high over a canvas of 1000 in an active window.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKSliderWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <gtest/gtest.h>
#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QScrollBar>
#include <QTest>

namespace {
// Wants a canvas of that size, as wide as there is room for where the width is 0.
class Pane : public PKCustomScrollingWidget {
public:
    explicit Pane(PKCustomWidget* parent)
        : PKCustomScrollingWidget(parent)
    {
        setBackgroundColor(PKColor(0, 0, 1, 1));
    }
    void layoutContent() override
    {
        ++layouts;
        setContentSize({ canvas.width > 0 ? canvas.width : bounds().width, canvas.height });
    }
    void paint(PKDrawingContext& context) override
    {
        // Kept so that a test can tell how much was really asked for.
        painted = context.clip;
        context.setFillColor(PKColor(1, 0, 0, 1));
        // Only the left 100 units turn red, so a point further right shows the background.
        context.fillRect(0, 0, 100, 1000);
    }
    QWidget* canvasWindow() const { return windowOf(*this); }
    QAbstractScrollArea& area() const
    {
        // Qt puts the canvas into a viewport and that into the scroll area, hence two parents up.
        // The cast to a reference throws if the nesting is ever different.
        return dynamic_cast<QAbstractScrollArea&>(*canvasWindow()->parentWidget()->parentWidget());
    }
    QScrollBar& bar() const { return *area().verticalScrollBar(); }

    PKSize canvas;
    PKRect painted;
    int layouts = 0;
};

// Five times as long as what is seen of it.
struct LongPage : testing::Test {
    LongPage()
    {
        // An ASSERT cannot stand in a constructor, as it returns from the function, so a failure
        // here is reported and the test still runs.
        EXPECT_TRUE(QTest::qWaitForWindowActive(windowOf(shown)));
        pane.canvas = { 0, 1000 };
        pane.setFrame({ 0, 0, 300, 200 });
        pane.relayout();
    }

    // Has to stay above pane, because members are set up in the order they are declared and the
    // pane is made in this window.
    ShownWindow shown;
    Pane& pane = shown.make<Pane>("pane");
};
} // namespace

TEST(ScrollPane, ShowsBarsOnlyWhenNeededAndFollowsBothWays)
{
    // Higher than usual, so that the pane can grow to 1100 further down.
    ShownWindow shown({ 800, 1200 });
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 1000 };
    pane.setFrame({ 0, 0, 300, 400 });
    pane.relayout();

    // The width depends on the Qt style, so it is read and not written down as a number.
    const float barWidth = float(pane.bar().width());
    EXPECT_EQ(pane.frame(), PKRect(0, 0, 300, 400)); // what was set
    EXPECT_EQ(pane.size().width, 300 - barWidth);
    EXPECT_EQ(pane.contentSize(), PKSize(300 - barWidth, 1000));
    // The canvas of 1000 less the 400 in view leaves 600 to scroll, and a page is what is in view.
    EXPECT_EQ(pane.bar().maximum(), 600);
    EXPECT_EQ(pane.bar().pageStep(), 400);
    EXPECT_EQ(pane.bar().singleStep(), 50);
    EXPECT_FALSE(pane.area().horizontalScrollBar()->isVisible());

    pane.bar().setValue(600);
    EXPECT_EQ(pane.canvasWindow()->y(), -600);
    // With the bar gone the canvas gets the full width of 300 back, and the old offset of 600 must
    // not leave it above the pane.
    pane.setFrame({ 0, 0, 300, 1100 }); // all of it fits, and stays in view
    EXPECT_FALSE(pane.bar().isVisible());
    EXPECT_EQ(pane.canvasWindow()->y(), 0);
    EXPECT_EQ(pane.contentSize(), PKSize(300, 1000));
    pane.setFrame({ 0, 0, 300, 400 });
    EXPECT_TRUE(pane.bar().isVisible());
    EXPECT_EQ(pane.contentSize(), PKSize(300 - barWidth, 1000));

    const auto* peer = pane.nativeWidget();
    pane.nativeWidget()->setScrollOffset({ 0, 250 });
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 250));
    pane.nativeWidget()->setScrollOffset({ 0, 600 });
    // Drawing the whole content into a picture must not move what is seen.
    pane.renderImage(); // larger than the pane
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 600));
    // Only 500 less 400 is left to scroll, so the offset of 600 has to come down to 100.
    pane.canvas = { 0, 500 };
    pane.relayout();
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 100));
}

TEST(ScrollPane, OneNotchIsThreeLinesHoweverItComes)
{
    ShownWindow shown;
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 1000 };
    pane.setFrame({ 0, 0, 300, 200 });
    pane.relayout();
    const int notch = int(3 * PKApp::current()->font(100, false, false, false)->lineHeight());
    turnWheel(*pane.canvasWindow(), -120);
    EXPECT_EQ(pane.bar().value(), notch);
    // Forty turns of 3 make the 120 of one notch. The fractions have to be added up: with a notch
    // of 48 each turn is worth 1.2, and cutting that to 1 would end at 40.
    for (int i = 0; i < 40; ++i)
        turnWheel(*pane.canvasWindow(), -3);
    EXPECT_EQ(pane.bar().value(), 2 * notch);
    turnWheel(*pane.canvasWindow(), 240);
    EXPECT_EQ(pane.bar().value(), 0);
}

TEST(ScrollPane, FollowsTheWheelInItsDirection)
{
    ShownWindow shown;
    auto& pane = shown.make<Pane>("pane");
    pane.setFrame({ 0, 0, 300, 200 });
    const int notch = int(3 * PKApp::current()->font(100, false, false, false)->lineHeight());
    // A canvas that is only wide moves sideways even when the wheel turns down, but one that is
    // only high stays put when the wheel turns sideways.
    const struct {
        PKSize canvas;
        int down, sideways;
        PKPoint offset;
    } cases[] = {
        { { 1000, 1000 }, -120, 0, { 0, float(notch) } },
        { { 1000, 1000 }, 0, -120, { float(notch), 0 } },
        { { 1000, 100 }, -120, 0, { float(notch), 0 } },
        { { 100, 1000 }, 0, -120, { 0, 0 } },
    };
    for (const auto& test : cases) {
        pane.canvas = test.canvas;
        pane.relayout(true);
        // Each case starts from the corner, or the offset of the one before would count.
        pane.nativeWidget()->setScrollOffset({ 0, 0 });
        turnWheel(*pane.canvasWindow(), test.down, test.sideways);
        EXPECT_EQ(pane.nativeWidget()->scrollOffset(), test.offset)
            << test.canvas.width << ' ' << test.down << ' ' << test.sideways;
    }
}

// Whoever scrolls a page changes nothing on it, not even where she has typed before.
TEST_F(LongPage, IsScrolledOverItsEntries)
{
    auto& gender = pane.make<PKPullDownWidget>("gender");
    auto& unit = pane.make<PKComboWidget>("unit");
    for (const char* value : { "a", "b", "c" }) {
        gender.addItem(value, value);
        unit.nativeWidget()->addItem(value);
    }
    gender.selectValue("b");
    unit.setText("b");
    pane.make<PKDateTimeWidget>("date").setDateTime(PKDateTime(2021, 12, 28, 0, 0, 0));
    pane.make<PKSliderWidget>("opacity").nativeWidget()->setValue(50);
    for (const char* name : { "gender", "unit", "date", "opacity" }) {
        QWidget* const entry = windowOf(*pane.childNamed(name));
        // The focus is what would let an entry take the wheel or the page keys for itself, so each
        // one gets it first.
        entry->setFocus();
        // Comes after setFocus(), so that actions from the change of focus do not count.
        shown.actions.clear();
        // Away from the top, so that there is room for the turn up as well as for the one down.
        pane.bar().setValue(100);
        for (const int delta : { -120, 240 }) {
            const int before = pane.bar().value();
            turnWheel(*entry, delta);
            EXPECT_NE(pane.bar().value(), before) << name;
        }
        pane.bar().setValue(0);
        for (const auto& [key, place] : { std::pair(Qt::Key_PageDown, 200), { Qt::Key_PageUp, 0 } }) {
            QTest::keyClick(entry, key);
            EXPECT_EQ(pane.bar().value(), place) << name;
        }
        EXPECT_TRUE(shown.actions.empty()) << name;
    }
    auto& list = *static_cast<QComboBox*>(windowOf(gender));
    list.showPopup();
    // An open list is the exception and takes the key itself: from b in row 1 it goes to the last
    // row, 2.
    QTest::keyClick(QApplication::activePopupWidget()->focusWidget(), Qt::Key_PageDown);
    EXPECT_EQ(list.view()->currentIndex().row(), 2);
}

TEST_F(LongPage, ShowsTheEntryThatAKeyLeadsTo)
{
    auto& filter = shown.make<PKTextFieldWidget>("filter");
    // Below the pane, which ends at 200, so that Tab leads into the pane from outside and back out
    // again.
    filter.setFrame({ 0, 250, 100, 0 });
    for (const float y : { 20, 190, 500 })
        pane.make<PKTextFieldWidget>(std::to_string(int(y))).setFrame({ 10, y, 100, 0 });
    windowOf(filter)->setFocus();
    const int height = windowOf(*pane.childNamed("20"))->height();
    // A field below the view comes up just until its lower edge fits: with a height of 24, the one
    // at 190 needs 14. A field above the view comes down until its top is at the edge, hence 190
    // and 20. Going on to the filter moves nothing, and from there Backtab wraps round to the last
    // field.
    const std::pair<Qt::Key, int> steps[] = {
        { Qt::Key_Tab, 0 },
        { Qt::Key_Tab, 190 + height - 200 },
        { Qt::Key_Tab, 500 + height - 200 },
        { Qt::Key_Backtab, 190 },
        { Qt::Key_Backtab, 20 },
        { Qt::Key_Backtab, 20 }, // back in the filter
        { Qt::Key_Backtab, 500 + height - 200 },
    };
    for (const auto& [key, offset] : steps) {
        QTest::keyClick(QApplication::focusWidget(), key);
        EXPECT_EQ(pane.bar().value(), offset) << QApplication::focusWidget()->y();
    }
}

// In a narrow pane, too, she sees what an entry is for.
TEST_F(LongPage, KeepsTheLabelInSightOfTheEntryThatAKeyLeadsTo)
{
    pane.canvas = { 1000, 1000 };
    pane.relayout();
    const int width = pane.area().viewport()->width();
    // Taking a viewport 285 wide: the field ending at 260 fits and needs no scrolling, and the one
    // ending at 560 moves 275 to show its right end. The one at 400 is wider than the pane, so it
    // starts in the middle, at 258, and leaves the left half for its label. For the last, 120 less
    // 142 is below 0, so the pane goes back to the start.
    const std::pair<PKRect, int> entries[] = {
        { { 120, 20, 400, 0 }, 0 },
        { { 200, 50, 60, 0 }, 0 },
        { { 500, 50, 60, 0 }, 560 - width },
        { { 400, 80, 500, 0 }, 400 - width / 2 },
        { { 120, 110, 400, 0 }, 0 },
    };
    for (const auto& [frame, offset] : entries)
        pane.make<PKTextFieldWidget>("entry").setFrame(frame);
    // Only the starting point for Tab; the loop checks from the second entry on.
    windowOf(*pane.children().front())->setFocus();
    for (size_t i = 1; i < std::size(entries); ++i) {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        EXPECT_EQ(pane.nativeWidget()->scrollOffset().x, entries[i].second) << i;
    }
}

TEST_F(LongPage, ShowsTheCellThatTheProgramOpens)
{
    class Values : public PKGridDefaultDataSource {
        bool isCellEditable(int, std::string_view) const override { return true; }
    };
    auto& grid = pane.make<PKGridWidget>("grid");
    grid.setFrame({ 10, 100, 200, 150 });
    grid.addColumn("ftp", ColumnKind::Text, "FTP", 12);
    grid.setDataSource(std::make_unique<Values>());
    grid.addRow("today");
    // Scrolls the top of the grid, at 100, out of view, so that opening its first row has to bring
    // it back.
    pane.bar().setValue(200);
    grid.editCell(0, "ftp");
    const QWidget& editor = *QApplication::focusWidget();
    // The two are equal only if no edge of the pane cuts off a part of the editor.
    EXPECT_EQ(editor.visibleRegion(), editor.rect());
}

TEST_F(LongPage, FollowsTheCaretOfATextThatGrows)
{
    auto& notes = pane.make<PKTextEditWidget>("notes");
    notes.setFrame({ 10, 100, 200, 400 });
    windowOf(notes)->setFocus();
    QTest::keyClicks(windowOf(notes), "a");
    EXPECT_EQ(pane.bar().value(), 0);
    // The box itself reaches from 100 to 500, so its frame says nothing here. The caret has to be
    // followed as it passes the lower edge of the pane at 200.
    for (int line = 0; line < 10; ++line)
        QTest::keyClick(windowOf(notes), Qt::Key_Return);
    EXPECT_GT(pane.bar().value(), 0);
    QTest::keyClick(windowOf(notes), Qt::Key_Home, Qt::ControlModifier);
    // The first line begins near 100, and the 10 more leave room for the margin inside the box.
    EXPECT_LE(pane.bar().value(), 110);
}

TEST_F(LongPage, FollowsTheCaretOfALineThatReachesBeyondThePane)
{
    pane.canvas = { 1000, 1000 };
    pane.relayout();
    auto& title = pane.make<PKTextFieldWidget>("title");
    title.setFrame({ 120, 20, 800, 0 });
    QWidget* const field = windowOf(title);
    field->setFocus();
    const auto offset = [&] { return int(pane.nativeWidget()->scrollOffset().x); };
    QTest::keyClicks(field, "Hills");
    EXPECT_EQ(offset(), 0);
    QTest::keyClicks(field, QString(50, 'm'));
    const int atEnd = offset();
    EXPECT_GT(atEnd, 0);
    // The field starts at 120, so this point of it is 120 from the left edge of the pane and in
    // view.
    QTest::mouseClick(field, Qt::LeftButton, {}, { atEnd, 10 });
    EXPECT_EQ(offset(), atEnd) << "a click leaves the text under the mouse";
    QTest::keyClick(field, Qt::Key_Home);
    // The caret is back near 120, where the field starts, and has to be in view again.
    EXPECT_LT(offset(), 130);
}

TEST(ScrollPane, PaintsOnlyWhatIsInView)
{
    ShownWindow shown;
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 60000 };
    pane.setFrame({ 0, 0, 300, 200 });
    pane.relayout();
    EXPECT_EQ(colorAt(shown, { 50, 50 }), "#ff0000");
    EXPECT_EQ(colorAt(shown, { 150, 50 }), "#0000ff"); // the background
    pane.bar().setValue(30000);
    // The move is painted only when the event loop runs.
    QCoreApplication::processEvents();
    EXPECT_EQ(pane.painted.y, 30000);
    EXPECT_EQ(pane.painted.height, 200);

    // Otherwise the 200 from before could pass for the result of the next step.
    pane.painted = {};
    // Given in canvas coordinates: 30100 to 30120 lies within the 30000 to 30200 in view, so just
    // this strip is painted.
    pane.nativeWidget()->invalidate({ 0, 30100, 300, 20 });
    pane.nativeWidget()->updateNow();
    EXPECT_EQ(pane.painted.height, 20);

    pane.setBusy(true); // over what is seen
    EXPECT_EQ(shown.nativeWidget()->frame().size(), PKSize(400, 300));
    // The busy display lies over the pane and is found in place of the canvas.
    EXPECT_NE(windowOf(shown)->childAt(100, 100), pane.canvasWindow());
    pane.setBusy(false);
    EXPECT_EQ(windowOf(shown)->childAt(100, 100), pane.canvasWindow());
}

TEST(ScrollPane, Looks)
{
    writeGalleryPicture("scrolling", { 300, 160 }, [](ShownWindow& window) {
        const PKColor background = PKApp::current()->paletteColor(12);
        float x = 10;
        for (bool busy : { false, true }) {
            auto& pane = window.make<PKCustomScrollingWidget>("pane");
            pane.setBackgroundColor(background);
            pane.setRootContent(std::make_unique<PKContent>());
            pane.setFrame({ x, 10, 130, 140 });
            x += 140;
            // Larger than the pane of 130 by 140 both ways, so the picture shows both bars.
            pane.setContentSize({ 200, 400 });
            for (float y = 0; y < 400; y += 20) {
                auto& row = PKContent::make<PKContent>(*pane.rootContent());
                row.setFrame({ 0, y, 200, 20 });
                row.setDefaultInsets();
                row.setTitle(formatString("%g W for an hour and more", 200 + y));
                // Picks the third row. Steps of 20 are exact in a float, so the comparison is
                // reliable.
                row.setSelected(y == 40);
                row.updateColors();
            }
            pane.setBusy(busy);
        }
    });
}
