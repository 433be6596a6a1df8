/*
 * Checks single entry and display widgets outside any page. Values are set in code or played in
 * through recording peers, and the window collects the actions that reach it as text of sender,
 * action and argument. Most tests compare that whole list, so a surplus action fails them just as
 * a missing one does. Colors and frames are read back from peers, contents or a recording drawing
 * context.
 */
#include "widgets/TestWindow.h"

#include "support/RecordingDrawing.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"
#include "widgets/PKGroupBoxWidget.h"
#include "widgets/PKStaticWidget.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Entry, RaisesActionsOnlyForAnotherValue)
{
    TestWindow window;
    auto& field = window.make<PKTextFieldWidget>("field");
    auto& combo = window.make<PKComboWidget>("combo");
    auto& menu = window.make<PKPullDownWidget>("menu");
    menu.addItem("a", "A");
    menu.addItem("b", "B");
    // The second round repeats the same values and must add nothing. "c" is no item of the menu,
    // so the choice stays at "b" and setting "b" again is no change either.
    for (int times = 0; times < 2; ++times) {
        field.setText("x");
        combo.setText("y");
        menu.setText("b");
        menu.setText("c");
    }
    EXPECT_THAT(window.actions,
        ElementsAre("field changed x", "combo changed y", "combo completed y", "menu changed b"));
}

TEST(Entry, TokensAreSorted)
{
    TestWindow window;
    auto& tags = window.make<PKTokenFieldWidget>("tags");
    // Set on the native side, as if entered there. The widget's text joins the sorted tokens with
    // tabs.
    tags.nativeWidget()->setTokens({ "beta", "Alpha" });
    EXPECT_EQ(tags.text(), "Alpha\tbeta");
}

TEST(Entry, KeepsTheColorsOfItsUser)
{
    TestWindow window;
    auto& combo = window.make<PKComboWidget>("combo");
    combo.setTextColor(PKColor::fromHex("#123456"));
    // Refreshing sets the peer's colors again and must keep the one chosen here, while the
    // background stays white.
    combo.refresh();
    const auto& peer = peerOf<RecordingComboPeer>(combo);
    EXPECT_TRUE(peer.textColor.compareObjects(PKColor::fromHex("#123456")));
    EXPECT_TRUE(peer.backgroundColor.compareObjects(PKColor(1, 1, 1, 1)));
}

TEST(Segments, ReportANewChoiceOnce)
{
    TestWindow window;
    auto& units = window.make<PKSegmentedWidget>("units");
    units.addSegment("metric", "km");
    // A segment added later takes over the disabled state of the whole.
    units.setEnabled(false);
    units.addSegment("english", "miles");
    EXPECT_FALSE(units.childNamed("english")->isEnabled());

    const auto click = [&](const char* name) {
        peerOf<RecordingButtonPeer>(*units.childNamed(name)).click();
        return dynamic_cast<PKButtonWidget&>(*units.childNamed(name)).isChecked();
    };
    EXPECT_TRUE(click("english"));
    EXPECT_TRUE(click("english")) << "one is always chosen";
    EXPECT_TRUE(click("metric"));
    EXPECT_FALSE(dynamic_cast<PKButtonWidget&>(*units.childNamed("english")).isChecked());
    // "metric" is already chosen, so this reports nothing. The unknown name that follows returns
    // false, yet is still reported as a change.
    units.setText("metric");
    EXPECT_FALSE(units.selectSegment("nautical"));
    EXPECT_THAT(window.actions,
        ElementsAre("units changed english", "units changed metric", "units changed nautical"));
}

TEST(Static, FitsItsPictureAndReportsClicks)
{
    TestWindow window;
    auto& photo = window.make<PKStaticWidget>("photo");
    photo.setFrame({ 0, 0, 100, 100 });
    photo.setImageNamed("Ann", {}); // twice as wide as high
    // At 2 to 1 the full width of 100 allows a height of 50, and the remaining 50 is split above
    // and below, so the top is 25.
    EXPECT_EQ(photo.rootContent()->children()[0]->frame(), PKRect(0, 25, 100, 50));
    photo.mouseDown({ 1, 1 }, Modifier::control);
    photo.mouseDoubleClick({ 1, 1 }, 0);
    // Once hidden, the widget reports no click, so the list ends with the double click.
    photo.setVisible(false);
    photo.mouseDown({ 1, 1 }, 0);
    EXPECT_THAT(window.actions, ElementsAre("photo clicked 2", "photo doubleclicked 0"));
}

TEST(Static, ShowsItsState)
{
    PKApp::current()->loadColorScheme(0);
    TestWindow window;
    auto& label = window.make<PKStaticTextFieldWidget>("label");
    label.setText("Name");
    label.setFrame({ 0, 0, 100, 20 });
    // Paints anew on each call, so it shows the color of the present state.
    const auto color = [&] {
        RecordingDrawingContext context({ 0, 0, 400, 300 });
        label.paint(context);
        return context.textColor;
    };
    const auto expectColor = [&](int index) {
        EXPECT_TRUE(color().compareObjects(PKApp::current()->paletteColor(index))) << index;
    };
    expectColor(0);
    label.setValid(false);
    expectColor(6);
    // Still invalid at this point: being disabled takes precedence, so the color is 4 and not 6.
    label.setEnabled(false);
    expectColor(4);
    label.setEnabled(true);
    label.setValid(true);
    expectColor(0);
}

TEST(GroupBox, IsClickedOnItsTitles)
{
    TestWindow window;
    auto& box = window.make<PKGroupBoxWidget>("group");
    box.setFrame({ 0, 0, 300, 100 });
    box.setTitle(0, "Devices");
    box.setTitle(1, "12");
    box.setImage(2, "PullDown");
    const PKContent& titles = *box.rootContent()->children()[0];
    // The picture is as high as a line, with one and a half characters on each side.
    EXPECT_EQ(titles.frame().size(), PKSize(7 * 8 + 2 * 8 + 32 + 24, 16));

    box.mouseDown({ 5, 5 }, 0);
    // With Shift held the click is not reported, nor is the next one, whose y of 50 lies below the
    // 16 high titles.
    box.mouseDown({ 5, 5 }, Modifier::shift);
    box.mouseDown({ 5, 50 }, 0);
    EXPECT_THAT(window.actions, ElementsAre("group clicked"));
    // Column 3 has no title, and the width is negative. The call must leave the existing titles as
    // they are.
    box.setColumnWidth(3, -5);
    EXPECT_EQ(box.title(0), "Devices");
}
