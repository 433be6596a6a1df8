/*
 * Orders names for sorting, either by the date stamp cut from the end of each name or by the
 * application's own path comparison.
 */
#include "core/text/nameOrder.h"

#include "core/app/PKApp.h"

static std::string_view fromDateStamp(std::string_view path)
{
    constexpr size_t stampLength = 19; // 2018-04-27-10-30-00
    size_t end = path.rfind('.');
    if (end == path.npos || end < stampLength)
        return path;
    // With "#2" the window reads "18-04-27-10-30-00#2", so the '#' at 17 becomes the end.
    const size_t number = path.substr(end - stampLength, stampLength).find('#');
    if (number != path.npos)
        end = end - stampLength + number;
    return end < stampLength ? path : path.substr(end - stampLength);
}

bool compareDatedFileNames(std::string_view a, std::string_view b)
{
    return fromDateStamp(a) > fromDateStamp(b);
}

bool lessByPathText(std::string_view a, std::string_view b)
{
    return PKApp::current()->comparePaths(a, b) < 0;
}
