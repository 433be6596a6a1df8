/*
 * Runs dialogs and their pages in a live Qt application and checks their size, their use by
 * keyboard and the reporting of entries, and draws some of them for a gallery. Pages are built
 * from text tables with one child per row: name, class, position and size, then further details.
 * runModal() blocks, so a test that calls it first queues a zero timer, whose lambda works on the
 * open dialog from inside its event loop. Something in that loop has to end the dialog before the
 * test can go on, and runModal() then returns the name it was ended with.
 */
#include "platform/controls/PANativePeer.h"
#include "platform/window/PAHeldKeyFilter.h"
#include "support/TestWindowApp.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKNativeColorPage.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKGroupBoxWidget.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QTest>
#include <QTimer>
#include <QWidget>

TEST(DialogPages, FillTheirWindow)
{
    PKModalDialog wizard("Welcome", nullptr);
    for (const char* name : { "one", "two" })
        wizard.make<PKDialogPageBase>(name, "text, PKStaticWidget, 5, 1, 60, 3, , Hello\n");

    // Both sizes are taken while the dialog is open and compared after runModal() has returned, so
    // they live outside the lambda.
    PKSize page;
    QSize window;
    QTimer::singleShot(0, [&] {
        const QWidget* const shown = QApplication::activeModalWidget();
        window = shown->size();
        page = wizard.currentPage()->size();
        // Self-drawn children are laid out for the place that they got.
        for (const char* name : { "rule", "pagecounter", "text" }) {
            const auto& label = dynamic_cast<PKCustomWidget&>(*wizard.descendantNamed(name));
            EXPECT_EQ(label.rootContent()->frame().size(), label.size()) << name;
        }
        wizard.sendAction("cancel", "clicked", {});
    });
    EXPECT_EQ(wizard.runModal(), "cancel");
    // The text is 60 units wide in the table, so a page of 300 or less would be too narrow for it.
    EXPECT_GT(page.width, 60 * 5);
    EXPECT_EQ(window.width(), int(page.width));
    // The window is as wide as the page but higher, because the dialog's own parts, such as the
    // page counter, need room too.
    EXPECT_GT(window.height(), int(page.height));
}

TEST(DialogPages, KeepEntriesAndStepsInSightOnALowScreen)
{
    PKModalDialog wizard("Welcome", nullptr);
    // The field sits in row 60 of the layout, far below the title, so the page is much taller than
    // a usual one.
    for (const char* name : { "one", "two" })
        wizard.make<PKDialogPageBase>(
            name, "title, PKStaticWidget, 1, 1, 60, 1\nage, PKTextFieldWidget, 1, 60, 20, 1\n");
    QTimer::singleShot(0, [&] {
        QWidget* const window = windowOf(wizard);
        // Maps a child's top left corner into the dialog's coordinates. The children may have
        // different parents, so their own positions could not be compared.
        const auto place = [&](const char* name) {
            const QWidget* const shown = windowOf(*wizard.descendantNamed(name));
            return QRect(shown->mapTo(window, QPoint()), shown->size());
        };
        EXPECT_TRUE(window->rect().contains(place("age")));
        EXPECT_TRUE(window->rect().contains(place("next")));
        // QRect::bottom() is the last row of pixels inside the rectangle, so a field that ends
        // right above the button passes and an overlap of one pixel fails.
        EXPECT_LT(place("age").bottom(), place("next").top());
        wizard.sendAction("cancel", "clicked", {});
    });
    wizard.runModal();
}

