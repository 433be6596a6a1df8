#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>
#include <QTest>

#include <thread>

namespace {
// Notes what its window hands on.
class NotingWidget : public PKCustomWidget {
public:
    explicit NotingWidget(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    bool mouseDown(PKPoint p, unsigned modifiers) override { return note("down", p, modifiers); }
    bool mouseUp(PKPoint p, unsigned modifiers) override { return note("up", p, modifiers); }
    bool mouseDoubleClick(PKPoint p, unsigned modifiers) override { return note("double", p, modifiers); }
    bool rightMouseDown(PKPoint p, unsigned modifiers) override { return note("right", p, modifiers); }
    bool mouseEnter(PKPoint p) override { return note("enter", p); }
    bool mouseMove(PKPoint p) override { return note("move", p); }
    bool mouseDrag(PKPoint p) override { return note("drag", p); }
    bool mouseExit() override { return note("exit", {}); }
    bool keyDown(std::string_view character) override { return note("key " + std::string(character)); }
    bool keyUp(std::string_view character) override { return note("key up " + std::string(character)); }

    std::vector<std::string> seen;

private:
    bool note(const std::string& text)
    {
        seen.push_back(text);
        return false;
    }
    bool note(std::string_view what, PKPoint p, unsigned modifiers = 0)
    {
        return note(formatString("%s %g %g %d", what, p.x, p.y, modifiers));
    }
};
} // namespace

TEST(CustomWindow, HandsOnMouseAndKeys)
{
    ShownWindow shown;
    auto& widget = shown.make<NotingWidget>("noting");
    widget.setFrame({ 10.5f, 20, 100.4f, 50 });
    EXPECT_EQ(widget.frame(), PKRect(11, 20, 100, 50));

    QWidget* const window = windowOf(widget);
    QTest::mouseMove(window, { 5, 6 });
    QTest::mouseMove(window, { 7, 8 });
    QTest::mousePress(window, Qt::LeftButton, Qt::ControlModifier | Qt::ShiftModifier, { 7, 8 });
    QTest::mouseRelease(window, Qt::LeftButton, {}, { 9, 8 });
    QTest::mouseClick(window, Qt::RightButton, {}, { 1, 1 });
    QTest::keyClick(window, 'a');
    QTest::mouseMove(windowOf(shown), { 300, 200 });
    const std::vector<std::string> expected { "enter 5 6 0", "move 7 8 0", "down 7 8 3", "up 9 8 0",
        "right 1 1 0", "key a", "key up a", "exit 0 0 0" };
    EXPECT_EQ(widget.seen, expected);
}
