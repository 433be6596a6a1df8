/*
 * Sends synthetic mouse and key events to buttons and the colour picker and checks their state,
 * focus, painted colours and the actions their window hears of. Tests put their widgets into a
 * ShownWindow of their own and read the action texts from its actions list. The app and its colour
 * scheme are shared between tests, so a change of scheme has to be taken back.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKColorPickerWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/PKButtonWidget.h"

#include <gtest/gtest.h>
#include <QColorDialog>
#include <QTest>

namespace {
struct Group : PKCustomWidget {
    explicit Group(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
};

PKButtonWidget& makeButton(PKCustomWidget& parent, std::string_view name, ButtonStyle style)
{
    // All buttons get the same place and overlap; that does no harm because click addresses the
    // button's own Qt widget. Height 0 lets the button take its natural height.
    auto& button = parent.make<PKButtonWidget>(name);
    button.nativeWidget()->setButtonStyle(style);
    button.setFrame({ 10, 10, 60, 0 });
    return button;
}

void click(const PKWidgetBase& widget)
{
    QTest::mouseClick(windowOf(widget), Qt::LeftButton);
}
} // namespace

TEST(Buttons, ChangeTheirStateBeforeTheySayClicked)
{
    ShownWindow window;
    auto& push = makeButton(window, "push", ButtonStyle::Push);
    auto& check = makeButton(window, "check", ButtonStyle::Check);
    auto& first = makeButton(window, "first", ButtonStyle::Radio);
    auto& second = makeButton(window, "second", ButtonStyle::Radio);
    auto& group = window.make<Group>("group");
    // A radio button under another parent: its digit stays 1 in every row, as radio buttons switch
    // off only their siblings.
    auto& other = makeButton(group, "other", ButtonStyle::Radio);
    other.nativeWidget()->setChecked(true);
    const auto states = [&] {
        std::string states;
        for (const PKButtonWidget* button : { &push, &check, &first, &second, &other })
            states += button->isChecked() ? '1' : '0';
        return states;
    };
    // The rows build on each other. Digits stand for push, check, first, second, other; the second
    // click on check clears it, while the second click on a radio button leaves it on.
    const std::pair<PKButtonWidget*, const char*> clicks[] = {
        { &push, "00001" },
        { &check, "01001" },
        { &check, "00001" },
        { &first, "00101" },
        { &second, "00011" },
        { &second, "00011" },
    };
    for (const auto& [button, expected] : clicks) {
        window.actions.clear();
        click(*button);
        EXPECT_EQ(window.actions, std::vector { button->name() + " clicked" });
        EXPECT_EQ(states(), expected) << button->name();
    }
}

TEST(Buttons, MayBeDeletedByTheirClick)
{
    struct Window : ShownWindow {
        bool sendAction(std::string_view, std::string_view, std::string_view) override
        {
            // Runs inside the button's own click, so the button is gone when this call returns to
            // it.
            deleteChildren();
            return true;
        }
    } window;
    click(makeButton(window, "check", ButtonStyle::Check));
    EXPECT_TRUE(window.children().empty());
}

TEST(Buttons, KeepTheFocusFromTheArrowKeys)
{
    ShownWindow window;
    auto& check = makeButton(window, "check", ButtonStyle::Check);
    // A neighbour that could take the focus; without it the arrow keys would have nowhere to move
    // it.
    window.make<PKTextFieldWidget>("field").setFrame({ 10, 50, 60, 0 });
    click(check);
    for (const Qt::Key key : { Qt::Key_Down, Qt::Key_Right, Qt::Key_Up, Qt::Key_Left }) {
        QTest::keyClick(windowOf(check)->window()->focusWidget(), key);
        EXPECT_EQ(windowOf(check)->window()->focusWidget(), windowOf(check));
    }
}

TEST(Buttons, TintTheirPictureAnewWithTheColors)
{
    PKApp& app = *PKApp::current();
    ShownWindow window;
    auto& button = window.make<PKButtonWidget>("add");
    EXPECT_FALSE(button.setImage("none"));
    ASSERT_TRUE(button.setImage("gridadd"));
    button.setFrame({ 10, 10, 40, 40 });
    const PKPoint middle { 20, 20 };
    EXPECT_EQ(colorAt(button, middle), "#cccccc");
    app.loadColorScheme(1);
    button.refresh();
    EXPECT_EQ(colorAt(button, middle), "#444444");
    // Disabling is then measured under scheme 0, which also stays for later tests.
    app.loadColorScheme(0);
    button.refresh();
    button.setEnabled(false);
    EXPECT_EQ(colorAt(button, middle), "#707173");

    button.setFrame({ 10, 10, 40, 0 });
    EXPECT_EQ(button.frame().height, 23);
}

TEST(ColorPicker, TakesTheColorOfItsDialog)
{
    ShownWindow window;
    auto& picker = window.make<PKColorPickerWidget>("color");
    picker.nativeWidget()->setColor(PKColor(1, 0, 0, 1));
    picker.setFrame({ 10, 10, 60, 200 });
    EXPECT_EQ(picker.frame(), PKRect(10, 10, 60, 23));
    // Rejecting comes first: once blue is accepted, the dialog would no longer open with red.
    for (const bool accepted : { false, true }) {
        click(picker);
        auto* const dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        EXPECT_EQ(dialog->currentColor(), QColor(Qt::red));
        dialog->setCurrentColor(Qt::blue);
        accepted ? dialog->accept() : dialog->reject();
        // The bool is the count of copies: none after reject, one after accept.
        EXPECT_EQ(window.actions, std::vector<std::string>(accepted, "color changed"));
        EXPECT_EQ(colorAt(picker, { 30, 11 }), accepted ? "#0000ff" : "#ff0000");
    }
}
