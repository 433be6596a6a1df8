/*
 * Tests the program around its documents: reading the command line, handing files over to a
 * program that already runs, window and menus, and looking for a newer build. The plain tests call
 * functions directly, while those on RunningProgram call start(), act on window() and root(), and
 * call end() where they test what outlives the window. Much of what they check arrives through the
 * event loop, so they wait with runUntil() instead of checking at once. A library.restart()
 * between end() and the next start() shows what was really stored. Environment variables belong to
 * the whole process, so the hand-over tests set or clear those they depend on.
 */
#include "core/app/PKNotices.h"
#include "platform/qtTexts.h"
#include "platform/shell/commandLine.h"
#include "platform/shell/PAProgram.h"
#include "platform/shell/secondStart.h"
#include "platform/shell/updateCheck.h"
#include "platform/window/PAWindowState.h"
#include "shell/RunningProgram.h"
#include "support/makeFitRide.h"
#include "support/StandInServer.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"

#include <filesystem>
#include <future>
#include <gmock/gmock.h>
#include <QClipboard>
#include <QFileDialog>
#include <QLineEdit>
#include <QLocalSocket>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QStandardPaths>
#include <QTest>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Arguments are bytes, not UTF-8: \xfc must come through unchanged, whether given as it is or as
// %FC in a file address. "-session" takes the next word with it, an empty word is dropped, and
// after "--" even "--help" is a file name, which becomes absolute like "M\xfcller.fit". Addresses
// of another scheme stay as they are.
TEST(CommandLine, KeepsBytesAndMakesPathsAbsolute)
{
    const std::string here = std::filesystem::current_path().string() + '/';
    const char* const words[]
        = { "M\xfcller.fit", "-session", "10abc_1", "/a b.fit", "file:///rides/M%FCller%201.fit",
              "file://localhost/c.fit", "zeq4://charts.test/Power.zeq4chart", "", "--", "--help" };
    const CommandLine line = parseCommandLine(words);
    EXPECT_EQ(line.answer, "");
    EXPECT_EQ(line.session, "10abc_1");
    EXPECT_THAT(line.arguments,
        ElementsAre(here + "M\xfcller.fit", "/a b.fit", "/rides/M\xfcller 1.fit", "/c.fit",
            "zeq4://charts.test/Power.zeq4chart", here + "--help"));
    // An address that names no local file gives an empty path. That holds for a host other than
    // localhost, and for %00, which would decode to a zero byte and end the path early for the
    // system.
    EXPECT_EQ(pathOfFileAddress("file://elsewhere/c.fit"), "");
    EXPECT_EQ(pathOfFileAddress("file:///c.fit%00.txt"), "");

    const char* const version[] = { "ride.fit", "--version" };
    EXPECT_EQ(parseCommandLine(version).answer, "ZEQ4 " + PKApp::current()->versionString());
    const char* const wrong[] = { "--fast" };
    EXPECT_TRUE(parseCommandLine(wrong).isWrong);
}

