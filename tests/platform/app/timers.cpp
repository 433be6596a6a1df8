#include "platform/app/PACoreApp.h"

#include <gtest/gtest.h>
#include <QTest>

namespace {

class Clock : public PKActionTarget {
public:
    using PKActionTarget::PKActionTarget;
    std::vector<std::string> actions;
    std::function<void()> onAction;

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        actions.push_back(std::string(sender) + ' ' + std::string(action) + std::string(argument));
        if (onAction)
            onAction();
        return true;
    }
};

class Timers : public testing::Test {
protected:
    PACoreApp& app = *PACoreApp::current();
    Clock first { "first" };
    Clock second { "second" };
};

TEST_F(Timers, OneTimerPerNameAimedAtTheLatestTarget)
{
    app.startTimer("sync", first, 0.02f, false);
    app.startTimer("sync", second, 0.02f, false);
    app.stopTimer("sync", &first);
    QTest::qWait(100);
    EXPECT_TRUE(first.actions.empty());
    EXPECT_EQ(second.actions, std::vector<std::string> { "second sync" });

    app.startTimer("sync", first, 0.02f, false);
    app.stopTimer("sync");
    QTest::qWait(60);
    EXPECT_TRUE(first.actions.empty());
}

TEST_F(Timers, RepeatUntilStoppedAndStartAgainFromTheirOwnAction)
{
    second.onAction = [&] {
        if (second.actions.size() < 3)
            app.startTimer("again", second, 0, false);
    };
    app.startTimer("tick", first, 0.005f, true);
    app.startTimer("again", second, 0, false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return first.actions.size() >= 5 && second.actions.size() == 3; }));
    app.stopTimer("tick", &first);
    first.actions.clear();
    QTest::qWait(30);
    EXPECT_TRUE(first.actions.empty());
    EXPECT_EQ(second.actions.size(), 3u);
}

TEST_F(Timers, GoWithTheirTargetOnAnyThread)
{
    std::optional<Clock> target(std::in_place, "short-lived");
    app.startTimer("one", *target, 0.001f, true);
    app.startTimer("two", *target, 0.02f, false);
    app.startTimer("later", first, 0.05f, false);
    // The one that takes its place at the same address would get the timers that were left.
    std::thread([&] { target.reset(); }).join();
    target.emplace("successor");
    ASSERT_TRUE(QTest::qWaitFor([&] { return !first.actions.empty(); }));
    EXPECT_TRUE(target->actions.empty());
}

} // namespace
