#include "support/TestWindowApp.h"
#include "widgets/PKDialogFrameBase.h"
#include "widgets/PKGroupBoxWidget.h"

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

TEST(Gallery, LabelsAndWizards)
{
    writeGalleryPicture("dialogs", { 420, 230 }, [](ShownWindow& window) {
        auto& wizard = window.make<PKViewDialog>("wizard", "New Athlete");
        wizard.setFrame({ 0, 0, 420, 230 });
        auto& page = wizard.make<PKDialogPageBase>("page",
            "title, PKStaticTextFieldWidget, 2, 0.5, 50, 1, center, \"Gäste & Freunde\"\n"
            "text, PKStaticWidget, 2, 2, 50, 2.5, , \"A text that explains what follows, and that is too "
            "long "
            "for a single line of this page.\"\n"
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
