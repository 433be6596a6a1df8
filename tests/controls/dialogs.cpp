/*
 * Checks native dialogs, message boxes and the services of PKApp that reach the desktop: opening
 * addresses, starting a tool, choosing files and copying text. Many of the calls under test block
 * until a dialog closes, so a test first hands its steps to meanwhile(), which runs them inside
 * the dialog's event loop, and then makes the call. Those steps have to close the dialog, or the
 * call would not return. Dialog records the actions it gets, and OpenedUrls catches addresses
 * before a browser or file manager would start.
 */
#include "core/app/documentationPath.h"
#include "core/objects/PKClassRegistry.h"
#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"
#include "widgets/entries/PKComboWidget.h"

#include <gtest/gtest.h>
#include <QAbstractItemView>
#include <QAction>
#include <QClipboard>
#include <QComboBox>
#include <QDesktopServices>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <QWindow>

namespace {
// A field as pages have them
class FieldPeer : public PANativePeer<PKNativeWidgetBase, QLineEdit> {
protected:
    // The parent widget owns the line edit, as usual in Qt. The text "text" is there so that the
    // tests can see whether it gets selected.
    QLineEdit* makeWindow(QWidget& parent) override { return new QLineEdit("text", &parent); }
};

// A small dialog whose peer class is chosen by the test, modal or modeless. It closes itself on
// "cancel", as a real dialog would, and notes the actions it was sent.
class Dialog : public PKCustomWidget {
public:
    Dialog(std::string_view peerClass, PKCustomWidget* parent)
        : PKCustomWidget(peerClass, parent)
    {
        setFrame({ 0, 0, 200, 100 });
        setVisible(true);
    }
    bool sendAction(std::string_view sender, std::string_view action, std::string_view) override
    {
        // Noted before the window closes, as "sender action", for example "cancel clicked".
        actions.push_back(std::string(sender) + ' ' + std::string(action));
        if (sender == "cancel")
            nativeWidget()->close();
        return true;
    }
    std::vector<std::string> actions;
};

// Does something as soon as a blocking call has opened its dialog.
template <class Action> void meanwhile(Action action)
{
    // The timer fires once an event loop runs, which is that of the blocking call made next, so
    // meanwhile() has to come before that call. The action is copied into the lambda, but what it
    // captured by reference must still exist when it runs.
    QTimer::singleShot(0, qApp, [action] {
        QWidget* const dialog = QApplication::activeModalWidget();
        // Keys sent to a window that is not active yet could get lost, so the action waits for it.
        // Without a modal dialog the action is not run at all.
        ASSERT_TRUE(dialog && QTest::qWaitForWindowActive(dialog));
        action();
    });
}

// Leaves no window with the keyboard, as when she is in another program.
void loseKeyboard()
{
    // The temporary window is gone at the end of the statement, and the events processed next let
    // Qt notice that no window is active.
    QWidget().show();
    QCoreApplication::processEvents();
    EXPECT_EQ(QApplication::activeWindow(), nullptr);
}

// Opened instead of the desktop's programs
class OpenedUrls : public QObject {
    Q_OBJECT
public:
    // Qt calls the handler by its name through the meta-object, which is why open() is invokable
    // and the class has Q_OBJECT.
    OpenedUrls()
    {
        for (const char* scheme : { "http", "https", "file" })
            QDesktopServices::setUrlHandler(scheme, this, "open");
    }
    // The handlers hold for the whole process and point to this object, so they have to go with
    // it.
    ~OpenedUrls() override
    {
        for (const char* scheme : { "http", "https", "file" })
            QDesktopServices::unsetUrlHandler(scheme);
    }
    Q_INVOKABLE void open(const QUrl& url) { urls.push_back(url.toString().toStdString()); }
    std::vector<std::string> urls;
};
} // namespace

