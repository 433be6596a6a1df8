/*
 * Checks how the panes of the main window share their space and how status lines for jobs and
 * errors come and go. The splitter tests drag, collapse and resize, then compare sizes with those
 * from before, because a collapsed or squeezed pane must find its old size again. The status tests
 * send progress hints as notices and read the lines back from the left pane, oldest first. Hints
 * for the same job or error share a line, and the lines take their room from the explorer above
 * them.
 */
#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKLeftWidget.h"
#include "mainwindow/root/PKStatusWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestRoot.h"
#include "support/TestWindowApp.h"
#include "widgets/PKStaticWidget.h"

#include <gmock/gmock.h>
#include <QTest>

namespace {

// Two plain panes in a split, without the rest of the main window. The window is declared first,
// as the split and then the panes are made inside it.
struct StackedPanes {
    StackedPanes()
    {
        split.setFirstView(&top);
        split.setSecondView(&bottom);
        resize(400);
    }
    // The frame alone does not move the panes, so the split is laid out again at once.
    void resize(float height)
    {
        split.setFrame({ 0, 0, 200, height });
        split.relayout();
    }
    // A hidden pane counts as 0, whatever size it still has from the time when it was visible.
    std::pair<float, float> heights() const
    {
        return { top.isVisible() ? top.size().height : 0, bottom.isVisible() ? bottom.size().height : 0 };
    }
    ShownWindow window { { 200, 900 } };
    PKTwoUpWidget& split = window.make<PKTwoUpWidget>(
        "split", PKTwoUpWidget::Orientation::Stacked, PKTwoUpWidget::Resizing::InProportion);
    PKStaticWidget& top = split.make<PKStaticWidget>("top");
    PKStaticWidget& bottom = split.make<PKStaticWidget>("bottom");
};

// The name must exist in the open pane. A widget of another type makes the cast throw, which fails
// the test at once.
template <class Widget> Widget& paneWidget(TestRoot& root, std::string_view name)
{
    return dynamic_cast<Widget&>(*root->descendantNamed(name));
}

// Passes through the three steps of a real drag. The position becomes the remembered one only at
// the end, so leaving out the last step would change what a restart or an expansion brings back.
void dragSplitter(PKTwoUpWidget& split, float position)
{
    split.splitterDragBegan();
    split.splitterMoved(position);
    split.splitterDragEnded();
}

// 50 of 0 to 100 fills the progress bar to its middle, which the test of its colors relies on. The
// thread is left for the caller to set.
PKProgressHint halfDoneImport()
{
    PKProgressHint hint;
    hint.title = "Importing workouts";
    hint.message = "Ann_Smith_2018_04_27_10_30.fit";
    hint.minimum = 0;
    hint.maximum = 100;
    hint.value = 50;
    return hint;
}

} // namespace

TEST(TwoUp, APaneComesBackAsLargeAsItWas)
{
    StackedPanes panes;
    // What the two panes leave of the 400 is the splitter, so the expected sizes below hold for
    // any thickness.
    const float thickness = 400 - panes.heights().first - panes.heights().second;
    EXPECT_NEAR(panes.heights().first, panes.heights().second, 1);

    dragSplitter(panes.split, 100);
    const std::pair before(100.f, 300 - thickness);
    EXPECT_EQ(panes.heights(), before);
    panes.split.collapseSecond();
    EXPECT_EQ(panes.heights(), std::pair(400.f, 0.f));
    panes.split.collapseFirst(); // one of them always stays
    // Collapsing the first while the second is collapsed brings the second back, so the split is
    // never empty.
    EXPECT_EQ(panes.heights(), std::pair(0.f, 400.f));
    panes.split.expandFirst();
    EXPECT_EQ(panes.heights(), before);

    // The places that a drag passes on its way to the edge are not remembered.
    panes.split.splitterDragBegan();
    // One drag goes to 250 and on to 395, so near the end of 400 that the second pane collapses.
    // Expanding it must give back the 100 from before this drag and not the 250.
    panes.split.splitterMoved(250);
    panes.split.splitterMoved(395);
    panes.split.splitterDragEnded();
    EXPECT_EQ(panes.heights(), std::pair(400.f, 0.f));
    panes.split.expandSecond();
    EXPECT_EQ(panes.heights(), before);

    // The panes share 800 less two thicknesses, exactly twice the former 400 less one. So 100
    // becomes 200, and 300 less one thickness becomes 600 less two.
    panes.resize(800 - thickness);
    EXPECT_EQ(panes.heights(), std::pair(200.f, 600 - 2 * thickness));
}

