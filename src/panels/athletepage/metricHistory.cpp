/*
 * Runs the history of each metric on the settings page: a grid of dated values, a chart, and a
 * group title with today's value. The widgets are found by the metric's key plus a suffix, so the
 * same code serves every metric. handleMetricAction() sends the grid's actions to the methods for
 * adding, deleting, editing and selecting. Changes to the values end in showChangedHistory(),
 * which refreshes grid, chart and levels. A selection is carried over a reload by its day, as row
 * numbers shift.
 */
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKNotices.h"
#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "panels/athletepage/PKMetricGridDataSource.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/PKGroupBoxWidget.h"

#include <algorithm>

namespace {
// A metric with the key "x" has the widgets "xgrid", "xchart" and "xgroup".
std::string nameOf(const PKAthleteMetric& metric, std::string_view widget)
{
    return std::string(metric.key).append(widget);
}

PKAthleteGraphConfig historyChart(const PKAthleteDocument& athlete, const PKAthleteMetric& metric)
{
    PKAthleteGraphConfig chart;
    chart.setName('\t' + nameOf(metric, "chart")); // no file has such a name
    PKDataSeriesConfig& series = chart.addSeries();
    series.title = metric.label;
    series.setUnitsX(athlete.unitsForVariable(Attribute::date).name());
    const PKUnits& units = athlete.unitsForVariable(metric.key);
    series.setUnitsY(units.name());
    series.rounding = units.precision();
    series.expression = metric.key;
    series.color = PKColor(202 / 255.0f, 81 / 255.0f, 0, 1);
    series.chartType = "squareline";
    return chart;
}

// Unset when there is no such row.
PKDate dayOfRow(const PKVirtualGridWidget& grid, int row)
{
    return PKDate(roundToUnsigned(parseDouble(grid.cellValue(row, tagColumn))));
}

// The latest one of the selected rows
PKDate selectedDay(const PKVirtualGridWidget& grid)
{
    return dayOfRow(grid, grid.selectedRow());
}

int rowOfDay(const PKVirtualGridWidget& grid, const PKDate& day)
{
    return grid.rowWithDate(std::to_string(day.dayNumber()));
}

void selectDay(PKVirtualGridWidget& grid, const PKDate& day)
{
    if (const int row = rowOfDay(grid, day); row >= 0)
        grid.selectRow(row, false);
}

// The base value has to stay, as the other values build on a first one. An unset day means that no
// row is selected.
bool mayDeleteValueOf(const PKDate& day)
{
    return day.isSet() && day != baseValueDay();
}
} // namespace

PKVirtualGridWidget& PKAthleteSettingsPage::metricGrid(const PKAthleteMetric& metric) const
{
    return widgetNamed<PKVirtualGridWidget>(nameOf(metric, "grid"));
}

void PKAthleteSettingsPage::prepareMetricRow(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    grid.setHeaderVisible(false);
    grid.addColumn(Attribute::date, ColumnKind::DateTime, "DATE", 12);
    grid.addColumn(metric.key, ColumnKind::Text, "VALUE", 14); // room for "10:00 min/km"
    grid.enableGridButton("gridadd", true);
    grid.setDataSource(std::make_unique<PKMetricGridDataSource>(*_athlete, metric));

    if (auto* const chart = dynamic_cast<PKCustomWidget*>(childNamed(nameOf(metric, "chart")))) {
        const PKAthleteGraphConfig definition = historyChart(*_athlete, metric);
        chart->setPanelConfig(&definition);
        chart->onUpdate(Notice::documentShown, nullptr);
    }
}

void PKAthleteSettingsPage::showMetricHistory(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    // Has to be read before the reload, while the selected row still belongs to this day.
    const PKDate selected = selectedDay(grid);
    grid.dataSource()->reload();
    grid.reloadData();
    if (!grid.hasPendingEdit()) // another selection would end it
        selectDay(grid, selected);
    // Called by hand, so that the delete button fits the new rows even if the selection stayed
    // where it was.
    onMetricSelectionChanged(metric);

    const double today = _athlete->datedValue(metric.key, PKDate::today());
    widgetNamed<PKGroupBoxWidget>(nameOf(metric, "group"))
        .setTitle(valueColumn, _athlete->unitsForVariable(metric.key).formatDisplayWithLabel(today));
}

