/*
 * Drives text edits and a console through their Qt controls with made-up mouse, key, wheel and
 * input method events, then compares text, tags, selection, scroll position and reported actions
 * with what is expected. The TextEdit fixture shows a window that restyles the text from within
 * its caret notifications, so formatting changes are mixed into the typing. Edits to tagged text
 * are compared as strings of [tag|text] pieces. The last test plays random edits against
 * PlainNotes, a model that keeps a header number for each character and prints itself in the same
 * form.
 */
#include "core/text/formatString.h"
#include "platform/controls/PANativePeer.h"
#include "support/soakRounds.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"

#include <gtest/gtest.h>
#include <QClipboard>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTest>
#include <QTextBlock>
#include <QTextEdit>

#include <map>
#include <random>

using Actions = std::vector<std::string>;

namespace {
// Notes as a workout shows them: under each header that nobody may change, what its author wrote.
constexpr const char* notes = "\33R\33<id1>Ann wrote:\n\33<>\33N"
                              "Headwind\n"
                              "\33R\33<id2>\nBob wrote:\n\33<>\33N";
// Offsets count the visible characters, not the markup. "Ann wrote:\n" has 11, so the first body
// starts at 11; "Headwind\n" adds 9 and gives 20; "\nBob wrote:\n" adds 12 and gives 32, which is
// also the end of the text. They must change together with notes.
constexpr int firstBody = 11;
constexpr int secondHeader = 20;
constexpr int secondBody = 32;

// Colours the text whenever the caret moves, as expressions are shown.
struct ColoringWindow : ShownWindow {
    // The underline is set before the action is passed on, so the text is formatted in the middle
    // of handling a key. The sender of "caretmoved" has to be a PKTextEditWidget, because the
    // result of the cast is used at once.
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        if (action == "caretmoved")
            dynamic_cast<PKTextEditWidget*>(childNamed(sender))
                ->nativeWidget()
                ->setRangeUnderline(0, 5, true);
        return ShownWindow::sendAction(sender, action, argument);
    }
};

// The window has to be declared before edit and next: both are references to widgets that it
// makes, and members are initialised in the order of their declaration.
struct TextEdit : testing::Test {
    TextEdit()
    {
        // Keyboard focus only takes effect in an active window, so the wait comes before control()
        // gets the focus.
        EXPECT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
        edit.setFrame({ 10, 10, 300, 100 });
        next.setFrame({ 10, 120, 300, 0 });
        control().setFocus();
    }
    QTextEdit& control() { return *static_cast<QTextEdit*>(windowOf(edit)); }
    std::string segments() { return segments(edit); }
    // An untagged segment has nothing before the bar, so "free" reads [|free]. Empty segments are
    // written too, as [|], which shows that there is still a place to write between or after
    // headers.
    static std::string segments(const PKTextEditWidget& edit)
    {
        std::string text;
        for (const PKTextSegment& segment : edit.segments())
            text += '[' + segment.tag + '|' + segment.text + ']';
        return text;
    }

