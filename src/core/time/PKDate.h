#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Days are counted from 1901-01-01 (day 0), which also stands for "no date", to 2099-12-31.
inline constexpr uint32_t lastDayNumber = 72683;

bool dayNumberFromDate(uint32_t year, uint32_t month, uint32_t day, uint32_t& dayNumber);
// Does not check the range; weekday 0 is Sunday.
void dateFromDayNumber(uint32_t dayNumber, uint32_t& year, uint32_t& month, uint32_t& day, uint32_t& weekday);

class PKDate {
public:
    PKDate() = default;
    explicit PKDate(uint32_t dayNumber) { setDayNumber(dayNumber); }
    PKDate(uint32_t year, uint32_t month, uint32_t day) { setDate(year, month, day); }
    static PKDate today(); // local

    uint32_t year() const { return _year; }
    uint32_t month() const { return _month; }
    uint32_t day() const { return _day; }
    uint32_t dayNumber() const { return _dayNumber; }
    uint32_t weekday() const { return (_dayNumber + 2) % 7; }
    bool isSet() const { return _dayNumber != 0; }

    // These leave the date as it is and answer false when the new one is out of range.
    bool setDayNumber(uint32_t dayNumber);
    bool setDate(uint32_t year, uint32_t month, uint32_t day);
    bool setFromText(std::string_view text); // 2018-04-27 or 20180427
    bool setFromLocalText(std::string_view text);

    // These stop at the ends of the calendar.
    PKDate& operator++();
    PKDate& operator--();
    PKDate& operator+=(int days);
    // Out of range gives 1901-01-01.
    PKDate operator+(int days) const;
    PKDate operator-(uint32_t days) const;
    friend bool operator==(const PKDate& a, const PKDate& b) { return a._dayNumber == b._dayNumber; }
    friend auto operator<=>(const PKDate& a, const PKDate& b) { return a._dayNumber <=> b._dayNumber; }

    std::string isoString() const;
    std::string longDateString() const;
    std::string shortDateString() const;
    std::string friendlyDateString() const;
    std::string monthName() const;

private:
    uint32_t _year = 1901;
    uint32_t _month = 1;
    uint32_t _day = 1;
    uint32_t _dayNumber = 0;
};
