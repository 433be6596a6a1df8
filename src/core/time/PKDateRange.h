#pragma once

#include "core/time/PKDateTime.h"

// A span of days. One that covers whole days ends a second before midnight, so that it and the next one share
// no moment.
class PKDateRange {
public:
    // setRange answers the length in days, setDates the dates' difference. An end at midnight means that
    // day's end.
    double setRange(const PKDateTime& start, const PKDateTime& end);
    int setDates(const PKDate& first, const PKDate& last);
    void setStartAndLength(const PKDateTime& start, double days);

    const PKDateTime& start() const { return _start; }
    double length() const { return _length; } // in days; negative when the end comes first
    PKDateTime end() const { return _start + _length; }
    bool containsToMinute(const PKDateTime&) const;
    friend bool operator==(const PKDateRange& a, const PKDateRange& b)
    {
        return a._start == b._start && a.end() == b.end();
    }

    void encode(PKEncoder&) const;
    bool decode(std::string_view bytes);

private:
    PKDateTime _start;
    double _length = 0;
};
