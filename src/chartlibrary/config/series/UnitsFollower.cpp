#include "chartlibrary/config/series/UnitsFollower.h"

#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <utility>

namespace {

// What came with the expression of a stored series. Where that does not answer, its units are taken for those
// of an earlier expression, unless their label is the user's own.
std::string broughtWith(const std::string& stored, const std::string& answered)
{
    const PKUnits& units = PKApp::current()->unitsByName(stored);
    const bool hasOwnLabel = !units.hasKey(units.name());
    return answered.empty() && !hasOwnLabel ? stored : answered;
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

} // namespace

UnitsFollower::UnitsFollower(
    const PKGraphConfig& chart, const PKDataSeriesConfig& series, const SeriesUnits& answered)
{
    // A series that was stored with an error may have lost its x axis. It goes back to that of the others.
    for (const PKDataSeriesConfig& one : chart.series)
        if (series.unitsX().empty() && !one.unitsX().empty())
            _takenAway.x = one.unitsX();
    _brought = { broughtWith(series.unitsX().empty() ? _takenAway.x : series.unitsX(), answered.x),
        broughtWith(series.unitsY(), answered.y) };
}

void UnitsFollower::follow(PKDataSeriesConfig& series, const SeriesUnits& answered)
{
    giveBack(series);
    const std::string before = series.unitsY();
    series.setUnitsX(unitsAfter(series.unitsX(), _brought.x, answered.x));
    series.setUnitsY(unitsAfter(before, _brought.y, answered.y));
    if (series.unitsY() != before)
        series.rounding = PKApp::current()->unitsByName(series.unitsY()).precision();
}

void UnitsFollower::takeAway(PKDataSeriesConfig& series)
{
    giveBack(series);
    _takenAway = { series.unitsX(), series.unitsY() };
    series.setUnitsX({});
    series.setUnitsY({});
}

// What the user has chosen meanwhile stays.
void UnitsFollower::giveBack(PKDataSeriesConfig& series)
{
    const SeriesUnits before = std::exchange(_takenAway, {});
    if (series.unitsX().empty())
        series.setUnitsX(before.x);
    if (series.unitsY() == UnitsKey::none)
        series.setUnitsY(before.y);
}