// At a height of 1 neither pane is visible. The split must still know which one was collapsed when
// there is room again.
TEST(TwoUp, ShowsThePaneThatRemainsAfterItHadNoRoomAtAll)
{
    StackedPanes panes;
    panes.split.collapseFirst();
    panes.resize(1);
    EXPECT_EQ(panes.heights(), std::pair(0.f, 0.f));
    panes.resize(400);
    EXPECT_EQ(panes.heights(), std::pair(0.f, 400.f));
}

TEST(Splits, ACollapsedExplorerIsBackAtItsWidthAfterARestart)
{
    TestRoot root;
    root.addAthlete("Ann");
    root.open();
    auto& clientSplit = paneWidget<PKTwoUpWidget>(root, "clientsplit");
    dragSplitter(clientSplit, 312);
    // Setting the size and then ending a drag makes 190 the remembered width, as for the other
    // splitter.
    paneWidget<PKTwoUpWidget>(root, "documentsplit").setSecondSize(190);
    paneWidget<PKTwoUpWidget>(root, "documentsplit").splitterDragEnded();
    EXPECT_TRUE(root->mainBar().splitLeftButton().isChecked());

    QTest::mouseClick(windowOf(root->mainBar().splitLeftButton()), Qt::LeftButton);
    root->onSplitRight();
    EXPECT_FALSE(root->explorer().isVisibleInTree());
    EXPECT_FALSE(root->mainBar().splitLeftButton().isChecked());
    EXPECT_FALSE(root->mainBar().splitRightButton().isChecked());
    // With both lists collapsed the charts have the full width of the window.
    EXPECT_EQ(paneWidget<PKTwoUpWidget>(root, "viewsplit").size().width, 1280);

    // There is no lower view for it to show.
    QTest::mouseClick(windowOf(root->mainBar().splitBottomButton()), Qt::LeftButton);
    EXPECT_FALSE(root->mainBar().splitBottomButton().isChecked());

    // Both lists were hidden at the close, yet they come back after the start, at the widths that
    // were dragged and not at zero.
    root.restart();
    EXPECT_TRUE(root->explorer().isVisibleInTree());
    EXPECT_EQ(root->explorer().size().width, 312);
    EXPECT_EQ(root->rangeExplorer().size().width, 190);
}

// Squeezing is temporary: the widths that the user chose must return with the wide window, even
// after a list was toggled or the pane was closed while narrow.
TEST(Splits, InANarrowWindowTheListsLeaveTheChartsAThird)
{
    TestRoot root;
    root.addAthlete("Ann");
    root.open();
    dragSplitter(paneWidget<PKTwoUpWidget>(root, "clientsplit"), 400);
    // The position counts from the left edge of this split, which begins after the explorer and a
    // splitter of 7. It comes to 666 and leaves 200 for the list on the right.
    dragSplitter(paneWidget<PKTwoUpWidget>(root, "documentsplit"), 1280 - 400 - 7 - 7 - 200);
    const auto widths = [&] {
        return std::vector { root->explorer().size().width, root->mainView()->size().width,
            root->rangeExplorer().size().width };
    };
    const std::vector<float> before = widths();
    const auto resize = [&](int width) {
        windowOf(*root)->resize(width, 800);
        TestRoot::settle();
        return widths();
    };
    // A third of 600 is 200. The lists share the rest in their old proportion of 400 to 200, so
    // the left one is twice as wide; the tolerances allow for the splitters and rounding.
    const auto expectAThird = [](const std::vector<float>& narrow) {
        EXPECT_NEAR(narrow[1], 200, 2);
        EXPECT_NEAR(narrow[0], 2 * narrow[2], 3);
    };
    expectAThird(resize(600));
    EXPECT_EQ(resize(1280), before);

    expectAThird(resize(600));
    // Hides the list and shows it again, which must not make the narrow width the remembered one.
    root->onSplitRight();
    root->onSplitRight();
    root.close();
    root.open({ 600, 800 });
    expectAThird(widths());
    EXPECT_EQ(resize(1280), before);

    resize(600);
    root->onSplitLeft();
    const float alone = root->rangeExplorer().size().width;
    // Without the explorer, the charts keep more than a third at both 600 and 550, so the list on
    // the right has no reason to shrink.
    EXPECT_EQ(resize(550)[2], alone) << "the charts have more than a third";
    EXPECT_FALSE(root->explorer().isVisibleInTree());
    resize(1280);
    root->onSplitLeft();
    EXPECT_EQ(widths(), before);
}

