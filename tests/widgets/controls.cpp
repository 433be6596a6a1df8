/*
 * Tries out buttons, menus, the splitter and the grid on recording peers in place of native
 * controls. A test clicks a peer or calls a mouse method, the widget turns this into a named
 * action, and the action climbs to the TestWindow, whose list is compared with what is expected.
 * The list keeps growing, so some tests clear it just before the step they judge. Sizes follow
 * from 8 per character, lines of 16 and pictures of 32 x 16.
 */
#include "widgets/TestWindow.h"

#include "support/TestApp.h"
#include "support/TestDocuments.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKSplitButtonWidget.h"
#include "widgets/PKSplitterWidget.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Button, FitsItsTitleOrPicture)
{
    TestWindow window;
    auto& button = window.make<PKButtonWidget>("go");
    button.setFrame({ 5, 6, 1, 1 });
    button.setImage("Open");
    button.sizeToFit(20);
    EXPECT_EQ(button.frame(), PKRect(5, 6, 40, 20));
    button.setText("Start");
    button.sizeToFit(24);
    EXPECT_EQ(button.frame(), PKRect(5, 6, 5 * 8 + 2 * 16, 24));
    // A height of 0 means to keep the present one.
    button.sizeToFit(0);
    EXPECT_EQ(button.frame().height, 24);
}

TEST(Button, RadioButtonsOfOneParentExcludeEachOther)
{
    TestWindow window;
    TestWindow otherWindow;
    PKButtonWidget* const buttons[] = { &window.make<PKButtonWidget>("a"), &window.make<PKButtonWidget>("b"),
        &otherWindow.make<PKButtonWidget>("c") };
    for (auto* button : buttons) {
        button->nativeWidget()->setButtonStyle(ButtonStyle::Radio);
        // Clicked in turn: "b" must release "a", while "c" belongs to another parent and leaves
        // "b" alone. Being released is no click, so "a" reports nothing more.
        button->nativeWidget()->sendClicked();
    }
    EXPECT_FALSE(buttons[0]->isChecked());
    EXPECT_TRUE(buttons[1]->isChecked());
    EXPECT_TRUE(buttons[2]->isChecked());
    EXPECT_THAT(window.actions, ElementsAre("a clicked", "b clicked"));
}

TEST(SplitButton, SpeaksForBothItsParts)
{
    TestWindow window;
    auto& button = window.make<PKSplitButtonWidget>("chart");
    // The parts are placed within the button, so its own x of 10 does not show in their frames.
    // They leave an edge of 1 on either side: 62 + 37 = 99 of 100.
    button.setSize({ 10, 0, 100, 30 });
    // The arrow's picture is as high as a line: 32 x 16.
    EXPECT_EQ(button.primary().frame(), PKRect(1, 1, 61, 28));
    EXPECT_EQ(button.secondary().frame(), PKRect(62, 1, 37, 28));
    EXPECT_EQ(button.arrowFrame().x, 72);

    // The arrow's part stays hidden until the pointer enters the button.
    EXPECT_FALSE(button.secondary().isVisible());
    button.mouseEnter({});
    EXPECT_TRUE(button.secondary().isVisible());
    button.primary().nativeWidget()->sendClicked();
    button.secondary().nativeWidget()->sendClicked();
    // Clicks on the parts arrive under the name of the whole button; the action alone tells which
    // part it was.
    EXPECT_THAT(window.actions, ElementsAre("chart clicked", "chart altclicked"));
}

TEST(Menu, ChoiceGoesToTheWidgetThatOpenedItIfItStillLives)
{
    TestWindow window;
    auto& button = window.make<PKButtonWidget>("more");
    button.nativeWidget()->setButtonStyle(ButtonStyle::Toggle);
    PKPopupMenu menu("chartmenu");
    menu.addItem("open", "Open");
    menu.addSeparator();
    // Groups have an empty key here. The separator counts as an item, which is why the choice
    // below finds this one at index 2.
    PKMenuItem sports { "", "Sport", 0, {} };
    sports.addSubItem("", "Cycling").addSubItem("road", "Road");
    menu.addItem(sports);

    button.nativeWidget()->sendClicked();
    // Plays the user: popup() hands it the items and takes the key it returns as the choice.
    RecordingPopupMenu::choose
        = [](const std::vector<PKMenuItem>& items) { return items[2].subItems[0].subItems[0].key; };
    menu.popup(button, {});
    EXPECT_THAT(window.actions, ElementsAre("more clicked", "chartmenu clicked road"));
    // The click had switched the toggle on. It must come off again when its menu closes.
    EXPECT_FALSE(button.isChecked());

    // A choice serves for one popup, so this one ends without a key and sends no action.
    menu.popup(button, {}); // dismissed
    // The button that opened the menu is deleted while the menu is open. The choice must then be
    // dropped rather than sent through a dead widget, so the list stays at two actions.
    RecordingPopupMenu::choose = [&](const auto&) {
        window.deleteChildren();
        return "open";
    };
    menu.popup(button, {});
    EXPECT_EQ(window.actions.size(), 2u);
}

