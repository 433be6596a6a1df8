/*
 * Keeps a time of day as one count of milliseconds since midnight, from which the parts are worked
 * out by division and by which times compare. The count stays below millisecondsPerDay: setTime
 * refuses parts out of range, and setFromMilliseconds wraps what is too large.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

inline constexpr uint32_t millisecondsPerDay = 86400000;

// A time of day to the millisecond.
class PKTime {
public:
    PKTime() = default;
    explicit PKTime(uint32_t millisecondsOfDay) { setFromMilliseconds(millisecondsOfDay); }
    // Parts out of range leave 0:00, as the answer of setTime is dropped.
    PKTime(uint32_t hour, uint32_t minute, uint32_t second, uint32_t millisecond = 0)
    {
        setTime(hour, minute, second, millisecond);
    }

    uint32_t hour() const { return _milliseconds / 3600000; }
    uint32_t minute() const { return _milliseconds / 60000 % 60; }
    uint32_t second() const { return _milliseconds / 1000 % 60; }
    uint32_t millisecond() const { return _milliseconds % 1000; }
    uint32_t millisecondsOfDay() const { return _milliseconds; }

    bool setTime(uint32_t hour, uint32_t minute, uint32_t second, uint32_t millisecond = 0);
    void setFromMilliseconds(uint64_t milliseconds)
    {
        _milliseconds = uint32_t(milliseconds % millisecondsPerDay);
    }
    // 23:59:59 goes on to 0:00:00; no day is carried.
    void addSecond() { setFromMilliseconds(_milliseconds + 1000u); }
    // 7:05, 1:30:15.25, 0130, 013015,5, 12.5 (hours). 24:00, and what rounds up to it, reads as 0:00;
    // carriedDay tells that it is the next day's.
    bool setFromText(std::string_view text, bool* carriedDay = nullptr);

    friend bool operator==(const PKTime&, const PKTime&) = default;
    friend auto operator<=>(const PKTime&, const PKTime&) = default;

    std::string isoString() const;
    std::string shortTimeText() const;

private:
    uint32_t _milliseconds = 0;
};