TEST(Dialogs, ModalOnesReturnWhenTheyAreClosed)
{
    ShownWindow shown;
    Dialog dialog("PANativeModalDialogWidget", &shown);
    // With a cancel button set, the window gets a close box. Escape and the close box both send
    // "cancel clicked", which Dialog::sendAction() answers by closing.
    dialog.nativeWidget()->setCancelButton(&dialog);
    const auto answers = {
        std::function<void()>([&] { QTest::keyClick(windowOf(dialog), Qt::Key_Escape); }),
        std::function<void()>([&] { windowOf(dialog)->close(); }),
    };
    for (const auto& answer : answers) {
        // The same dialog is opened once for each answer, so what the first round noted must not
        // count in the second.
        dialog.actions.clear();
        meanwhile([&] {
            EXPECT_EQ(QApplication::activeModalWidget(), windowOf(dialog));
            EXPECT_TRUE(windowOf(dialog)->windowFlags() & Qt::WindowCloseButtonHint);
            // The dialog opens over the middle of its parent. One pixel of difference is allowed,
            // as halving an odd size rounds.
            const QPoint middle
                = windowOf(dialog)->geometry().center() - windowOf(shown)->geometry().center();
            EXPECT_LE(std::max(std::abs(middle.x()), std::abs(middle.y())), 1);
            answer();
        });
        dialog.nativeWidget()->activate();
        EXPECT_EQ(dialog.actions, std::vector<std::string> { "cancel clicked" });
        EXPECT_FALSE(dialog.isVisible());
    }
}

TEST(Dialogs, StayOnTheScreenWithTheirTitleBarWhenTheyGrow)
{
    Dialog dialog("PANativeModalDialogWidget", nullptr);
    meanwhile([&] {
        constexpr int titleBar = 30;
        // geometry() leaves out the window's frame, so 30 pixels are taken off the top for the
        // title bar. With 1000 pixels available the room is 970 high, and the heights tried are
        // 870, which fits, and 1940, which has to be cut to the room without falling below 870.
        const QRect room = windowOf(dialog)->screen()->availableGeometry().adjusted(0, titleBar, 0, 0);
        for (const int height : { room.height() - 100, 2 * room.height() }) {
            dialog.setFrame(PKRect(dialog.frame().origin(), { float(room.width() - 100), float(height) }));
            EXPECT_TRUE(room.contains(windowOf(dialog)->geometry())) << height;
            EXPECT_GE(dialog.frame().height, room.height() - 100);
        }
        dialog.nativeWidget()->close();
    });
    dialog.nativeWidget()->activate();
}

TEST(Dialogs, KeepTheSizeOfTheirPage)
{
    ShownWindow shown({ 400, 300 });
    const QSize page(500, 400);
    shown.setFrame({ 0, 0, float(page.width()), float(page.height()) });
    QWindow& window = *windowOf(shown)->windowHandle();
    window.resize(400, 300); // as GNOME does when another window takes the keyboard
    // Sizes travel between widget and window by events, so both are watched until they agree on
    // the page's size again.
    EXPECT_TRUE(QTest::qWaitFor([&] { return windowOf(shown)->size() == page && window.size() == page; }));
}

TEST(Dialogs, WithoutACancelButtonNothingClosesThem)
{
    Dialog dialog("PANativeModalDialogWidget", nullptr);
    // No cancel button is set, so the window has no close box, and Escape and QWidget::close()
    // leave it open. The peer's own close() still ends it, which the test needs for activate() to
    // return.
    meanwhile([&] {
        QWidget* const window = windowOf(dialog);
        EXPECT_FALSE(window->windowFlags() & Qt::WindowCloseButtonHint);
        QTest::keyClick(window, Qt::Key_Escape);
        window->close();
        EXPECT_TRUE(window->isVisible());
        dialog.nativeWidget()->close();
    });
    dialog.nativeWidget()->activate();
    EXPECT_TRUE(dialog.actions.empty());
}

TEST(Dialogs, MayBeDeletedWhileTheyRun)
{
    auto dialog = std::make_unique<Dialog>("PANativeModalDialogWidget", nullptr);
    // Deletes the dialog from inside its own event loop. activate() then has to return without
    // touching the peer that is gone, and the empty pointer afterwards shows that the step was
    // run.
    meanwhile([&] { dialog.reset(); });
    dialog->nativeWidget()->activate();
    EXPECT_FALSE(dialog);
}

