/*
 * Drives the web widget, the document panel's failure page and the edit menu with real pages. A
 * small local HTTP server answers them, and its record of requested paths is the proof that a page
 * was loaded or that a script got past a certain point. Pages load and run on their own time, so
 * the tests poll for up to 20 seconds instead of expecting a result at once. Every test ends by
 * carrying out deferred deletions, so that browser objects do not outlive it.
 */
#include "charts/definitions/panelKinds.h"
#include "panels/webpage/PKDocumentPanel.h"
#include "platform/controls/PANativePeer.h"
#include "registerRooms.h"
#include "shell/RunningProgram.h"
#include "support/TestPane.h"
#include "widgets/PKNativeWidgets.h"

#include <gtest/gtest.h>
#include <QDialog>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <QTimer>

namespace {
// Answers every request with the same page and notes what was asked for.
class Server : public QTcpServer {
public:
    Server()
    {
        // No port is given, so the system picks a free one, which address() then reads from
        // serverPort().
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* const socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                // The second word of "GET /first HTTP/1.1" is the path; the space added after it
                // keeps the paths apart.
                paths += socket->readAll().split(' ').value(1) + ' ';
                socket->write("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n" + page);
                // No length was sent, so closing the connection is what tells the browser that the
                // page is complete.
                socket->disconnectFromHost();
            });
        });
    }
    QByteArray address(const char* path) const
    {
        return "http://127.0.0.1:" + QByteArray::number(serverPort()) + path;
    }
    // Turns the event loop until the path turns up or 20 seconds are over. Paths from earlier
    // pages count too, so a test that reuses one has to clear the record first.
    bool wasAsked(const char* path) const
    {
        return QTest::qWaitFor([&] { return paths.contains(path); }, 20000);
    }
    QByteArray page;
    QByteArray paths;
};
} // namespace

TEST(Web, ShowsPagesAndTextsButNoFiles)
{
    Server server;
    ShownWindow window;
    auto& web = window.make<PKWebWidget>("web");
    web.setFrame(window.bounds());
    web.nativeWidget()->loadUrl("file:///etc/hostname");
    // The refused address has not even brought a browser view into the window.
    EXPECT_TRUE(static_cast<QWidget*>(web.nativeWidget()->window())->findChildren<QWidget*>().isEmpty());

    // The page itself tries to leave for a file. Its request 100 ms later can come only if it is
    // still there.
    server.page = "<img src=picture><script>location = 'file:///etc/hostname'</script>"
                  "<script>setTimeout(() => fetch('/still-here'), 100)</script>";
    web.nativeWidget()->loadUrl(server.address("/first").toStdString());
    EXPECT_TRUE(server.wasAsked("/first"));
    EXPECT_TRUE(server.wasAsked("/picture"));
    EXPECT_TRUE(server.wasAsked("/still-here"));
    // The second text checks that a text can follow a text. Both paths are new, as the record is
    // not cleared here.
    for (const char* path : { "/text", "/again" }) {
        web.nativeWidget()->loadHTML("<img src='" + server.address(path).toStdString() + "'>");
        EXPECT_TRUE(server.wasAsked(path));
    }

    window.deleteChild(web);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // before the browser ends
}

