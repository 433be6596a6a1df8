#include "support/TestApp.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <QProcess>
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

} // namespace

TEST(KeepAwake, NestedThreadsHoldOneLock)
{
    QProcess bus;
    bus.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
    ASSERT_TRUE(bus.waitForReadyRead()) << "dbus-daemon is missing";
    const QByteArray address = bus.readLine().trimmed();
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", address);
    LoginManager manager;
    QDBusConnection server = QDBusConnection::connectToBus(address, "login");
    ASSERT_TRUE(server.registerService("org.freedesktop.login1"));
    server.registerVirtualObject("/org/freedesktop/login1", &manager);

    PACoreApp& app = *PACoreApp::current();
    EXPECT_EQ(app.keepAwake(true), 0);
    std::atomic<int> depth { 0 };
    std::thread job([&] { app.keepAwake(false), depth = app.keepAwake(false); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return depth == 2; }));
    job.join();
    EXPECT_EQ(manager.requests, 1);
    EXPECT_EQ(app.keepAwake(true), 1);
    EXPECT_FALSE(manager.isReleased());
    EXPECT_EQ(app.keepAwake(true), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return manager.isReleased(); }));

    bus.kill();
    bus.waitForFinished();
}