    ColoringWindow window;
    PKTextEditWidget& edit = window.make<PKTextEditWidget>("notes");
    PKTextFieldWidget& next = window.make<PKTextFieldWidget>("next");
};
// The same notes as plain characters, each with the header that it is a part of, or 0.
struct PlainNotes {
    // An insertion is refused only inside a header, where the characters on both sides have the
    // same number. In the notes above, 5 lies between two characters of header 1 and is refused,
    // while 20 lies between 0 and 2 and is allowed. Both ends of the text are tested first, which
    // keeps the indexes in range. A range that is not empty must not hold a single header
    // character.
    bool allows(int start, int end) const
    {
        if (start == end)
            return start == 0 || start == text.size() || !headers[start]
                || headers[start - 1] != headers[start];
        return std::all_of(
            headers.begin() + start, headers.begin() + end, [](int header) { return !header; });
    }
    // An edit that touches a header is dropped as a whole, not cut down to the part outside it.
    // What is inserted belongs to no header, even right beside one.
    void replace(int start, int end, const QString& by)
    {
        if (start < 0 || end > text.size() || !allows(start, end))
            return;
        text.replace(start, end - start, by);
        headers.erase(headers.begin() + start, headers.begin() + end);
        headers.insert(headers.begin() + start, by.size(), 0);
    }
    // Starts with an open untagged piece, which a header at the very beginning replaces. From one
    // header straight to the next it writes "][|][id", because an empty piece lies between them. A
    // header at the end is followed by "[|]", and an empty text gives just "[|]".
    std::string segments() const
    {
        QString segments = "[|";
        for (int i = 0; i < text.size(); ++i) {
            const int before = i ? headers[i - 1] : 0;
            if (headers[i] && headers[i] != before)
                segments = (i ? segments + (before ? "][|][id" : "][id") : QString("[id"))
                    + QString::number(headers[i]) + '|';
            else if (before && !headers[i])
                segments += "][|";
            segments += text[i];
        }
        return (segments + (text.isEmpty() || !headers.back() ? "]" : "][|]")).toStdString();
    }

    // There is one entry in headers for each character of text. Code that fills the two from
    // outside must keep their sizes equal, or allows() would read past the end.
    QString text;
    std::vector<int> headers;
};

// The name passed to the base class selects the native peer; the tests use its control as a
// QPlainTextEdit.
struct Console : PKWidgetBase {
    explicit Console(PKCustomWidget* parent)
        : PKWidgetBase("PANativeConsoleWidget", parent)
    {
    }
};

// The mouse in a text of two lines, all of it marked. The toolkit's classes for texts have no common one.
template <class View> void pressMarkedText(View& view)
{
    // Turns a text position into a point in the viewport, which is where the mouse events are
    // sent. In "Headwind\nand hills", 11 lies between the n and the d of "and", and 4 in the
    // middle of "Headwind".
    const auto placeOf = [&](int position) {
        QTextCursor caret(view.document());
        caret.setPosition(position);
        return view.cursorRect(caret).center();
    };
    QWidget& page = *view.viewport();
    const auto click = [&](Qt::MouseButton button, Qt::KeyboardModifiers keys = {}) {
        // Copies button and keys, as these parameters are gone by the time a gesture runs. What it
        // holds by reference lives until the function ends.
        return [&, button, keys] { QTest::mouseClick(&page, button, keys, placeOf(11)); };
    };
    const auto doubleClick = [&] { QTest::mouseDClick(&page, Qt::LeftButton, {}, placeOf(11)); };
    const struct {
        const char* name;
        std::function<void()> act;
        std::pair<int, int> mark; // from where to where, afterwards
    } gestures[] = {
        { "a drag",
            [&] {
                QTest::mousePress(&page, Qt::LeftButton, {}, placeOf(11));
                // QTest::mouseMove takes no button, so the move is built by hand with the left one
                // held down; without that it would not extend the selection.
                QMouseEvent move(QEvent::MouseMove, placeOf(4), page.mapToGlobal(placeOf(4)), Qt::NoButton,
                    Qt::LeftButton, {});
                QApplication::sendEvent(&page, &move);
                QTest::mouseRelease(&page, Qt::LeftButton, {}, placeOf(4));
            },
            { 11, 4 } },
        { "a click", click(Qt::LeftButton), { 11, 11 } },
        { "a click with Shift", click(Qt::LeftButton, Qt::ShiftModifier), { 0, 11 } },
        { "the right button", click(Qt::RightButton), { 0, 18 } },
        { "a double click", doubleClick, { 9, 12 } },
        { "a triple click", [&] { doubleClick(), click(Qt::LeftButton)(); }, { 9, 18 } },
    };
    // Each gesture starts with everything marked, anchor 0 and caret 18. Shift therefore keeps the
    // anchor and gives 0 to 11, and the right button leaves 0 to 18. A double click takes the word
    // from 9 to 12, and one more click takes its line from 9 to 18.
    for (const auto& gesture : gestures) {
        QTextCursor all(view.document());
        all.select(QTextCursor::Document);
        view.setTextCursor(all);
        gesture.act();
        const QTextCursor marked = view.textCursor();
        EXPECT_EQ(std::pair(marked.anchor(), marked.position()), gesture.mark) << gesture.name;
    }
    // A press on marked text could also begin to drag it away, so the text has to come out of all
    // the gestures unchanged.
    EXPECT_EQ(view.toPlainText(), "Headwind\nand hills");
}
} // namespace

