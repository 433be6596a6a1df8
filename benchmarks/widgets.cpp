#include "harness.h"

#include "support/RecordingDrawing.h"
#include "support/RecordingPeers.h"
#include "widgets/PKVirtualGridWidget.h"
#include "widgets/textExtent.h"

namespace {

constexpr int rowCount = 21600;
constexpr int columnCount = 15;

// A ride of 6 h as a table. Real windows are used where the program has registered them before.
PKGridWidget& rideTable()
{
    static const auto grid = [] {
        registerClass<RecordingGridPeer>("PANativeGridWidget");
        auto grid = std::make_unique<PKGridWidget>(nullptr);
        for (int column = 0; column < columnCount; ++column)
            grid->addColumn("channel" + std::to_string(column), ColumnKind::Text, "Channel", 10);
        for (int row = 0; row < rowCount; ++row) {
            grid->dataSource()->addRow(std::to_string(row));
            for (int column = 0; column < columnCount; ++column)
                grid->dataSource()->setCellText(
                    row, "channel" + std::to_string(column), std::to_string(row * column));
        }
        grid->reloadData();
        return grid;
    }();
    return *grid;
}

const Benchmark copyGrid({
    .name = "grid-copy",
    .what = "copy a table of 21,600 rows and 15 columns",
    .measured = [] { rideTable().copySelection(); },
    .milliseconds = 1000,
});

const Benchmark measureAgain({
    .name = "text-measure-again",
    .what = "measure 1,000 texts that were measured before",
    .measured =
        [] {
            registerClass<RecordingDrawingContext>("PADrawingContext");
            const PKFont* font = PKApp::current()->font(100, false, false, false);
            for (int i = 0; i < 1000; ++i)
                keep(textExtent(font, TextWrap::SingleLine, unlimitedSize, "Label " + std::to_string(i)));
        },
    .milliseconds = 1,
});

} // namespace
