/*
 * Works out how far to shift the x values of each range so that ranges on one axis begin together.
 * add collects the starts, and offset compares them: by season for an athlete, by units and range
 * name for other documents. Register all ranges before the first call of offset, as a later one
 * can change the common start and with it the offsets of the others.
 */
#include "charts/thread/rangeAlignment.h"

#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "core/samples/PKVector.h"
#include "core/units/PKUnits.h"

#include <algorithm>
#include <ranges>

namespace {

struct AlignedUnits {
    std::string_view documentKind;
    std::string_view key;
};
// Kind and units must match as a pair: weeks move for an athlete, but not for a workout.
constexpr AlignedUnits alignedUnits[] = {
    { DocumentKind::athlete, UnitsKey::date },
    { DocumentKind::athlete, UnitsKey::week },
    { DocumentKind::athlete, UnitsKey::month },
    { DocumentKind::athlete, UnitsKey::year },
    { DocumentKind::workout, UnitsKey::hhmmss },
    { DocumentKind::workout, UnitsKey::seconds },
    { DocumentKind::workout, UnitsKey::mi },
    { DocumentKind::workout, UnitsKey::km },
};

} // namespace

RangeAlignment::RangeAlignment(const PKDocumentBase& document)
    : _documentKind(document.documentType())
{
}

bool RangeAlignment::moves(const PKUnits& xUnits) const
{
    return std::ranges::any_of(alignedUnits, [&](const AlignedUnits& units) {
        return units.documentKind == _documentKind && xUnits.hasKey(units.key);
    });
}

void RangeAlignment::add(const PKUnits& xUnits, const PKRangeItemBase& range, const PKVector& x)
{
    if (!moves(xUnits) || isMissingValue(range.start()))
        return;
    // Days are kept once for all units; offsetOfSeason converts them to those of the axis.
    if (_documentKind == DocumentKind::athlete) {
        addDays({ range.name(), range.start(), range.start() + range.length() });
        return;
    }
    // For a distance, only the samples tell where a range begins.
    const bool isTime = xUnits.hasKey(UnitsKey::hhmmss) || xUnits.hasKey(UnitsKey::seconds);
    const double start = isTime ? xUnits.toDisplay(range.start()) : x.firstValid().valueAt(0);
    if (isMissingValue(start))
        return;
    // Several series can cover one range. try_emplace keeps the start that is there already, and
    // the smaller one wins: 2.1 and then 2.0 km give 2.0.
    double& earliest = _starts[xUnits.key()].try_emplace(range.name(), start).first->second;
    earliest = std::min(earliest, start);
}

void RangeAlignment::addDays(const Days& days)
{
    // The same range comes again with each further series and must not join twice.
    if (std::ranges::any_of(_seasons, [&](const Season& season) { return holds(season, days.rangeName); }))
        return;
    // Ignores a few common days: a year and the next one are there to be compared.
    const auto haveSameDays = [&](const Days& other) {
        // Negative for ranges that lie apart. The last 30 days share 30 with the last 90, more
        // than half of the shorter range, so the two join; two years with one common day do not.
        const double common = std::min(days.end, other.end) - std::max(days.start, other.start);
        return common > std::min(days.end - days.start, other.end - other.start) / 2;
    };
    // Moves the seasons that overlap the new range to the end and returns that part. There may be
    // several, as one long range can bridge seasons that were separate; all of them become one.
    const auto same = std::ranges::partition(
        _seasons, [&](const Season& season) { return std::ranges::none_of(season, haveSameDays); });
    Season joined { days };
    for (const Season& season : same)
        joined.insert(joined.end(), season.begin(), season.end());
    // Erased only after the copying above, since same refers to elements of _seasons.
    _seasons.erase(same.begin(), same.end());
    _seasons.push_back(std::move(joined));
}

bool RangeAlignment::holds(const Season& season, std::string_view rangeName)
{
    return std::ranges::count(season, rangeName, &Days::rangeName);
}

// A season starts with its earliest range and moves forward to the latest season: starts of 100
// and 465 give offsets of 365 and 0. All ranges of a season get the same offset, and an unknown
// name gets 0.
double RangeAlignment::offsetOfSeason(const PKUnits& xUnits, std::string_view rangeName) const
{
    double latest = -missingValue, own = missingValue;
    for (const Season& season : _seasons) {
        // Counts whole days, weeks or months, so that each lies over one of the other season.
        const double start = floorToInt(xUnits.toDisplay(std::ranges::min(season, {}, &Days::start).start));
        latest = std::max(latest, start);
        if (holds(season, rangeName))
            own = start;
    }
    return isMissingValue(own) ? 0 : latest - own;
}

double RangeAlignment::offset(const PKUnits& xUnits, std::string_view rangeName) const
{
    // Seasons know nothing of units, so moves must be asked here. For other documents, add has
    // stored only units that move.
    if (_documentKind == DocumentKind::athlete)
        return moves(xUnits) ? offsetOfSeason(xUnits, rangeName) : 0;
    const auto starts = _starts.find(xUnits.key());
    if (starts == _starts.end())
        return 0;
    const auto own = starts->second.find(rangeName);
    // Zero or negative, as ranges move back to the earliest: starts of 600 and 1500 seconds give 0
    // and -900.
    return own == starts->second.end() ? 0
                                       : std::ranges::min(starts->second | std::views::values) - own->second;
}