TEST_F(TextEdit, MarksAnewFromWhereMarkedTextIsPressed)
{
    edit.setText("Headwind\nand hills");
    pressMarkedText(control());
    auto& console = window.make<Console>("console");
    console.setFrame({ 10, 150, 300, 100 });
    auto& output = *static_cast<QPlainTextEdit*>(windowOf(console));
    output.setPlainText("Headwind\nand hills");
    pressMarkedText(output);

    // The last line in sight is half hidden, and stays under the mouse.
    output.setPlainText(QString("Headwind\n").repeated(50));
    // Successive heights cut the last line at different depths. If the press scrolled that line
    // into full view, the caret would land on other text than the point showed before.
    for (int height = 80; height < 100; ++height) {
        console.setFrame({ 10, 150, 300, float(height) });
        output.selectAll();
        output.verticalScrollBar()->setValue(0);
        const QPoint corner(2, output.viewport()->height() - 1);
        // Has to be read before the click, while the view is still where the user would see it.
        const int pressed = output.cursorForPosition(corner).position();
        QTest::mouseClick(output.viewport(), Qt::LeftButton, {}, corner);
        EXPECT_EQ(output.textCursor().position(), pressed) << height;
    }

    // Beside a short line, a wide table does not scroll back to it.
    edit.makeReadOnly();
    edit.nativeWidget()->setWrapLines(false);
    edit.setText("Hills\n" + std::string(200, '-'));
    control().selectAll();
    control().horizontalScrollBar()->setValue(500);
    // With the bar at 500, this point is far to the right of "Hills", so the caret goes to the end
    // of that line, position 5. Bringing the caret into view would pull the bar back to the left.
    QTest::mouseClick(control().viewport(), Qt::LeftButton, {}, { 100, 10 });
    EXPECT_EQ(control().horizontalScrollBar()->value(), 500);
    EXPECT_EQ(control().textCursor().position(), 5);
}

// The toolkit would enlarge the letters of a text that is only read, but not its columns.
TEST_F(TextEdit, ScrollsWithCtrlToo)
{
    const std::string lines(100, '\n');
    edit.makeReadOnly();
    edit.setText(lines);
    auto& console = window.make<Console>("console");
    console.setFrame({ 10, 150, 300, 100 });
    dynamic_cast<PKNativeConsoleWidget&>(*console.nativeWidget()).appendText(lines);
    for (const PKWidgetBase* const text : std::initializer_list<PKWidgetBase*> { &edit, &console }) {
        auto& view = dynamic_cast<QAbstractScrollArea&>(*windowOf(*text));
        // Leaves room below, so that a turn downwards can move the bar at all.
        view.verticalScrollBar()->setValue(0);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, { 10, 10 }); // where the console is only read
        const QFont font = view.font();
        // A delta of -120 is one notch of a usual wheel, turned towards the user.
        QWheelEvent turn({ 10, 10 }, view.mapToGlobal(QPointF(10, 10)), {}, { 0, -120 }, Qt::NoButton,
            Qt::ControlModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(view.viewport(), &turn);
        EXPECT_GT(view.verticalScrollBar()->value(), 0) << text->name();
        EXPECT_EQ(view.font(), font) << text->name();
    }
}

