/*
 * Pins down dates, times, moments and ranges. Days are numbered from 1 January 1901, which is 0,
 * to 31 December 2099, and a time is a count of milliseconds in its day. A moment joins the two
 * and can also travel as a day number with a fraction; a range is a start with a length in days.
 * Results outside the calendar are mostly unset or refused, and a range of whole days ends one
 * second before midnight.
 */
#include "core/encoding/PKEncoder.h"
#include "core/text/numbers.h"
#include "core/time/PKDateRange.h"
#include "core/time/PKDateTimeFormatter.h"
#include "support/TestApp.h"

#include <climits>
#include <gtest/gtest.h>

TEST(Dates, DayNumbersAndDatesAgreeOnEveryDay)
{
    uint32_t expected = 0;
    // The count moves on for accepted days only. A valid day refused or an invalid one accepted
    // puts it out of step with the numbers or the dates, so this checks both directions and the
    // leap years.
    for (uint32_t year = 1901; year <= 2099; ++year)
        for (uint32_t month = 1; month <= 12; ++month)
            for (uint32_t day = 1; day <= 31; ++day) {
                uint32_t number;
                if (!dayNumberFromDate(year, month, day, number))
                    continue;
                ASSERT_EQ(number, expected);
                const PKDate date(expected++);
                ASSERT_EQ(date.isoString(), formatString("%u-%02u-%02u", year, month, day));
            }
    EXPECT_EQ(expected, lastDayNumber + 1);
    // 69 years of 365 days make 25185, and the 17 leap days from 1904 to 1968 bring it to 25202.
    EXPECT_EQ(PKDate(1970, 1, 1).dayNumber(), 25202u);
    EXPECT_EQ(PKDate(2018, 4, 27).weekday(), 5u);
    for (const PKDate& invalid : { PKDate(2100, 1, 1), PKDate(1900, 12, 31), PKDate(2019, 2, 29),
             PKDate(2018, 4, 31), PKDate(2018, 13, 1), PKDate(2018, 1, 0), PKDate(lastDayNumber + 1) })
        EXPECT_FALSE(invalid.isSet());
}

TEST(Dates, ArithmeticStopsAtTheEndsOfTheCalendar)
{
    PKDate last(lastDayNumber), first;
    // Operators that change a date stop at the last day, while + and - give an unset date once
    // they leave the calendar. An unset date stays unset.
    EXPECT_EQ(++last, PKDate(2099, 12, 31));
    EXPECT_EQ(--first, PKDate());
    // Adding INT_MAX to the day number in an int would overflow, so the limit has to be checked
    // before the sum is made.
    EXPECT_EQ(last += INT_MAX, PKDate(2099, 12, 31));
    EXPECT_EQ(last + 1, PKDate());
    // 5 January 1901 is day 4, so ten days earlier would be negative.
    EXPECT_EQ(PKDate(1901, 1, 5) - 10, PKDate());
    EXPECT_EQ(PKDate(2000, 3, 1) + -1, PKDate(2000, 2, 29));
}

TEST(Dates, ReadDatesOfFiles)
{
    // With hyphens, month and day may have one digit; without them, eight digits are needed. Text
    // after the date is ignored. The huge year must not wrap round to a valid one.
    const std::pair<const char*, PKDate> cases[] = {
        { "2018-4-7", PKDate(2018, 4, 7) },
        { "20180407", PKDate(2018, 4, 7) },
        { "2018-04-07T12:00", PKDate(2018, 4, 7) },
        { "2018/04/07", PKDate() },
        { "18-4-7", PKDate() },
        { "99999999999-1-1", PKDate() },
        { "", PKDate() },
    };
    for (const auto& [text, expected] : cases) {
        PKDate date;
        EXPECT_EQ(date.setFromText(text), expected.isSet()) << text;
        EXPECT_EQ(date, expected) << text;
    }
}

