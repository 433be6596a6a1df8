#pragma once

#include <gtest/gtest.h>

#include <QDBusConnection>
#include <QProcess>

// A D-Bus of a test's own, on which it stands in for services. It is the session's and the system's for all
// that connects later in this process.
class PrivateBus {
    QProcess _daemon;

public:
    PrivateBus()
        : services(start())
    {
    }
    ~PrivateBus()
    {
        _daemon.kill();
        _daemon.waitForFinished();
    }

    QDBusConnection services;

private:
    // Starts the daemon before anything connects, which takes a thread: the thread sanitizer refuses new ones
    // after a fork beside others.
    QDBusConnection start()
    {
        _daemon.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
        EXPECT_TRUE(_daemon.waitForReadyRead()) << "dbus-daemon is missing";
        const QByteArray address = _daemon.readLine().trimmed();
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        qputenv("DBUS_SYSTEM_BUS_ADDRESS", address);
        return QDBusConnection::connectToBus(address, "services");
    }
};