TEST_F(TextEdit, AClickLeavesNothingBehindOfWhatIsComposed)
{
    edit.setText("Headwind\nand hills");
    edit.moveCaret(0);
    QInputMethodEvent composed("é", {});
    QApplication::sendEvent(&control(), &composed);
    // Text being composed is kept in the layout of its line and not in the document, so
    // edit.text() would not show it. The click goes to the other line, and the first one must be
    // empty of it afterwards.
    const QTextLayout& line = *control().document()->firstBlock().layout();
    ASSERT_EQ(line.preeditAreaText(), "é");
    QTest::mouseClick(control().viewport(), Qt::LeftButton, {}, { 10, 25 });
    EXPECT_EQ(line.preeditAreaText(), "");
}

TEST_F(TextEdit, NewTextHasNeitherStyleNorTagOfTheOld)
{
    // The markup ends neither the protection nor the tag, so both reach to the end of the old
    // text. If the new text took over that format, the "-" would be refused or come out tagged
    // id1.
    edit.setText("\33R\33<id1>locked");
    edit.setText("free");
    edit.moveCaret(2);
    QTest::keyClicks(&control(), "-");
    EXPECT_EQ(segments(), "[|fr-ee]");
}

TEST_F(TextEdit, KeepsWhatIsTypedThroughNewColors)
{
    edit.setText(notes);
    edit.moveCaret(secondBody);
    // Text and caret set by the program are not reported; only the user's own changes are.
    EXPECT_TRUE(window.actions.empty());
    QTest::keyClicks(&control(), "Me");
    // Each key reports the caret before the change. The underline that the window sets in between
    // must not add a "changed" of its own.
    EXPECT_EQ(window.actions,
        (Actions { "notes caretmoved", "notes changed", "notes caretmoved", "notes changed" }));
    window.actions.clear();

    // Both schemes are applied while the typing is still unfinished. This may neither report
    // anything nor count as the end of the edit, which is reported only once the focus goes to the
    // next field.
    PKApp::current()->loadColorScheme(1);
    window.refresh();
    PKApp::current()->loadColorScheme(0);
    window.refresh();
    edit.nativeWidget()->setWrapLines(false);
    EXPECT_TRUE(window.actions.empty());
    QTest::keyClicks(&control(), " too");
    window.actions.clear();
    windowOf(next)->setFocus();
    EXPECT_EQ(window.actions, (Actions { "notes completed" }));
    EXPECT_EQ(segments(), "[id1|Ann wrote:\n][|Headwind\n][id2|\nBob wrote:\n][|Me too]");
    // A single undo takes back all of "Me too", typed before and after the recolouring. New
    // formats must therefore neither become undo steps nor split the typing into two.
    control().undo();
    EXPECT_EQ(edit.text(), "Ann wrote:\nHeadwind\n\nBob wrote:\n");
}

TEST_F(TextEdit, NoKeyChangesProtectedText)
{
    QGuiApplication::clipboard()->setText("X");
    // A selection may start in a header and end in the body, as 5 + 10 does, and is then refused
    // whole. A length of 99 goes past the end and stands for all the text. At 20, on the border of
    // body and header, Backspace removes the newline at 19 and a typed letter joins the body, but
    // Delete would reach into the header and does nothing.
    const struct {
        int start;
        int length;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        const char* body; // the first one, afterwards
    } cases[] = {
        { firstBody, 0, Qt::Key_Backspace, {}, "Headwind\n" },
        { firstBody, 0, Qt::Key_Backspace, Qt::ControlModifier, "Headwind\n" },
        { secondHeader, 0, Qt::Key_Delete, {}, "Headwind\n" },
        { 5, 0, Qt::Key_A, {}, "Headwind\n" },
        { 5, 0, Qt::Key_V, Qt::ControlModifier, "Headwind\n" },
        { 5, 10, Qt::Key_A, {}, "Headwind\n" },
        { 5, 10, Qt::Key_X, Qt::ControlModifier, "Headwind\n" },
        { 0, 99, Qt::Key_Delete, {}, "Headwind\n" },
        { firstBody, 0, Qt::Key_V, Qt::ControlModifier, "XHeadwind\n" },
        { firstBody, 0, Qt::Key_Delete, {}, "eadwind\n" },
        { firstBody, 9, Qt::Key_A, {}, "a" },
        { firstBody, 9, Qt::Key_Backspace, {}, "" },
        { secondHeader, 0, Qt::Key_Backspace, {}, "Headwind" },
        { secondHeader, 0, Qt::Key_A, {}, "Headwind\na" },
    };
    for (const auto& test : cases) {
        // Every case starts from fresh notes, since some of them do change the body.
        edit.nativeWidget()->setMarkup(notes);
        edit.nativeWidget()->setSelection(test.start, test.length);
        QTest::keyClick(&control(), test.key, test.modifiers);
        EXPECT_EQ(segments(), std::string("[id1|Ann wrote:\n][|") + test.body + "][id2|\nBob wrote:\n][|]")
            << test.start << " + " << test.length << ", key " << test.key;
    }

    // Nor does what the program puts where the caret is.
    edit.setText(notes);
    edit.moveCaret(5);
    edit.nativeWidget()->insertText("X");
    EXPECT_EQ(edit.text(), "Ann wrote:\nHeadwind\n\nBob wrote:\n");
}