TEST(Dates, ReadTimes)
{
    // A fraction belongs to the last unit given: "12.5" is half an hour past twelve and "0130.5"
    // half a minute past 1:30. Without colons, the number of digits decides what is meant, so five
    // or eight digits are refused. In the case with 0.0014996 seconds, 1.4996 thousandths become
    // 1.500 and then 2; rounding once would give 1.
    const std::pair<const char*, const char*> cases[] = {
        { "7:05", "07:05:00" },
        { "1:30:15.25", "01:30:15.250" },
        { "1:30:15,25", "01:30:15.250" },
        { "1:30:15:9", "01:30:15" },
        { ":30", "00:30:00" },
        { "1", "01:00:00" },
        { "12.5", "12:30:00" },
        { "0130", "01:30:00" },
        { "0130.5", "01:30:30" },
        { "013015,5", "01:30:15.500" },
        { "0:0:59.9999", "00:01:00" },
        { "0:0:0.0014996", "00:00:00.002" }, // a thousandth is read to three decimals first
        { "25:00", nullptr },
        { "12:60", nullptr },
        { "24:30", nullptr },
        { "-1:30", nullptr },
        { "1.5", nullptr },
        { "01301", nullptr },
        { "01301512", nullptr },
        { "noon", nullptr },
        { "", nullptr },
    };
    for (auto [text, expected] : cases) {
        PKTime time;
        bool carriedDay = false;
        EXPECT_EQ(time.setFromText(text, &carriedDay), expected != nullptr) << text;
        EXPECT_EQ(time.isoString(), expected ? expected : "00:00:00") << text;
        EXPECT_FALSE(carriedDay) << text;
    }
    // All three mean midnight at the end of the day. The time becomes 00:00 and the flag tells the
    // caller to move the date on by one. Starting from 01:02:03 shows that the zero was really
    // written.
    for (const char* midnight : { "24:00", "2400", "23:59:59.9996" }) {
        PKTime time(1, 2, 3);
        bool carriedDay = false;
        EXPECT_TRUE(time.setFromText(midnight, &carriedDay)) << midnight;
        EXPECT_TRUE(carriedDay) << midnight;
        EXPECT_EQ(time, PKTime()) << midnight;
    }
}

TEST(Dates, ReadMomentsOfFiles)
{
    // Converting subtracts the offset: 17:00 at -07:00 is midnight of the next day, and 10:00 at
    // +0230 is 07:30. An offset that cannot be read counts as none. A date without a time is
    // refused, and so is a midnight that would fall in 2100.
    const struct {
        const char* text;
        const char* asWritten;
        const char* atGreenwich;
    } cases[] = {
        { "2018-04-26T17:00:00-07:00", "2018-04-26T17:00:00", "2018-04-27T00:00:00" },
        { "2018-04-27T10:00:00.250+0230", "2018-04-27T10:00:00.250", "2018-04-27T07:30:00.250" },
        { "2018-04-27T10:00:00Z", "2018-04-27T10:00:00", "2018-04-27T10:00:00" },
        { "2018-04-27T10:00:00+02", "2018-04-27T10:00:00", "2018-04-27T08:00:00" },
        { "2018-04-27T24:00:00", "2018-04-28T00:00:00", "2018-04-28T00:00:00" },
        { "2018-04-30T23:59:59.9996Z", "2018-05-01T00:00:00", "2018-05-01T00:00:00" },
        { "2018-04-27T10:00:00+odd", "2018-04-27T10:00:00", "2018-04-27T10:00:00" },
        { "2018-04-27", nullptr, nullptr },
        { "2018-04-27T", nullptr, nullptr },
        { "2099-12-31T24:00", nullptr, nullptr },
    };
    for (const auto& [text, asWritten, atGreenwich] : cases) {
        // An unusual starting value shows that a failed read leaves the moment as it was.
        const PKDateTime before(2000, 1, 1, 1, 1, 1);
        PKDateTime written = before, converted = before, universal = before;
        EXPECT_EQ(written.parseISO8601(text, false), asWritten != nullptr) << text;
        EXPECT_EQ(converted.parseISO8601(text, true), asWritten != nullptr) << text;
        EXPECT_EQ(universal.parseISO8601Utc(text), asWritten != nullptr) << text;
        EXPECT_EQ(written.isoString(), asWritten ? asWritten : before.isoString()) << text;
        EXPECT_EQ(converted.isoString(), atGreenwich ? atGreenwich : before.isoString()) << text;
        EXPECT_EQ(universal, converted) << text;
    }
}