bool PKAthleteSettingsPage::handleMetricAction(
    const PKAthleteMetric& metric, std::string_view sender, std::string_view action)
{
    using Page = PKAthleteSettingsPage;
    constexpr std::pair<std::string_view, void (Page::*)(const PKAthleteMetric&)> handlers[] = {
        { "gridadd", &Page::addMetricValue },
        { "griddelete", &Page::deleteMetricValue },
        { "completed", &Page::onMetricEdited },
        { "changed", &Page::onMetricSelectionChanged },
    };
    for (const auto& [handled, handler] : handlers) {
        // Compares the action first, so the widget's name is put together only for an action in
        // the table. An action of another metric's grid falls through to false.
        if (action == handled && sender == nameOf(metric, "grid")) {
            (this->*handler)(metric);
            return true;
        }
    }
    return false;
}

void PKAthleteSettingsPage::onMetricSelectionChanged(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    grid.enableGridButton("griddelete", mayDeleteValueOf(selectedDay(grid)));
}

// Selects the edited value again: with another date it has another row, and commands act on the selected one.
void PKAthleteSettingsPage::onMetricEdited(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    // Comes before the refresh, because showMetricHistory() keeps whichever day is selected when
    // it starts. The cast relies on prepareMetricRow() having set this kind of source; with
    // another kind it would throw.
    selectDay(grid, dynamic_cast<const PKMetricGridDataSource&>(*grid.dataSource()).editedDay());
    showChangedHistory(metric);
}

void PKAthleteSettingsPage::showChangedHistory(const PKAthleteMetric& metric)
{
    showMetricHistory(metric);
    if (PKWidgetBase* const chart = childNamed(nameOf(metric, "chart")))
        chart->onUpdate(Notice::sportOrDayChanged, nullptr);
    calculateLevels();
}

// Adds a value on the latest day up to today that has none, and opens it: she types the new one next.
void PKAthleteSettingsPage::addMetricValue(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    // An open edit may still store a value or move one to another day, so it has to end before the
    // search for a free day.
    grid.commitPending();
    PKDate day = PKDate::today();
    // With values on today and yesterday, this stops at the day before yesterday. It goes no
    // further back than the base value's day.
    while (day > baseValueDay() && !isMissingValue(_athlete->datedValue(metric.key, day, true)))
        --day;
    // The new value starts as a copy of the one that applies on that day, so the history means the
    // same until she types another.
    _athlete->setDatedValue(_athlete->datedValue(metric.key, day), metric.key, day);
    _athlete->startUpdateDocument();
    // The grid needs the new row before rowOfDay() can find it for editing.
    showChangedHistory(metric);
    grid.editCell(rowOfDay(grid, day), metric.key);
}

// Deletes the selected values but the base value, and leaves one selected.
void PKAthleteSettingsPage::deleteMetricValue(const PKAthleteMetric& metric)
{
    PKVirtualGridWidget& grid = metricGrid(metric);
    grid.commitPending();
    // Read after the commit, which can change the order of the rows. The set is sorted, so its
    // first element is the topmost row.
    const std::set<int> rows = grid.nativeWidget()->selectedRows();
    // The selected day is the latest one selected. If even that is the base value, or unset, there
    // is nothing to delete.
    if (!mayDeleteValueOf(selectedDay(grid)))
        return;
    // The row numbers stay good during the loop, as the data source keeps its old rows until
    // showChangedHistory() reloads it.
    for (const int row : rows) {
        if (const PKDate day = dayOfRow(grid, row); mayDeleteValueOf(day))
            _athlete->removeDatedValue(metric.key, day);
    }
    _athlete->startUpdateDocument();
    showChangedHistory(metric);
    // Selects the row that moved up into the gap, or the last one: with rows 2 and 3 of five
    // deleted, three are left and min(2, 2) selects row 2.
    grid.nativeWidget()->selectRow(std::min(*rows.begin(), grid.shownRowCount() - 1));
}
