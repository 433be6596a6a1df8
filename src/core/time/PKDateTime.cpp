/*
 * Joins a date and a time of day into one moment and converts it to and from days with a fraction,
 * ISO 8601 texts and file records, and from Unix time. Conversions meet in a count of milliseconds
 * since day 0, which setFromMillisecondsSinceStart checks against the calendar. Days with a
 * fraction pass through wholeSeconds, so milliseconds do not survive them. The parsers fill a
 * temporary moment and assign it only on success, and changes between local and universal time are
 * left to the current PKApp.
 */
#include "core/time/PKDateTime.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "core/text/numbers.h"
#include "core/units/conversions.h"

namespace {
constexpr int64_t unixStartDay = 25202; // 1970-01-01
constexpr int64_t secondsPerDay = 86400;

bool setFromMillisecondsSinceStart(PKDateTime& moment, int64_t milliseconds)
{
    // Both ends are checked before anything is written, so a refused count leaves the moment as it
    // was.
    if (milliseconds < 0 || milliseconds / millisecondsPerDay > lastDayNumber)
        return false;
    moment.date.setDayNumber(uint32_t(milliseconds / millisecondsPerDay));
    moment.time.setFromMilliseconds(uint64_t(milliseconds));
    return true;
}

// Turns days with a fraction into whole seconds. False far outside the calendar, and for a missing value.
bool wholeSeconds(double days, int64_t& seconds)
{
    // Written with a negation so that a NaN, for which every comparison is false, is turned away
    // as well.
    if (!(std::fabs(days) < 1e6))
        return false;
    // floor keeps the rest positive before day 0 too: -0.25 is day -1 and 0.75, so -86400 + 64800
    // = -21600 seconds.
    double whole = std::floor(days);
    if (nearlyEqual(days, whole + 1))
        ++whole;
    // When whole was raised, the rest may lie a trace below 0, and roundToUnsigned makes that 0.
    seconds = int64_t(whole) * secondsPerDay + roundToUnsigned((days - whole) * secondsPerDay);
    return true;
}

// East of Greenwich: +hh, +hhmm or +hh:mm. Anything else counts as none.
int minutesAhead(std::string_view zone)
{
    // The zone must not be empty, since substr(1) would throw.
    const int sign = zone.starts_with('-') ? -1 : 1;
    std::string digits(zone.substr(1));
    if (digits.size() == 5 && digits[2] == ':')
        digits.erase(2, 1);
    // "Z" leaves no digits and gives 0 here. What passes is two or four digits, which stoi can
    // always read.
    if ((digits.size() != 2 && digits.size() != 4)
        || digits.find_first_not_of("0123456789") != std::string::npos)
        return 0;
    const int number = std::stoi(digits);
    // "+05:30" has become 0530, read as 530: 5 * 60 + 30 = 330 minutes.
    return sign * (digits.size() == 2 ? number * 60 : number / 100 * 60 + number % 100);
}

// Reads a moment as written, and the zone's text apart. 24:00 starts the next day.
bool parseParts(std::string_view text, PKDateTime& moment, std::string_view& zone)
{
    const size_t t = text.find('T');
    if (t == text.npos)
        return false;
    // The search starts behind the 'T', so the hyphens of the date are not taken for a zone.
    const size_t zoneStart = std::min(text.find_first_of("+-Z", t + 1), text.size());
    zone = text.substr(zoneStart);
    bool carriedDay = false;
    PKDateTime parsed;
    // The extra day is added to the common count, which carries it over the ends of months and
    // years and refuses it after the last day of the calendar.
    if (!parsed.date.setFromText(text.substr(0, t))
        || !parsed.time.setFromText(text.substr(t + 1, zoneStart - t - 1), &carriedDay)
        || !setFromMillisecondsSinceStart(
            parsed, parsed.millisecondsSinceStart() + (carriedDay ? millisecondsPerDay : 0)))
        return false;
    moment = parsed;
    return true;
}

bool applyZone(std::string_view zone, PKDateTime& moment)
{
    // Zones ahead of Greenwich are subtracted: 10:00+02:00 is 08:00 in universal time.
    return setFromMillisecondsSinceStart(
        moment, moment.millisecondsSinceStart() - int64_t(minutesAhead(zone)) * 60000);
}
} // namespace

PKDateTime::PKDateTime(double fractionalDayNumber)
{
    // A number that is refused leaves the default moment.
    if (int64_t seconds; wholeSeconds(fractionalDayNumber, seconds))
        setFromMillisecondsSinceStart(*this, seconds * 1000);
}

PKDateTime::PKDateTime(uint32_t year, uint32_t month, uint32_t day, uint32_t hour, uint32_t minute,
    uint32_t second, uint32_t millisecond)
{
    setDateTime(year, month, day, hour, minute, second, millisecond);
}

bool PKDateTime::setDateTime(uint32_t year, uint32_t month, uint32_t day, uint32_t hour, uint32_t minute,
    uint32_t second, uint32_t millisecond)
{
    return date.setDate(year, month, day) && time.setTime(hour, minute, second, millisecond);
}

void PKDateTime::setDateAndTime(const PKDate& newDate, const PKTime& newTime)
{
    date = newDate;
    time.setTime(newTime.hour(), newTime.minute(), newTime.second());
    // Rounds to whole seconds; exactly 500 milliseconds still round down.
    if (newTime.millisecond() <= 500)
        return;
    time.addSecond();
    // Midnight right after adding a second means that 23:59:59 ran over, so the date has to
    // follow.
    if (time == PKTime())
        ++date;
}