TEST(Menubar, MenusComeFromWhoeverOwnsTheBar)
{
    // The bar holds no menus of its own. When asked for one it raises "tabmenu" with the tab's
    // key, and the handler must hand the menu over with setPendingMenu() before it returns.
    struct View : TestWindow {
        bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
        {
            if (action == "tabmenu" && argument == "power")
                static_cast<PKMenubarWidget*>(childNamed(sender))->setPendingMenu(&menu);
            return TestWindow::sendAction(sender, action, argument);
        }
        PKPopupMenu menu;
    } view;
    auto& bar = view.make<PKMenubarWidget>("tabs");
    EXPECT_EQ(bar.tabMenu("power"), &view.menu);
    // Nobody answers for this tab. The menu handed over for "power" must not be used a second
    // time.
    EXPECT_EQ(bar.tabMenu("pace"), nullptr);
    EXPECT_EQ(bar.buttonMenu(), nullptr);
    EXPECT_EQ(bar.indexOfKey("power"), -1);
}

TEST(Splitter, ReportsWhereItWasDraggedTo)
{
    struct Panes : TestWindow {
        void splitterMoved(float position) override { positions.push_back(position); }
        std::vector<float> positions;
    } panes;
    auto& splitter = panes.make<PKSplitterWidget>("splitter");
    splitter.setFrame({ 200, 0, 4, 300 });
    splitter.mouseDown({ 2, 150 }, 0);
    splitter.mouseDrag({ 12, 150 });
    EXPECT_TRUE(panes.positions.empty()) << "there is nothing to see without a home document";

    TestHome home;
    // From here on drags are reported: 200 + 12 - 2 = 210, the old place plus the way from the
    // point where the button was pressed.
    PKApp::current()->setHomeDocument(&home, "test");
    splitter.mouseDrag({ 12, 150 });
    // Wider than high, the splitter now moves up and down: 100 + 145.4 - 150 = 95.4, reported as
    // 95.
    splitter.setFrame({ 0, 100, 300, 6 });
    splitter.mouseDrag({ 12, 145.4f });
    splitter.mouseUp({ 12, 145 }, 0);
    // The app must let go of the document before it ends with this test.
    PKApp::current()->setHomeDocument(nullptr, {});
    EXPECT_THAT(panes.positions, ElementsAre(210, 95));

    // The grabber's picture is 32 x 16.
    EXPECT_EQ(splitter.rootContent()->children()[0]->frame(), PKRect(147, 2, 6, 3));
}

namespace {
// A list of two text columns. Its height of 126 leaves 100 for the rows once there is a button
// bar.
struct Grid : testing::Test {
    Grid()
    {
        grid.addColumn("name", ColumnKind::Text, "Name", 10);
        grid.addColumn("sport", ColumnKind::Text, "Sport", 5);
        grid.setFrame({ 0, 0, 200, 126 });
    }
    RecordingGridPeer& peer() { return peerOf<RecordingGridPeer>(grid); }

    TestWindow window;
    PKGridWidget& grid = window.make<PKGridWidget>("list");
};
} // namespace

