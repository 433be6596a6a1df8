#include "chartlibrary/config/series/UnitsFollower.h"

#include "chartlibrary/config/series/checkExpression.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <utility>

namespace {

// What came with the expression of a stored series, or from the others. Where neither tells, its units are
// taken for those of an earlier expression, unless their label is the user's own.
std::string broughtWith(const std::string& stored, const std::string& answered, const std::string& ofOthers)
{
    // Nobody chooses to have no units, but a plain number got none in earlier versions.
    const std::string& expected = answered.empty() && stored != UnitsKey::none ? ofOthers : answered;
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

void setUnitsY(PKDataSeriesConfig& series, const std::string& key)
{
    if (series.unitsY() != key)
        series.rounding = PKApp::current()->unitsByName(key).precision();
    series.setUnitsY(key);
}

bool isTable(const PKGraphConfig& chart)
{
    return chart.type == GraphType::Report;
}

// Remembers the units of several series while they are the same, and is empty once they differ.
class CommonUnits {
public:
    void add(const std::string& units)
    {
        _differ |= !_units.empty() && _units != units;
        _units = units;
    }
    std::string units() const { return _differ ? std::string() : _units; }

private:
    std::string _units;
    bool _differ = false;
};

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
        const SeriesUnits answered = known.answered.value_or(SeriesUnits());
        const std::string& x = series->unitsX().empty() ? known.takenAway.x : series->unitsX();
        known.brought = { broughtWith(x, answered.x, unitsXOfOthers(chart, *series)),
            broughtWith(series->unitsY(), answered.y, unitsYOfOthers(chart, *series)) };
    }
}

void UnitsFollower::follow(PKGraphConfig& chart, PKDataSeriesConfig& series, const SeriesUnits& answered)
{
    giveBack(series);
    Known& known = _known[series.name()];
    known.answered = answered;
    if (series.expression.empty())
        known.answered.reset();
    series.setUnitsX(unitsAfter(series.unitsX(), known.brought.x, answered.x));
    setUnitsY(series, unitsAfter(series.unitsY(), known.brought.y, answered.y));
    if (isTable(chart))
        joinOthers(chart, series);
    else
        joinNumbers(chart);
}

void UnitsFollower::joinNumbers(PKGraphConfig& chart)
{
    if (!isTable(chart))
        for (PKDataSeriesConfig& series : chart.series)
            joinOthers(chart, series);
}

void UnitsFollower::joinOthers(const PKGraphConfig& chart, PKDataSeriesConfig& series)
{
    SeriesUnits& brought = _known[series.name()].brought;
    const std::string x = unitsXOfOthers(chart, series);
    if (!x.empty() && series.unitsX() == brought.x)
        series.setUnitsX(brought.x = x);
    const std::string y = unitsYOfOthers(chart, series);
    if (!y.empty() && series.unitsY() == brought.y)
        setUnitsY(series, brought.y = y);
}

std::string UnitsFollower::unitsXOfOthers(const PKGraphConfig& chart, const PKDataSeriesConfig& series) const
{
    const bool hasAxis = series.unitsX() != UnitsKey::none;
    if (!fitsAny(series, &SeriesUnits::x) || hasAxis != isTable(chart))
        return {};
    if (isTable(chart)) {
        const int index = chart.indexOfSeries(series.name());
        const size_t beside = index > 0 ? index - 1 : index + 1;
        return beside < chart.series.size() ? chart.series[beside].unitsX() : std::string();
    }
    // Without an axis it would lie in a panel of its own.
    CommonUnits common;
    for (const PKDataSeriesConfig& other : chart.series)
        if (!other.unitsX().empty() && hasOwn(other, &SeriesUnits::x))
            common.add(other.unitsX());
    return common.units();
}

std::string UnitsFollower::unitsYOfOthers(const PKGraphConfig& chart, const PKDataSeriesConfig& series) const
{
    if (isTable(chart) || !fitsAny(series, &SeriesUnits::y))
        return {};
    CommonUnits common;
    for (const PKDataSeriesConfig& other : chart.series)
        if (other.unitsX() == series.unitsX() && hasOwn(other, &SeriesUnits::y))
            common.add(other.unitsY());
    return common.units();
}

bool UnitsFollower::fitsAny(const PKDataSeriesConfig& series, std::string SeriesUnits::*axis) const
{
    const auto known = _known.find(series.name());
    return known != _known.end() && known->second.answered && ((*known->second.answered).*axis).empty();
}

bool UnitsFollower::hasOwn(const PKDataSeriesConfig& series, std::string SeriesUnits::*axis) const
{
    const auto known = _known.find(series.name());
    return known != _known.end() && known->second.answered && !((*known->second.answered).*axis).empty();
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
