#include "chartlibrary/config/series/UnitsFollower.h"

#include "chartlibrary/config/series/checkExpression.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <utility>

namespace {

// What a stored series got from its expression or the others. Where neither tells, its units are taken for
// those of an earlier expression, unless their label is the user's own.
std::string broughtWith(const std::string& stored, const std::string& expected)
{
    const PKUnits& units = PKApp::current()->unitsByName(stored);
    const bool hasOwnLabel = !units.hasKey(units.name());
    return expected.empty() && !hasOwnLabel ? stored : expected;
}

// The units on one axis after an expression with that answer.
std::string unitsAfter(const std::string& stored, std::string& brought, const std::string& answered)
{
    if (answered.empty())
        return stored.empty() ? std::string(UnitsKey::none) : stored;
    const PKApp& app = *PKApp::current();
    const bool isChosen = !stored.empty() && stored != brought;
    brought = answered;
    const bool isSameKind
        = answered == UnitsKey::none || app.unitsByName(answered).hasSameKey(app.unitsByName(stored));
    return isChosen && isSameKind ? stored : answered;
}

std::string unitsOn(const PKDataSeriesConfig& series, std::string SeriesUnits::*axis)
{
    return axis == &SeriesUnits::x ? series.unitsX() : series.unitsY();
}

void setUnitsOn(PKDataSeriesConfig& series, std::string SeriesUnits::*axis, const std::string& key)
{
    if (axis == &SeriesUnits::x)
        return series.setUnitsX(key);
    if (series.unitsY() != key)
        series.rounding = PKApp::current()->unitsByName(key).precision();
    series.setUnitsY(key);
}

bool isTable(const PKGraphConfig& chart)
{
    return chart.type == GraphType::Report;
}

// The column before it; a first column has only the one after it.
std::string unitsXBeside(const PKGraphConfig& table, const PKDataSeriesConfig& column)
{
    const int index = table.indexOfSeries(column.name());
    const size_t beside = index > 0 ? index - 1 : index + 1;
    return beside < table.series.size() ? table.series[beside].unitsX() : std::string();
}

} // namespace

void UnitsFollower::meet(const PKGraphConfig& chart, PKDocumentBase* shown)
{
    std::vector<const PKDataSeriesConfig*> strangers;
    for (const PKDataSeriesConfig& series : chart.series) {
        const auto [known, isNew] = _known.try_emplace(series.name());
        if (!isNew)
            continue;
        strangers.push_back(&series);
        const auto check = checkExpression(series.expression, shown);
        if (check && check->error.empty() && !series.expression.empty())
            known->second.answered = check->units;
    }
    for (const PKDataSeriesConfig* series : strangers) {
        Known& known = _known.find(series->name())->second;
        // A series that was stored with an error may have lost its x axis. It goes back to that of the
        // others.
        for (const PKDataSeriesConfig& other : chart.series)
            if (series->unitsX().empty() && !other.unitsX().empty())
                known.takenAway.x = other.unitsX();
        known.ofOthers = { unitsOfOthers(chart, *series, &SeriesUnits::x),
            unitsOfOthers(chart, *series, &SeriesUnits::y) };
        SeriesUnits expected = known.answered.value_or(SeriesUnits());
        // Nobody chooses to have no units: a plain number got none in earlier versions.
        if (known.fitsAny(&SeriesUnits::x) && isTable(chart) && series->unitsX() != UnitsKey::none)
            expected.x = unitsXBeside(chart, *series);
        if (known.fitsAny(&SeriesUnits::y) && series->unitsY() != UnitsKey::none)
            expected.y = known.ofOthers.y;
        const std::string& x = series->unitsX().empty() ? known.takenAway.x : series->unitsX();
        known.brought = { broughtWith(x, expected.x), broughtWith(series->unitsY(), expected.y) };
    }
}

void UnitsFollower::follow(
    const PKGraphConfig& chart, PKDataSeriesConfig& series, const SeriesUnits& answered)
{
    giveBack(series);
    Known& known = _known[series.name()];
    known.answered = answered;
    if (series.expression.empty())
        known.answered.reset();
    for (const Axis axis : { &SeriesUnits::x, &SeriesUnits::y })
        setUnitsOn(series, axis, unitsAfter(unitsOn(series, axis), known.brought.*axis, answered.*axis));
    // It looks at the others anew, but leaves no x axis for theirs: a formula may replace a curve.
    const bool hasAxis = series.unitsX() != UnitsKey::none;
    known.ofOthers = { hasAxis ? known.ofOthers.x : std::string(), {} };
    if (isTable(chart) && hasAxis && known.fitsAny(&SeriesUnits::x) && series.unitsX() == known.brought.x)
        if (const std::string beside = unitsXBeside(chart, series); !beside.empty())
            series.setUnitsX(known.brought.x = beside);
}

void UnitsFollower::joinOthers(PKGraphConfig& chart)
{
    // The x axes come first, as they part the panels.
    for (const Axis axis : { &SeriesUnits::x, &SeriesUnits::y })
        for (PKDataSeriesConfig& series : chart.series)
            joinOthers(chart, series, axis);
}

void UnitsFollower::joinOthers(const PKGraphConfig& chart, PKDataSeriesConfig& series, Axis axis)
{
    const auto found = _known.find(series.name());
    const std::string units = unitsOfOthers(chart, series, axis);
    if (found == _known.end() || units.empty())
        return;
    Known& known = found->second;
    const bool isNew = std::exchange(known.ofOthers.*axis, units) != units;
    const bool isChosen = unitsOn(series, axis) != known.brought.*axis;
    // A new column of samples takes no value out of its table.
    const bool staysInTable = axis == &SeriesUnits::x && isTable(chart);
    if (isNew && !isChosen && !staysInTable && known.fitsAny(axis))
        setUnitsOn(series, axis, known.brought.*axis = units);
}

// Empty where they differ. Series of one x axis share a panel, and the columns of a table nothing.
std::string UnitsFollower::unitsOfOthers(
    const PKGraphConfig& chart, const PKDataSeriesConfig& series, Axis axis) const
{
    if (axis == &SeriesUnits::y && isTable(chart))
        return std::string(UnitsKey::none);
    std::string common;
    for (const PKDataSeriesConfig& other : chart.series) {
        const auto known = _known.find(other.name());
        const bool isBeside = axis == &SeriesUnits::x ? !other.unitsX().empty() && &other != &series
                                                      : other.unitsX() == series.unitsX();
        if (!isBeside || known == _known.end() || !known->second.hasOwn(axis))
            continue;
        const std::string units = unitsOn(other, axis);
        if (!common.empty() && common != units)
            return {};
        common = units;
    }
    return common;
}

void UnitsFollower::takeAway(PKDataSeriesConfig& series)
{
    giveBack(series);
    _known[series.name()].takenAway = { series.unitsX(), series.unitsY() };
    series.setUnitsX({});
    series.setUnitsY({});
}

// What the user has chosen meanwhile stays.
void UnitsFollower::giveBack(PKDataSeriesConfig& series)
{
    const SeriesUnits before = std::exchange(_known[series.name()].takenAway, {});
    if (series.unitsX().empty())
        series.setUnitsX(before.x);
    if (series.unitsY() == UnitsKey::none)
        series.setUnitsY(before.y);
}