TEST(Dates, MomentsTravelAsDays)
{
    const PKDateTime noon(2018, 4, 27, 12, 0, 0);
    EXPECT_EQ(noon.fractionalDayNumber(), noon.date.dayNumber() + 0.5);
    // Rounded to five decimals, this time would become 1.00000 and so move to the next day; it is
    // held at 0.99999 instead.
    EXPECT_EQ(
        PKDateTime(2018, 4, 27, 23, 59, 59, 999).fractionalDayNumber(), noon.date.dayNumber() + 0.99999);
    // A step of 0.00001 day is 0.864 seconds, shorter than a second, so whole seconds survive the
    // trip. Steps of seven reach all 60 seconds of a minute in turn.
    for (uint32_t second = 0; second < 86400; second += 7) {
        const PKDateTime moment(noon.date, PKTime(second * 1000));
        ASSERT_EQ(PKDateTime(moment.fractionalDayNumber()), moment);
        ASSERT_EQ(moment + 0.25 - 0.25, moment);
    }
    // 0.999999 of a day is 86399.91 seconds, which rounds to 86400 and so to the next midnight.
    EXPECT_EQ(PKDateTime(noon.date.dayNumber() + 0.999999), PKDateTime(2018, 4, 28, 0, 0, 0));
    EXPECT_EQ(PKDateTime(2018, 4, 27, 10, 0, 0) - 0.75, PKDateTime(2018, 4, 26, 16, 0, 0));
    // 72684 is one day past the end of the calendar. The constructor answers with an unset moment,
    // whereas the setter keeps the old value.
    for (const double nowhere : { missingValue, -1.0, double(NAN), 72684.0 }) {
        EXPECT_FALSE(PKDateTime(nowhere).isSet());
        PKDateTime kept = noon;
        kept.setFractionalDayNumber(nowhere);
        EXPECT_EQ(kept, noon);
    }
    EXPECT_FALSE((noon + missingValue).isSet());
}

TEST(Dates, MomentsCompareAndRound)
{
    const PKDateTime morning(2018, 4, 27, 10, 0, 0);
    // Seconds are cut off, not rounded, so 10:00:59 still belongs to 10:00.
    EXPECT_EQ(morning.compareToMinute(PKDateTime(2018, 4, 27, 10, 0, 59)), 0);
    EXPECT_GT(morning.compareToMinute(PKDateTime(2018, 4, 26, 11, 0, 0)), 0);
    EXPECT_LT(morning.compareToMinute(PKDateTime(2018, 4, 27, 10, 1, 0)), 0);
    EXPECT_EQ(morning.millisecondsBetween(PKDateTime(2018, 4, 27, 9, 59, 59, 999)), 1);
    // A difference from an unset moment has no meaning, and INT_MAX stands for that.
    EXPECT_EQ(morning.millisecondsBetween(PKDateTime()), INT_MAX);

    PKDateTime rounded;
    // Joining a date and a time rounds to whole seconds. 59.6 seconds carry over into the next
    // day, but exactly half a second goes down.
    rounded.setDateAndTime(PKDate(2018, 4, 27), PKTime(23, 59, 59, 600));
    EXPECT_EQ(rounded, PKDateTime(2018, 4, 28, 0, 0, 0));
    rounded.setDateAndTime(PKDate(2018, 4, 27), PKTime(10, 0, 0, 500));
    EXPECT_EQ(rounded, morning);

    EXPECT_TRUE(rounded.setFromUnixTime(86399));
    EXPECT_EQ(rounded.isoString(), "1970-01-01T23:59:59");
    // Division that cuts toward zero would put -1 on 1 January 1970; the day has to be rounded
    // down.
    EXPECT_TRUE(rounded.setFromUnixTime(-1));
    EXPECT_EQ(rounded.isoString(), "1969-12-31T23:59:59");
    // This is the first second of 2100.
    EXPECT_FALSE(rounded.setFromUnixTime(4102444800));
    EXPECT_FALSE(rounded.setFromUnixTime(INT64_MIN));
}

