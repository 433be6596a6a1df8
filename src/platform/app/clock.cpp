#include "platform/app/PACoreApp.h"

#include <ctime>

namespace {
PKDateTime fromCalendar(const std::tm& calendar, uint32_t millisecond = 0)
{
    // PKDateTime refuses a leap second.
    return PKDateTime(uint32_t(calendar.tm_year + 1900), uint32_t(calendar.tm_mon + 1),
        uint32_t(calendar.tm_mday), uint32_t(calendar.tm_hour), uint32_t(calendar.tm_min),
        uint32_t(std::min(calendar.tm_sec, 59)), millisecond);
}

std::tm toCalendar(const PKDateTime& moment)
{
    std::tm calendar {};
    calendar.tm_year = int(moment.date.year()) - 1900;
    calendar.tm_mon = int(moment.date.month()) - 1;
    calendar.tm_mday = int(moment.date.day());
    calendar.tm_hour = int(moment.time.hour());
    calendar.tm_min = int(moment.time.minute());
    calendar.tm_sec = int(moment.time.second());
    return calendar;
}

// By how much the local clock is ahead of UTC at that moment.
std::time_t localOffset(std::time_t universal)
{
    std::tm calendar;
    return localtime_r(&universal, &calendar) ? calendar.tm_gmtoff : 0;
}

// Where a change of the clock repeats an hour, the first is meant; where it skips one, the offset from before
// counts.
std::time_t universalTime(std::time_t local)
{
    constexpr std::time_t day = 24 * 60 * 60;
    const std::time_t before = localOffset(local - day), after = localOffset(local + day);
    for (const std::time_t offset : { before, after })
        if (localOffset(local - offset) == offset)
            return local - offset;
    return local - before;
}

// What the other clock shows. Moments that are unset, or would leave the calendar, stay as they are.
template <class Convert> PKDateTime onOtherClock(const PKDateTime& moment, Convert convert)
{
    if (!moment.isSet())
        return moment;
    std::tm calendar = toCalendar(moment);
    const PKDateTime converted
        = convert(calendar) ? fromCalendar(calendar, moment.time.millisecond()) : PKDateTime();
    return converted.isSet() ? converted : moment;
}
} // namespace

PKDateTime PACoreApp::now() const
{
    tzset(); // here and below: else the time zone stays the one in which the program was started
    const std::time_t seconds = std::time(nullptr);
    std::tm calendar;
    return localtime_r(&seconds, &calendar) ? fromCalendar(calendar) : PKDateTime();
}

PKDateTime PACoreApp::utcNow() const
{
    PKDateTime moment;
    moment.setFromUnixTime(std::time(nullptr));
    return moment;
}

PKDateTime PACoreApp::utcToLocal(const PKDateTime& moment) const
{
    tzset();
    return onOtherClock(moment, [](std::tm& calendar) {
        const std::time_t seconds = timegm(&calendar);
        return localtime_r(&seconds, &calendar);
    });
}

PKDateTime PACoreApp::localToUtc(const PKDateTime& moment) const
{
    tzset();
    return onOtherClock(moment, [](std::tm& calendar) {
        const std::time_t seconds = universalTime(timegm(&calendar));
        return gmtime_r(&seconds, &calendar);
    });
}