// A spreadsheet makes one cell of each row where it finds HTML.
TEST_F(TextEdit, OffersPlainTextAloneAndPlainNumbersWhereNobodyWrites)
{
    // The selection starts at 15, after "Distance\tHours\n", and its length is cut at the end of
    // the text. An editable text is copied as it stands; in one that is only read, 12,345 loses
    // its comma, so that other programs can take it as a number.
    for (const auto& [isEditable, copied] : { std::pair(true, "12,345\t1.5"), { false, "12345\t1.5" } }) {
        edit.setText("Distance\tHours\n12,345\t1.5");
        edit.nativeWidget()->setEditable(isEditable);
        edit.nativeWidget()->setSelection(15, 99);
        QTest::keyClick(&control(), Qt::Key_C, Qt::ControlModifier);
        const QMimeData& offered = *QGuiApplication::clipboard()->mimeData();
        EXPECT_EQ(offered.formats(), QStringList("text/plain"));
        EXPECT_EQ(offered.text(), copied);
    }
}

TEST_F(TextEdit, ReadsMarkup)
{
    // A code that sets no tag, like \33H, does not begin a new segment. A lone escape and a tag
    // without its ">" are dropped at the end of the text. Both \r\n and \r become \n, but a
    // no-break space stays, although QTextDocument::toPlainText would turn it into a common one.
    const struct {
        const char* markup;
        const char* segments;
    } cases[] = {
        { "a\33Hb\33<x>c", "[|ab][x|c][|]" },
        { "\33Na\33", "[|a]" },
        { "a\33<x", "[|a]" },
        { "a\r\nb\rc\u00a0d", "[|a\nb\nc\u00a0d]" },
    };
    for (const auto& test : cases) {
        auto& edit = window.make<PKTextEditWidget>("");
        edit.setText(test.markup);
        EXPECT_EQ(segments(edit), test.segments);
    }
}

TEST_F(TextEdit, LinesUpColumns)
{
    auto& peer = *edit.nativeWidget();
    peer.setColumnAlignment(1, 1);
    edit.setText("\tMean\t7\n\tMaximum\t1,234\n");
    // Moves the caret to measure it. Positions 1 and 9 are the starts of "Mean" and "Maximum", 7
    // and 22 the ends of "7" and "1,234"; 16 and 17 are the two sides of the tab in the second
    // row, which must keep a gap of more than 20 pixels.
    const auto x = [&](int position) {
        peer.setSelection(position, 0);
        return control().cursorRect().x();
    };
    EXPECT_EQ(x(1), x(9)); // both words begin there
    EXPECT_EQ(x(7), x(22)); // both numbers end there
    EXPECT_GT(x(17), x(16) + 20);
}

