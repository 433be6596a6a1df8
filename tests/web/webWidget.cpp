#include "support/TestWindowApp.h"
#include "widgets/PKNativeWidgets.h"

#include <gtest/gtest.h>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

namespace {
// Answers every request with the same page and notes what was asked for.
class Server : public QTcpServer {
public:
    Server()
    {
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* const socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                paths += socket->readAll().split(' ').value(1) + ' ';
                socket->write("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n" + page);
                socket->disconnectFromHost();
            });
        });
    }
    QByteArray address(const char* path) const
    {
        return "http://127.0.0.1:" + QByteArray::number(serverPort()) + path;
    }
    bool wasAsked(const char* path) const
    {
        return QTest::qWaitFor([&] { return paths.contains(path); }, 20000);
    }
    QByteArray page;
    QByteArray paths;
};

class WebWidget : public PKWidgetBase {
public:
    explicit WebWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeWebWidget", parent)
    {
        setFrame({ 0, 0, 400, 300 });
    }
    PKNativeWebWidget& peer() { return dynamic_cast<PKNativeWebWidget&>(*nativeWidget()); }
};
} // namespace

TEST(Web, ShowsPagesAndTextsButNoFiles)
{
    Server server;
    ShownWindow window;
    auto& web = window.make<WebWidget>("web");
    web.peer().loadUrl("file:///etc/hostname");
    EXPECT_TRUE(static_cast<QWidget*>(web.peer().window())->findChildren<QWidget*>().isEmpty());

    server.page = "<img src=picture><script>location = 'file:///etc/hostname'</script>"
                  "<script>setTimeout(() => fetch('/still-here'), 100)</script>";
    web.peer().loadUrl(server.address("/first").toStdString());
    EXPECT_TRUE(server.wasAsked("/first"));
    EXPECT_TRUE(server.wasAsked("/picture"));
    EXPECT_TRUE(server.wasAsked("/still-here"));
    for (const char* path : { "/text", "/again" }) {
        web.peer().loadHTML("<img src='" + server.address(path).toStdString() + "'>");
        EXPECT_TRUE(server.wasAsked(path));
    }

    window.deleteChild(web);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // before the browser ends
}