TEST(DialogPages, CanBeLeftByKeyboard)
{
    const std::string field = "name, PKTextFieldWidget, 1, 1, 20, 1\n";
    const std::string text = "notes, PKTextEditWidget, 1, 1, 20, 2\n";
    const std::string close = "close, PKButtonWidget, 1, 4, 10, 1, , Close\n";
    const std::string cancel = "cancel, PKButtonWidget, 12, 4, 10, 1, , Cancel\n";
    // The result "open" means that no key ended the dialog. Return presses an enabled close button
    // if there is a cancel button too, but stays with a text of several lines. Escape takes
    // cancel, or close where there is no cancel. With two pages and no buttons of their own, the
    // first Return leads to the second page and the next one closes, unless it is a repeat of the
    // first.
    const struct {
        std::vector<std::string> pages;
        std::vector<Qt::Key> keys;
        std::string result;
        bool mayClose = true;
        bool isHeld = false; // the keys after the first are its repeats
    } cases[] = {
        { { field + close + cancel }, { Qt::Key_Return }, "close" },
        { { field + close + cancel }, { Qt::Key_Escape }, "cancel" },
        { { field + close + cancel }, { Qt::Key_Return }, "open", false },
        { { text + close + cancel }, { Qt::Key_Return }, "open" },
        { { field + close }, { Qt::Key_Escape }, "close" },
        { { field + close }, { Qt::Key_Escape }, "open", false },
        { { field + close }, { Qt::Key_Return }, "open" },
        { { field, field }, { Qt::Key_Return }, "open" },
        { { field, field }, { Qt::Key_Return, Qt::Key_Enter }, "close" },
        { { field, field }, { Qt::Key_Return, Qt::Key_Return }, "open", true, true },
        { { field + close }, { Qt::Key_Return, Qt::Key_Escape }, "open", true, true },
    };
    for (const auto& test : cases) {
        PKModalDialog dialog("Keys", nullptr);
        for (const std::string& layout : test.pages)
            dialog.make<PKDialogPageBase>("page", layout);
        QTimer::singleShot(0, [&] {
            QWidget* const window = windowOf(dialog);
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
            // Disabled once the dialog is up, so that the keys meet a close button that is there
            // but must not be used.
            if (!test.mayClose)
                dialog.descendantNamed("close")->setEnabled(false);
            for (const Qt::Key& key : test.keys) {
                // Compares addresses and not values, since the same key may stand in the list
                // twice. For { Return, Return } the first is a fresh press and the second a
                // repeat.
                const bool isRepeat = test.isHeld && &key != &test.keys.front();
                // The focus is asked for again with each key, because the key before may have
                // turned the page. Just the press is sent, without a release, as for a key that
                // stays down.
                QTest::simulateEvent(window->focusWidget(), true, key, {}, "\r", isRepeat);
            }
            // Ends the dialog where the keys did not, as runModal() would not return otherwise. It
            // is posted and not called, so that a "close" or "cancel" which waits in the queue
            // comes first and gives the result.
            dialog.postAction({}, "enddialog", "open"); // after what the keys have posted
        });
        EXPECT_EQ(dialog.runModal(), test.result) << "case " << &test - cases;
    }
}

TEST(DialogPages, KnowEachRepeatOfAHeldKey)
{
    // Stands in for a dialog's window and notes for each press whether it arrives as a repeat.
    struct : QWidget {
        void keyPressEvent(QKeyEvent* event) override { areRepeats.push_back(event->isAutoRepeat()); }
        std::vector<bool> areRepeats;
    } window;
    window.show();
    PAHeldKeyFilter filter;
    qApp->installEventFilter(&filter);
    // Sends to the QWindow, where key events from the platform come in, and tells whether the
    // event was accepted. The flag is cleared first so that a true result comes from the handling
    // and not from the event's initial state.
    const auto send = [&](QEvent::Type type, quint64 time) {
        QKeyEvent event(type, Qt::Key_Escape, {});
        event.setTimestamp(time);
        event.ignore();
        QCoreApplication::sendEvent(window.windowHandle(), &event);
        return event.isAccepted();
    };
    // The events are all made as fresh presses, so the times alone tell the repeat: the second
    // press comes at 600, exactly when the first release did. The third comes 60 after the release
    // at 640 and is a new press. For the repeat, the ShortcutOverride is accepted as well.
    for (const auto& [pressed, released] : { std::pair(100, 600), { 600, 640 }, { 700, 750 } }) {
        EXPECT_EQ(send(QEvent::ShortcutOverride, pressed), pressed == 600);
        send(QEvent::KeyPress, pressed);
        send(QEvent::KeyRelease, released);
    }
    EXPECT_EQ(window.areRepeats, (std::vector<bool> { false, true, false }));
}

