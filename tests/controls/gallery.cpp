/*
 * Draws buttons, fields and progress bars in their various states into two pictures. Each test
 * hands writeGalleryPicture a name, a size and a function that fills the window; the positions are
 * worked out by hand and must stay within that size. Nothing is compared here, so a control that
 * looks wrong does not fail a test.
 */
#include "support/TestWindowApp.h"
#include "widgets/entries/PKColorPickerWidget.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKProgressWidget.h"
#include "widgets/PKSplitButtonWidget.h"

#include <gtest/gtest.h>

// How the controls look in every state. The pictures are for people.

TEST(Gallery, Buttons)
{
    writeGalleryPicture("buttons", { 560, 180 }, [](ShownWindow& window) {
        const struct {
            ButtonStyle style;
            const char* title;
        } kinds[] = { { ButtonStyle::Push, "Über ZEQ4" }, { ButtonStyle::Toggle, "Toggle" },
            { ButtonStyle::Check, "Größe anzeigen" }, { ButtonStyle::Radio, "Kilometer" } };
        float x = 10;
        for (const auto& kind : kinds) {
            float y = 10;
            // Bit 0 of the state is "checked", and the states from 2 on are disabled: plain,
            // checked, disabled, disabled and checked, from top to bottom.
            for (int state = 0; state < 4; ++state) {
                auto& button = window.make<PKButtonWidget>("");
                button.nativeWidget()->setButtonStyle(kind.style);
                button.setText(kind.title);
                button.nativeWidget()->setChecked(state & 1);
                button.setEnabled(state < 2);
                button.setFrame({ x, y, 130, 0 });
                y += 28;
            }
            // The fourth column begins at 10 + 3 * 137 = 421 and ends at 551, just within the
            // width of 560.
            x += 137;
        }
        x = 10;
        for (const char* image : { "gridadd", "griddelete", "ChartPicker" }) {
            auto& button = window.make<PKButtonWidget>("");
            button.setImage(image);
            button.setFrame({ x, 125, 40, 40 });
            // The images stand at 10, 56 and 102, so only the third gets a badge.
            button.nativeWidget()->setBadge(x > 80 ? "12" : "");
            x += 46;
        }
        auto& split = window.make<PKSplitButtonWidget>("");
        split.primary().setText("Importieren");
        split.setFrame({ x, 125, 120, 23 });
        // No real mouse is over the picture, so the button is told that one has come, to be drawn
        // in that state.
        split.mouseEnter({});
        auto& segments = window.make<PKSegmentedWidget>("");
        segments.addSegment("a", "Tag");
        segments.addSegment("b", "Woche");
        segments.addSegment("c", "Monat");
        // After three images x is 148. The split button reaches to 268, and the segments go from
        // 274 to 404.
        segments.setFrame({ x + 126, 125, 130, 23 });
        segments.selectSegment("b");
    });
}

TEST(Gallery, Fields)
{
    writeGalleryPicture("fields", { 470, 110 }, [](ShownWindow& window) {
        for (int state = 0; state < 2; ++state) {
            // The enabled row is at 10 and the disabled one at 40, which leaves 70 for the row of
            // progress bars and the placeholder.
            const float y = 10 + 30 * float(state);
            auto& combo = window.make<PKComboWidget>("");
            combo.setText("Größe 42");
            combo.setFrame({ 10, y, 130, 0 });
            combo.setEnabled(!state);
            auto& pullDown = window.make<PKPullDownWidget>("");
            pullDown.addItem("a", "Geschwindigkeit und Leistung");
            pullDown.setFrame({ 150, y, 130, 0 });
            pullDown.setEnabled(!state);
            auto& color = window.make<PKColorPickerWidget>("");
            color.nativeWidget()->setColor(PKColor(1, 0.5, 0, 1));
            color.setFrame({ 290, y, 50, 0 });
            auto& date = window.make<PKDateTimeWidget>("");
            date.setDateTime({ 2019, 12, 24, 23, 59, 58 });
            // One moment, shown as a date in the first row and as a time in the second.
            date.setMode(state ? PKDateTimeWidget::time : PKDateTimeWidget::date);
            date.setFrame({ 350, y, 110, 0 });
            date.setEnabled(!state);
            auto& progress = window.make<PKProgressWidget>("");
            // One bar at 40 and one at 40 + 60 = 100, side by side at x = 150 and 310.
            progress.nativeWidget()->setValue(40 + 60 * state);
            progress.setFrame({ 150 + 160 * float(state), 70, 150, 23 });
        }
        auto& hint = window.make<PKComboWidget>("");
        hint.nativeWidget()->setPlaceholder("Search");
        hint.setFrame({ 10, 70, 130, 0 });
    });
}
