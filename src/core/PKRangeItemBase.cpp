/*
 * Gives each range a random number from the current application, which must exist by then, and
 * orders ranges by their extent.
 */
#include "core/PKRangeItemBase.h"

#include "core/PKApp.h"

#include <utility>

PKRangeItemBase::PKRangeItemBase()
    : PKRangeItemBase({}, {})
{
}

PKRangeItemBase::PKRangeItemBase(std::string_view displayName, std::string_view identifier)
    : PKObject(identifier)
    , _displayName(displayName)
    , _identityNumber(PKApp::current()->rand())
{
}

static std::pair<double, double> extent(const PKRangeItemBase& range)
{
    // Pairs compare by start, then by length: (10, 5) comes before (10, 20).
    return { range.start(), range.length() };
}

bool rangeStartsBefore(const PKRangeItemBase& a, const PKRangeItemBase& b)
{
    return extent(a) < extent(b);
}

bool rangeStartsAfter(const PKRangeItemBase& a, const PKRangeItemBase& b)
{
    return extent(a) > extent(b);
}