TEST(Gallery, Wizards)
{
    writeGalleryPicture("wizard", [] {
        PKModalDialog wizard("Welcome", nullptr);
        for (const char* name : { "one", "two", "three" })
            wizard.make<PKDialogPageBase>(name,
                "title, PKStaticTextFieldWidget, 2, 1, 56, 1, center, \"Choose a folder\"\n"
                "text, PKStaticWidget, 2, 2.5, 56, 2, , \"Everything that ZEQ4 keeps lies in it.\"\n"
                "folder, PKTextFieldWidget, 2, 5, 42, 1\n"
                "choose, PKButtonWidget, 46, 5, 12, 1, , Choose\n");
        QPixmap picture;
        QTimer::singleShot(0, [&] {
            // Shows the second of three pages, a step with a neighbour on either side. The events
            // are then processed so that what the change has queued is done before the picture is
            // taken.
            wizard.showPage(wizard.pageNamed("two"));
            wizard.updateCloseButton();
            QCoreApplication::processEvents();
            picture = windowOf(wizard)->grab();
            wizard.endDialog("cancel");
        });
        wizard.runModal();
        return picture;
    });
}

TEST(Gallery, Labels)
{
    // This dialog lies inside the shown window and is not run modally, so its state can be set
    // directly, without a timer.
    writeGalleryPicture("dialogs", { 420, 230 }, [](ShownWindow& window) {
        auto& wizard = window.make<PKViewDialog>("wizard", "New Athlete");
        wizard.setFrame({ 0, 0, 420, 230 });
        auto& page = wizard.make<PKDialogPageBase>("page",
            "title, PKStaticTextFieldWidget, 2, 0.5, 50, 1, center, \"Gäste & Freunde\"\n"
            "text, PKStaticWidget, 2, 2, 50, 2.5, , \"A text that explains what follows, and that is too "
            "long for a single line of this page.\"\n"
            "right, PKStaticTextFieldWidget, 2, 5, 24, 1, right, \"First name\"\n"
            "wrong, PKStaticTextFieldWidget, 2, 6, 24, 1, right, \"Date of birth\"\n"
            "off, PKStaticTextFieldWidget, 2, 7, 24, 1, right, \"Not available\"\n"
            "group, PKGroupBoxWidget, 2, 8.5, 50, 1, , Devices\n");
        wizard.prepare();
        page.setLabelValid("wrong", false);
        page.childNamed("off")->setEnabled(false);
        auto& group = dynamic_cast<PKGroupBoxWidget&>(*page.childNamed("group"));
        group.setColumnWidth(0, 80);
        group.setTitle(1, "3");
        group.setImage(2, "PullDown");
    });
}

namespace {
// The position in this list is the template argument of FieldPage::store(), and the names are
// those in the table below. All three have to change together: store<2> reads "tags".
constexpr const char* fields[] = { "name", "notes", "tags", "sport" };
constexpr const char* fieldTable = "name, PKTextFieldWidget, 1, 1, 20, 1\n"
                                   "notes, PKTextEditWidget, 1, 3, 20, 3\n"
                                   "tags, PKTokenFieldWidget, 1, 7, 20, 1\n"
                                   "sport, PKComboWidget, 1, 9, 20, 1\n"
                                   "close, PKButtonWidget, 1, 11, 10, 1, , Close\n"
                                   "cancel, PKButtonWidget, 12, 11, 10, 1, , Cancel\n";

// What the user has finished goes to a text that outlives the page.
class FieldPage : public PKDialogPageBase {
public:
    // Keeps a reference, so the string has to live longer than the page. Both pages of a dialog
    // write to the same one.
    FieldPage(PKCustomWidget* parent, std::string& finished)
        : PKDialogPageBase(parent, fieldTable)
        , _finished(finished)
    {
    }
    // Adds the four entries to those of the base class, whose map is handed on as the parent. The
    // token field reports with "tokenchanged", the others with "completed".
    const PKActionMap& actionMap() const override
    {
        static constexpr PKActionEntry entries[] = {
            { "name", "completed", actionHandler<&FieldPage::store<0>> },
            { "notes", "completed", actionHandler<&FieldPage::store<1>> },
            { "tags", "tokenchanged", actionHandler<&FieldPage::store<2>> },
            { "sport", "completed", actionHandler<&FieldPage::store<3>> },
        };
        static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
        return map;
    }

private:
    // Replaces the text instead of adding to it, so the string holds what was reported last.
    template <int field> void store(std::string_view) { _finished = textForName(fields[field]); }
    std::string& _finished;
};
} // namespace