TEST(StatusLines, TheButtonStopsTheJobAndTheLineDoesNotComeBack)
{
    TestRoot root;
    root.open();
    auto& left = paneWidget<PKLeftWidget>(root, "leftwidget");
    const PKThread job;
    // The hints have the same texts, but only the first belongs to the job. Sent twice, it still
    // has one line, while the second gets its own.
    PKProgressHint first = halfDoneImport(), second = halfDoneImport();
    first.reportingThread = job.control();
    for (const PKProgressHint* hint : { &first, &first, &second })
        root->sendNotice(Notice::progress, hint);

    const auto lines = left.statusLines();
    ASSERT_EQ(lines.size(), 2);
    // Lines are stacked from the bottom upward, and the explorer ends where the highest one
    // begins.
    EXPECT_EQ(lines[0]->frame().bottom(), left.size().height);
    EXPECT_EQ(lines[1]->frame().bottom(), lines[0]->frame().y);
    EXPECT_EQ(root->explorer().size().height, lines[1]->frame().y);
    const PKWidgetBase& bar = *lines[0]->childNamed("progress");
    // Samples the bar at a share of its width. At 50 of 100 the color has to change between 0.45
    // and 0.55.
    const auto colorAtShare = [&](float share) { return colorAt(bar, { bar.size().width * share, 4 }); };
    EXPECT_EQ(colorAtShare(0.1f), colorAtShare(0.45f));
    EXPECT_NE(colorAtShare(0.45f), colorAtShare(0.55f));

    QTest::mouseClick(windowOf(*lines[0]->childNamed("statusbutton")), Qt::LeftButton);
    EXPECT_TRUE(job.shouldQuit());
    EXPECT_FALSE(windowOf(*root)->window()->focusWidget()) << "the next key would edit a field";
    // A stopped job may still report before it ends, and that report must not open the line again.
    root->sendNotice(Notice::progress, &first);
    EXPECT_THAT(left.statusLines(), testing::ElementsAre(lines[1]));
}

TEST(StatusLines, GoAfterTheirDelayWithoutStoppingAnything)
{
    TestRoot root;
    root.open();
    auto& left = paneWidget<PKLeftWidget>(root, "leftwidget");
    const PKThread job;
    // Half a second is short enough for the line to go at once. With 500 it stays until the timer
    // named after the hint is fired by hand.
    for (const float delay : { 0.5f, 500.f }) {
        PKProgressHint hint = halfDoneImport();
        hint.reportingThread = job.control();
        root->sendNotice(Notice::progress, &hint);
        hint.removalDelay = delay;
        root->sendNotice(Notice::progress, &hint);
        EXPECT_EQ(left.statusLines().size(), delay < 1 ? 0 : 1);
        PKApp::current()->fireTimer(hint.name());
        EXPECT_TRUE(left.statusLines().empty());
    }
    // Unlike the button, the delay only removes the line and leaves the job running.
    EXPECT_FALSE(job.shouldQuit());
}

// Mere progress leaves a collapsed pane closed, but an error has to be seen and opens it.
TEST(StatusLines, AnErrorOpensTheLeftPaneAndTakesUpToHalfOfIt)
{
    TestRoot root;
    root.open();
    auto& left = paneWidget<PKLeftWidget>(root, "leftwidget");
    root->onSplitLeft();
    PKProgressHint hint = halfDoneImport();
    root->sendNotice(Notice::progress, &hint);
    EXPECT_FALSE(left.isVisible());

    // Sends the same hint with a longer error, so one line grows instead of a new one being added.
    const auto heightWith = [&](size_t lineCount) {
        hint.error = joinStrings("\n", std::vector<std::string>(lineCount, "ride.fit is damaged."));
        root->sendNotice(Notice::progress, &hint);
        return left.statusLines().at(0)->size().height;
    };
    // Six more lines of text must add more than 60, that is, over 10 each. A hundred would need
    // more than there is, so the height stops at half the pane.
    EXPECT_GT(heightWith(8), heightWith(2) + 60);
    EXPECT_NEAR(heightWith(100), left.size().height / 2, 1);
    EXPECT_TRUE(left.isVisible());
    EXPECT_EQ(left.descendantNamed("message")->text(), hint.error);
    EXPECT_FALSE(left.descendantNamed("progress")->isVisible());
}

