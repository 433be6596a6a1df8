/*
 * Turns durations, paces and day numbers into text and back. Durations and paces are rounded in
 * seconds first and split into clock parts afterwards, so that a carry reaches the minutes and
 * hours. Weeks, months and years are display values with a fraction, which toDisplay computes from
 * a day and dayOfPeriod turns back into one. Texts follow the user's language except for the
 * expression key, and weeks also depend on the first weekday set in the home document.
 */
#include "core/units/timeUnits.h"

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/keys.h"
#include "core/text/formatString.h"
#include "core/text/roundToStep.h"
#include "core/text/text.h"

namespace {

bool isMissingTime(double value)
{
    // NaN and infinity count as missing too, since they can't be split into whole hours and
    // minutes.
    return isMissingValue(value) || !std::isfinite(value);
}

// Writes the parts of clock texts at the precision asked for; in expressions alike in every language.
struct ClockText {
    // Must be resolved already: ownPrecision means nothing here, so both format methods replace it
    // first.
    int precision;
    bool inExpression = false;

    template <class... Values> std::string write(std::string_view format, const Values&... values) const
    {
        return inExpression ? formatStringLocale(format, values...) : formatString(format, values...);
    }
    std::string withoutZeros(const std::string& number) const
    {
        return inExpression ? trimTrailingZeros(number) : PKApp::current()->trimNumberZeros(number);
    }

    // Two digits before the decimal point: "05", "05.5".
    std::string field(double value) const
    {
        // The width of 10 is two digits, the point and seven decimals: 5.5 becomes "05.5000000"
        // and then "05.5".
        if (!isPlainPrecision(precision))
            return withoutZeros(write("%0*.*f", 10, 7, value));
        // The width grows with the decimals to keep two digits in front: at -1 it is 4, for
        // "05.5".
        if (precision < 0)
            return write("%0*.*f", 3 - precision, -precision, value);
        return write("%02u", roundToUnsigned(value));
    }
    // As many digits as the number has: "5", "5.5".
    std::string number(double value) const
    {
        if (!isPlainPrecision(precision))
            return withoutZeros(write("%.*f", 7, value));
        if (precision < 0)
            return write("%.*f", -precision, value);
        return write("%u", roundToUnsigned(value));
    }
};

double roundSeconds(int precision, double seconds)
{
    // Without a plain precision it rounds to seven decimals, as many as ClockText writes, so the
    // later text can't round up to 60 seconds by itself.
    return roundToDecimals(Exponent(isPlainPrecision(precision) ? precision : -7), seconds);
}

void addWords(std::string& text, const std::string& number, std::string_view unit, bool isOne)
{
    if (!text.empty())
        text += ' ';
    text.append(number).append(unit);
    if (!isOne)
        text += 's';
}

bool isWhole(double value)
{
    return nearlyEqual(value, std::floor(value));
}

} // namespace

std::string PKDurationUnits::format(double display, int precision) const
{
    if (isMissingTime(display))
        return std::string(missingText);
    if (precision == ownPrecision)
        precision = this->precision();

    // Rounding comes before the split: at precision 0, 59.6 seconds become 60 and read as one
    // minute, not as "0:00:60". The sign is also taken after it, so -0.4 loses its minus.
    const double seconds = roundSeconds(precision, std::fabs(display));
    const std::string sign = display < 0 && seconds > 0 ? "-" : "";
    unsigned h = unsigned(floorToInt(seconds / 3600));
    // In thousands of hours, floorToInt gives the next hour a fraction of a second too early.
    const double rest = std::max(seconds - 3600.0 * h, 0.0);
    // For 3909 seconds h is 1 and the rest 309, which leaves 5 minutes and 9 seconds: "1:05:09".
    const unsigned m = unsigned(floorToInt(rest / 60));
    const double s = rest - 60.0 * m;
    const ClockText clock { precision, hasKey(UnitsKey::exprhhmmss) };

    // This key has no hours, so they are added to the minutes: 3909 seconds are "65:09".
    if (hasKey(UnitsKey::mmss))
        return clock.write("%s%u:%s", sign, 60 * h + m, clock.field(s));
    if (hasKey(UnitsKey::hhmm)) {
        // Here the precision applies to minutes, which are rounded once more and can reach 60.
        // 3590 seconds are 59.83 minutes, written as "60" at precision 0; the carry makes that
        // "1:00". Below 60, no text begins with these digits.
        std::string minutes = clock.field(m + s / 60);
        if (minutes.starts_with("60")) {
            ++h;
            minutes = clock.field(0);
        }
        return clock.write("%s%u:%s", sign, h, minutes);
    }

    // The two wordy keys leave out the parts that are zero: 3605 seconds are "1 hour 5 seconds" or
    // "1h5s".
    const bool hasSeconds = !nearlyEqual(s, 0);
    if (hasKey(UnitsKey::hmslong)) {
        std::string text;
        if (h)
            addWords(text, clock.write("%u", h), " hour", h == 1);
        if (m)
            addWords(text, clock.write("%u", m), " minute", m == 1);
        if (hasSeconds)
            addWords(text, clock.number(s), " second", s == 1);
        return sign + text;
    }
    if (hasKey(UnitsKey::hmsshort)) {
        std::string text = sign;
        if (h)
            text += clock.write("%uh", h);
        if (m)
            text += clock.write("%um", m);
        if (hasSeconds)
            text += clock.number(s) + 's';
        return text;
    }
    return clock.write("%s%u:%02u:%s", sign, h, m, clock.field(s));
}