TEST(Dialogs, EndWithTheProgram)
{
    Dialog outer("PANativeModalDialogWidget", nullptr);
    Dialog inner("PANativeModalDialogWidget", &outer);
    int ended = 0;
    // Three loops lie in each other: that of the application, that of the outer dialog and that of
    // the inner one. One exit() has to unwind them all, so both activate() calls return and the
    // count is 2.
    QTimer::singleShot(0, qApp, [&] {
        meanwhile([&] {
            meanwhile([] { QCoreApplication::exit(); });
            inner.nativeWidget()->activate();
            ++ended;
        });
        outer.nativeWidget()->activate();
        ++ended;
    });
    QApplication::exec();
    EXPECT_EQ(ended, 2);
}

TEST(Dialogs, TheLastOneEndsTheProgramUnlessAWindowFollows)
{
    Dialog wizard("PANativeModelessDialogWidget", nullptr);
    std::unique_ptr<ShownWindow> next;
    // The modeless dialog closes as the last window, but another follows in the same turn, so the
    // program has to go on. After 20 ms that window goes too, and the next close of the dialog
    // ends exec(). Had the first close ended it, less than 20 ms would have passed.
    QTimer::singleShot(0, qApp, [&] {
        wizard.nativeWidget()->activate();
        wizard.nativeWidget()->close();
        next = std::make_unique<ShownWindow>();
        QTimer::singleShot(20, qApp, [&] {
            next.reset();
            wizard.nativeWidget()->activate();
            wizard.nativeWidget()->close();
        });
    });
    const auto start = std::chrono::steady_clock::now();
    QApplication::exec();
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(20));
}

TEST(Dialogs, AreFoundByNameWhileTheyLive)
{
    const PKApp& app = *PKApp::current();
    auto dialog = std::make_unique<Dialog>("PANativeModelessDialogWidget", nullptr);
    dialog->setName("chartconfig|top");
    dialog->nativeWidget()->activate();
    // The full name has to match, so the part before the bar finds nothing. Deleting the dialog
    // also takes it out of the search.
    EXPECT_EQ(app.findDialog("chartconfig|top"), dialog.get());
    EXPECT_EQ(app.findDialog("chartconfig"), nullptr);
    dialog.reset();
    EXPECT_EQ(app.findDialog("chartconfig|top"), nullptr);
}

TEST(Dialogs, TabGoesRoundTheFieldsAndSelects)
{
    // PKWidgetBase is given the peer by name, so the class is registered before the first Field is
    // made.
    registerClass<FieldPeer>("FieldPeer");
    class Field : public PKWidgetBase {
    public:
        explicit Field(PKCustomWidget* parent)
            : PKWidgetBase("FieldPeer", parent)
        {
        }
    };
    ShownWindow shown;
    // Sends Tab to whatever has the focus at that moment, so repeated calls walk on from field to
    // field.
    const auto tab = [] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab); };
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(shown)));
    const auto& first = shown.make<Field>("first");
    shown.nativeWidget()->focusFirstField();
    auto* const field = static_cast<QLineEdit*>(windowOf(first));
    EXPECT_EQ(QApplication::focusWidget(), field);
    // Taking the selection away lets the next check tell a new selection from the old one.
    field->deselect();
    shown.nativeWidget()->focusFirstField(); // no focus event, as in a dialog that is not active yet
    EXPECT_EQ(field->selectedText(), "text");
    field->deselect();
    tab(); // to itself
    EXPECT_EQ(field->selectedText(), "text");

    const auto& second = shown.make<Field>("second");
    tab();
    EXPECT_EQ(QApplication::focusWidget(), windowOf(second));
    EXPECT_EQ(static_cast<QLineEdit*>(windowOf(second))->selectedText(), "text");
    tab();
    EXPECT_EQ(QApplication::focusWidget(), field);
}