TEST_F(TextEdit, ColumnsMoveCloserBeforeTheyScroll)
{
    const char* const table = "Level\tDescription\tPower\tPercent\tDuration";
    edit.nativeWidget()->setWrapLines(false);
    edit.setFrame({ 10, 10, 2000, 100 });
    edit.setText(table);
    // First the table is measured with ample room, then it gets 20 pixels less than it took.
    // Setting the text anew makes it choose its columns for the narrower frame.
    const float narrower = edit.nativeWidget()->contentSize().width - 20;
    edit.setFrame({ 10, 10, narrower, 100 });
    edit.setText("");
    edit.setText(table);
    EXPECT_LE(edit.nativeWidget()->contentSize().width, narrower);
}

TEST_F(TextEdit, RangesCombineTheirLooks)
{
    auto& peer = *edit.nativeWidget();
    edit.setText("WWWWWWWW");
    // The second background replaces the first, while the red of letters 2 to 4 must show on top
    // of it. The range of 99 is longer than the text and is cut at its end.
    for (const char* color : { "#112233", "#00FF00" }) {
        peer.setRangeBackgroundColor(0, 99, PKColor::fromHex(color));
        peer.setRangeTextColor(2, 3, PKColor::fromHex("#FF0000"));
    }
    const QRect third = [&] {
        peer.setSelection(2, 0);
        return control().cursorRect();
    }();
    QCoreApplication::processEvents();
    const QImage picture = control().grab().toImage();
    EXPECT_EQ(picture.pixelColor(third.x() + 1, third.top() + 1), QColor("#00FF00"));
    bool isRed = false;
    // Looks along the middle of the third letter. Neither background has more red than 17, so a
    // value above 200 can only come from the letter itself.
    for (int x = third.x(); x < third.x() + 10; ++x)
        isRed |= picture.pixelColor(x, third.center().y()).red() > 200;
    EXPECT_TRUE(isRed);
    EXPECT_TRUE(window.actions.empty());
}

TEST_F(TextEdit, NeedsNoScrollBarAtItsContentSize)
{
    std::string text;
    for (int i = 0; i < 40; ++i)
        text += "Headwind and hills ";
    edit.setText(text);
    // The height depends on the width. The first call still measures at a width of 300 and makes
    // the edit 200 wide, which wraps more lines; the second measures again at 200 and gets the
    // height that fits.
    edit.setFrame(PKRect({ 10, 10 }, { 200, edit.contentSize().height }));
    edit.setFrame(PKRect({ 10, 10 }, { 200, edit.contentSize().height }));
    EXPECT_FALSE(control().verticalScrollBar()->isVisible());
    EXPECT_GT(edit.frame().height, 100);
    edit.setText("");
    EXPECT_EQ(edit.contentSize().height, 23);
}

TEST_F(TextEdit, ShowsTheBeginningOfALongReport)
{
    for (int i = 0; i < 100; ++i)
        edit.appendMarkup("\tWhole ride\t210\n");
    EXPECT_GT(control().verticalScrollBar()->maximum(), 0);
    EXPECT_EQ(control().verticalScrollBar()->value(), 0);
}

TEST_F(TextEdit, BeginsAtItsTopUnlessTheProgramHasPutTheCaretElsewhere)
{
    // A caret at the end that the program asked for must be in view when the window appears.
    // Without such a request the filling alone must not leave the view at the bottom.
    const std::pair<std::function<void(PKTextEditWidget&)>, bool> cases[] = {
        { [](PKTextEditWidget& report) { report.makeReadOnly(); }, true },
        { [](PKTextEditWidget&) {}, true },
        { [](PKTextEditWidget& notes) { notes.moveCaret(int(notes.text().size())); }, false },
    };
    for (const auto& [prepare, beginsAtTop] : cases) {
        // Text and caret are set while the window is hidden, so the scroll position has to be
        // settled when it is shown.
        window.setVisible(false);
        auto& text = window.make<PKTextEditWidget>("text");
        text.setFrame({ 10, 10, 300, 100 });
        for (int i = 0; i < 100; ++i)
            text.appendMarkup("\tWhole ride\t210\n");
        prepare(text);
        window.setVisible(true);
        const QScrollBar& bar = *static_cast<QTextEdit*>(windowOf(text))->verticalScrollBar();
        EXPECT_GT(bar.maximum(), 0);
        EXPECT_EQ(bar.value() == 0, beginsAtTop);
    }
}

