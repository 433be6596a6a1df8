/*
 * Follows the text table that describes a page from its characters to finished widgets. The first
 * tests split lines into fields and parse or write rows, still in columns and rows. The BuiltPage
 * tests then hand tables to a real page and check the frames in pixels, the flags and the
 * captions. Widgets are reached by name, and their peers record what was set.
 */
#include "widgets/TestWindow.h"

#include "support/TestApp.h"
#include "widgets/dialogs/dialogWidgets.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/PKStaticWidget.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(LayoutTable, SplitsFields)
{
    // Blanks outside quotes vanish, even inside a field. An empty field counts in the middle but
    // not at the end, quoted or not. Between double quotes a doubled quote stands for one, and a
    // backslash yields the character after it, so \n becomes a plain n. A quote that does not open
    // the field is ordinary, as in 5" tall, and an unclosed one runs to the end of the line.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        { "a,,b", { "a", "", "b" } },
        { "a,b,", { "a", "b" } },
        { "a, \"\"", { "a" } },
        { " left | middle ,x", { "left|middle", "x" } },
        { "\"one, \"\"two\"\" \\n\\\\ three\" x", { "one, \"two\" n\\ threex" } },
        { "5\" tall", { "5\"tall" } },
        { "it's, 'so'", { "it's", "'so'" } },
        { "\"never closed, x", { "never closed, x" } },
    };
    for (const auto& [line, fields] : cases)
        EXPECT_EQ(splitQuotedFields(line), fields) << line;
}

TEST(LayoutTable, ReadsRows)
{
    // Here single quotes enclose a field as well, and it may then hold a line break and double
    // quotes. Numbers are read as far as they go: 12abc gives 12, abc gives 0 and -1e1 gives -10.
    // A ninth field is ignored. The empty line still makes an item, without a class, whereas the
    // final line break adds none.
    const auto items
        = parseLayoutTable("title, PKStaticWidget, 2.5, 12abc, abc, -1e1, left | middle, 'it''s\n"
                           "\"so\"', ignored\n\n"
                           "rule\n");
    ASSERT_EQ(items.size(), 3u);
    EXPECT_EQ(items[0].name, "title");
    EXPECT_EQ(items[0].className, "PKStaticWidget");
    EXPECT_EQ(items[0].place, PKRect(2.5f, 12, 0, -10));
    EXPECT_EQ(items[0].flags, "left|middle");
    EXPECT_EQ(items[0].caption, "it's\n\"so\"");
    EXPECT_EQ(items[1].className, "");
    EXPECT_EQ(items[2].name, "rule");
}

TEST(LayoutTable, RowsMadeFromDataReadBackInEveryLanguage)
{
    // German writes decimals with a comma, which would split 0.5 into two fields, so rows must be
    // written and read with a point. Where that locale is not available there is nothing to test.
    if (!inPlace("de_DE.UTF-8"))
        return;
    // Holds every character that could break a row: both kinds of quote, a backslash, a comma and
    // a line break, plus a letter outside ASCII.
    const std::string name = "5\" \\ 'Müller', Ann\n";
    const auto items
        = parseLayoutTable(layoutRow(name, "PKStaticWidget", { 1, 0.5f, 30, 1.25f }, "right", name)
            + layoutRow("next", "PKButtonWidget", {}));
    ASSERT_EQ(items.size(), 2u);
    EXPECT_EQ(items[0].name, name);
    EXPECT_EQ(items[0].caption, name);
    EXPECT_EQ(items[0].place, PKRect(1, 0.5f, 30, 1.25f));
    EXPECT_EQ(items[0].flags, "right");
    EXPECT_EQ(items[1].name, "next");
}