TEST(Dialogs, BeginWithATextThatCanBeTypedOver)
{
    ShownWindow shown;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(shown)));
    auto& box = shown.make<PKComboWidget>("box");
    box.setText("Ann");
    // An editable combo box keeps its text in an inner line edit, so the selection is looked up
    // there.
    QLineEdit& line = *static_cast<QComboBox*>(windowOf(box))->lineEdit();
    shown.nativeWidget()->focusFirstField();
    line.deselect();
    shown.nativeWidget()->focusFirstField(); // as in a dialog that is not active yet
    EXPECT_EQ(line.selectedText(), "Ann");
}

TEST(Alerts, AnswerWithTheButtonChosen)
{
    struct Case {
        const char* buttons;
        int press; // -1 for Escape, -2 for Return
        int answer;
        std::vector<std::string> titles;
    };
    // Return answers Cancel here and not Continue, so a hasty key does no harm. Escape takes the
    // last choice, or the single button if there is just one. A fourth title is dropped, and an
    // empty list gives one button, "OK".
    const Case cases[] = {
        { "Continue|Cancel", 0, 0, { "Continue", "Cancel" } },
        { "Continue|Cancel", 1, 1, { "Continue", "Cancel" } },
        { "Continue|Cancel", -1, 1, { "Continue", "Cancel" } },
        { "Continue|Cancel", -2, 1, { "Continue", "Cancel" } },
        { "Save|Discard|Cancel|More", 1, 1, { "Save", "Discard", "Cancel" } },
        { "Save|Discard|Cancel", -1, 2, { "Save", "Discard", "Cancel" } },
        { "Save && Quit", -1, 0, { "Save && Quit" } },
        { "", -1, 0, { "OK" } },
    };
    for (const Case& test : cases) {
        meanwhile([&] {
            auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            ASSERT_TRUE(box);
            auto buttons = box->findChildren<QPushButton*>();
            // The order in which the buttons were made need not be that on the screen. Sorted from
            // left to right, they fit both the titles and the index to press.
            std::ranges::sort(buttons, {}, [](const QPushButton* button) { return button->x(); });
            std::vector<std::string> titles;
            // Qt takes a single & as the mark of a shortcut, so titles are shown with each one
            // doubled. "Save && Quit" becomes "Save &&&& Quit" on the button, and the replacement
            // here turns it back.
            for (const QPushButton* button : buttons)
                titles.push_back(button->text().replace("&&", "&").toStdString());
            EXPECT_EQ(titles, test.titles);
            if (test.press >= 0)
                buttons[test.press]->click();
            else
                QTest::keyClick(box, test.press == -1 ? Qt::Key_Escape : Qt::Key_Return);
        });
        EXPECT_EQ(PKApp::current()->alert("Sure?", "Drop <b>Ann</b>?", test.buttons), test.answer)
            << test.buttons << ' ' << test.press;
    }
}

TEST(Alerts, PutAQuestionWhereAllOfItIsReadAndTakeNoMarkup)
{
    struct Case {
        const char *title, *buttons, *titleBar;
        QStringList shown;
    };
    const QString program = QCoreApplication::applicationName();
    // A title that asks a question is shown in the box, under a bar with the program's name.
    // "Reset Ranges" asks nothing and goes to the title bar. "Error" without buttons appears in
    // neither place.
    const Case cases[] = {
        { "Drop <b>Ann</b>?", "Drop|Cancel", nullptr, { "<i>All</i> goes.", "Drop <b>Ann</b>?" } },
        { "Reset Ranges", "Reset|Cancel", "Reset Ranges", { "<i>All</i> goes." } },
        { "Error", "", nullptr, { "<i>All</i> goes." } },
    };
    for (const Case& test : cases) {
        meanwhile([&] {
            QWidget* const box = QApplication::activeModalWidget();
            ASSERT_TRUE(box);
            EXPECT_EQ(box->windowTitle(), test.titleBar ? QString(test.titleBar) : program);
            QStringList shown;
            for (const QLabel* label : box->findChildren<QLabel*>()) {
                // Labels that would interpret markup are left out, so a text with <b> or <i> is
                // found here only if it is shown as typed.
                if (!label->text().isEmpty() && label->textFormat() == Qt::PlainText)
                    shown << label->text();
            }
            // The labels come in no promised order. Sorted, "<i>All" stands before "Drop", as in
            // the expected lists.
            shown.sort();
            EXPECT_EQ(shown, test.shown) << test.title;
            box->close();
        });
        PKApp::current()->alert(test.title, "<i>All</i> goes.", test.buttons);
    }
}

