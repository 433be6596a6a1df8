/*
 * Keeps a stack of zoomed ranges above a base that maps units to whole ranges. In current() the
 * last zoom alone replaces its axis, and the others show their base. Each new base trims the
 * stack.
 */
#include "charts/widget/PKZoomHistory.h"

#include <algorithm>
#include <cmath>

namespace {
double widthOf(AxisRange range)
{
    return range.second - range.first;
}
} // namespace

void PKZoomHistory::setBase(PKZoomLevel base)
{
    _base = std::move(base);
    for (const auto& [unitsKey, whole] : _base) {
        // A kept level must be narrower than the one below it with the same units. With a base of
        // 0 to 100, levels of 20 to 150 and 30 to 90 become 20 to 100 and 30 to 90. A level of 120
        // to 150 would end as 120 to 100, and is dropped.
        double widthBefore = widthOf(whole);
        std::vector<Level> kept;
        for (Level& level : _zoomed) {
            if (level.unitsKey == unitsKey) {
                level.range.second = std::min(level.range.second, whole.second);
                if (widthOf(level.range) <= 0 || widthOf(level.range) >= widthBefore)
                    continue;
                widthBefore = widthOf(level.range);
            }
            kept.push_back(std::move(level));
        }
        _zoomed = std::move(kept);
    }
}

PKZoomLevel PKZoomHistory::current() const
{
    PKZoomLevel level = _base;
    if (!_zoomed.empty())
        level[_zoomed.back().unitsKey] = _zoomed.back().range;
    return level;
}

void PKZoomHistory::zoomIn(std::string_view unitsKey, AxisRange range)
{
    _zoomed.push_back({ std::string(unitsKey), range });
}

bool PKZoomHistory::zoomOut()
{
    if (_zoomed.empty())
        return false;
    _zoomed.pop_back();
    return true;
}

std::optional<AxisRange> PKZoomHistory::panLimits(std::string_view unitsKey, AxisRange shown) const
{
    const auto whole = _base.find(unitsKey);
    if (whole == _base.end())
        return std::nullopt;
    // An axis with bars shows more than its level, so that the outer ones are whole.
    const double room = std::max(0.0, (widthOf(shown) - widthOf(current().at(whole->first))) / 2);
    // A level of 0 to 100 shown as -5 to 105 has a room of 5 at either end.
    return AxisRange(whole->second.first - room, whole->second.second + room);
}

AxisRange pannedRange(
    AxisRange range, double grabbed, double target, bool logarithmic, std::optional<AxisRange> limits)
{
    const auto place = [=](double value) { return logarithmic ? std::log10(value) : value; };
    // On a logarithmic axis the shift counts powers of ten: 100 dragged to 10 gives 1, and 1 to
    // 1000 becomes 10 to 10000.
    double shift = place(grabbed) - place(target);
    if (limits) {
        shift = std::min(shift, place(limits->second) - place(range.second));
        // Applied last, so the lower limit wins when the range is wider than the limits.
        shift = std::max(shift, place(limits->first) - place(range.first));
    }
    if (!std::isfinite(shift))
        return range;
    const auto moved
        = [=](double value) { return logarithmic ? value * std::pow(10, shift) : value + shift; };
    return { moved(range.first), moved(range.second) };
}