TEST(Dates, RangesOfWholeDaysEndBeforeMidnight)
{
    const PKDateTime april(2018, 4, 1, 0, 0, 0);
    PKDateRange range;
    // The result is the difference of the dates, 29, while the length also covers the last day up
    // to 23:59:59: 30 days less 1/86400.
    EXPECT_EQ(range.setDates(april.date, PKDate(2018, 4, 30)), 29);
    EXPECT_EQ(range.length(), 29.999988425925926);
    EXPECT_EQ(range.end(), PKDateTime(2018, 4, 30, 23, 59, 59));
    // A reversed range keeps its plain negative difference, gets no last day added and contains
    // nothing.
    EXPECT_EQ(range.setDates(PKDate(2018, 4, 30), april.date), -29);
    EXPECT_EQ(range.length(), -29);
    EXPECT_FALSE(range.containsToMinute(PKDateTime(2018, 4, 30, 0, 0, 0)));

    // An end at midnight stands for that whole day, so 1 to 2 April lasts two days less a second.
    // Ends with another time are taken literally: two hours are 2/24, kept as 0.08333.
    EXPECT_NEAR(range.setRange(april, PKDateTime(2018, 4, 2, 0, 0, 0)), 1.99998843, 1e-8);
    EXPECT_NEAR(range.setRange(april, PKDateTime(2018, 4, 1, 2, 0, 0)), 0.08333, 1e-9);
    EXPECT_EQ(range.setRange(april, PKDateTime(2018, 3, 31, 0, 0, 0)), -1);
    // From today's ride to today
    range.setRange(PKDateTime(2018, 4, 1, 10, 0, 0), april);
    // Midnight lies before the start at 10:00, but as the end of a range it means the whole day,
    // so the range does not turn negative.
    EXPECT_EQ(range.end(), PKDateTime(2018, 4, 1, 23, 59, 59));

    // Seven days from midnight are whole days and lose the last second. From 08:00 they keep their
    // full length.
    range.setStartAndLength(april, 7);
    EXPECT_DOUBLE_EQ(range.length(), 6.999988425925926);
    range.setStartAndLength(PKDateTime(2018, 4, 1, 8, 0, 0), 7);
    EXPECT_EQ(range.length(), 7);

    range.setDates(april.date, april.date);
    EXPECT_TRUE(range.containsToMinute(april));
    EXPECT_TRUE(range.containsToMinute(PKDateTime(2018, 4, 1, 23, 59, 30)));
    EXPECT_FALSE(range.containsToMinute(PKDateTime(2018, 4, 2, 0, 0, 0)));
}

TEST(Dates, MomentsAndRangesAreStored)
{
    const PKDateTime moment(2018, 4, 27, 7, 5, 9, 250);
    PKEncoder momentRecord(1);
    moment.encode(momentRecord);
    PKDateTime momentRead;
    EXPECT_TRUE(momentRead.decode(momentRecord.payload()));
    EXPECT_EQ(momentRead, moment);

    PKDateRange range, rangeRead;
    range.setRange(PKDateTime(2018, 4, 27, 7, 5, 9), PKDateTime(2018, 4, 28, 9, 0, 0));
    PKEncoder rangeRecord(1);
    range.encode(rangeRecord);
    EXPECT_TRUE(rangeRead.decode(rangeRecord.payload()));
    EXPECT_EQ(rangeRead.start(), range.start());
    EXPECT_EQ(rangeRead.length(), range.length());

    // A record may also hold whole numbers, here the start day and the length in days. Day 42850
    // is 27 April 2018. The length is taken as stored, without the second that setStartAndLength
    // would remove.
    PKEncoder wholeDays(1);
    wholeDays.encodeVarint(105, 42850);
    wholeDays.encodeVarint(106, 7);
    EXPECT_TRUE(rangeRead.decode(wholeDays.payload()));
    EXPECT_EQ(rangeRead.start(), PKDateTime(PKDate(42850), PKTime()));
    EXPECT_EQ(rangeRead.length(), 7);
}

TEST(Dates, PatternsSplitIntoTokens)
{
    using Formatter = PKDateTimeFormatter;
    using Part = Formatter::Part;
    // Letters or runs that are not supported vanish without a token, such as "ww", "x" and "yyy".
    // Two quotes inside quoted text stand for one apostrophe, and neighbouring literals are
    // joined, as in " o'clock".
    const std::pair<const char*, std::vector<Formatter::Token>> cases[] = {
        { "EEEE, d", { { Part::Weekday, "EEEE" }, { Part::Literal, ", " }, { Part::Day, "d" } } },
        { "yyyy'W'ww", { { Part::Year, "yyyy" }, { Part::Literal, "W" } } },
        { "yyyyxMM", { { Part::Year, "yyyy" }, { Part::MonthTwoDigits, "MM" } } },
        { "yyyM", { { Part::Month, "M" } } },
        { "h 'o''clock", { { Part::Hour12, "h" }, { Part::Literal, " o'clock" } } },
        { "qq", {} },
    };
    for (const auto& [pattern, tokens] : cases)
        EXPECT_EQ(Formatter::parsePattern(pattern), tokens) << pattern;
}