bool PKDateTime::setFromUnixTime(int64_t seconds)
{
    // 100000 days are 8.64e12 milliseconds, so the multiplication below stays far from overflow.
    // Negative seconds are valid back to 1901.
    constexpr int64_t farAway = 100000 * secondsPerDay;
    return seconds > -farAway && seconds < farAway
        && setFromMillisecondsSinceStart(*this, (seconds + unixStartDay * secondsPerDay) * 1000);
}

void PKDateTime::setToNow()
{
    if (const PKApp* app = PKApp::current())
        *this = app->now();
}

bool PKDateTime::parseISO8601(std::string_view text, bool convertToLocal)
{
    PKDateTime parsed;
    std::string_view zone;
    if (!parseParts(text, parsed, zone))
        return false;
    // A text without a zone counts as local already. Without convertToLocal the time stays as
    // written and its zone is ignored.
    if (convertToLocal && !zone.empty()) {
        if (!applyZone(zone, parsed))
            return false;
        parsed = parsed.toLocalTime();
    }
    *this = parsed;
    return true;
}

bool PKDateTime::parseISO8601Utc(std::string_view text)
{
    PKDateTime parsed;
    std::string_view zone;
    // applyZone already gives universal time, so only a text without a zone, taken as local, is
    // converted afterwards.
    if (!parseParts(text, parsed, zone) || (!zone.empty() && !applyZone(zone, parsed)))
        return false;
    *this = zone.empty() ? parsed.toUniversalTime() : parsed;
    return true;
}

double PKDateTime::fractionalDayNumber() const
{
    const double fraction = toSeconds(time.millisecondsOfDay()) / secondsPerDay;
    // Five decimals are steps of 0.864 seconds, close enough for wholeSeconds to find the same
    // second again. Without the limit 23:59:59.9 would round to 1 and become the next day.
    return date.dayNumber() + std::min(roundToDecimals(Exponent(-5), fraction), 0.99999);
}

void PKDateTime::setFractionalDayNumber(double days)
{
    // Negative days, missing values and days behind the calendar leave the moment unchanged.
    if (int64_t seconds; days >= 0 && wholeSeconds(days, seconds))
        setFromMillisecondsSinceStart(*this, seconds * 1000);
}

PKDateTime PKDateTime::toLocalTime() const
{
    const PKApp* app = PKApp::current();
    return app ? app->utcToLocal(*this) : *this;
}

PKDateTime PKDateTime::toUniversalTime() const
{
    const PKApp* app = PKApp::current();
    return app ? app->localToUtc(*this) : *this;
}

std::string PKDateTime::isoString() const
{
    return formatString("%sT%s", date.isoString(), time.isoString());
}

std::string PKDateTime::longDateTimeString() const
{
    return formatString("%s at %s", date.longDateString(), time.shortTimeText());
}

std::string PKDateTime::shortDateTimeString() const
{
    return formatString("%s %s", date.shortDateString(), time.shortTimeText());
}

int PKDateTime::millisecondsBetween(const PKDateTime& other) const
{
    // roundToInt saturates, so moments more than about 24.8 days apart give the largest or
    // smallest int.
    return roundToInt(double(millisecondsSinceStart() - other.millisecondsSinceStart()));
}

int PKDateTime::compareToMinute(const PKDateTime& other) const
{
    // The division cuts seconds off without rounding: 10:30:00 and 10:30:59 are equal, 10:31:00 is
    // later.
    const int64_t minute = millisecondsSinceStart() / 60000;
    const int64_t otherMinute = other.millisecondsSinceStart() / 60000;
    return minute < otherMinute ? -1 : minute > otherMinute;
}

PKDateTime PKDateTime::operator+(double days) const
{
    PKDateTime sum;
    int64_t seconds, moreSeconds;
    // The length is rounded without its sign, so that adding and subtracting the same days move by
    // the same number of seconds. A sum outside the calendar gives the default moment.
    if (wholeSeconds(fractionalDayNumber(), seconds) && wholeSeconds(std::fabs(days), moreSeconds))
        setFromMillisecondsSinceStart(sum, (days < 0 ? seconds - moreSeconds : seconds + moreSeconds) * 1000);
    return sum;
}

void PKDateTime::encode(PKEncoder& encoder) const
{
    encoder.encodeVarint(Field::dayNumber, date.dayNumber());
    encoder.encodeVarint(Field::millisecondsOfDay, time.millisecondsOfDay());
}

bool PKDateTime::decode(std::string_view bytes)
{
    *this = PKDateTime();
    PKDecoder decoder(bytes);
    while (decoder.readNext()) {
        // A day number outside the calendar is refused by setDayNumber, and the date stays at day
        // 0.
        if (decoder.fieldNumber() == Field::dayNumber)
            date.setDayNumber(decoder.unsignedValue());
        else if (decoder.fieldNumber() == Field::millisecondsOfDay)
            time.setFromMilliseconds(decoder.unsignedValue());
    }
    return true;
}

double daysBetween(const PKDateTime& a, const PKDateTime& b)
{
    // Both numbers are rounded to five decimals, so differences under a second may vanish.
    return a.fractionalDayNumber() - b.fractionalDayNumber();
}