TEST_F(TextEdit, ShowsALongTableBeforeAllOfItIsLaidOut)
{
    std::string table = "\33A";
    for (int row = 0; row < 20000; ++row)
        table += "\tWhole ride\t210\n";
    edit.makeReadOnly();
    edit.nativeWidget()->setWrapLines(false);
    edit.nativeWidget()->setAlternateBackgroundColor(PKColor::fromHex("#112233"));
    edit.setFrame({ 10, 10, 300, 2500 });
    edit.setText(table);
    // Taken at once, without running the event loop, while Qt may still have most of the 20000
    // rows to lay out. The points lie to the right of the words, so the background has to span the
    // width of the view even far down.
    const QImage picture = control().grab().toImage();
    for (int y : { 10, 1000, 2400 })
        EXPECT_EQ(picture.pixelColor(280, y), QColor("#112233")) << "beside the row at " << y;

    // New colours lay it out anew, and leave the reader where she is.
    QScrollBar& bar = *control().verticalScrollBar();
    // Asking for the size forces the layout to finish, and waiting lets the bar catch up. Until
    // its range is complete, 100000 could be cut to a smaller value and the test would prove
    // nothing.
    ASSERT_TRUE(QTest::qWaitFor([&] {
        const double height = control().document()->size().height(); // lays out the rest
        return bar.maximum() == int(height) - control().viewport()->height();
    }));
    bar.setValue(100000);
    window.refresh();
    EXPECT_EQ(bar.value(), 100000);
}