// The repeated error moves to the end as the newest, so the first of the three notices leaves no
// line of its own.
TEST(StatusLines, AnErrorThatComesAgainKeepsOneLine)
{
    TestRoot root;
    root.open();
    for (const char* error : { "No network.", "ride.fit is damaged.", "No network." }) {
        PKProgressHint hint;
        hint.error = error;
        root->sendNotice(Notice::progress, &hint);
    }
    std::vector<std::string> shown;
    for (const PKStatusWidget* line : paneWidget<PKLeftWidget>(root, "leftwidget").statusLines())
        shown.push_back(line->childNamed("message")->text());
    EXPECT_THAT(shown, testing::ElementsAre("ride.fit is damaged.", "No network."));
}

TEST(StatusLines, ShowALongNameAndTheResultOfAnImportWhole)
{
    TestRoot root;
    root.open();
    PKProgressHint failure, result;
    // 200 letters without a space can only fit if the text is broken inside the word.
    failure.error = std::string(200, 'm') + ".fit";
    result.message
        = "Imported 2 workouts.\nAdded new words to 1 workout.\nSkipped 2 duplicates.\nThat is all.";
    result.removalDelay = 5;
    for (const PKProgressHint* hint : { &failure, &result })
        root->sendNotice(Notice::progress, hint);
    for (const PKStatusWidget* line : paneWidget<PKLeftWidget>(root, "leftwidget").statusLines()) {
        auto& message = dynamic_cast<PKStaticWidget&>(*line->childNamed("message"));
        // Measures the text at the width that the label has, with the height left open, and so
        // finds how much room the whole text takes.
        const PKSize needed = message.rootContent()
                                  ->measureText({ message.size().width, missingFloat }, message.text())
                                  .size();
        EXPECT_LE(needed.width, message.size().width) << message.text();
        EXPECT_LE(needed.height, message.size().height) << message.text();
    }
}

TEST(StatusLines, LeaveTheListAThird)
{
    TestRoot root;
    root.open();
    auto& left = paneWidget<PKLeftWidget>(root, "leftwidget");
    for (const char* error : { "a", "b", "c" }) {
        PKProgressHint hint;
        hint.error = joinStrings("\n", std::vector<std::string>(100, error));
        root->sendNotice(Notice::progress, &hint);
    }
    // Gives one character per line, oldest first: the first letter of its error, or a dash while
    // it is hidden.
    const auto shown = [&] {
        std::string errors;
        for (const PKStatusWidget* line : left.statusLines())
            errors += line->isVisible() ? line->childNamed("message")->text().front() : '-';
        return errors;
    };
    // Each of the errors would take up to half the pane, so only the newest is shown and a third
    // stays for the list. Once c is closed, b gets the room.
    EXPECT_EQ(shown(), "--c");
    EXPECT_GE(root->explorer().size().height, left.size().height / 3);
    QTest::mouseClick(windowOf(*left.statusLines().back()->childNamed("statusbutton")), Qt::LeftButton);
    EXPECT_EQ(shown(), "-b");
}

TEST(StatusLines, Picture)
{
    TestRoot root;
    TestRoot::addRide(root.addAthlete("Ann"), 1);
    writeGalleryPicture("status-lines", [&] {
        // Closing first gives the picture a new pane, without status lines from an earlier one.
        root.close();
        root.open({ 640, 700 });
        PKProgressHint failure, done, running = halfDoneImport();
        failure.error = "noise.fit: The file is damaged. It is kept in Import/fail.\n"
                        "notes.txt: ZEQ4 does not know this type of file.";
        done.title = "Importing workouts";
        done.message = "Imported 1 workout.";
        for (const PKProgressHint* hint : { &failure, &done, &running })
            root->sendNotice(Notice::progress, hint);
        return windowOf(*root)->grab();
    });
}