TEST(DialogPages, ReportWhatWasTypedJustBeforeTheEnd)
{
    const struct {
        const char* what;
        void (*end)(PKModalDialog&);
        const char* finished;
    } ends[] = {
        { "next page",
            [](PKModalDialog& dialog) {
                // Leaving the first page has to report its entry, so the cancel that follows comes
                // too late to drop it.
                dialog.showPage(dialog.pages().back());
                dialog.endDialog("cancel");
            },
            "Ann" },
        { "page built anew",
            [](PKModalDialog& dialog) {
                // Building the page again replaces its fields, so the typed text has to be
                // reported before the old ones go.
                dialog.currentPage()->create();
                dialog.endDialog("cancel");
            },
            "Ann" },
        { "close",
            [](PKModalDialog& dialog) {
                QTest::mouseClick(windowOf(*dialog.descendantNamed("close")), Qt::LeftButton);
            },
            "Ann" },
        { "cancel",
            [](PKModalDialog& dialog) {
                QTest::mouseClick(windowOf(*dialog.childNamed("cancel")), Qt::LeftButton);
            },
            "" },
        { "close box", [](PKModalDialog& dialog) { windowOf(dialog)->close(); }, "" },
        { "program", [](PKModalDialog&) { QCoreApplication::exit(); }, "Ann" },
    };
    for (const char* field : fields) {
        for (const auto& end : ends) {
            std::string finished;
            // An application loop runs around the dialog's own, so that QCoreApplication::exit()
            // in the "program" case has something to end. The string is declared outside both and
            // outlives the dialog.
            QTimer::singleShot(0, qApp, [&] {
                PKModalDialog dialog("Fields", nullptr);
                for (const char* name : { "one", "two" })
                    dialog.make<FieldPage>(name, finished);
                QTimer::singleShot(0, qApp, [&] {
                    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(dialog)));
                    QWidget* const window = windowOf(*dialog.descendantNamed(field));
                    window->setFocus();
                    // No Return or Tab follows, so the entry is still unfinished and it depends on
                    // the way the dialog ends whether it is reported.
                    QTest::keyClicks(window, "Ann");
                    end.end(dialog);
                });
                dialog.runModal();
                // Ends the outer loop in the cases that closed just the dialog.
                QCoreApplication::exit();
            });
            QApplication::exec();
            EXPECT_EQ(finished, end.finished) << field << ", " << end.what;
        }
    }
}

TEST(DialogPages, AreAlikeInEveryLanguage)
{
    // Commas part the entries of a row, so a coordinate written as "14,5" in a language with
    // decimal commas would be read as two. layoutRow() turns numbers into such a row at run time
    // and has to keep the point.
    checkPageLayouts([](ShownWindow& window) {
        window.make<PKNativeColorPage>("colors");
        // Coordinates with decimals, in a table and made at run time
        window.make<PKDialogPageBase>("settings",
            "heading, PKStaticWidget, 1, 0.5, 40, 2, , \"These settings belong to the athlete.\"\n"
            "bornlabel, PKStaticTextFieldWidget, 1, 2.75, 12.5, 1, right, \"Date of birth\"\n"
            "born, PKDateTimeWidget, 14.5, 2.75, 20, 1, date, 1945-06-17\n"
                + layoutRow("weight", "PKTextFieldWidget", { 14.5f, 4.25f, 10, 1 }, "real")
                + "warnlabel, PKStaticTextFieldWidget, 14.5, 5.5, 15, 1, right, \"Warn if less than\"\n"
                  "close, PKButtonWidget, 14.5, 6.5, 12, 1, , Close\n");
    });
}

TEST(DialogPages, ShowALongSentenceBesideItsCheckMarkWhole)
{
    ShownWindow window;
    auto& page = window.make<PKDialogPageBase>("page",
        "remember, PKButtonWidget, 1, 1, 55, 1, check, "
        "\"Always choose this athlete and don't ask again for this device\"\n");
    page.create();
    auto& button = dynamic_cast<PKButtonWidget&>(*page.childNamed("remember"));
    // The width that the table grants is kept before sizeToFit() replaces it with the one the
    // sentence needs at the same height. The need must not be larger.
    const float place = button.frame().width;
    button.sizeToFit(button.frame().height);
    EXPECT_LE(button.frame().width, place);
}