namespace {
// A character is 8 wide and a row 20 high.
struct BuiltPage : testing::Test {
    // May be called repeatedly in one test: each call adds another page to the same window and
    // returns that one.
    PKDialogPageBase& build(const std::string& table)
    {
        auto& page = window.make<PKDialogPageBase>("page", table);
        page.create();
        page.setVisible(true);
        return page;
    }
    // The name must be that of a direct child of the page with this kind of peer.
    template <class Peer> Peer& peer(PKDialogPageBase& page, std::string_view name)
    {
        return peerOf<Peer>(*page.childNamed(name));
    }
    TestWindow window;
};

// A class the tables do not know until a test registers it under a name of its own.
struct Marker : PKCustomWidget {
    explicit Marker(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
};
} // namespace

TEST_F(BuiltPage, SizesThePageWithEqualMargins)
{
    // An empty table still gives a page of 80 x 60. In the second, a starts at 5 x 8 = 40 and ends
    // at 520, so another 40 makes 560. b ends at 50 + 40 = 90, and the top margin of 20 makes 110.
    EXPECT_EQ(build("").frame(), PKRect(0, 0, 80, 60));
    EXPECT_EQ(build("a, PKStaticWidget, 5, 1, 60, 1\nb, PKStaticWidget, 5, 2.5, 10, 2").frame(),
        PKRect(0, 0, 560, 110));
}

TEST_F(BuiltPage, MakesEveryKindOfWidget)
{
    // Has to come before the pages are built, as the class is looked up by this name when a row
    // becomes a widget.
    registerDialogWidget<Marker>("PKMarker");
    // Every row asks for column 1, row 1, 10 columns and 2 rows, so 8, 20, 80 and 40. Widgets of
    // one fixed height take 23 instead of the 40.
    const std::pair<const char*, PKRect> cases[] = {
        { "PKButtonWidget", { 8, 20, 80, 40 } },
        { "PKSegmentedWidget", { 8, 20, 80, 23 } },
        { "PKSplitButtonWidget", { 8, 20, 80, 23 } },
        { "PKPullDownWidget", { 8, 20, 80, 23 } },
        { "PKComboWidget", { 8, 20, 80, 23 } },
        { "PKStaticTextFieldWidget", { 8, 20, 80, 23 } },
        { "PKStaticWidget", { 8, 20, 80, 40 } },
        { "PKGroupBoxWidget", { 8, 20, 80, 40 } },
        { "PKDateTimeWidget", { 8, 20, 80, 23 } },
        { "PKProgressWidget", { 8, 20, 80, 40 } },
        { "PKTextFieldWidget", { 8, 20, 80, 23 } },
        { "PKSecureTextWidget", { 8, 20, 80, 23 } },
        { "PKTokenFieldWidget", { 8, 20, 80, 40 } },
        { "PKTextEditWidget", { 8, 20, 80, 40 } },
        { "PKColorPickerWidget", { 8, 20, 80, 23 } },
        { "PKVirtualGridWidget", { 8, 20, 80, 40 } },
        { "PKGridWidget", { 8, 20, 80, 40 } },
        { "PKImageWidget", { 8, 20, 80, 40 } },
        { "PKSliderWidget", { 8, 20, 80, 23 } },
        { "PKMarker", { 8, 20, 80, 40 } },
    };
    for (const auto& [className, frame] : cases) {
        auto& page = build(layoutRow("it", className, { 1, 1, 10, 2 }));
        ASSERT_TRUE(page.childNamed("it")) << className;
        EXPECT_EQ(page.childNamed("it")->frame(), frame) << className;
        EXPECT_EQ(page.findItem("it")->frame, frame) << className;
    }
    // An unknown class leaves its item in the table without a widget, so callers of findItem must
    // expect a null one.
    auto& page = build("it, PKNobodysWidget, 1, 1, 10, 2");
    EXPECT_FALSE(page.childNamed("it"));
    EXPECT_FALSE(page.findItem("it")->widget);
}

TEST_F(BuiltPage, FlagsAndCaptionsSetTheWidgetsUp)
{
    // The captions mean different things: for a button with "image" the name of a picture, for a
    // menu pairs of value and title, for a combo plain entries, for a date its value.
    auto& page = build("check, PKButtonWidget, 1, 0, 10, 3, check, Automatic\n"
                       "sport, PKButtonWidget, 1, 1, 10, 3, image|nostandard, Bike\n"
                       "lost, PKButtonWidget, 1, 2, 10, 3, image|toggle, missing\n"
                       "menu, PKPullDownWidget, 1, 3, 10, 1, , a|A|b|B|c\n"
                       "combo, PKComboWidget, 1, 4, 10, 1, , one||two\n"
                       "label, PKStaticTextFieldWidget, 1, 5, 10, 1, right|bottom|center, Name\n"
                       "born, PKDateTimeWidget, 1, 6, 10, 1, date|time, 1945-06-17\n"
                       "when, PKDateTimeWidget, 1, 6, 10, 1\n"
                       "count, PKTextFieldWidget, 1, 7, 10, 1, disable|limit(50)|whole|decimal\n"
                       "notes, PKTextEditWidget, 1, 8, 10, 1, disable\n");

    EXPECT_EQ(peer<RecordingButtonPeer>(page, "check").buttonStyle(), ButtonStyle::Check);
    EXPECT_EQ(page.childNamed("check")->text(), "Automatic");
    EXPECT_EQ(page.childNamed("check")->frame().height, 23);
    // The picture was found, so its name is not shown as text. For "lost" there is none, and the
    // caption serves as text instead.
    EXPECT_EQ(page.childNamed("sport")->text(), "");
    EXPECT_EQ(page.childNamed("sport")->frame().height, 60);
    EXPECT_EQ(page.childNamed("lost")->text(), "missing");

    auto& menu = dynamic_cast<PKPullDownWidget&>(*page.childNamed("menu"));
    // Five words make two pairs, and the leftover "c" is dropped. The combo counts the empty entry
    // between the bars, hence three.
    EXPECT_EQ(menu.itemCount(), 2);
    EXPECT_EQ(menu.text(), "a");
    EXPECT_EQ(peer<RecordingComboPeer>(page, "combo").itemCount(), 3);

    const PKContent& label = *dynamic_cast<PKStaticWidget&>(*page.childNamed("label")).rootContent();
    EXPECT_EQ(label.title(), "Name");
    EXPECT_EQ(label.horizontalAlignment(), HorizontalAlignment::Center) << "the last word counts";

    EXPECT_EQ(page.dateForName("born"), PKDate(1945, 6, 17));
    // Filling in the birth date while building must not look like a change by the user.
    EXPECT_THAT(window.actions, ElementsAre("page initialupdate")) << "nobody has changed anything yet";
    EXPECT_EQ(peer<RecordingDateTimePeer>(page, "born").mode, 3);
    EXPECT_EQ(peer<RecordingDateTimePeer>(page, "when").mode, 1);

    auto& count = peer<RecordingTextFieldPeer>(page, "count");
    EXPECT_FALSE(count.isEnabled());
    EXPECT_EQ(count.lengthLimit(), 50);
    // Both "whole" and "decimal" are given, and the whole-number filter is the one in force.
    EXPECT_EQ(count.inputFilter(), InputFilter::Whole);
    EXPECT_FALSE(peer<RecordingTextEditPeer>(page, "notes").isEditable);
}

// A title takes 8 a character and 32 around it.
TEST_F(BuiltPage, SegmentsShareTheirRow)
{
    auto& page = build("units, PKSegmentedWidget, 0, 0, 40, 1, right, metric|km|english|miles|odd\n"
                       "none, PKSegmentedWidget, 0, 1, 40, 1, , odd\n");
    // "km" takes 48 and "miles" 72. The two overlap by one, which gives 119, and "right" moves
    // that to the end of the 320 wide row. The unpaired "odd" adds nothing.
    const float width = 2 * 8 + 32 + 5 * 8 + 32 - 1;
    EXPECT_EQ(page.childNamed("units")->frame(), PKRect(320 - width, 0, width, 23));
    EXPECT_TRUE(dynamic_cast<PKSegmentedWidget&>(*page.childNamed("none")).children().empty());

    auto& units = dynamic_cast<PKSegmentedWidget&>(*page.childNamed("units"));
    const auto frames = [&] {
        std::vector<PKRect> frames;
        // A hidden segment appears as an empty rectangle, so it cannot pass for a placed one.
        for (const PKWidgetBase* segment : units.children())
            frames.push_back(segment->isVisible() ? segment->frame() : PKRect());
        return frames;
    };
    EXPECT_THAT(frames(), ElementsAre(PKRect(0, 0, 48, 23), PKRect(47, 0, 72, 23)));
    // The extra 100 is split evenly, 50 to each segment, and the overlap of one stays: the second
    // starts at 98 - 1 = 97.
    units.setFrame({ 0, 0, width + 100, 23 });
    EXPECT_THAT(frames(), ElementsAre(PKRect(0, 0, 98, 23), PKRect(97, 0, 122, 23)));
}
