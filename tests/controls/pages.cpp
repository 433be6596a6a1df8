#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKDialogPageBase.h"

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
    window.actions.clear();
    page.setVisible(false);
    EXPECT_EQ(window.actions, std::vector<std::string> { "sport completed Ski" });
}
