#include "platform/PrivateBus.h"
#include "support/TestApp.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <QTest>
#include <thread>

namespace {

// Answers like a login manager: with one end of a pipe, whose other end tells when it was closed.
class LoginManager : public QDBusVirtualObject {
public:
    int requests = 0;
    int pipeEnds[2] = { -1, -1 };

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override
    {
        if (message.member() != "Inhibit" || message.arguments().value(0) != "sleep")
            return false;
        ++requests;
        EXPECT_EQ(pipe2(pipeEnds, O_CLOEXEC | O_NONBLOCK), 0);
        QDBusUnixFileDescriptor lock;
        lock.giveFileDescriptor(pipeEnds[1]);
        return connection.send(message.createReply(QVariant::fromValue(lock)));
    }
    bool isReleased() const
    {
        char byte;
        return read(pipeEnds[0], &byte, 1) == 0;
    }
};

// Keeps requests like that of GNOME, for as long as who asked is there. It never answers: nobody may wait.
class SessionManager : public QDBusVirtualObject {
public:
    std::atomic<int> requests = 0;
    QString asker;

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection&) override
    {
        constexpr uint againstSleep = 4;
        EXPECT_EQ(message.member(), "Inhibit");
        EXPECT_EQ(message.signature(), "susu");
        EXPECT_EQ(message.arguments().value(3), againstSleep);
        asker = message.service();
        ++requests;
        return true;
    }
};

} // namespace

TEST(KeepAwake, NestedThreadsHoldOneLock)
{
    PrivateBus bus;
    LoginManager manager;
    SessionManager gnome;
    ASSERT_TRUE(bus.services.registerService("org.freedesktop.login1"));
    ASSERT_TRUE(bus.services.registerService("org.gnome.SessionManager"));
    bus.services.registerVirtualObject("/org/freedesktop/login1", &manager);
    bus.services.registerVirtualObject("/org/gnome/SessionManager", &gnome);

    PACoreApp& app = *PACoreApp::current();
    EXPECT_EQ(app.keepAwake(true), 0);
    std::atomic<int> depth { 0 };
    std::thread job([&] { app.keepAwake(false), depth = app.keepAwake(false); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return depth == 2; }));
    job.join();
    EXPECT_TRUE(QTest::qWaitFor([&] { return gnome.requests > 0; }));
    EXPECT_EQ(manager.requests, 1);
    EXPECT_EQ(gnome.requests, 1);
    const auto isGnomeAsked
        = [&] { return bus.services.interface()->isServiceRegistered(gnome.asker).value(); };
    EXPECT_EQ(app.keepAwake(true), 1);
    EXPECT_FALSE(manager.isReleased());
    EXPECT_TRUE(isGnomeAsked());
    EXPECT_EQ(app.keepAwake(true), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return manager.isReleased() && !isGnomeAsked(); }));
}
