/*
 * Checks the tree of drawn contents, and the table and the bevel built on it, without looking at
 * pixels: a recording context writes each drawing call down as text, and the tests compare these
 * texts, frames and hit results. Frames are relative to the parent, while recorded calls and hit
 * points are in outer coordinates, so a root at 10, 10 shifts its children by that much. Expected
 * sizes rest on text that is 8 wide per character and 16 high at the usual font size. Table cells
 * get their places in layout(), so the tests call it before they read them.
 */
#include "widgets/contents/PKBevelContent.h"
#include "widgets/contents/PKTableContent.h"

#include "core/app/PKApp.h"
#include "support/RecordingDrawing.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// A filled box, named after its place in the tests.
PKContent& box(PKContent& parent, const char* name, const PKRect& frame)
{
    auto& content = PKContent::make<PKContent>(parent);
    content.setName(name);
    content.setFrame(frame);
    // The fill is what makes a box appear in the record, as a fillRect.
    content.setFillColor(PKColor(1, 0, 0, 1));
    return content;
}

std::vector<std::string> drawn(PKContent& content, const PKRect& clip = { 0, 0, 1000, 1000 })
{
    RecordingDrawingContext context(clip);
    content.draw(context);
    // Each content has to undo its own shift, or whatever is drawn next would be displaced.
    EXPECT_EQ(context.origin, PKPoint());
    return context.calls;
}

// Two boxes that overlap between x 25 and 50 of the root, which is 35 to 60 outside, so that their
// order matters.
struct Tree : testing::Test {
    Tree()
    {
        root.setFrame({ 10, 10, 200, 100 });
        front = &box(root, "front", { 0, 0, 50, 50 });
        back = &box(root, "back", { 25, 0, 50, 50 });
    }
    PKContent root;
    PKContent* front;
    PKContent* back;
};
} // namespace

TEST_F(Tree, FirstChildLiesOnTop)
{
    // The last child is drawn first and the first one last, over it. Hit testing goes the other
    // way: 40, 20 lies in both boxes and must find the upper one.
    EXPECT_THAT(drawn(root), ElementsAre("fillRect 35 10 50 50", "fillRect 10 10 50 50"));
    EXPECT_EQ(root.hitTest({ 40, 20 }), front);
    EXPECT_TRUE(root.moveChildToFront(*back));
    EXPECT_THAT(drawn(root), ElementsAre("fillRect 10 10 50 50", "fillRect 35 10 50 50"));
    EXPECT_EQ(root.hitTest({ 40, 20 }), back);

    // The far corner, 10 + 200 and 10 + 100, is still inside; one further is not.
    EXPECT_EQ(root.hitTest({ 210, 110 }), &root) << "edges belong to the content";
    EXPECT_EQ(root.hitTest({ 211, 110 }), nullptr);
}

TEST_F(Tree, DrawsOnlyWhatMustBePainted)
{
    // The clip ends at 30 and the back box begins at 35, so it is left out.
    EXPECT_THAT(drawn(root, { 0, 0, 30, 100 }), ElementsAre("fillRect 10 10 50 50"));
    EXPECT_THAT(drawn(root, { 210, 0, 30, 100 }), IsEmpty());
    front->setVisible(false);
    EXPECT_THAT(drawn(root), ElementsAre("fillRect 35 10 50 50"));
    // A root without width still draws its children, as they may reach beyond it. Only when both
    // sides are zero is nothing drawn.
    root.setFrame({ 10, 10, 0, 100 });
    EXPECT_THAT(drawn(root, { 0, 0, 300, 300 }), ElementsAre("fillRect 35 10 50 50"));
    root.setFrame({ 10, 10, 0, 0 });
    EXPECT_THAT(drawn(root), IsEmpty());
}

