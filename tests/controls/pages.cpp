/*
 * Builds dialog pages from text tables, one widget a line with its name, its class and its place,
 * and tries them out in real windows. The tests look up widgets by those names, send Qt key
 * presses to the windows behind them and compare the actions that the surrounding window has
 * recorded. Where keys are sent, the window has to be active first, as the focus depends on it.
 * The last part fills a page with German texts and writes it out as a picture.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/PKButtonWidget.h"

#include <gtest/gtest.h>
#include <QTest>

namespace {
// The box around the fields comes last, as in the program's own tables.
constexpr const char* table = "sport, PKComboWidget, 2, 2, 20, 1, , Ride|Run\n"
                              "units, PKPullDownWidget, 2, 3.5, 20, 1, , km|Kilometres|mi|Miles\n"
                              "start, PKDateTimeWidget, 2, 5, 20, 1\n"
                              "hidden, PKButtonWidget, 2, 6.5, 20, 1, check, Hide\n"
                              "box, PKGroupBoxWidget, 1, 1, 22, 7, , Workout\n";

class Page : public PKDialogPageBase {
public:
    explicit Page(PKCustomWidget* parent)
        : PKDialogPageBase(parent, table)
    {
        create();
        setVisible(true);
    }
};
} // namespace

TEST(Pages, LetClicksThroughToTheFieldsInABox)
{
    ShownWindow window;
    auto& page = window.make<Page>("page");
    for (const char* name : { "sport", "units", "start", "hidden" }) {
        // childAt() yields the innermost window at a point, which in a combo may be a part inside
        // it, so a hit within the field counts too. The box reaches from 1 to 8 downwards and the
        // fields from 2 to 7.5, so the box lies around every centre tried.
        const QWidget* const field = windowOf(*page.childNamed(name));
        const QWidget* const hit = windowOf(page)->childAt(field->geometry().center());
        EXPECT_TRUE(hit == field || field->isAncestorOf(hit)) << name;
    }
}

TEST(Pages, ReportWhatWasTypedWhenTheyClose)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& page = window.make<Page>("page");
    QTest::keyClicks(windowOf(*page.childNamed("sport")), "Ski");
    // Typing may have recorded actions of its own, and they would mix with the one that hiding the
    // page has to bring.
    window.actions.clear();
    page.setVisible(false);
    EXPECT_EQ(window.actions, std::vector<std::string> { "sport completed Ski" });
}

TEST(Pages, LetGoOfTheKeyboardWhenTheyAreHidden)
{
    auto dialog = std::make_unique<PKModelessDialog>("Setup", nullptr);
    // open() takes over the ownership, so the test goes on with a reference to the same object.
    PKModelessDialog& shown = *dialog;
    shown.make<PKDialogPageBase>(
        "first", "week, PKPullDownWidget, 2, 2, 20, 1, , monday|Monday|sunday|Sunday\n");
    shown.make<PKDialogPageBase>("second", "fresh, PKButtonWidget, 2, 2, 20, 1, radio, New\n");
    shown.make<PKDialogPageBase>("third", "name, PKTextFieldWidget, 2, 2, 20, 1\n");
    PKModelessDialog::open(std::move(dialog));
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(shown)));

    // A key needs a window to go to, and the active one takes it while nothing has the focus.
    const auto press = [](Qt::Key key) {
        QTest::keyClick(
            QApplication::focusWidget() ? QApplication::focusWidget() : QApplication::activeWindow(), key);
    };
    press(Qt::Key_Return);
    EXPECT_EQ(shown.currentPage()->name(), "second");
    // If the hidden pull-down still got the keys, this one would move it from monday to sunday.
    press(Qt::Key_Down);
    EXPECT_EQ(shown.descendantNamed("week")->text(), "monday");
    press(Qt::Key_Return);
    EXPECT_EQ(shown.currentPage()->name(), "third");
    EXPECT_EQ(QApplication::focusWidget(), windowOf(*shown.descendantNamed("name")));
    shown.endDialog("cancel");
}

TEST(Gallery, Pages)
{
    writeGalleryPicture("page", { 460, 250 }, [](ShownWindow& window) {
        auto& dialog = window.make<PKViewDialog>("dialog", "Athlet");
        dialog.setFrame({ 0, 0, 460, 250 });
        auto& page = dialog.make<PKDialogPageBase>("page",
            "namelabel, PKStaticTextFieldWidget, 2, 2, 16, 1, right, Name\n"
            "name, PKTextFieldWidget, 19, 2, 34, 1\n"
            "sportlabel, PKStaticTextFieldWidget, 2, 3.5, 16, 1, right, Sportart\n"
            "sport, PKComboWidget, 19, 3.5, 16, 1, , Radfahren|Laufen\n"
            "units, PKPullDownWidget, 37, 3.5, 16, 1, , km|Kilometer|mi|Meilen\n"
            "bornlabel, PKStaticTextFieldWidget, 2, 5, 16, 1, right, Geburtstag\n"
            "born, PKDateTimeWidget, 19, 5, 16, 1, , 1985-06-17\n"
            "color, PKColorPickerWidget, 37, 5, 16, 1\n"
            "mail, PKButtonWidget, 19, 6.5, 34, 1, check, \"Neue Trainings melden\"\n"
            "box, PKGroupBoxWidget, 1, 0.5, 54, 7.5, , \"Persönliche Angaben\"\n"
            "close, PKButtonWidget, 29, 9, 12, 1, , Speichern\n"
            "cancel, PKButtonWidget, 43, 9, 12, 1, , Abbrechen\n");
        dialog.prepare();
        page.setTextForName("name", "Jörg Großmann");
        page.setTextForName("sport", "Radfahren");
    });
}
