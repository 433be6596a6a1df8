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
    bool measuresRanges; // else only the samples tell where a range begins
};
constexpr AlignedUnits alignedUnits[] = {
    { DocumentKind::athlete, UnitsKey::date, true },
    { DocumentKind::athlete, UnitsKey::week, false },
    { DocumentKind::athlete, UnitsKey::month, false },
    { DocumentKind::athlete, UnitsKey::year, false },
    { DocumentKind::workout, UnitsKey::hhmmss, true },
    { DocumentKind::workout, UnitsKey::seconds, true },
    { DocumentKind::workout, UnitsKey::mi, false },
    { DocumentKind::workout, UnitsKey::km, false },
};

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
    const double start
        = aligned->measuresRanges ? xUnits.toDisplay(range.start()) : x.firstValid().valueAt(0);
    if (isMissingValue(start))
        return;
    double& earliest = _starts[xUnits.key()].try_emplace(range.name(), start).first->second;
    earliest = std::min(earliest, start);
}

double RangeAlignment::offset(const PKUnits& xUnits, std::string_view rangeName) const
{
    const auto starts = _starts.find(xUnits.key());
    if (starts == _starts.end())
        return 0;
    const auto own = starts->second.find(rangeName);
    if (own == starts->second.end())
        return 0;
    const auto [earliest, latest] = std::ranges::minmax(starts->second | std::views::values);
    return (_documentKind == DocumentKind::athlete ? latest : earliest) - own->second;
}