// Hands the messages to a server on this thread
void handOver(std::deque<HandedMessage>& messages)
{
    // The call waits for the server's answer, and the server needs this thread's event loop to
    // give one, so the call runs on a second thread while runUntil() keeps the events going. If
    // the assertion below fails, the future of std::async still waits for that thread when it is
    // destroyed, so the reference to the messages stays valid.
    auto handed
        = std::async(std::launch::async, [&] { return handToFirstStart(messages, QDeadlineTimer(60'000)); });
    ASSERT_TRUE(
        runUntil([&] { return handed.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    EXPECT_TRUE(handed.get());
}

TEST(SecondStart, HandsOverMoreArgumentsThanFitIntoOneMessage)
{
    qunsetenv(activationTokenVariable); // of the desktop on which the test runs
    std::vector<std::string> sent, received;
    // Each argument has 1005 to 1008 bytes, about 1.5 MB together, which takes two messages. The
    // line break and the "|" must arrive as part of the argument, although "|" also separates
    // arguments in a message.
    for (int number = 0; number < 1500; ++number)
        sent.push_back("/\xfc\n|" + std::string(1000, 'x') + std::to_string(number));
    auto messages = messagesWithArguments(sent);
    EXPECT_EQ(messages.size(), 2u);
    // Without a server the call has to return at once, even with a deadline that never expires. It
    // must also leave the messages whole, because the same ones are handed over below.
    EXPECT_FALSE(handToFirstStart(messages, QDeadlineTimer::Forever)) << "nobody listens";

    PAFirstStartServer server([&](const HandedMessage& message) {
        std::ranges::copy(argumentsIn(message), std::back_inserter(received));
    });
    // On Linux, connecting to a socket file needs write permission for it, so neither the group
    // nor others may have it.
    EXPECT_FALSE(QFile::permissions(firstStartSocketPath()) & (QFile::WriteGroup | QFile::WriteOther));
    handOver(messages);
    // Compared inside EXPECT_TRUE so that a failure doesn't print the long strings.
    EXPECT_TRUE(received == sent);
}

// A message is a code and a length, both four bytes with the lowest first, and then the text. Here
// \x72\x19 is 0x1972 = 6514 and the length is 5, for "/a|/b". The explicit 13 = 4 + 4 + 5 is
// needed because the literal contains zero bytes.
TEST(SecondStart, WaitsForAWholeMessageAndHangsUpOnAHugeOne)
{
    std::vector<std::string> received;
    PAFirstStartServer server([&](const HandedMessage& message) {
        received.push_back(formatString("%u %s", message.code, message.text));
    });
    QLocalSocket socket;
    socket.connectToServer(firstStartSocketPath());
    for (const char byte : std::string("\x72\x19\0\0\x05\0\0\0/a|/b", 13)) {
        // Checked before each byte goes out, so up to twelve of the thirteen bytes have been sent
        // without a message being reported.
        EXPECT_THAT(received, ElementsAre());
        socket.putChar(byte);
        socket.flush();
        // Lets the server see the message in pieces, as a slow connection would deliver it.
        QCoreApplication::processEvents();
    }
    ASSERT_TRUE(runUntil([&] { return socket.bytesAvailable(); }));
    EXPECT_EQ(socket.readAll(), "\x06");
    // Only a header: the length 0x00100001 = 1,048,577 is one byte more than 1 MiB. The server
    // must hang up on the announced length alone, without waiting for the text, and report no
    // second message.
    socket.write("\x74\x19\0\0\x01\0\x10\0", 8);
    EXPECT_TRUE(runUntil([&] { return socket.state() == QLocalSocket::UnconnectedState; }));
    EXPECT_THAT(received, ElementsAre("6514 /a|/b"));
}

// At home it would raise the window where nobody sees it.
TEST(SecondStart, ReachesNoProgramOnAnotherDesktop)
{
    struct Desktop {
        const char *x11, *wayland = nullptr;
        // Sets or removes both variables, so that nothing is left over from the desktop entered
        // before.
        void enter() const
        {
            for (const auto& [variable, value] :
                { std::pair("DISPLAY", x11), { "WAYLAND_DISPLAY", wayland } })
                value ? qputenv(variable, value) : qunsetenv(variable);
        }
    };
    // The rows give the desktop of the server, that of the second start, and whether they count as
    // the same. The screen after the dot doesn't matter, and "unix:0" is ":0". Where both name the
    // same Wayland display, a missing DISPLAY does no harm. A display reached by way of localhost
    // is not the local one of that number.
    const std::tuple<Desktop, Desktop, bool> cases[] = {
        { { ":0" }, { ":0.0" }, true },
        { { ":0.1" }, { "unix:0" }, true },
        { { nullptr }, { nullptr }, true },
        { { ":0" }, { ":10.0" }, false },
        { { ":10" }, { "localhost:10.0" }, false }, // through ssh
        { { "10.0.0.1:0" }, { "10.0.0.2:0" }, false },
        { { ":0", "wayland-0" }, { nullptr, "wayland-0" }, true },
        { { ":0", "wayland-0" }, { ":10.0" }, false },
    };
    for (size_t row = 0; const auto& [first, second, isReached] : cases) {
        first.enter();
        // Must be created between the two enter() calls: the server belongs to the desktop that is
        // set now, the attempt below to the one set after it.
        const PAFirstStartServer server([](const HandedMessage&) {});
        second.enter();
        std::deque<HandedMessage> nothing;
        // With no messages and a deadline that has already expired, the result tells only whether
        // a server can be reached. So the call needs no second thread and no running event loop.
        EXPECT_EQ(handToFirstStart(nothing, QDeadlineTimer()), isReached) << row;
        ++row;
    }
}

// The token travels from the environment of the second start, inside the message, into the
// environment of the first, where it must be in place before the callback runs.
TEST(SecondStart, BringsTheDesktopsPermissionToRaiseTheWindow)
{
    std::vector<std::string> tokens;
    PAFirstStartServer server([&](const HandedMessage&) {
        tokens.push_back(qgetenv(activationTokenVariable).toStdString());
        qunsetenv(activationTokenVariable); // as Qt does when it raises a window on Wayland
    });
    // A token of 5000 characters is left out, but the message itself still arrives: the callback
    // runs and finds no token, hence the empty second entry.
    const std::string tooLong(5000, 'x');
    for (const std::string& token : { std::string("gnome/files/1"), tooLong }) {
        qputenv(activationTokenVariable, QByteArray::fromStdString(token));
        auto messages = messagesWithArguments({ "/a.fit" });
        // Both sides share one environment here. Removing the token after the messages are made
        // ensures that the callback can find it only if the message brought it.
        qunsetenv(activationTokenVariable);
        handOver(messages);
    }
    EXPECT_THAT(tokens, ElementsAre("gnome/files/1", ""));
}

TEST(Program, HasABlueIconInAllSizes)
{
    PAProgram program(*PAApp::current());
    for (const int size : { 16, 32, 48, 64, 128, 256 }) {
        const QImage icon = QApplication::windowIcon().pixmap(size).toImage();
        // QIcon::pixmap() may give less than the size asked for, so this fails where the icon has
        // nothing that fills the size.
        ASSERT_EQ(icon.size(), QSize(size, size));
        const QColor leftOfTheLetter = icon.pixelColor(size / 8, size / 2);
        EXPECT_GT(leftOfTheLetter.blue(), 200) << size << ": " << leftOfTheLetter.name().toStdString();
    }
}

TEST(WindowState, ComesBackOnTheScreen)
{
    const QRect screen(0, 0, 1920, 1080);
    // A window that fits is moved, not shrunk: 1800 + 800 passes the right edge, so x becomes 1920
    // - 800 = 1120, and y = 900 becomes 1080 - 600 = 480. One that is too large is cut to the
    // screen, even if its height doesn't fit into 32 bits. With fewer than four numbers there is
    // no place at all.
    const std::pair<const char*, std::optional<QRect>> cases[] = {
        { "100,50,800,600", QRect(100, 50, 800, 600) },
        { "1800,50,800,600", QRect(1120, 50, 800, 600) },
        { "-500,900,800,600", QRect(0, 480, 800, 600) },
        { "100,50,2560,99999999999", QRect(0, 38, 1920, 1036) }, // with room for the title bar
        { "100,50,800", std::nullopt },
        { "", std::nullopt },
    };
    for (const auto& [placement, expected] : cases) {
        PAWindowState state;
        state.placement = placement;
        EXPECT_EQ(state.placeOn(screen), expected) << placement;
    }
    EXPECT_EQ(PAWindowState(screen, false).placeOn(QRect()), std::nullopt); // no monitor
}

using MainWindow = RunningProgram;

// Finds a menu command by the beginning of its text, with the "&" of its shortcut letter. The
// title has to match a command, because the result of the search is dereferenced without a check.
QAction& command(QMainWindow& window, const QString& title)
{
    const auto actions = window.menuBar()->findChildren<QAction*>();
    return **std::ranges::find_if(
        actions, [&](const QAction* action) { return action->text().startsWith(title); });
}

TEST_F(MainWindow, OpensWhereItWasAndLeavesNothingOpen)
{
    start();
    window().setGeometry(20, 30, 700, 500);
    ASSERT_TRUE(root().exploreTo(app.toUniformPath(ann->path())));
    EXPECT_TRUE(runUntil([&] { return window().windowTitle().contains("Ann Smith"); }));
    // Maximized last, so that the next start has to bring back both the state and the geometry
    // from before it.
    window().showMaximized();
    end();
    EXPECT_FALSE(app.rootWidget());
    library.restart(); // fails for a document that is still open

    start();
    EXPECT_TRUE(window().isMaximized());
    EXPECT_EQ(window().normalGeometry(), QRect(20, 30, 700, 500));
    EXPECT_TRUE(runUntil([&] { return window().windowTitle().contains("Ann Smith"); }));
}

// "The changes are kept, ZEQ4 tries again" is no news from a program that has ended.
TEST_F(MainWindow, AFailureThatWaitsForItsMessageIsLeftToTheLastSaves)
{
    start();
    const std::string path = ann->path(), aside = path + " aside";
    std::filesystem::rename(path, aside);
    std::filesystem::create_directory(path); // no file can take its place
    std::string error;
    ann->setModified(true);
    // Succeeds although a directory is in the way: the file is written later, and
    // hasPendingSaves() tells when that attempt is over. Its failure must then not open a box
    // while the program ends.
    ASSERT_TRUE(ann->saveDocument(error)) << error;
    ASSERT_TRUE(waitUntil([&] { return !app.hasPendingSaves(); }));
    end();
    std::filesystem::remove(path);
    std::filesystem::rename(aside, path);
    EXPECT_THAT(boxes, testing::IsEmpty());
}

TEST_F(MainWindow, ItsTitleFollowsANewName)
{
    start();
    ASSERT_TRUE(root().exploreTo(app.toUniformPath(ann->path())));
    ASSERT_TRUE(runUntil([&] { return window().windowTitle().contains("Ann Smith"); }));
    ann->editFields([](PKAthleteFields& fields) { fields.lastName = "Jones"; });
    ann->sendDocumentChanged();
    EXPECT_TRUE(runUntil([&] { return window().windowTitle().contains("Ann Jones"); }));
}

// A desktop's style, whose colours stay on the widgets that it has prepared
struct StyleOfDesktop : QProxyStyle {
    using QProxyStyle::QProxyStyle;
    // The palette set here stays on the widget after the style is gone, so the program has to
    // restore the colours of its widgets as well as the application's own.
    void polish(QWidget* widget) override { widget->setPalette(Qt::white); }
};

TEST_F(MainWindow, KeepsItsLookWhenTheThemeOfTheDesktopChanges)
{
    start();
    window().show();
    QWidget& menus = *window().menuBar();
    const QPalette colors = menus.palette();
    // "Fusion" comes twice in a row, so that a change of theme which keeps the style's name has to
    // be noticed too.
    for (const char* const name : { "Windows", "Fusion", "Fusion" }) {
        // QApplication owns the style and deletes it when another takes its place. The pointer
        // becoming null therefore shows that the program has put back its own.
        const QPointer<QStyle> ofDesktop = new StyleOfDesktop(name);
        QApplication::setStyle(ofDesktop);
        QApplication::setPalette(Qt::lightGray);
        EXPECT_TRUE(runUntil([&] { return !ofDesktop; })) << name;
        EXPECT_EQ(QApplication::palette(), colors) << name;
        EXPECT_EQ(menus.palette(), colors) << name;
    }
}

TEST_F(MainWindow, MenusActOnTheFocusedFieldAndKeepTheirKeysFromIt)
{
    start();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    QWidget* const list = QApplication::focusWidget();
    auto& field = root().make<PKTextFieldWidget>("field");
    field.setFrame({ 0, 0, 200, 20 });
    windowOf(field)->setFocus();
    QTest::keyClicks(QApplication::focusWidget(), "Hill repeats");

    int restored = 0;
    QObject::connect(&command(window(), "Restore &All"), &QAction::triggered, [&] { ++restored; });
    // Keys go to the native window, so that Qt shares them out between shortcuts and the focused
    // field as it does for a keyboard. On X11, Qt's own meaning of Ctrl+U in a line of text is to
    // clear it, so the unchanged text below shows that the menu came first.
    QTest::keyClick(window().windowHandle(), Qt::Key_U, Qt::ControlModifier);
    EXPECT_EQ(restored, 1);
    EXPECT_EQ(field.text(), "Hill repeats");

    QTest::keyClick(window().windowHandle(), Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(offeredEdits(), "Undo Cut Copy Paste");
    command(window(), "Cu&t").trigger();
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(QApplication::clipboard()->text(), "Hill repeats");
    command(window(), "&Undo").trigger();
    EXPECT_EQ(field.text(), "Hill repeats");

    list->setFocus();
    EXPECT_EQ(offeredEdits(), "Copy"); // "Undo" stays disabled now, but Alt+Backspace still undoes
    windowOf(field)->setFocus();
    // Each step builds on the one before: select everything, cut it, and undo the cut.
    for (const auto& [key, modifier, text] :
        { std::tuple(Qt::Key_A, Qt::ControlModifier, "Hill repeats"), { Qt::Key_X, Qt::ControlModifier, "" },
            { Qt::Key_Backspace, Qt::AltModifier, "Hill repeats" } }) {
        QTest::keyClick(window().windowHandle(), key, modifier);
        EXPECT_EQ(field.text(), text);
    }

    // No addresses are set in this test. The fixture UpdateCheck sets one for the feed before
    // start(), and can then trigger the last of these commands.
    for (const char* withoutAddress : { "ZEQ4 &Help", "ZEQ4 &Education", "Check for &Updates" })
        EXPECT_FALSE(command(window(), withoutAddress).isEnabled()) << withoutAddress;
}

// What the menu offers depends on the control that has the focus, and for the notes also on where
// the caret stands.
TEST_F(MainWindow, TheMenuEditOffersOnlyCopyWhereNoTextCanBeChanged)
{
    struct Console : PKWidgetBase {
        explicit Console(PKCustomWidget* parent)
            : PKWidgetBase("PANativeConsoleWidget", parent)
        {
            dynamic_cast<PKNativeConsoleWidget&>(*nativeWidget()).appendText("Sum of tss\n");
        }
    };
    start();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    QWidget* const list = QApplication::focusWidget();
    auto& lockedField = root().make<PKTextFieldWidget>("lockedField");
    lockedField.setEnabled(false);
    auto& notes = root().make<PKTextEditWidget>("notes");
    // Position 3 lies in the line "Ann wrote:", which can't be changed, and position 15 in the
    // text after it, which can.
    notes.setText("\33RAnn wrote:\n\33NHeadwind");
    auto& output = root().make<Console>("output");
    static_cast<QPlainTextEdit*>(windowOf(output))->moveCursor(QTextCursor::Start);

    // Returns a function instead of moving the caret now: two rows share the same notes, so each
    // has to place the caret just before its own check.
    const auto moveCaret = [&](int position) { return [&notes, position] { notes.moveCaret(position); }; };
    const struct {
        const char* name;
        QWidget* control;
        bool canBeChanged;
        std::function<void()> prepare = [] {};
    } cases[] = {
        { "a list", list, false },
        { "a field", windowOf(root().make<PKTextFieldWidget>("field")), true },
        { "a locked field", windowOf(lockedField), false },
        { "a date", windowOf(root().make<PKDateTimeWidget>("date")), true },
        { "notes", windowOf(notes), true, moveCaret(15) },
        { "their header", windowOf(notes), false, moveCaret(3) },
        { "a console's output, from which keys go to the command", windowOf(output), true },
    };
    for (const auto& test : cases) {
        test.control->setFocus();
        test.prepare();
        const char* const offered = test.canBeChanged ? "Undo Cut Copy Paste" : "Copy";
        EXPECT_EQ(offeredEdits(), offered) << test.name;
        // The menu bar now has the focus itself, so the offer must still follow the control that
        // had it before.
        window().menuBar()->setFocus(
            Qt::MenuBarFocusReason); // as when she comes from another menu with the keys
        EXPECT_EQ(offeredEdits(), offered) << test.name << ", from the menu bar";
    }
}

TEST_F(MainWindow, OpenBeginsInHerDownloadsAndLaterWhereSheWasLast)
{
    const std::string downloads = TestApp::home() + "/Scaricati";
    const TestFolder card;
    const auto config = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation).toStdString();
    // The desktop keeps the names of its translated folders in this file, so the folder for
    // downloads can't be assumed to be called "Downloads".
    write(config + "/user-dirs.dirs", "XDG_DOWNLOAD_DIR=\"$HOME/Scaricati\"\n");
    write(downloads + "/ride.fit", makeFitRide(app.utcNow() - 2, 60, 200));
    write(card / "ride.fit", makeFitRide(app.utcNow() - 1, 60, 200));
    // Opens the file dialog, notes the folder in which it begins, then chooses the file, or
    // cancels if the name is empty.
    const auto folderAtOpen = [&](const std::string& chosenFile) {
        std::string folder;
        // trigger() below returns only after the modal dialog has closed, so this has to be queued
        // first and runs in the dialog's own event loop. That is also why it may refer to the
        // local variables.
        QTimer::singleShot(0, [&] {
            auto* const chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(chooser);
            folder = chooser->directory().path().toStdString();
            auto* const fileName = chooser->findChild<QLineEdit*>("fileNameEdit");
            EXPECT_EQ(fileName->text(), "");
            fileName->setText(toQString(chosenFile));
            // QFileDialog makes done() protected, while it is public in QDialog, hence the cast.
            // The bool becomes 1 for accepted or 0 for rejected.
            static_cast<QDialog*>(chooser)->done(!chosenFile.empty());
        });
        command(window(), "&Open...").trigger();
        return folder;
    };
    start();
    EXPECT_EQ(folderAtOpen(""), downloads);
    // Still the downloads, as the folder is read before the file is chosen. The choice shows at
    // the next opening, here after a restart.
    EXPECT_EQ(folderAtOpen(card / "ride.fit"), downloads);
    end();
    library.restart();

    start();
    EXPECT_EQ(folderAtOpen(""), card.path());
    // The remembered folder is given up when it no longer exists, first for the downloads and,
    // once they are gone too, for the home folder.
    std::filesystem::remove_all(card.path());
    EXPECT_EQ(folderAtOpen(""), downloads) << "the card was taken out";
    std::filesystem::remove_all(downloads);
    EXPECT_EQ(folderAtOpen(""), TestApp::home());
}

TEST_F(MainWindow, TheListTakesTheKeysOfAControlThatGoes)
{
    start();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    const QWidget* const list = QApplication::focusWidget();
    ASSERT_TRUE(list && list->inherits("QTableView"));
    auto& field = root().make<PKTextFieldWidget>("field");
    windowOf(field)->setFocus();
    field.setVisible(false);
    EXPECT_EQ(QApplication::focusWidget(), list);

    // Takes the focus off the list, so that the check at the end can't succeed merely because the
    // list still has it.
    QTest::keyClick(window().windowHandle(), Qt::Key_Tab);
    EXPECT_NE(QApplication::focusWidget(), list);

    QApplication::focusWidget()->clearFocus(); // as a button does that is hidden
    QWidget dialog;
    // The dialog comes to the front first and the window after it: on its return with no focused
    // control, the window has to give the keys to the list.
    for (QWidget* const inFront : { &dialog, static_cast<QWidget*>(&window()) }) {
        inFront->show();
        inFront->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(inFront));
    }
    EXPECT_EQ(QApplication::focusWidget(), list);
}

// The first notice about a document is passed on without delay, and those that follow closely are
// merged into one at the end. So 100 notices are heard twice: once right away, and once for the
// other 99.
TEST_F(MainWindow, HearsOfABusyDocumentAtOnceAndAtTheEnd)
{
    struct Listener : PKCustomWidget {
        explicit Listener(PKCustomWidget* parent)
            : PKCustomWidget("PANativeCustomWidget", parent)
        {
        }
        void onUpdate(int flags, const PKObject* hint) override
        {
            // A notice of this kind carries the document's path as its hint. Any other hint would
            // make the cast to a reference throw.
            if (flags == Notice::documentChanged)
                ++heard[dynamic_cast<const PKStringObject&>(*hint).value];
        }
        std::map<std::string, int> heard;
    };
    start();
    auto& heard = root().make<Listener>("listener").heard;
    for (int change = 0; change < 100; ++change)
        app.postStringNotification(Notice::documentChanged, "/busy");
    // A second document must not have to wait because the first is busy.
    app.postStringNotification(Notice::documentChanged, "/quiet");
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(heard["/busy"], 1);
    EXPECT_EQ(heard["/quiet"], 1);
    EXPECT_TRUE(runUntil([&] { return heard["/busy"] == 2; }));
    // Sent instead of posted, so it is heard before the call returns and isn't merged with others.
    app.sendStringNotification(Notice::documentChanged, "/busy");
    EXPECT_EQ(heard["/busy"], 3);
}

// Wraps the items into a feed that declares the prefix "u" they may use. The channel has a link of
// its own, which must not be taken for the page of a build.
std::string feedWith(std::string_view items)
{
    return formatString(R"(<?xml version="1.0"?><rss version="2.0" xmlns:u="urn:updates"><channel>)"
                        "<link>https://zeq4.test/</link>%s</channel></rss>",
        items);
}

TEST(UpdateFeed, OffersItsNewestBuild)
{
    // The highest number wins wherever it stands: 400 over 7 and 9. It may be an element or an
    // attribute of the enclosure, with or without the prefix, but not something inside the
    // description. A feed without a usable number gives build 0 and no page, which differs from a
    // damaged one: a login page is readable as XML, yet it is no feed.
    const std::pair<std::string, const char*> cases[] = {
        { feedWith("<item><link> https://a.test/ </link><u:version>390</u:version></item>"),
            "390 https://a.test/" },
        { feedWith(R"(<item><version>7</version><link>old</link></item>
            <item><enclosure url="x.exe" u:version="400"/><link>new</link></item><item><version>9</version></item>)"),
            "400 new" },
        { feedWith("<item><description><version>999</version></description><version>soon</version></item>"),
            "0 " },
        { feedWith(""), "0 " },
        { "<html><body>Please log in</body></html>", "damaged" },
        { "", "damaged" },
    };
    for (const auto& [feed, expected] : cases) {
        std::string error;
        const auto build = newestBuildInFeed(feed, error);
        EXPECT_EQ(build ? formatString("%u %s", build->number, build->page) : "damaged", expected) << feed;
    }
}

// Lets the program look for updates at a local server. The address is set in the constructor,
// before a test calls start().
class UpdateCheck : public RunningProgram {
protected:
    UpdateCheck()
    {
        PKAddresses addresses;
        addresses.updateFeed = server.url();
        app.setAddresses(addresses);
    }
    // Runs before the member server is destroyed, so the program gives up the feed's address while
    // the server still exists.
    ~UpdateCheck() override { app.setAddresses({}); }
    void offer(unsigned build)
    {
        server.serve(feedPath,
            feedWith(formatString(
                "<item><link>https://zeq4.test/get</link><u:version>%u</u:version></item>", build)));
    }
    // Forgets earlier requests and boxes first, so that the one request counted and the box
    // returned belong to this command. Without an answer it returns an empty text, since front()
    // needs a box.
    std::string answerToTheMenu()
    {
        server.forgetRequests();
        boxes.clear();
        command(window(), "Check for &Updates").trigger();
        EXPECT_TRUE(runUntil([&] { return !boxes.empty(); }));
        EXPECT_EQ(server.count(), 1u);
        return boxes.empty() ? "" : boxes.front();
    }

    const char* const feedPath = "/zeq4release/zeq4_win_appcast.xml";
    const unsigned ours = unsigned(std::stoul(app.versionString()));
    // Uses ours, so it has to be declared after it: members are initialized in the order of their
    // declaration.
    const std::string news = formatString("ZEQ4 Build %u is available. You have Build %u.", ours + 1, ours);
    StandInServer server;
};

TEST_F(UpdateCheck, TheMenuAlwaysAnswers)
{
    // Times count in days, so this is 59 minutes ago, just within the hour in which a start
    // doesn't ask again. The menu command asks all the same.
    library.settings->setLastUpdateCheck(app.utcNow() - 59. / (24 * 60));
    start();
    EXPECT_THAT(logText(), HasSubstr("hours ago. Skipping check for a new update."));

    // The server has nothing to serve until the first offer().
    EXPECT_EQ(answerToTheMenu(), "Unable to check for updates. HTTP error 404");
    offer(ours + 1);
    EXPECT_EQ(answerToTheMenu(), news);
    offer(ours);
    EXPECT_EQ(answerToTheMenu(), "ZEQ4 is up to date.");
    server.order("GET", feedPath, 1, { .damage = StandInServer::Damage::Cut });
    EXPECT_THAT(answerToTheMenu(), testing::StartsWith("Unable to check for updates. "));
}

TEST_F(UpdateCheck, TheStartAsksOnceAnHourAndTellsOnlyNews)
{
    start();
    // The failed check at the start goes to the log alone, without a box.
    EXPECT_TRUE(runUntil([&] { return logText().find("[UPDATER]Unable") != std::string::npos; }));
    end();
    library.restart();
    offer(ours + 1);
    start();
    end();
    // The failed attempt counts as the check of this hour: the second start didn't ask, although a
    // newer build was on offer by then.
    EXPECT_EQ(server.count(), 1u);
    EXPECT_THAT(boxes, ElementsAre());

    // 61 minutes ago, so the hour is over and the next start asks again.
    library.settings->setLastUpdateCheck(app.utcNow() - 61. / (24 * 60));
    start();
    EXPECT_TRUE(runUntil([&] { return !boxes.empty(); }));
    EXPECT_THAT(boxes, ElementsAre(news));
}

} // namespace