double PKDurationUnits::parse(std::string_view text) const
{
    // Only the two clock keys with hours, minutes and seconds can be read back; the others answer
    // missingValue for any text.
    const bool inExpression = hasKey(UnitsKey::exprhhmmss);
    if (!inExpression && !hasKey(UnitsKey::hhmmss))
        return missingValue;
    // Neither the missing text nor a negative duration is a duration.
    if (text.starts_with('-'))
        return missingValue;

    // Pieces that the text lacks stay 0, so "1:30" has no seconds.
    double parts[3] = {};
    const auto pieces = splitString(text, ':');
    if (pieces.empty() || pieces.size() > std::size(parts))
        return missingValue;
    for (size_t i = 0; i < pieces.size(); ++i)
        parts[i] = inExpression ? parseDouble(pieces[i]) : PKApp::current()->parseLocalDouble(pieces[i]);
    const auto [h, m, s] = parts;
    if (!(h >= 0))
        return missingValue;

    // The limits belong to the minutes: 10 and 300 are 600 and 18000 seconds, while 301 is 301
    // seconds.
    if (pieces.size() == 1) // people write 2 for two hours, 45 for minutes and 400 for seconds
        return h < 10 ? 3600 * h : h <= 300 ? 60 * h : h;
    // The first piece has no upper limit, so "90:00" passes. With three pieces only the seconds
    // may have a fraction.
    if (!(m >= 0 && m < 60 && s >= 0 && s < 60) || (pieces.size() == 3 && !(isWhole(h) && isWhole(m))))
        return missingValue;
    // Few workouts last 18 hours, so "45:00" is 45 minutes. In an expression it stays 45 hours, as ever.
    constexpr double fewestMinutes = 18;
    // "17:59" is still hours and minutes, 64740 seconds, but "18:00" is 18 minutes, 1080 seconds.
    if (pieces.size() == 2 && h >= fewestMinutes && !inExpression)
        return 60 * h + m;
    return 3600 * h + 60 * m + s;
}

const PKUnits& expressionDurationUnits()
{
    // Built at the first call and shared by all callers. Its key makes both format and parse
    // independent of the user's language.
    static const PKDurationUnits units(UnitsKey::exprhhmmss, automaticPrecision, "h:m:s.", 1);
    return units;
}

std::string PKPaceUnits::format(double display, int precision) const
{
    if (isMissingTime(display))
        return "--:--";
    if (precision == ownPrecision)
        precision = this->precision();
    // Negative paces become 0. Rounding whole seconds before the split turns 4.9999 minutes,
    // 299.994 seconds, into "5:00" instead of "4:60".
    const double seconds = roundSeconds(precision, std::fmax(0, display * 60));
    const unsigned m = unsigned(floorToInt(seconds / 60));
    return formatString("%u:%s", m, ClockText { precision }.field(seconds - 60.0 * m));
}

double PKPaceUnits::parse(std::string_view text) const
{
    // The text "--:--", which format writes for a missing pace, is recognised by its pieces.
    const auto pieces = splitString(text, ':');
    if (pieces.empty() || pieces.size() > 2 || pieces.front() == missingText || pieces.back() == missingText)
        return missingValue;
    const double m = PKApp::current()->parseLocalDouble(pieces[0]);
    // A single number is already in decimal minutes: "4.5" is 4:30. From 300 on it is not taken
    // for a pace.
    if (pieces.size() == 1)
        return m < 300 ? m : missingValue;
    const double s = PKApp::current()->parseLocalDouble(pieces[1]);
    return m >= 0 && s >= 0 && s < 60 ? m + s / 60 : missingValue;
}

double PKPaceUnits::ceilToPrecision(double display) const
{
    // Goes through seconds, in which the precision counts, and back to minutes, as do the next two
    // methods.
    return isMissingValue(display) ? display : ceilToStep(precision(), display * 60) / 60;
}

double PKPaceUnits::floorToPrecision(double display) const
{
    return isMissingValue(display) ? display : floorToStep(precision(), display * 60) / 60;
}

double PKPaceUnits::roundToPrecision(double display) const
{
    if (isMissingValue(display) || !isPlainPrecision(precision()))
        return display;
    return roundToDecimals(Exponent(precision()), display * 60) / 60;
}