// On a busy machine a second may pass between two messages, and five more are shown.
TEST(Web, MessageAfterMessageEndsUntilThereIsAPause)
{
    Server server;
    // Sixty messages come without a pause, and "/left-out" is asked for only when the script is
    // through with them. The 3.5 seconds before the last one are the pause after which messages
    // are shown again.
    server.page = "<script>for (let i = 0; i < 20; ++i) { alert(i); confirm(i); prompt(i); }"
                  "fetch('/left-out'); setTimeout(() => { alert('Later'); fetch('/later'); }, 3500)</script>";
    int shown = 0;
    QTimer closing;
    // Plays the user: every 5 ms an open message is counted and dismissed. The script waits for
    // each answer, so without this the page would stand still.
    closing.callOnTimeout([&] {
        if (auto* const message = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            ++shown;
            message->reject();
        }
    });
    closing.start(5);
    ShownWindow window;
    auto& web = window.make<PKWebWidget>("web");
    web.setFrame(window.bounds());
    web.nativeWidget()->loadUrl(server.address("/").toStdString());
    EXPECT_TRUE(server.wasAsked("/left-out"));
    EXPECT_GE(shown, 5);
    EXPECT_LE(shown, 10);
    // Counts anew from zero, and keeps the first count for the failure text.
    const int before = std::exchange(shown, 0);
    EXPECT_TRUE(server.wasAsked("/later"));
    EXPECT_EQ(shown, 1) << "after " << before;

    // Another address ends an endless page, and so does what is said of an address that cannot be shown.
    const auto showAnother = [&] { web.nativeWidget()->loadUrl(server.address("/next").toStdString()); };
    const auto showText
        = [&] { web.nativeWidget()->loadHTML("<img src='" + server.address("/next").toStdString() + "'>"); };
    for (const std::function<void()>& leave : { std::function(showAnother), std::function(showText) }) {
        // This loop never gives way, so the page can only be ended from outside.
        server.page = "<script>fetch('/endless'); for (;;) alert('Again')</script>";
        // Otherwise the "/next" of the first round would satisfy the second at once.
        server.paths.clear();
        web.nativeWidget()->loadUrl(server.address("/").toStdString());
        EXPECT_TRUE(server.wasAsked("/endless"));
        leave();
        EXPECT_TRUE(server.wasAsked("/next"));
    }

    window.deleteChild(web);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST(Web, APageThatCannotBeShownSaysWhy)
{
    registerRooms();
    // This server lives only until the end of the line, so nobody listens at the address any more.
    const std::string closed = Server().address("/gone").toStdString();
    // Each address comes with the start of the action it must raise. The empty one has to give the
    // same looks without an action.
    const std::pair<std::string, std::string> cases[] = {
        { "ftp://<b>", " failed \"ftp://<b>\" cannot be shown" },
        { closed, " failed " + closed + " could not be loaded." },
        { "", "" },
    };
    for (const auto& [address, action] : cases) {
        TestPane pane;
        PKDocumentPanelConfig definition;
        definition.setUrl(address);
        const PKCustomWidget& panel = *pane.show(definition);
        // Two pixels tell the page: black low down, another colour near the top.
        const auto isFailurePage = [&] {
            return colorAt(panel, { 400, 490 }) == "#000000" && colorAt(panel, { 400, 100 }) != "#000000";
        };
        EXPECT_TRUE(QTest::qWaitFor(isFailurePage, 20000)) << address;
        EXPECT_EQ(pane.actions.size(), action.empty() ? 0u : 1u);
        for (const std::string& heard : pane.actions)
            EXPECT_TRUE(heard.starts_with(action)) << heard;
        if (address == closed)
            writeGalleryPicture("failurePage", [&] { return windowOf(pane)->grab(); });
    }
    // The reason goes in as text, so its markup signs must come out escaped.
    EXPECT_NE(failurePage("<b> & c").find("<p>&lt;b&gt; &amp; c</p>"), std::string::npos);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST_F(RunningProgram, TheMenuEditKnowsTheFieldsOfAPage)
{
    start();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    auto& web = root().make<PKWebWidget>("web");
    web.setFrame({ 0, 0, 400, 300 });
    web.nativeWidget()->loadHTML("<input style='position: fixed; inset: 0 0 auto; height: 100px'>");
    // The field covers the top 100 pixels: a click at 50 lands in it, one at 200 on the bare page,
    // where only copying is offered.
    for (const auto& [height, offered] : { std::pair(50, "Undo Cut Copy Paste"), { 200, "Copy" } }) {
        // Clicks again at each attempt, as the first may come before there is a page to take it.
        const auto offersAfterClick = [&, height = height, offered = offered] {
            if (QWidget* const page = windowOf(web)->childAt(50, height))
                QTest::mouseClick(page, Qt::LeftButton, {}, { 50, height });
            QTest::qWait(200); // the page has its own process, which answers later
            return offeredEdits() == offered;
        };
        EXPECT_TRUE(QTest::qWaitFor(offersAfterClick, 20000)) << height;
    }
    end();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}
