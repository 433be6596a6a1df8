#pragma once

#include "core/objects/PKObject.h"
#include "core/text/numbers.h"

struct PKThreadControl;

// What a notice to the user interface is about; bits, because widgets test for several at once.
namespace Notice { // bits without a name are free
inline constexpr int documentShown = 0x1; // tells a view or a new panel to build everything
inline constexpr int rangeSelectionChanged = 0x2;
inline constexpr int sportOrDayChanged = 0x4; // the sport filter, or a new day began
inline constexpr int rangesChanged = 0x8;
inline constexpr int channelsChanged = 0x10; // of the shown workout; its documentChanged follows
inline constexpr int transientRangeChanged = 0x200;
inline constexpr int chartChanged = 0x400; // with a PKStringObject: the chart's file name; or with nothing
inline constexpr int chartTitleChanged = 0x800; // with a PKStringPair
inline constexpr int chartRenamed = 0x1000; // with a PKStringPair
inline constexpr int chartLaidOut = 0x2000;
inline constexpr int unitsOrWeekChanged = 0x4000; // the system of units, or the day on which weeks begin
inline constexpr int documentChanged = 0x8000; // with a PKStringObject: the document's path
inline constexpr int mapTileFetched = 0x20000; // with a PKStringObject: the path in the cache
inline constexpr int progress = 0x400000; // with a PKProgressHint
inline constexpr int cursorChanged = 0x800000;
inline constexpr int tilesChanged = 0x1000000; // the thresholds of the main bar's tiles
inline constexpr int linkedChartsChanged = 0x2000000; // with a PKStringObject: the chart's file name
inline constexpr int selectedChartChanged = 0x4000000; // of the upper view; with a PKStringObject, as above
inline constexpr int chartTabsChanged = 0x10000000;
inline constexpr int sportsChanged = 0x20000000;
inline constexpr int newChartCountChanged = 0x40000000; // of the cloud's charts
} // namespace Notice

class PKStringObject : public PKObject {
public:
    explicit PKStringObject(std::string_view value)
        : value(value)
    {
    }
    std::string value;
};

// Comes with chartTitleChanged and chartRenamed: the chart's (old) file name, and its new title or file name.
class PKStringPair : public PKObject {
public:
    PKStringPair(std::string_view key, std::string_view value)
        : key(key)
        , value(value)
    {
    }
    std::string key;
    std::string value;
};

// One progress report. A task keeps one hint and posts copies of it; the name ties them to one status line.
class PKProgressHint : public PKObject {
public:
    PKProgressHint();

    std::string title;
    std::string message;
    std::string error; // not empty: the task failed
    // Set by a task that comes again: takes away the line that the task has left when it ended before. An
    // error would have been met again, and what was stopped goes on.
    std::string recurringTask;
    double minimum = missingValue;
    double maximum = missingValue;
    double value = missingValue;
    float removalDelay = missingFloat; // below 1 at once, missing never
    std::shared_ptr<PKThreadControl> reportingThread; // to stop the task with; it outlives the thread
};