TEST(Alerts, ThatComeByThemselvesTakeNoKeyUntilNobodyHasTypedForASecond)
{
    using namespace std::chrono_literals;
    bool isRead = false;
    PKApp::current()->callWhenNobodyTypes([&] {
        meanwhile([&] {
            // The window may be deleted when the box closes, so it is held by a QPointer that
            // isOpen() checks first.
            const QPointer<QWindow> box = QApplication::activeModalWidget()->windowHandle();
            const auto isOpen = [&] { return box && box->isVisible(); };
            // Types for 1.2 seconds, longer than the pause that the box asks for. Return and
            // Escape are among the keys and must not close it while the typing goes on.
            for (const QDeadlineTimer letter(1200ms); isOpen() && !letter.hasExpired();) {
                for (const Qt::Key key : { Qt::Key_A, Qt::Key_Space, Qt::Key_Return, Qt::Key_Escape })
                    QTest::keyClick(box, key);
            }
            ASSERT_TRUE(isOpen());
            loseKeyboard(); // to the program where she goes on typing
            QTest::qWait(1100);
            box->requestActivate();
            // Counts from the moment the box asks for the keyboard again, so the 1.1 seconds spent
            // elsewhere must not be taken as the pause. The limit lies a little below a second to
            // allow for inexact timers.
            const QDeadlineTimer pause(990ms);
            EXPECT_TRUE(waitUntil([&] {
                for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Escape })
                    if (isOpen())
                        QTest::keyClick(box, key);
                return !isOpen();
            }));
            EXPECT_TRUE(pause.hasExpired());
            // Closes the box even if no key did, as showError() would otherwise keep the test
            // waiting.
            if (box)
                box->close();
        });
        PKApp::current()->showError("The disk is full.");
        isRead = true;
    });
    // The comma processes events on each try and then yields isRead. Without events the callback
    // would not get its turn.
    EXPECT_TRUE(waitUntil([&] { return QCoreApplication::processEvents(), isRead; }));
}

TEST(Alerts, ThatComeByThemselvesTakeKeysAtOnceWhereTheyAreClicked)
{
    int boxes = 0;
    PKApp::current()->callWhenNobodyTypes([&] {
        // The first box is clicked and closes at the Return that follows. The second is not
        // clicked and has to stay open at the same key.
        for (const bool isClicked : { true, false }) {
            meanwhile([&] {
                QWidget* const box = QApplication::activeModalWidget();
                loseKeyboard();
                // The press lands in the corner of the box, away from its buttons, so it answers
                // nothing by itself.
                if (isClicked)
                    QTest::mousePress(box->windowHandle(), Qt::LeftButton, {}, QPoint(1, 1));
                box->activateWindow(); // the desktop may tell of the keyboard after the press
                QTest::keyClick(box->windowHandle(), Qt::Key_Return);
                EXPECT_EQ(box->isVisible(), !isClicked);
                box->close();
            });
            PKApp::current()->showError("The disk is full.");
            ++boxes;
        }
    });
    EXPECT_TRUE(waitUntil([&] { return QCoreApplication::processEvents(), boxes == 2; }));
}

