/*
 * Keeps a date both as year, month and day and as a day number, and converts between them by
 * arithmetic on cycles of four years. A setter that succeeds brings both forms into line, and one
 * that fails changes neither. The current date and the texts for the user come from the current
 * PKApp; without one, today gives day 0 and the texts fall back to the ISO form or the month's
 * number.
 */
#include "core/time/PKDate.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"

namespace {
// Every fourth year of the calendar's range is a leap year, 2000 included.
constexpr uint32_t firstYear = 1901;
// The range has to end before 2100, which is divisible by 4 but no leap year.
constexpr uint32_t lastYear = 2099;
// The thirteenth entry gives December its length, 365 - 334 = 31.
constexpr uint32_t daysBeforeMonth[] = { 0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365 };

// The number at the start of a text, as far as it goes.
uint32_t leadingNumber(std::string_view text)
{
    size_t at = std::min(text.find_first_not_of(" \t"), text.size());
    uint32_t number = 0;
    // The limit stops after six digits at the latest, so the number cannot overflow. A text
    // without digits gives 0, which no year, month or day accepts.
    for (; at < text.size() && text[at] >= '0' && text[at] <= '9' && number < 100000; ++at)
        number = number * 10 + uint32_t(text[at] - '0');
    return number;
}
} // namespace

bool dayNumberFromDate(uint32_t year, uint32_t month, uint32_t day, uint32_t& dayNumber)
{
    if (year < firstYear || year > lastYear || month < 1 || month > 12)
        return false;
    const bool leapYear = year % 4 == 0;
    const uint32_t length = daysBeforeMonth[month] - daysBeforeMonth[month - 1] + (leapYear && month == 2);
    if (day < 1 || day > length)
        return false;
    const uint32_t years = year - firstYear;
    // years / 4 counts the leap days of the finished years; the year's own counts only from March
    // on. For 1904-03-01 that is 3 * 365 + 0 + 59 + 1 + 1 - 1 = 1155.
    dayNumber = years * 365 + years / 4 + daysBeforeMonth[month - 1] + (leapYear && month > 2) + day - 1;
    return true;
}

void dateFromDayNumber(uint32_t dayNumber, uint32_t& year, uint32_t& month, uint32_t& day, uint32_t& weekday)
{
    constexpr uint32_t cycle = 4 * 365 + 1; // ends with the leap year
    // The last day of a cycle is 1460, and 1460 / 365 is 4, so the limit keeps December 31 in the
    // leap year.
    const uint32_t yearOfCycle = std::min(dayNumber % cycle / 365, 3u);
    const uint32_t dayOfYear = dayNumber % cycle - yearOfCycle * 365;
    const uint32_t leapDay = yearOfCycle == 3;
    year = firstYear + dayNumber / cycle * 4 + yearOfCycle;
    month = dayOfYear / 32 + 1; // right or one too low
    // Day number 1155 is day 60 of 1904, so the guess is month 2. As 60 >= 59 + 1, it moves on to
    // March, and the day is 60 - 59 - 1 + 1 = 1.
    if (dayOfYear >= daysBeforeMonth[month] + (month >= 2 ? leapDay : 0))
        ++month;
    day = dayOfYear - daysBeforeMonth[month - 1] - (month > 2 ? leapDay : 0) + 1;
    // Day 0 was a Tuesday, which is 2 when Sunday is 0.
    weekday = (dayNumber + 2) % 7;
}

PKDate PKDate::today()
{
    const PKApp* app = PKApp::current();
    return app ? app->now().date : PKDate();
}

bool PKDate::setDayNumber(uint32_t dayNumber)
{
    if (dayNumber > lastDayNumber)
        return false;
    uint32_t weekday;
    dateFromDayNumber(dayNumber, _year, _month, _day, weekday);
    _dayNumber = dayNumber;
    return true;
}

bool PKDate::setDate(uint32_t year, uint32_t month, uint32_t day)
{
    // _dayNumber is written only when the date is valid, so a refused one leaves all four fields
    // alone.
    if (!dayNumberFromDate(year, month, day, _dayNumber))
        return false;
    _year = year;
    _month = month;
    _day = day;
    return true;
}

bool PKDate::setFromText(std::string_view text)
{
    const auto pieces = splitString(text, '-');
    // leadingNumber stops at the first byte that is no digit, so a time behind the day, as in
    // "2018-04-27T10:30", does no harm.
    if (pieces.size() == 3)
        return setDate(leadingNumber(pieces[0]), leadingNumber(pieces[1]), leadingNumber(pieces[2]));
    return text.size() == 8
        && setDate(leadingNumber(text.substr(0, 4)), leadingNumber(text.substr(4, 2)),
            leadingNumber(text.substr(6)));
}

bool PKDate::setFromLocalText(std::string_view text)
{
    const PKApp* app = PKApp::current();
    const PKDate date = app ? app->parseDate(text) : PKDate();
    // Day 0 means "no date", so a text that gives 1901-01-01 is refused too.
    if (!date.isSet())
        return false;
    *this = date;
    return true;
}

PKDate& PKDate::operator++()
{
    return *this += 1;
}

PKDate& PKDate::operator--()
{
    return *this += -1;
}

PKDate& PKDate::operator+=(int days)
{
    // With a sign and 64 bits a sum before day 0 shows as a negative number and does not wrap
    // round.
    const int64_t sum = int64_t(_dayNumber) + days;
    if (sum >= 0 && sum <= lastDayNumber)
        setDayNumber(uint32_t(sum));
    return *this;
}

PKDate PKDate::operator+(int days) const
{
    const int64_t sum = int64_t(_dayNumber) + days;
    return sum >= 0 && sum <= lastDayNumber ? PKDate(uint32_t(sum)) : PKDate();
}

PKDate PKDate::operator-(uint32_t days) const
{
    // The numbers are unsigned, so they are compared before the subtraction, which would wrap
    // below 0.
    return days <= _dayNumber ? PKDate(_dayNumber - days) : PKDate();
}

std::string PKDate::isoString() const
{
    return formatString("%4u-%02u-%02u", _year, _month, _day);
}

std::string PKDate::longDateString() const
{
    const PKApp* app = PKApp::current();
    return app ? app->longDateText(*this) : isoString();
}

std::string PKDate::shortDateString() const
{
    const PKApp* app = PKApp::current();
    return app ? app->shortDateText(*this) : isoString();
}

std::string PKDate::friendlyDateString() const
{
    const PKApp* app = PKApp::current();
    return app ? app->friendlyDateText(*this) : isoString();
}

std::string PKDate::monthName() const
{
    const PKApp* app = PKApp::current();
    return app ? app->monthName(*this, false) : formatString("%u", _month);
}
