/*
 * Answers what the program asks of the system: random numbers, identifiers, digests, proxies and
 * the kernel version. Only the random generator keeps state between calls.
 */
#include "platform/app/PACoreApp.h"

#include <mutex>
#include <QCryptographicHash>
#include <QNetworkProxyFactory>
#include <QUrl>
#include <QUuid>
#include <random>
#include <sys/utsname.h>

int PACoreApp::rand() const
{
    static std::mutex mutex;
    static std::mt19937 generator { std::random_device()() };
    std::lock_guard lock(mutex);
    // Dropping one of the 32 bits keeps the result between 0 and 2147483647, never negative.
    return int(generator() >> 1);
}

std::string PACoreApp::newUUID() const
{
    return QUuid::createUuid().toString(QUuid::Id128).toStdString();
}

std::string PACoreApp::digest(std::string_view bytes) const
{
    // The result is the 16 raw bytes, not hex digits, so it may contain zero bytes.
    return QCryptographicHash::hash(
        QByteArrayView(bytes.data(), qsizetype(bytes.size())), QCryptographicHash::Md5)
        .toStdString();
}

PKProxySettings PACoreApp::proxySettings() const
{
    // Asks about a host that no system exempts from the proxy: that gives the user's general choice.
    const auto serverFor = [](const char* address) {
        PKProxySettings::Server server;
        // The first HTTP proxy in the list wins; without one, the server keeps its defaults.
        for (const QNetworkProxy& proxy :
            QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(QUrl(address))))
            if (proxy.type() == QNetworkProxy::HttpProxy && !server.enabled)
                server = { true, proxy.hostName().toStdString(), proxy.port() };
        return server;
    };
    return { serverFor("http://example.com"), serverFor("https://example.com") };
}

std::string PACoreApp::systemVersion() const
{
    utsname system;
    if (uname(&system) != 0)
        return {};
    int major = 0, minor = 0;
    // A release "6.8.0-45-generic" gives "LINUX 6.8". A number that cannot be read stays 0.
    std::sscanf(system.release, "%d.%d", &major, &minor);
    return formatString("LINUX %d.%d", major, minor);
}
