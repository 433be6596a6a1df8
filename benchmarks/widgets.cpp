/*
 * Times three things on text grids: listing rows anew and painting them, painting the next page of
 * a long table, and copying that table. Each of the two grids is built on first use and kept in a
 * static reference, so later runs find the same window and only change what is in it.
 */
#include "harness.h"

#include "support/TestWindowApp.h"
#include "widgets/grids/PKVirtualGridWidget.h"

namespace {

constexpr int rideSeconds = 21600;
constexpr int workoutCount = 5000;

PKGridWidget& makeTable(int columns)
{
    auto& window = makeLasting<ShownWindow>(PKSize { 1000, 800 });
    auto& grid = window.make<PKGridWidget>("grid");
    grid.setFrame({ 0, 0, 1000, 800 });
    for (int column = 0; column < columns; ++column)
        grid.addColumn("channel" + std::to_string(column), ColumnKind::Text, "Channel", 10);
    QCoreApplication::processEvents(); // the window appears
    return grid;
}

void list(PKGridWidget& grid, int rows)
{
    const int columns = grid.nativeWidget()->columnCount();
    grid.dataSource()->removeAllRows();
    for (int row = 0; row < rows; ++row) {
        // The row has to be there before its cells are set, as they address it by its index.
        grid.dataSource()->addRow(std::to_string(row));
        for (int column = 0; column < columns; ++column)
            grid.dataSource()->setCellText(
                row, "channel" + std::to_string(column), std::to_string(row * column));
    }
    grid.reloadData();
}

// The 6 h of a ride
PKGridWidget& rideTable()
{
    static PKGridWidget& grid = []() -> PKGridWidget& {
        PKGridWidget& grid = makeTable(15);
        list(grid, rideSeconds);
        return grid;
    }();
    return grid;
}

PKGridWidget& workoutList()
{
    static PKGridWidget& grid = makeTable(5);
    return grid;
}

void paint(const PKGridWidget& grid)
{
    grid.parent()->nativeWidget()->updateNow();
}

const Benchmark relistGrid({
    .name = "grid-relist",
    .what = "list 5,000 workouts again and paint them",
    .measured =
        [] {
            list(workoutList(), workoutCount);
            paint(workoutList());
        },
    .milliseconds = 50,
});

const Benchmark scrollGrid({
    .name = "grid-scroll",
    .what = "paint the next page of a table of 21,600 rows",
    .measured =
        [] {
            static float top = 0;
            // Steps by 700, less than the 800 of the grid's height, up to 400,400 and then back to
            // 0. No step repeats the offset of the one before, so there is something new to paint.
            top = top < 400000 ? top + 700 : 0;
            rideTable().nativeWidget()->setScrollOffset({ 0, top });
            paint(rideTable());
        },
    .milliseconds = 16,
});

const Benchmark copyGrid({
    .name = "grid-copy",
    .what = "copy a table of 21,600 rows and 15 columns",
    .measured = [] { rideTable().copySelection(); },
    .milliseconds = 1000,
});

} // namespace
