#include "support/TestWindowApp.h"
#include "widgets/PKDialogFrameBase.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QTimer>
#include <QWidget>

TEST(DialogPages, FillTheirWindow)
{
    PKModalDialog wizard("Welcome", nullptr);
    for (const char* name : { "one", "two" })
        wizard.make<PKDialogPageBase>(name, "text, PKStaticWidget, 5, 1, 60, 3, , Hello\n");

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
    EXPECT_GT(page.width, 60 * 5);
    EXPECT_EQ(window.width(), int(page.width));
    EXPECT_GT(window.height(), int(page.height));
}