namespace {

// The months from January 1901 to December 2099, numbered from 0 to 2387.
constexpr int monthsOfCalendar = 199 * 12;

// The first day of a month counted from January 1901; also of the month after the calendar's last.
double firstDayOfMonth(int month)
{
    // The start value is the answer for month 2388, which gives the last month and year an end to
    // measure their length by.
    uint32_t day = lastDayNumber + 1;
    if (month < 0 || month > monthsOfCalendar)
        return missingValue;
    if (month < monthsOfCalendar)
        dayNumberFromDate(1901 + month / 12, month % 12 + 1, 1, day);
    return day;
}

// Months in one month or year; 0 for the other keys.
int monthsPerPeriod(const PKUnits& units)
{
    return units.hasKey(UnitsKey::month) ? 1 : units.hasKey(UnitsKey::year) ? 12 : 0;
}

int weekStart()
{
    const auto* home = PKApp::current()->homeBase();
    return home ? home->weekStart() : 0;
}

bool isPlainDay(const PKUnits& units)
{
    return units.hasKey(UnitsKey::date) || units.hasKey(UnitsKey::days);
}

// The day that a week, month or year with a fraction stands for, exact but for the last digits.
double dayOfPeriod(const PKUnits& units, double display)
{
    // The exact inverse of the week formula in toDisplay; change both together. Its range is left
    // to dayOrMissing.
    if (units.hasKey(UnitsKey::week))
        return (display - 1) * 7 + weekStart() - 2;
    const int months = monthsPerPeriod(units);
    // The limit is in months even for years, but it keeps floorToInt within range. Years past the
    // calendar are caught below, where their end is missing.
    if (!months || !(display >= 0 && display < monthsOfCalendar))
        return missingValue;
    const int period = floorToInt(display);
    const double first = firstDayOfMonth(period * months);
    const double next = firstDayOfMonth((period + 1) * months);
    // The fraction is a share of the period's real length: 0.5 in January is 15.5 days after its
    // first.
    return isMissingValue(next) ? missingValue : first + (display - period) * (next - first);
}

double dayOrMissing(double day)
{
    return day >= 0 && day <= lastDayNumber ? day : missingValue;
}

} // namespace

double PKDateUnits::toDisplay(double stored) const
{
    if (isMissingValue(stored) || isPlainDay(*this))
        return stored;
    if (hasKey(UnitsKey::week))
        return (stored + 2 - weekStart()) / 7 + 1;
    const int months = monthsPerPeriod(*this);
    if (!months || !(stored >= 0 && stored < lastDayNumber + 1))
        return missingValue;

    uint32_t year, month, day, weekday;
    // The cast drops the time of day only for finding the month; the fraction below still includes
    // it.
    dateFromDayNumber(uint32_t(stored), year, month, day, weekday);
    // March 1902 is month 14, which as a year gives period 1, beginning at month 12.
    const int period = int((year - 1901) * 12 + month - 1) / months;
    const double first = firstDayOfMonth(period * months);
    return period + (stored - first) / (firstDayOfMonth((period + 1) * months) - first);
}

double PKDateUnits::fromDisplay(double display) const
{
    if (isMissingValue(display) || isPlainDay(*this))
        return display;
    // Gives whole days, so the time of day is lost for weeks, months and years. Rounding to the
    // nearest removes the small error of the fraction.
    return dayOrMissing(roundToDecimals(Exponent(0), dayOfPeriod(*this, display)));
}

// Rounding to six decimals before the floor matters: a first of the month computed as
// 30.9999999999 must become 31, not 30.
std::string PKDateUnits::format(double display, int precision) const
{
    if (hasKey(UnitsKey::days))
        return PKUnits::format(display, precision);
    // Rounded down: the nearest day would move a month's last evening into the next.
    const double day = isMissingTime(display) || isPlainDay(*this)
        ? display
        : dayOrMissing(std::floor(roundToDecimals(Exponent(-6), dayOfPeriod(*this, display))));
    if (isMissingTime(day))
        return std::string(missingText);

    const PKDateTime moment(day);
    if (hasKey(UnitsKey::month))
        return formatString("%s %4u", PKApp::current()->monthName(moment.date, false), moment.date.year());
    if (hasKey(UnitsKey::year))
        return formatString("%4u", moment.date.year());
    // Weeks get here too, and show the date of the day on which their display value falls.
    std::string text = moment.date.shortDateString();
    if (hasKey(UnitsKey::date) && moment.time != PKTime())
        text += ' ' + PKApp::current()->shortTimeText(moment.time);
    return text;
}

double PKDateUnits::parse(std::string_view text) const
{
    PKDate date;
    // parseEntry stores this result without fromDisplay, so it must stay a day number for every
    // key.
    return date.setFromLocalText(text) ? date.dayNumber() : missingValue;
}
