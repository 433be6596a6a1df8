/*
 * Shows the samples of the pane's workout in a grid and keeps the selected row and the pane's
 * cursor in step, in both directions. A notice either marks the table for a rebuild, which the
 * next layout carries out, or just moves the highlights and the selected row. A rebuild reloads
 * the source before anything else, since the columns, the cursor's row and the highlights are all
 * looked up in it. A row selected in the grid goes back to the pane as its cursor, while a flag
 * keeps the panel's own selections off that path.
 */
#include "panels/sensordata/PKSensorDataPanel.h"

#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "core/channelTables.h"
#include "core/keys.h"
#include "panels/panelNotices.h"
#include "panels/sensordata/PKSensorDataSource.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

void PKSensorDataGrid::refresh()
{
    PKVirtualGridWidget::refresh();
    PKNativeGridWidget* const peer = nativeWidget();
    if (!peer)
        return;
    const auto color = [](int index) { return PKApp::current()->paletteColor(index); };
    peer->setHeaderTextColor(color(InterfaceColor::text));
    peer->setHeaderBackgroundColor(color(InterfaceColor::view));
    // A selected row swaps the text and view colours, so it stands out in any palette that keeps
    // those two apart.
    peer->setSelectedTextColor(color(InterfaceColor::view));
    peer->setSelectedBackgroundColor(color(InterfaceColor::text));
    peer->setTextColor(color(InterfaceColor::text));
    peer->setBackgroundColor(color(InterfaceColor::view));
    peer->setAlternateBackgroundColor(color(InterfaceColor::alternateRow));
}

PKSensorDataPanel::PKSensorDataPanel(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _grid(make<PKSensorDataGrid>("sensorgrid"))
{
    _grid.setHeaderVisible(true);
    _grid.setDataSource(std::make_unique<PKSensorDataSource>(openShownWorkout(*this)));
    _grid.refresh();
}

PKSensorDataPanel::~PKSensorDataPanel()
{
    // Done while the grid and its source still exist, so that a cell being edited is not lost with
    // them.
    _grid.commitPending();
    deletePeer();
}

const PKActionMap& PKSensorDataPanel::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "sensorgrid", "changed", actionHandler<&PKSensorDataPanel::onSelectionChanged> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

PKSensorDataSource& PKSensorDataPanel::source() const
{
    // The constructor gives the grid a source of exactly this type, which the cast relies on. A
    // grid given another kind of source would break each caller.
    return static_cast<PKSensorDataSource&>(*_grid.dataSource());
}

void PKSensorDataPanel::onUpdate(int noticeFlags, const PKObject* hint)
{
    using namespace Notice;
    if (!PKApp::current()->isMainThread())
        return;
    // These make the table stale whatever the hint says. Units are among them because the cells
    // hold formatted text.
    constexpr int always
        = documentShown | rangeSelectionChanged | sportOrDayChanged | rangesChanged | unitsOrWeekChanged;
    const bool isStale = (noticeFlags & always) || isChangeOfDocument(noticeFlags, hint, source().workout())
        || isChangeOfDefinition(noticeFlags, hint, *this);
    // A hidden panel does not follow each move of the cursor. Twenty moves while it is hidden set
    // the same flag, and one rebuild then reads the cursor's latest place.
    if (isStale || ((noticeFlags & (transientRangeChanged | cursorChanged)) && !isVisibleInTree())) {
        _isRebuildPending = true;
        relayout(); // which waits until the panel is shown
    } else {
        if (noticeFlags & transientRangeChanged)
            highlightSelectedRanges();
        if (noticeFlags & cursorChanged)
            followCursor();
    }
    PKCustomWidget::onUpdate(noticeFlags, hint);
}

void PKSensorDataPanel::layoutContent()
{
    _grid.setFrame(bounds());
    // The flag is cleared before the rebuild, so a layout that comes from a mere change of size
    // leaves the rows alone. It starts out true, which makes the first layout fill the grid.
    if (std::exchange(_isRebuildPending, false))
        rebuild();
}

void PKSensorDataPanel::rebuild()
{
    PKNativeGridWidget* const peer = _grid.nativeWidget();
    if (!peer || !source().workout())
        return;
    source().reload();
    peer->holdSelectionNotices(true); // or the first row would be selected, and take the cursor with it
    // New values under the same channels leave the grid's columns as they are.
    if (source().columns() != _columns)
        makeColumns();
    _grid.reloadData();
    peer->holdSelectionNotices(false);
    followCursor();
    highlightSelectedRanges();
}

void PKSensorDataPanel::makeColumns()
{
    constexpr size_t narrowestColumn = 12; // characters
    constexpr size_t longitudeColumn = 15; // for "-122.6333000", whose digits are wider than letters
    // An edit has to be committed before its column is removed, and also before the columns are
    // read, because storing a cell reloads the source.
    _grid.commitPending();
    _columns = source().columns();
    _grid.nativeWidget()->removeAllColumns();
    for (const std::string& channel : _columns) {
        const std::string title = channelDisplayName(channel);
        const size_t narrowest = channel == Channel::longitude ? longitudeColumn : narrowestColumn;
        // Two characters are added to the title: one of 20 gives a width of 22, while one of 6
        // falls back to 12, or to 15 for the longitude.
        _grid.addColumn(channel, ColumnKind::Text, title, float(std::max(narrowest, title.size() + 2)));
    }
}

void PKSensorDataPanel::followCursor()
{
    const PKChartCursor cursor = PKChartPane::of(*this)->cursor();
    // A cursor in other units than time matches no row, and an edit in progress keeps its row.
    if (cursor.xUnitsKey != UnitsKey::hhmmss || _grid.hasPendingEdit())
        return;
    _isFollowingCursor = true; // holding notices would keep the row from scrolling into sight
    // Takes the first row at or after the cursor: with rows at 0, 1 and 2, a cursor at 1.4 selects
    // the row of 2.
    _grid.selectRow(source().rowForTime(cursor.x), false);
    _isFollowingCursor = false;
}

void PKSensorDataPanel::highlightSelectedRanges()
{
    PKNativeGridWidget* const peer = _grid.nativeWidget();
    if (!peer || !source().workout())
        return;
    peer->clearHighlightRanges();
    for (const std::string& key : PKChartPane::of(*this)->selectedRanges()) {
        const auto range = key != RangeId::all ? source().workout()->findRange(key) : nullptr;
        if (!range)
            continue;
        // A sample stands for the time before it, so the one at a range's start is not part of it.
        const double start = range->start();
        // With a row for every second, a range that starts at 10 and lasts 5 is highlighted from
        // the row of 11 to the row of 15.
        const int first = source().rowAfterTime(start);
        const int last = source().rowForTime(start + range->length());
        if (first >= 0 && last >= 0)
            peer->addHighlightRange(first, last);
    }
}

void PKSensorDataPanel::onSelectionChanged(std::string_view)
{
    // Without this, following a cursor at 1.4 would send it back to the pane as the time of the
    // selected row, and so move it.
    if (_isFollowingCursor)
        return;
    PKChartPane& pane = *PKChartPane::of(*this);
    if (const double time = source().timeOfRow(_grid.selectedRow()); isMissingValue(time))
        pane.clearCursor();
    else
        pane.setCursor({ time, std::string(UnitsKey::hhmmss), missingValue, {} });
    pane.sendNotice(Notice::cursorChanged);
}
