/*
 * Writes one picture of widgets that draw themselves: a table of workouts, two splitters and a
 * busy display. Holder is a plain custom widget that can carry a content tree, and workoutTable()
 * builds such a tree and hands over its ownership with the root. The table is laid out before the
 * list takes it and gets its frame.
 */
#include "support/TestWindowApp.h"
#include "widgets/contents/PKTableContent.h"
#include "widgets/PKSplitterWidget.h"

#include <gtest/gtest.h>

namespace {
class Holder : public PKCustomWidget {
public:
    explicit Holder(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    void refresh() override
    {
        // The busy holder never gets a content, so there may be none to refresh.
        if (rootContent())
            rootContent()->refresh();
        PKCustomWidget::refresh();
    }
};

// Two workouts as a list shows them: a bold title, values at the right edge.
std::unique_ptr<PKContent> workoutTable()
{
    const PKApp& app = *PKApp::current();
    auto root = std::make_unique<PKContent>();
    auto& table = PKContent::make<PKTableContent>(*root);
    table.setFrame({ 0, 0, 300, 0 });
    const char* const rows[][3]
        = { { "Long ride", "4:12:05", "h" }, { "Gäste & Intervalle", "58:30", "min" } };
    for (int row = 0; row < 2; ++row) {
        for (int column = 0; column < 3; ++column)
            table.setCellText(row, column, rows[row][column]);
    }
    table.setColumnFont(0, app.font(117, true, false, false));
    table.setColumnPlacement(1, ColumnPlacement::Right);
    table.setColumnPlacement(2, ColumnPlacement::Right);
    table.alignColumnRight(1);
    // The texts fill rows 0 and 1, so the link stands in a third row of its own.
    table.setHyperlinkCell(2, 0, "Terms", "");
    // Comes last, after the texts, fonts and placements it has to arrange; the frame above was
    // given no height.
    table.layout();
    return root;
}
} // namespace

TEST(Gallery, SelfDrawnWidgets)
{
    writeGalleryPicture("selfdrawn", { 320, 200 }, [](ShownWindow& window) {
        auto& list = window.make<Holder>("list");
        list.setRootContent(workoutTable());
        list.setFrame({ 10, 10, 300, 70 });
        window.make<PKSplitterWidget>("across").setFrame({ 10, 90, 300, 8 });
        window.make<PKSplitterWidget>("down").setFrame({ 240, 100, 8, 90 });
        auto& busy = window.make<Holder>("busy");
        busy.setFrame({ 10, 105, 220, 80 });
        busy.setBusy(true);
    });
}