TEST_F(Grid, ButtonsSpeakForTheSelectedRow)
{
    grid.enableGridButton("gridadd", true);
    grid.enableGridButton("griddelete", false);
    auto& remove = dynamic_cast<PKButtonWidget&>(*window.childNamed("griddelete"));
    EXPECT_FALSE(remove.isEnabled());
    EXPECT_EQ(peer().frame(), PKRect(0, 0, 200, 100)) << "the bar takes 26";
    // It comes after a margin of 12, the first button's 50 and a gap of 5, and one below the rows.
    EXPECT_EQ(remove.frame(), PKRect(12 + 50 + 5, 101, 50, 25));

    // There are no rows yet, so the click has to do without a selected one.
    remove.nativeWidget()->sendClicked();
    for (const char* tag : { "a", "b", "c" })
        grid.addRow(tag);
    grid.selectRow(2, false);
    window.actions.clear();
    remove.nativeWidget()->sendClicked();
    // TestWindow notes an action after it has been handled. The grid's report with the row's tag,
    // raised meanwhile, therefore comes before the click.
    EXPECT_THAT(window.actions, ElementsAre("list griddelete c", "griddelete clicked"));

    window.actions.clear();
    // The second argument decides whether the selection is reported, so two calls give one action.
    grid.selectRow(2, false);
    grid.selectRow(2, true);
    EXPECT_THAT(window.actions, ElementsAre("list changed c"));

    grid.setFrame({ 0, 0, 200, 20 });
    // Lower than the bar's 26, the grid gives its whole height to the rows instead of leaving them
    // less than nothing.
    EXPECT_EQ(peer().frame().height, 20);

    // Buttons enabled while the grid is hidden must stay hidden with it, both the one that was
    // there and the new one.
    grid.setVisible(false);
    grid.enableGridButton("gridadd", true);
    grid.enableGridButton("gridup", true);
    for (const char* part : { "gridbar", "gridadd", "gridup" })
        EXPECT_FALSE(window.childNamed(part)->isVisible()) << part;
}

TEST_F(Grid, CopiesAllRowsWithPlainNumbers)
{
    // Without rows the heading line is still copied.
    grid.copySelection();
    EXPECT_EQ(TestApp::copiedText(), "Name\tSport\n");
    // Setting a cell does not make its row; it fails until addRow() has.
    EXPECT_FALSE(grid.setCellText(0, "name", "Ann"));
    grid.setCellText(grid.addRow("1"), "name", "Ann");
    grid.setCellText(grid.addRow("2"), "sport", "1,234");
    grid.copySelection();
    // An empty cell keeps its tab, so that columns stay in line, and "1,234" loses its comma to be
    // read as a number elsewhere.
    EXPECT_EQ(TestApp::copiedText(), "Name\tSport\nAnn\t\n\t1234\n");
}

TEST_F(Grid, KeepsItsPlaceWhileItsRowsAreListedAnew)
{
    // Goes past the grid to its source, as a refresh does, and tells the grid once at the end.
    const auto list = [this] {
        grid.dataSource()->removeAllRows();
        for (int row = 0; row < 5000; ++row)
            grid.dataSource()->addRow(std::to_string(row));
        grid.reloadData();
    };
    list();
    grid.selectRow(4000, false);
    peer().setScrollOffset({ 0, 64000 });
    window.actions.clear();
    peer().calls.clear();
    // The same rows again: scroll offset and selection must survive, no change is reported, and
    // the peer hears of the new count once instead of row by row.
    list();
    EXPECT_EQ(peer().scrollOffset(), PKPoint(0, 64000));
    EXPECT_EQ(grid.selectedRow(), 4000);
    EXPECT_TRUE(window.actions.empty());
    EXPECT_THAT(peer().calls, ElementsAre("setRowCount 5000", "reloadData"));
}

TEST_F(Grid, ReportsEditsThatItsSourceAccepts)
{
    // A source that takes edits in one column and refuses them in the others.
    struct Source : PKGridDefaultDataSource {
        bool setCellValue(int row, std::string_view column, std::string_view text) override
        {
            return column == "name" && setCellText(row, column, text);
        }
    };
    grid.setDataSource(std::make_unique<Source>());
    grid.addRow("1");
    window.actions.clear();
    EXPECT_TRUE(grid.setCellValue(0, "name", "Ann"));
    EXPECT_FALSE(grid.setCellValue(0, "sport", "Run"));
    // Only the accepted edit is reported; the refused one just returns false.
    EXPECT_THAT(window.actions, ElementsAre("list completed"));

    // Without a source the grid must answer as an empty one.
    grid.setDataSource(nullptr);
    EXPECT_EQ(grid.cellText(0, "name"), "");
    EXPECT_EQ(grid.shownRowCount(), 0);
}