// Offscreen, Qt knows fewer keys than on a desktop.
TEST_F(TextEdit, KeepsHeadersWhateverTheUserDoes)
{
    // Headers 2 and 3 touch, so the rounds also cover the empty place between two headers.
    const std::pair<const char*, int> parts[] = { { "Ann wrote:\n", 1 }, { "Head wind\nand hills\n", 0 },
        { "\nBob wrote:\n", 2 }, { "\nMe just now:\n", 3 }, { "Rest, then ride.", 0 } };
    PlainNotes fresh;
    std::string markup;
    for (const auto& [text, header] : parts) {
        fresh.text += text;
        fresh.headers.resize(fresh.text.size(), header);
        markup
            += header ? "\33R\33<id" + std::to_string(header) + '>' + text + "\33<>\33N" : std::string(text);
    }

    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        return [&, key, modifiers] { QTest::keyClick(&control(), key, modifiers); };
    };
    // Replaces up to that many characters before the caret or selection, as some input methods do.
    // At the start of the text there are none, so the length is cut to 0.
    const auto compose = [&](const char* text, int replaced) {
        return [&, text, replaced] {
            QInputMethodEvent event;
            const int length = std::min(replaced, control().textCursor().selectionStart());
            event.setCommitString(text, -length, length);
            QApplication::sendEvent(&control(), &event);
        };
    };
    // The clipboard is filled each time, because a cut in an earlier step may have overwritten it.
    const auto paste = [&] {
        QGuiApplication::clipboard()->setText("A\nB");
        press(Qt::Key_V, Qt::ControlModifier)();
    };
    const auto isBound = [](QKeySequence::StandardKey action, const char* keys) {
        return QKeySequence::keyBindings(action).contains(QKeySequence(keys));
    };
    constexpr auto nothing = QTextCursor::NoMove;
    // A null text marks undo and redo, whose result the model cannot compute. Otherwise reach
    // tells how far the key goes from a bare caret, by Qt's own idea of words and lines. Keys
    // without a binding on this platform are pressed all the same and must change nothing.
    const struct {
        const char* name;
        std::function<void()> act;
        const char* text; // in place of the selection
        QTextCursor::MoveOperation reach = nothing; // which without one is this
        bool isBound = true;
    } deeds[] = {
        { "a letter", press(Qt::Key_X), "x" },
        { "Return", press(Qt::Key_Return), "\n" },
        { "a paste", paste, "A\nB" },
        { "a composed letter", compose("é", 0), "é" },
        { "a replaced letter", compose("é", 1), "é", QTextCursor::PreviousCharacter },
        { "a cut", press(Qt::Key_X, Qt::ControlModifier), "" },
        { "Backspace", press(Qt::Key_Backspace), "", QTextCursor::PreviousCharacter },
        { "Shift+Backspace", press(Qt::Key_Backspace, Qt::ShiftModifier), "",
            QTextCursor::PreviousCharacter },
        { "Ctrl+Backspace", press(Qt::Key_Backspace, Qt::ControlModifier), "", QTextCursor::PreviousWord },
        { "Delete", press(Qt::Key_Delete), "", QTextCursor::NextCharacter },
        { "Ctrl+Delete", press(Qt::Key_Delete, Qt::ControlModifier), "", QTextCursor::NextWord },
        { "Ctrl+D", press(Qt::Key_D, Qt::ControlModifier), "", QTextCursor::NextCharacter,
            isBound(QKeySequence::Delete, "Ctrl+D") },
        { "Ctrl+K", press(Qt::Key_K, Qt::ControlModifier), "", QTextCursor::EndOfBlock,
            isBound(QKeySequence::DeleteEndOfLine, "Ctrl+K") },
        { "Ctrl+Z", press(Qt::Key_Z, Qt::ControlModifier), nullptr },
        { "Ctrl+Shift+Z", press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier), nullptr },
    };

    // Dropping is not among the deeds, so it is ruled out here.
    EXPECT_FALSE(control().acceptDrops() || control().viewport()->acceptDrops());
    // The seed is fixed, so a failure comes back on the next run, and story lists the steps that
    // led to it.
    std::mt19937 random(27);
    const auto draw = [&](size_t count) { return int(random() % count); };
    for (int round = 0; round < soakRounds(200); ++round) {
        edit.setText(markup);
        PlainNotes notes = fresh;
        // Holds each state of this round under its printed form, so that undo and redo can find
        // the matching headers again.
        std::map<std::string, PlainNotes> seen { { notes.segments(), notes } };
        std::string story;
        for (int step = 0; step < 20; ++step) {
            int start = draw(size_t(notes.text.size()) + 1);
            // Mostly where a header begins or ends
            while (draw(8) && start > 0 && start < notes.text.size()
                && notes.headers[start] == notes.headers[start - 1])
                --start;
            int end = draw(3) ? start : std::min(start + draw(12), int(notes.text.size()));
            edit.nativeWidget()->setSelection(start, end - start);
            const auto& deed = deeds[draw(std::size(deeds))];
            story += formatString("%s at %d to %d; ", deed.name, start, end);
            const bool goesOn = deed.reach == QTextCursor::EndOfBlock; // after a selection
            // Works out, before the key is pressed, what it will affect. With a selection,
            // Backspace and its like take only that. A composed letter may also replace the
            // character before it, and Ctrl+K removes the selection together with the rest of the
            // line after it.
            if (deed.text && (start == end || *deed.text || goesOn)) {
                QTextCursor reach = control().textCursor();
                reach.setPosition(goesOn ? end : start);
                reach.movePosition(deed.reach, QTextCursor::KeepAnchor);
                start = std::min(reach.selectionStart(), start);
                end = std::max(reach.selectionEnd(), end);
            }
            deed.act();

            if (!deed.text) { // back or forth to what has been there
                ASSERT_TRUE(seen.contains(segments())) << story << segments();
                // This need not be the state of the step before, since Qt joins typed letters into
                // one undo step.
                notes = seen[segments()];
            } else if (deed.isBound)
                notes.replace(start, end, deed.text);
            ASSERT_EQ(segments(), notes.segments()) << story;
            seen[notes.segments()] = notes;
        }
    }
}