TEST(Alerts, BelongToTheOpenDialogOrElseToTheMainWindow)
{
    // Opens an error box, notes its parent and closes it. The parent may be read after showError()
    // has returned, since the box is closed by then and the pointer was kept.
    const auto parentOfABox = [] {
        QWidget* parent = nullptr;
        meanwhile([&] {
            parent = QApplication::activeModalWidget()->parentWidget();
            QApplication::activeModalWidget()->close();
        });
        PKApp::current()->showError("The disk is full.");
        return parent;
    };
    QWidget mainWindow;
    mainWindow.show();
    loseKeyboard();
    EXPECT_EQ(parentOfABox(), &mainWindow);
    {
        QWidget minimized(&mainWindow, Qt::Dialog);
        minimized.setAttribute(Qt::WA_DontShowOnScreen); // as little exposed, and as visible to Qt
        minimized.show();
        EXPECT_EQ(parentOfABox(), &mainWindow);
        meanwhile([&] {
            QFocusEvent broughtBack(QEvent::FocusIn); // where it would hide the box
            QCoreApplication::sendEvent(minimized.windowHandle(), &broughtBack);
            EXPECT_EQ(minimized.windowHandle()->windowStates(), Qt::WindowMinimized);
            QApplication::activeModalWidget()->close();
        });
        PKApp::current()->showError("The disk is full.");
    }
    // An open window is preferred to the main window even when neither has the keyboard. With two
    // of them open, the active one gets the box.
    auto configure = std::make_unique<ShownWindow>();
    loseKeyboard();
    EXPECT_EQ(parentOfABox(), windowOf(*configure));
    {
        const ShownWindow another; // as below two views
        for (QWidget* const window : { windowOf(another), windowOf(*configure) }) {
            window->activateWindow();
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
            EXPECT_EQ(parentOfABox(), window);
        }
    }
    // Made without a parent, yet its window belongs to the open one. Deleting that window ends the
    // question as well, so activate() returns.
    Dialog question("PANativeModalDialogWidget", nullptr);
    meanwhile([&] {
        EXPECT_EQ(windowOf(question)->parentWidget(), windowOf(*configure));
        configure.reset(); // ends what belongs to it
    });
    question.nativeWidget()->activate();
}

TEST(Alerts, EndWithTheWindowInFront)
{
    auto window = std::make_unique<ShownWindow>();
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(*window)));
    meanwhile([&] { window.reset(); });
    // The answer is 1, the index of Cancel, so a question that loses its window counts as
    // declined.
    EXPECT_EQ(PKApp::current()->alert("Sure?", "Drop it?", "Continue|Cancel"), 1);
}

TEST(Alerts, Look)
{
    // The picture has to be taken before the box closes, from within the blocking alert().
    const auto write = [](const char* name, const char* text, const char* buttons) {
        writeGalleryPicture(name, [&] {
            QPixmap picture;
            meanwhile([&] {
                picture = QApplication::activeModalWidget()->grab();
                QApplication::activeModalWidget()->close();
            });
            PKApp::current()->alert("ZEQ4", text, buttons);
            return picture;
        });
    };
    write("question", "The workout was changed and not saved.\nDo you want to save it before you go on?",
        "Save|Discard|Cancel");
    write("attention", "The workout could not be saved.\nThe disk is full.", "");
}

TEST(Shell, OpensWebPagesAndItsOwnDocumentationOnly)
{
    PKApp& app = *PKApp::current();
    const std::string documentation = documentationPath();
    const std::string page = documentationPath("ZEQ4 Expression Reference.html");
    const struct {
        std::string address;
        bool opens;
    } cases[] = {
        { "https://example.com/a?b=c", true },
        { "http://example.com/", true },
        { "file://" + page, true },
        { "file:///" + page, true },
        { QUrl::fromLocalFile(toQString(page)).toEncoded().toStdString(), true },
        { "file:///etc/passwd", false },
        { "file://" + documentation + "/../../../bin/zeq4", false },
        { "/etc/passwd", false },
        { "mailto:ann@example.com", false },
        { "", false },
    };
    for (const auto& test : cases) {
        // A new catcher for each case starts with an empty list and takes its handlers away at the
        // end of the round.
        OpenedUrls opened;
        app.openUrl(test.address);
        EXPECT_EQ(!opened.urls.empty(), test.opens) << test.address;
    }
}

