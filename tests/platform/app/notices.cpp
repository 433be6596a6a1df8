/*
 * Checks that notices posted on another thread wait for the main thread's event loop, arrive in
 * order and take their object with them. `ListeningApp` writes down each as flags and text, with
 * "-" for no text, and `Counted` tallies deletions.
 */
#include "core/app/PKNotices.h"
#include "platform/app/PACoreApp.h"

#include <gtest/gtest.h>
#include <QTest>

namespace {

// Stands where the main window will be.
class ListeningApp : public PACoreApp {
public:
    // Done here, while `heard` and the override below still exist; in the base destructor both
    // would be gone.
    ~ListeningApp() override { endWork(); }

    std::vector<std::string> heard;

    void broadcastNotification(int flags, const PKObject* object) override
    {
        EXPECT_TRUE(isMainThread());
        auto* text = dynamic_cast<const PKStringObject*>(object);
        heard.push_back(std::to_string(flags) + ' ' + (text ? text->value : "-"));
    }
};

struct Counted : PKStringObject {
    explicit Counted(std::atomic<int>& deleted)
        : PKStringObject("counted")
        , deleted(deleted)
    {
    }
    ~Counted() override { ++deleted; }
    std::atomic<int>& deleted;
};

TEST(Notices, ArriveInOrderOnTheMainThreadAndOwnTheirObject)
{
    std::atomic<int> deleted { 0 };
    {
        ListeningApp app;
        std::thread([&] {
            app.postStringNotification(Notice::documentChanged, "a");
            app.postNotice(Notice::unitsOrWeekChanged);
            app.postNotification(1, std::make_unique<Counted>(deleted));
        }).join();
        // The thread has ended, but nothing arrives until the wait below runs the event loop.
        EXPECT_TRUE(app.heard.empty());
        EXPECT_TRUE(QTest::qWaitFor([&] { return app.heard.size() == 3; }));
        EXPECT_EQ(app.heard, (std::vector<std::string> { "32768 a", "16384 -", "1 counted" }));
        EXPECT_EQ(deleted, 1);

        app.postNotification(1, std::make_unique<Counted>(deleted));
    }
    EXPECT_EQ(deleted, 2); // the application went before it was delivered
}

} // namespace