TEST_F(Tree, LinkedContentShowsItsMasterElsewhere)
{
    front->setFrame({ 20, 0, 50, 50 });
    back->setVisible(false);
    auto& copy = PKContent::make<PKContent>(root);
    copy.setLinkedMaster(front);
    copy.setFrame({ 100, 5, 1, 1 });
    // The copy is drawn at its own place, 10 + 100 and 10 + 5, but in the size of its master; its
    // own 1 x 1 does not count. Hit testing goes by the same area.
    EXPECT_THAT(drawn(root), ElementsAre("fillRect 110 15 50 50", "fillRect 30 10 50 50"));
    EXPECT_EQ(root.hitTest({ 150, 30 }), &copy);

    // While linked, the copy answers with its master's title and keeps its own underneath. Hiding
    // the copy hides the master.
    copy.setTitle("own");
    front->setTitle("shown");
    EXPECT_EQ(copy.title(), "shown");
    copy.setVisible(false);
    EXPECT_FALSE(front->isVisible());

    // The copy must notice that its master has gone, or it would keep a dangling pointer. It keeps
    // the size it had last and falls back to its own title.
    delete front;
    EXPECT_EQ(copy.linkedMaster(), nullptr);
    EXPECT_EQ(copy.frame(), PKRect(100, 5, 50, 50));
    EXPECT_EQ(copy.title(), "own");
}

TEST(Content, FitsItsChildrenAndItsTitle)
{
    PKContent content;
    content.setFrame({ 7, 7, 0, 0 });
    content.setSizingMode(SizingMode::FitToContent);
    content.layout();
    EXPECT_EQ(content.frame().size(), PKSize());

    PKContent& child = box(content, "", { 10, 5, 20, 10 });
    // The size reaches to the child's far edges: 10 + 20 and 5 + 10.
    content.layout();
    EXPECT_EQ(content.frame(), PKRect(7, 7, 30, 15)) << "the origin belongs to it";

    content.setInsets({ 1, 2, 3, 4 });
    content.setTitle("Power");
    content.layout();
    // Now the title decides: 5 characters are 40 x 16, and the insets add 1 + 3 across and 2 + 4
    // down.
    EXPECT_EQ(content.frame(), PKRect(7, 7, 44, 22));

    child.setFrame({ -10, 5, 20, 10 });
    content.layout();
    // The child sticks out by 10 to the left, which is added to the width: 44 + 10.
    EXPECT_EQ(content.frame().size(), PKSize(54, 22));
}

TEST(Content, MeasuresATextOnce)
{
    PKContent content;
    content.setTitle("measured once");
    const int before = RecordingDrawingContext::made;
    // Measuring needs a drawing context, so the number of contexts made tells how often it was
    // done. 13 characters give the 104.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(content.titleSize(unlimitedSize), PKRect(0, 0, 104, 16));
    EXPECT_EQ(RecordingDrawingContext::made, before + 1);
    content.setTextWrap(TextWrap::Words);
    // Another wrapping makes the kept size invalid. Within 70 only "measured" fits, 64 wide, and
    // "once" takes a second line.
    EXPECT_EQ(content.titleSize({ 70, missingFloat }), PKRect(0, 0, 64, 32));
}

TEST(Content, BoundsAreWhatItPaints)
{
    PKContent content;
    content.setFrame({ 100, 50, 200, 60 });
    content.setTitle("Power");
    content.setHorizontalAlignment(HorizontalAlignment::Right);
    content.setVerticalAlignment(VerticalAlignment::Middle);
    // Right: 100 + 200 - 40 = 260. Middle: 50 + (60 - 16) / 2 = 72.
    EXPECT_EQ(content.bounds(), PKRect(260, 72, 40, 16));
    content.setTitle("Power", 90);
    EXPECT_EQ(content.bounds(), PKRect(100, 50, 0, 0));
    box(content, "", { 5, 5, 100, 100 }).setTitle("ab");
    // The child counts with its title, 2 x 8 wide at 100 + 5 and 50 + 5, not with its frame of 100
    // x 100.
    EXPECT_EQ(content.bounds(), PKRect(105, 55, 16, 16));
}

namespace {
// Cells without insets, 8 per character and 16 high.
struct Table : testing::Test {
    // An empty text leaves its slot without a cell. The insets are cleared after the text is set,
    // since that is what makes the cell.
    void fill(int row, std::vector<std::string> texts)
    {
        for (size_t column = 0; column < texts.size(); ++column) {
            if (!texts[column].empty()) {
                table.setCellText(row, int(column), texts[column]);
                table.cell(row, int(column)).setInsets({});
            }
        }
    }
    PKRect place(int row, int column) { return table.cell(row, column).frame(); }
    PKTableContent table;
};
} // namespace

