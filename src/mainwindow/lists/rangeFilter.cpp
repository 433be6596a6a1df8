/*
 * Lets a range through when the filter is empty or "All Ranges" in upper or lower case, and
 * otherwise looks for a tag or a part of the displayed name.
 */
#include "mainwindow/lists/rangeFilter.h"

#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/text/text.h"

bool rangeMatchesFilter(const PKRangeItemBase& range, std::string_view filter)
{
    return filter.empty() || compareNoCase(filter, allRanges) == 0 || range.hasTag(filter)
        || PKApp::current()->findNoCase(range.displayName(), filter) >= 0;
}
