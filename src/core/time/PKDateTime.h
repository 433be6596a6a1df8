#pragma once

#include "core/time/PKDate.h"
#include "core/time/PKTime.h"

class PKEncoder;

// A moment, local or universal: the value does not know which, its owner does.
class PKDateTime {
public:
    PKDateTime() = default; // 1901-01-01 00:00, which means "not set"
    PKDateTime(const PKDate& date, const PKTime& time)
        : date(date)
        , time(time)
    {
    }
    explicit PKDateTime(double fractionalDayNumber);
    PKDateTime(uint32_t year, uint32_t month, uint32_t day, uint32_t hour, uint32_t minute, uint32_t second,
        uint32_t millisecond = 0);

    PKDate date;
    PKTime time;

    bool isSet() const { return *this != PKDateTime(); }
    bool setDateTime(uint32_t year, uint32_t month, uint32_t day, uint32_t hour, uint32_t minute,
        uint32_t second, uint32_t millisecond = 0);
    void setDateAndTime(const PKDate&, const PKTime&); // rounds to whole seconds
    bool setFromUnixTime(int64_t seconds);
    void setToNow();
    bool parseISO8601(std::string_view text, bool convertToLocal);
    // Universal time; a text without a zone is taken as local.
    bool parseISO8601Utc(std::string_view text);

    // The day number plus five decimals of the day: how moments travel in expressions.
    double fractionalDayNumber() const;
    void setFractionalDayNumber(double);

    PKDateTime toLocalTime() const;
    PKDateTime toUniversalTime() const;

    std::string isoString() const;
    std::string longDateTimeString() const;
    std::string shortDateTimeString() const;

    int64_t millisecondsSinceStart() const
    {
        return int64_t(date.dayNumber()) * millisecondsPerDay + time.millisecondsOfDay();
    }
    int millisecondsBetween(const PKDateTime& other) const; // saturates
    int compareToMinute(const PKDateTime& other) const;
    PKDateTime operator+(double days) const;
    PKDateTime operator-(double days) const { return *this + -days; }
    friend bool operator==(const PKDateTime&, const PKDateTime&) = default;
    friend auto operator<=>(const PKDateTime&, const PKDateTime&) = default;

    void encode(PKEncoder&) const;
    bool decode(std::string_view bytes);
};

double daysBetween(const PKDateTime& a, const PKDateTime& b);
