/*
 * Checks the units for durations, paces and dates in both directions, from stored values to text
 * and back. Durations are stored in seconds, paces in minutes per kilometre and dates as day
 * numbers with a fraction. Rounding comes before the split into hours, minutes and seconds, so no
 * part shows 60. Text that cannot be read gives missingValue.
 */
#include "core/units/timeUnits.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <gtest/gtest.h>

// The units for durations in expressions come from a function of their own instead of a lookup by
// name. Hiding that here lets one table of keys cover both.
static const PKUnits& units(std::string_view key)
{
    return key == UnitsKey::exprhhmmss ? expressionDurationUnits() : PKApp::current()->unitsByName(key);
}

TEST(DurationUnits, Texts)
{
    // Precision is a power of ten of the smallest unit shown: 1 rounds 1234 seconds to 1230, and
    // -1 in HHMM keeps tenths of a minute. 3599.96 becomes 3600.0 before it is split, hence
    // "1:00:00.0". A value that rounds to zero loses its sign. The forms with words leave out
    // parts that are zero, so 0 gives an empty text.
    const struct {
        std::string_view key;
        double seconds;
        int precision;
        const char* text;
    } cases[] = {
        { "HHMMSS", 3909, automaticPrecision, "1:05:09" },
        { "HHMMSS", 3909.5, automaticPrecision, "1:05:09.5" },
        { "HHMMSS", 3909.5, -1, "1:05:09.5" },
        { "HHMMSS", 3599.96, -1, "1:00:00.0" },
        { "HHMMSS", 1234, 1, "0:20:30" },
        { "HHMMSS", -5, 0, "-0:00:05" },
        { "HHMMSS", -0.2, 0, "0:00:00" },
        { "HHMMSS", missingValue, 0, "--" },
        { "HHMMSS", 359999999.9999999, ownPrecision, "100000:00:00" },
        { "EXPRHHMMSS", 3909.5, ownPrecision, "1:05:09.5" },
        { "MMSS", 3909, 0, "65:09" },
        { "HHMM", 3909, 0, "1:05" },
        { "HHMM", 7185, 0, "2:00" },
        { "HHMM", 3690, -1, "1:01.5" },
        { "HMSLONG", 3909, 0, "1 hour 5 minutes 9 seconds" },
        { "HMSLONG", 3661, 0, "1 hour 1 minute 1 second" },
        { "HMSLONG", -300, 0, "-5 minutes" },
        { "HMSLONG", 1.5, automaticPrecision, "1.5 seconds" },
        { "HMSLONG", 0, 0, "" },
        { "HMSSHORT", 3909, 0, "1h5m9s" },
        { "HMSSHORT", 59.5, -1, "59.5s" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(units(c.key).formatDisplay(c.seconds, c.precision), c.text) << c.key << ' ' << c.seconds;
}

TEST(DurationUnits, ReadsHoursMinutesOrSeconds)
{
    // The size of a bare number decides its unit: 2 and 9.5 are hours, 45 and 300 minutes, 400
    // seconds. Two parts are hours and minutes as long as the hours are plausible: "17:59" is
    // 64740 seconds. Minutes and seconds stop at 59, a fraction fits only the last part, and
    // negative durations are refused although they can be displayed.
    const std::pair<const char*, double> cases[] = {
        { "2", 7200 },
        { "9.5", 34200 },
        { "45", 2700 },
        { "300", 18000 },
        { "400", 400 },
        { "1:30", 5400 },
        { "17:59", 64740 },
        { "45:60", missingValue },
        { "1:30:15.5", 5415.5 },
        { "1.5:30:15", missingValue },
        { "1:60", missingValue },
        { "1:00:60", missingValue },
        { "1:2:3:4", missingValue },
        { "", missingValue },
        { "--", missingValue },
        { "-5", missingValue },
        { "-0:00:05", missingValue },
    };
    for (const auto& [text, seconds] : cases)
        for (const auto key : { UnitsKey::hhmmss, UnitsKey::exprhhmmss })
            EXPECT_EQ(units(key).parse(text), seconds) << key << ' ' << text;
    // Who types such a time means minutes, an expression hours.
    for (const auto& [text, typed, written] :
        { std::tuple("18:00", 1080, 64800), { "90:15", 5415, 324900 } }) {
        // From 18 on, the first part of a typed time counts as minutes: "18:00" is 18 * 60 = 1080
        // seconds. In an expression it remains hours, 18 * 3600 = 64800.
        EXPECT_EQ(units(UnitsKey::hhmmss).parse(text), typed) << text;
        EXPECT_EQ(units(UnitsKey::exprhhmmss).parse(text), written) << text;
    }
    // These units are for display; they refuse even a text that the two above accept.
    for (const auto key : { UnitsKey::mmss, UnitsKey::hhmm, UnitsKey::hmslong, UnitsKey::hmsshort })
        EXPECT_EQ(units(key).parse("1:30"), missingValue) << key;
}

TEST(PaceUnits, Texts)
{
    // Precision applies to the seconds: 0.5883 minutes are 35.298 seconds, shown as 35.3. For
    // miles the value is multiplied first: 3 * 1.609344 is 4.828 minutes, or 4:50. Infinity, the
    // pace of standing still, looks like a missing value.
    const struct {
        std::string_view key;
        double minutes;
        int precision;
        const char* text;
    } cases[] = {
        { "PACEKM", 4.5833, 0, "4:35" },
        { "PACEKM", 4.5883, -1, "4:35.3" },
        { "PACEKM", 4.5, automaticPrecision, "4:30" },
        { "PACEKM", 4.9999, 0, "5:00" },
        { "PACEKM", missingValue, 0, "--:--" },
        { "PACEKM", INFINITY, 0, "--:--" },
        { "PACEMI", 3, 0, "4:50" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(units(c.key).formatDisplay(c.minutes, c.precision), c.text) << c.key << ' ' << c.minutes;
}

TEST(PaceUnits, ReadsClockTextsAndDecimalMinutes)
{
    // A bare number is decimal minutes, and 300 is refused here, although it is a valid duration.
    const std::pair<const char*, double> cases[] = {
        { "4:35", 4 + 35 / 60.0 },
        { "4.5", 4.5 },
        { "300", missingValue },
        { "4:75", missingValue },
        { "--", missingValue },
        { "--:--", missingValue },
        { "", missingValue },
        { "1:2:3", missingValue },
    };
    for (const auto& [text, minutes] : cases)
        EXPECT_EQ(units("PACEKM").parse(text), minutes) << text;
}

TEST(DateUnits, DaysAndPeriods)
{
    // Periods are counted from the start of 1901, with the fraction showing how much of the period
    // has passed: day 15 is 15/31 of the first month. The last day of 2099 lies one day short of
    // 199 full years. Day 0 was a Tuesday, two days into a week that counts as 1, hence 9/7.
    const struct {
        std::string_view key;
        double day;
        double display;
    } cases[] = {
        { "DATE", 15.5, 15.5 },
        { "DAYS", 12, 12 },
        { "WEEK", 0, 9 / 7.0 }, // no home document: weeks start on Sunday
        { "MONTH", 15, 15 / 31.0 },
        { "MONTH", 72683, 199 * 12 - 1 / 31.0 }, // 2099-12-31
        { "YEAR", 365, 1 },
        { "YEAR", 72683, 199 - 1 / 365.0 },
        { "MONTH", missingValue, missingValue },
    };
    for (const auto& c : cases) {
        EXPECT_DOUBLE_EQ(units(c.key).toDisplay(c.day), c.display) << c.key << ' ' << c.day;
        // The way back must hit the day exactly, so the tiny error of the division has to be
        // rounded away.
        EXPECT_EQ(units(c.key).fromDisplay(c.display), c.day) << c.key << ' ' << c.day;
    }
    // These lie outside the calendar. 1e300 also fits no integer type, so the range must be
    // checked before any conversion.
    for (const auto key : { UnitsKey::week, UnitsKey::month, UnitsKey::year })
        for (const double display : { -1., 1e6, 1e300 })
            EXPECT_EQ(units(key).fromDisplay(display), missingValue) << key << ' ' << display;
}

TEST(DateUnits, Texts)
{
    const PKDate date(2018, 4, 27);
    const double day = date.dayNumber();
    // Taking the expected date from the app's own format keeps these checks independent of how the
    // language orders day and month.
    const std::string shortDate = date.shortDateString();
    EXPECT_EQ(units("DATE").formatDisplay(day), shortDate);
    // A fraction adds the time of day; a whole day number shows the date alone.
    EXPECT_EQ(units("DATE").formatDisplay(day + 0.5),
        shortDate + ' ' + PKApp::current()->shortTimeText(PKTime(12, 0, 0)));
    EXPECT_EQ(units("MONTH").formatDisplay(day), "April 2018");
    EXPECT_EQ(units("YEAR").formatDisplay(day), "2018");
    // At 18:00 on the last day of the year, rounding the day number would already give January
    // 2019. The fraction has to be cut off.
    const double lastEvening = PKDate(2018, 12, 31).dayNumber() + 0.75;
    EXPECT_EQ(units("MONTH").formatDisplay(lastEvening), "December 2018");
    EXPECT_EQ(units("YEAR").formatDisplay(lastEvening), "2018");
    EXPECT_EQ(units("WEEK").formatDisplay(day + 0.75), shortDate);
    EXPECT_EQ(units("DAYS").formatDisplay(12), "12");
    EXPECT_EQ(units("DATE").formatDisplay(missingValue), "--");

    EXPECT_EQ(units("DATE").parse(shortDate), day);
    EXPECT_EQ(units("DATE").parse("no date"), missingValue);
}