TEST_F(Table, ColumnsAreAsWideAsTheirWidestCell)
{
    fill(0, { "a", "bbb", "c" });
    fill(1, { "aaaa", "b" });
    fill(2, { "a", "", "c" });
    table.cell(1, 1).setHorizontalAlignment(HorizontalAlignment::Right);
    table.layout();
    // "aaaa" makes the first column 32 wide and "bbb" the second 24, so the third begins at 56.
    EXPECT_EQ(place(0, 1), PKRect(32, 0, 24, 16));
    EXPECT_EQ(place(0, 2), PKRect(56, 0, 8, 16));
    // Aligned to the right, "b" ends where its column does: 32 + 24 - 8 = 48.
    EXPECT_EQ(place(1, 1), PKRect(48, 16, 8, 16));
    EXPECT_EQ(place(2, 2), PKRect(32, 32, 8, 16)) << "an empty slot takes no room";
    EXPECT_EQ(table.frame(), PKRect(0, 0, 64, 48));

    table.setColumnWidth(1, 50);
    table.layout();
    // In the fixed width of 50 the 8 wide text has 42 before it.
    EXPECT_EQ(place(1, 1).x, 32 + 42);
}

TEST_F(Table, RightColumnsEndAtTheEdge)
{
    fill(0, { "name", "12", "34" });
    table.setColumnPlacement(1, ColumnPlacement::Right);
    table.setColumnPlacement(2, ColumnPlacement::Right);
    table.setFrame({ 0, 0, 300, 0 });
    table.layout();
    // The last column ends at 300 and the other one before it: 300 - 16 = 284, 284 - 16 = 268.
    EXPECT_EQ(place(0, 1).x, 268);
    EXPECT_EQ(place(0, 2).x, 284);
    table.setFrame({ 0, 0, 50, 0 });
    table.layout();
    EXPECT_EQ(place(0, 1).x, 32 + 2 * 8);
}

TEST_F(Table, TextsOfARowShareABaseline)
{
    fill(0, { "small", "LARGE" });
    table.cell(0, 1).setFont(PKApp::current()->font(200, false, false, false));
    table.layout();
    // The row is 32 high, and 12 is neither the middle (8) nor the bottom (16): the small text
    // sinks until its baseline meets that of the large one.
    EXPECT_EQ(place(0, 0).y, 12);
    EXPECT_EQ(place(0, 1), PKRect(40, 0, 80, 32));
    EXPECT_EQ(table.frame().height, 32);
}

TEST_F(Table, ForgetsCellsThatGo)
{
    fill(0, { "a", "b" });
    // A cell may be deleted directly. Its slot must become null, or the next layout would use a
    // dead cell.
    delete &table.cell(0, 0);
    table.layout();
    EXPECT_EQ(table.rows()[0][0], nullptr);

    auto& picture = table.setCellImage(0, 1, "PullDown");
    // The picture has replaced the text "b", and "a" is gone, so one child is left.
    EXPECT_EQ(table.children().size(), 1u);
    EXPECT_EQ(table.rows()[0][1], &picture);
    table.layout();
    // Aligning a column that is not there yet lengthens the row, from 2 slots to 4.
    table.alignColumnRight(3);
    EXPECT_EQ(table.rows()[0].size(), 4u);
}

TEST(Content, ChartThreadsBuildTreesOfTheirOwn)
{
    // No tree is shared between the threads, but all of them use the one app and its fonts, and
    // every second thread asks for the same font size.
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([i] {
            PKTableContent table;
            for (int row = 0; row < 100; ++row)
                table.setCellText(row, 0, "row " + std::to_string(row * (i + 1)));
            table.setColumnFont(0, PKApp::current()->font(float(101 + i % 2), true, false, false));
            table.refresh();
            table.layout();
            // 100 rows of 16 would make 1600, so these must be higher.
            EXPECT_GT(table.frame().height, 1600);
        });
    }
    for (auto& thread : threads)
        thread.join();
}

TEST(BevelContent, HasLinesAlongItsLongSides)
{
    PKBevelContent bar;
    bar.setFrame({ 0, 0, 100, 20 });
    // The lines come after the fill, which would cover them. The lower one is at 19, the last row
    // within a height of 20.
    EXPECT_THAT(drawn(bar), ElementsAre("fillRect 0 0 100 20", "drawLine 0 0 100 0", "drawLine 0 19 100 19"));
}
