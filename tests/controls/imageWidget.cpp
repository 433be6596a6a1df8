/*
 * Checks the avatar widget: the address it builds from an email, how it paints a picture, and how
 * it fetches one over HTTPS. For the fetch, a small TLS server runs in the same process and event
 * loop as the widget, so neither side moves on unless the test lets events run. The avatar address
 * and the default TLS configuration belong to the whole process, so the server must exist before
 * the widget asks, and tests clear the address when they end.
 */
#include "platform/controls/PANativeImageWidget.h"
#include "platform/qtTexts.h"
#include "support/TestWindowApp.h"

#include <gtest/gtest.h>
#include <QBuffer>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QTcpSocket>
#include <QTest>

namespace {
// Sends one body to whoever asks, over a connection that this process trusts.
class PictureServer {
public:
    // Makes a key and certificate for localhost, gives them to the server, and adds the
    // certificate to the authorities that later client connections accept. Both files are read
    // before the constructor ends, so their folder need not outlive it.
    explicit PictureServer(QByteArray body)
    {
        const TestFolder folder;
        const QString key = toQString(folder / "key.pem");
        const QString certificate = toQString(folder / "certificate.pem");
        // Not as a QProcess: it misleads the thread sanitizer (see inPlace).
        const QString command
            = QString("openssl req -x509 -newkey rsa:2048 -nodes -batch -days 2 -subj /CN=localhost"
                      " -addext subjectAltName=DNS:localhost -keyout '%1' -out '%2' 2>&1")
                  .arg(key, certificate);
        EXPECT_EQ(std::system(qPrintable(command)), 0);
        QFile keyFile(key);
        EXPECT_TRUE(keyFile.open(QFile::ReadOnly));
        QSslConfiguration server = QSslConfiguration::defaultConfiguration();
        server.setPrivateKey(QSslKey(&keyFile, QSsl::Rsa));
        server.setLocalCertificateChain(QSslCertificate::fromPath(certificate));
        _server.setSslConfiguration(server);
        QSslConfiguration client = _before;
        client.addCaCertificates(QSslCertificate::fromPath(certificate));
        QSslConfiguration::setDefaultConfiguration(client);

        // A QSslServer queues a socket only after the handshake, so on newConnection there might
        // be nothing to take yet.
        QObject::connect(&_server, &QTcpServer::pendingConnectionAvailable, &_server, [this, body] {
            QTcpSocket* const socket = _server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket, body] {
                request += socket->readAll();
                // A request may come in pieces; a GET has no body, so the blank line ends it.
                if (!request.endsWith("\r\n\r\n"))
                    return;
                // Gives no length: the end of the connection ends the body, so the client can't
                // know the size beforehand.
                socket->write("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + body);
                socket->disconnectFromHost();
            });
        });
        EXPECT_TRUE(_server.listen(QHostAddress::LocalHost));
    }
    ~PictureServer() { QSslConfiguration::setDefaultConfiguration(_before); }
    // Must say localhost, since the certificate is made out to that name and not to an IP address.
    std::string address() const { return formatString("https://localhost:%d", _server.serverPort()); }

    QByteArray request;

private:
    // Filled in before the constructor's body changes the default, so that the destructor can put
    // it back.
    const QSslConfiguration _before = QSslConfiguration::defaultConfiguration();
    QSslServer _server;
};

class Picture : public PKWidgetBase {
public:
    explicit Picture(PKCustomWidget* parent)
        : PKWidgetBase("PANativeImageWidget", parent)
    {
    }
    PANativeImageWidget& peer() const { return dynamic_cast<PANativeImageWidget&>(*nativeWidget()); }
};

void setAvatars(const std::string& address)
{
    PKAddresses addresses;
    addresses.avatars = address;
    PKApp::current()->setAddresses(addresses);
}

QByteArray redPicture()
{
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    red.save(&buffer, "PNG");
    return bytes;
}
} // namespace

TEST(ImageWindow, AsksForPicturesOnlyWhereItMay)
{
    const auto url = [](std::string_view email) {
        return PANativeImageWidget::avatarUrl(email, 64).toString().toStdString();
    };
    EXPECT_EQ(url("ann@example.com"), "");
    setAvatars("http://pictures.example");
    EXPECT_EQ(url("ann@example.com"), "");
    setAvatars("https://pictures.example");
    EXPECT_EQ(url("ann@example.com"),
        "https://pictures.example/avatar/257c57037d384ae37ea27a07e8a01665?s=64&d=identicon");
    EXPECT_EQ(url(" Ann@Example.COM "), url("ann@example.com"));
    setAvatars({});
}

// The 10x10 picture grows to 50x50 in the middle of the 100x50 widget and covers x from 25 to 75.
// So x = 50 shows red and x = 10 the background.
TEST(ImageWindow, ShowsItsPictureWholeOnItsBackground)
{
    ShownWindow shown;
    auto& widget = shown.make<Picture>("picture");
    EXPECT_EQ(widget.frame().size(), PKSize(20, 20));
    widget.setFrame({ 0, 0, 100, 50 });
    EXPECT_EQ(colorAt(widget, { 50, 25 }), "#000000");
    widget.peer().setBackgroundColor(PKColor(0, 1, 0, 1));
    dynamic_cast<PAImageWindow&>(*windowOf(widget)).setPicture(QImage::fromData(redPicture()));
    EXPECT_EQ(colorAt(widget, { 50, 25 }), "#ff0000");
    EXPECT_EQ(colorAt(widget, { 10, 25 }), "#00ff00");
}

TEST(ImageWindow, FetchesAPictureUnlessItIsHuge)
{
    struct Case {
        QByteArray body;
        const char* color;
    };
    // The second body starts with a valid PNG and has 2 << 20 = 2097152 spaces behind it, so it is
    // the size that keeps it from being shown.
    const Case cases[] = {
        { redPicture(), "#ff0000" },
        { redPicture() + QByteArray(2 << 20, ' '), "#000000" },
        { "no picture", "#000000" },
    };
    for (const Case& test : cases) {
        PictureServer server(test.body);
        setAvatars(server.address());
        ShownWindow shown;
        auto& widget = shown.make<Picture>("picture");
        widget.peer().loadAvatar("bob@example.com", 20); // given up for the next one
        widget.peer().loadAvatar("ann@example.com", 20);
        const auto* network = windowOf(widget)->findChild<QNetworkAccessManager*>();
        ASSERT_TRUE(network);
        // A reply is a child of its manager, so when none is left the download is over and cleaned
        // up.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !network->findChild<QNetworkReply*>(); }));
        EXPECT_TRUE(server.request.startsWith("GET /avatar/")) << server.request.toStdString();
        EXPECT_EQ(server.request.count("GET "), 1) << server.request.toStdString();
        EXPECT_EQ(colorAt(widget, { 10, 10 }), test.color) << test.body.size();

        widget.peer().loadAvatar("ann@example.com", 20); // and the widget goes before the answer comes
    }
    // Runs what the last abandoned download left in the queue, so that an event reaching for a
    // destroyed widget would show up here.
    QCoreApplication::processEvents();
    setAvatars({});
}