TEST(Shell, StartsTheDeviceToolOrSaysWhereItIs)
{
    PKApp& app = *PKApp::current();
    QString said;
    // The tool is not to be found at first, so a box has to tell the user about installing it.
    meanwhile([&] {
        auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_TRUE(box);
        said = box->text();
        box->close();
    });
    app.runDeviceAgent();
    EXPECT_TRUE(said.contains("install")) << said.toStdString();

    // One that writes down its arguments
    const TestFolder folder;
    std::string error;
    const std::string tool = folder / "qmDeviceAgent";
    const std::string output = folder / "arguments";
    // The script writes the number of its arguments and the arguments themselves. It renames the
    // finished file into place, so the wait below cannot meet one that is half written.
    ASSERT_TRUE(app.writeFile(
        tool, "#!/bin/sh\necho $# \"$@\" >" + output + ".new; mv " + output + ".new " + output, error));
    // A shell script has to be readable as well as executable, because the shell opens it itself.
    QFile::setPermissions(toQString(tool), QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    // The folder goes in front of the old path, so that the script is found first and still finds
    // mv. The old value is put back right after the start.
    qputenv("PATH", QByteArray::fromStdString(folder.path()) + ':' + path);
    app.runDeviceAgent();
    qputenv("PATH", path);
    EXPECT_TRUE(QTest::qWaitFor([&] { return app.fileExists(output); }));
    std::string arguments;
    EXPECT_TRUE(app.readFile(output, arguments, error));
    EXPECT_EQ(arguments, "1 -ZEQ4\n");
}

TEST(Shell, AsksForFilesAndCopiesTexts)
{
    PKApp& app = *PKApp::current();
    const TestFolder folder;
    std::string error;
    ASSERT_TRUE(app.writeFile(folder / "ride.fit", "x", error));
    const auto choose = [&](const QString& name) {
        // The name is copied, because the lambda runs after choose() has returned, when the
        // temporary string passed to it is gone.
        meanwhile([&, name] {
            auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            if (name.isEmpty())
                return dialog->reject();
            // "fileNameEdit" is the name that Qt's own file dialog gives its entry field, so this
            // depends on that dialog being used and not the desktop's.
            dialog->findChild<QLineEdit*>("fileNameEdit")->setText(name);
            // QFileDialog makes accept() protected. Through the base class it can be called, and
            // being virtual it still runs the file dialog's version.
            static_cast<QDialog*>(dialog)->accept();
        });
    };
    choose("ride.fit");
    EXPECT_EQ(app.fileDialog(false, "Open", "", folder.path()), folder / "ride.fit");
    choose("");
    EXPECT_EQ(app.fileDialog(false, "Open", "", folder.path()), "");
    // A file to save need not exist yet, unlike the one to open, which was written above.
    choose("new.csv");
    EXPECT_EQ(app.fileDialog(true, "Export", "CSV (*.csv)", folder.path()), folder / "new.csv");
    choose(toQString(folder.path()));
    EXPECT_EQ(app.folderDialog("Folder", folder.path()), folder.path());

    app.copyTextToClipboard("Größe\t1");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), QString::fromUtf8("Größe\t1"));
}

// A slip of the mouse would move a folder into the one beside it.
TEST(Shell, DragsNothingInItsFileDialogs)
{
    PKApp& app = *PKApp::current();
    const TestFolder folder;
    const auto expectNoDrags = [] {
        meanwhile([] {
            auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            for (const char* name : { "listView", "treeView", "sidebar" }) {
                const auto* const list = dialog->findChild<QAbstractItemView*>(name);
                ASSERT_TRUE(list);
                // Checks both halves of a drag: the lists must not start one, and their viewports
                // must not take one.
                EXPECT_FALSE(list->dragEnabled() || list->viewport()->acceptDrops()) << name;
            }
            // A read-only file dialog would stop drags too, but it would also switch off the
            // button for a new folder, which has to stay usable.
            EXPECT_TRUE(dialog->findChild<QAction*>("qt_new_folder_action")->isEnabled());
            dialog->reject();
        });
    };
    expectNoDrags();
    app.folderDialog("Folder", folder.path());
    expectNoDrags();
    // Opened through Qt directly and not through PKApp, so the rule has to hold for such dialogs
    // as well.
    QFileDialog::getOpenFileNames(nullptr, "Open", toQString(folder.path()));
}

#include "dialogs.moc"
