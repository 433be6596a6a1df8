#include "charts/thread/rangeAlignment.h"

#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "core/samples/PKVector.h"
#include "core/units/PKUnits.h"

#include <algorithm>
#include <ranges>

namespace {

enum class StartOf {
    Range,
    Period, // the whole one, which need not have a sample
    Samples, // of a distance nothing else tells where a range begins
};

struct AlignedUnits {
    std::string_view documentKind;
    std::string_view key;
    StartOf start;
};
constexpr AlignedUnits alignedUnits[] = {
    { DocumentKind::athlete, UnitsKey::date, StartOf::Range },
    { DocumentKind::athlete, UnitsKey::week, StartOf::Period },
    { DocumentKind::athlete, UnitsKey::month, StartOf::Period },
    { DocumentKind::athlete, UnitsKey::year, StartOf::Period },
    { DocumentKind::workout, UnitsKey::hhmmss, StartOf::Range },
    { DocumentKind::workout, UnitsKey::seconds, StartOf::Range },
    { DocumentKind::workout, UnitsKey::mi, StartOf::Samples },
    { DocumentKind::workout, UnitsKey::km, StartOf::Samples },
};

double startOn(const PKUnits& xUnits, StartOf kind, const PKRangeItemBase& range, const PKVector& x)
{
    if (kind == StartOf::Samples)
        return x.firstValid().valueAt(0);
    const double start = xUnits.toDisplay(range.start());
    return kind == StartOf::Period && !isMissingValue(start) ? floorToInt(start) : start;
}

const AlignedUnits* findAlignedUnits(std::string_view documentKind, const PKUnits& xUnits)
{
    const auto* found = std::ranges::find_if(alignedUnits, [&](const AlignedUnits& units) {
        return units.documentKind == documentKind && xUnits.hasKey(units.key);
    });
    return found != std::end(alignedUnits) ? found : nullptr;
}

} // namespace

RangeAlignment::RangeAlignment(const PKDocumentBase& document)
    : _documentKind(document.documentType())
{
}

bool RangeAlignment::moves(const PKUnits& xUnits) const
{
    return findAlignedUnits(_documentKind, xUnits);
}

void RangeAlignment::add(const PKUnits& xUnits, const PKRangeItemBase& range, const PKVector& x)
{
    const AlignedUnits* const aligned = findAlignedUnits(_documentKind, xUnits);
    if (!aligned)
        return;
    const double start = startOn(xUnits, aligned->start, range, x);
    if (isMissingValue(start))
        return;
    double& earliest = _starts[xUnits.key()].try_emplace(range.name(), start).first->second;
    earliest = std::min(earliest, start);
    if (_documentKind == DocumentKind::athlete)
        addDays(range);
}

// A year and the next one may have a few days in common, and are there to be compared.
void RangeAlignment::addDays(const PKRangeItemBase& range)
{
    const double start = range.start(), end = start + range.length();
    if (!_days.try_emplace(range.name(), start, end).second)
        return;
    for (const auto& [name, other] : _days) {
        const double common = std::min(end, other.second) - std::max(start, other.first);
        const double shorter = std::min(end - start, other.second - other.first);
        _isOfSameDays |= name != range.name() && common > shorter / 2;
    }
}

double RangeAlignment::offset(const PKUnits& xUnits, std::string_view rangeName) const
{
    const auto starts = _starts.find(xUnits.key());
    if (starts == _starts.end() || _isOfSameDays)
        return 0;
    const auto own = starts->second.find(rangeName);
    if (own == starts->second.end())
        return 0;
    const auto [earliest, latest] = std::ranges::minmax(starts->second | std::views::values);
    return (_documentKind == DocumentKind::athlete ? latest : earliest) - own->second;
}
