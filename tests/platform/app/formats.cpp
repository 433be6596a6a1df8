/*
 * Checks how dates, times and numbers are written for the screen and read back in many languages.
 * A test puts a locale in place with `inPlace` and passes over its checks where that fails, so a
 * machine without the locale does not fail the test. Formatting goes through the current
 * application or through a formatter created by name, mostly on one fixed moment. Tests that set
 * no locale expect American forms.
 */
#include "platform/app/formats.h"

#include "core/objects/PKClassRegistry.h"
#include "core/time/PKDateTimeFormatter.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

namespace {
const PKApp& app()
{
    return *PKApp::current();
}
// A Friday. Month, hour, minute and second have one digit, which shows whether a pattern pads: M
// gives 4, MM gives 04.
const PKDateTime moment(2018, 4, 27, 7, 5, 9);

std::string formatMoment(std::string_view pattern)
{
    // Created anew at each call, so none is kept from before a change of locale.
    return createByName<PKDateTimeFormatter>("PADateTimeFormatter")->format(moment, pattern);
}
} // namespace

TEST(Formats, WithoutALanguageTheyAreAmerican)
{
    EXPECT_EQ(app().shortDateText(moment.date), "4/27/2018");
    EXPECT_EQ(app().longDateText(moment.date), "Friday, April 27, 2018");
    EXPECT_EQ(app().shortTimeText(moment.time), "7:05 AM");
    EXPECT_EQ(app().longTimeText(moment.time), "7:05:09 AM");
    EXPECT_EQ(app().dayName(moment.date, true) + app().monthName(moment.date, true), "FriApr");
    EXPECT_EQ(formatString("%'.2f", 1234567.891), "1,234,567.89");
    EXPECT_EQ(app().parseLocalDouble("1,234.5 W"), 1234.5);
    // Zeros go only behind a decimal separator, and the separator goes with the last of them;
    // "100" keeps its own.
    EXPECT_EQ(app().trimNumberZeros("1.500"), "1.5");
    EXPECT_EQ(app().trimNumberZeros("2.000"), "2");
    EXPECT_EQ(app().trimNumberZeros("100"), "100");
    EXPECT_EQ(formatMoment("yyyy-MM-dd HH:mm:ss"), "2018-04-27 07:05:09");
    EXPECT_EQ(formatMoment("d/M/yy h a, EEE"), "27/4/18 7 AM, Fri");
}

TEST(Formats, GermanOnTheScreenPlainInFiles)
{
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    EXPECT_EQ(formatString("%'.2f", 1234567.891), "1.234.567,89");
    // Unlike printf, a bare %f drops the trailing zeros. Thousands are grouped only where the
    // apostrophe asks for it.
    EXPECT_EQ(formatString("%f %d", 2.5, 12345), "2,5 12345");
    // Text for files keeps the point whatever the language.
    EXPECT_EQ(formatStringLocale("%.2f", 1234567.891), "1234567.89");
    EXPECT_EQ(app().parseLocalDouble("1.234,5"), 1234.5);
    // The point groups thousands here, so trimming stops at the comma. Taking it for a decimal
    // point would turn 1.500 into 1.5.
    EXPECT_EQ(app().trimNumberZeros("1.500,00"), "1.500");
    EXPECT_EQ(app().shortDateText(moment.date), "27.04.2018");
    EXPECT_EQ(app().longTimeText(moment.time), "07:05:09");
    EXPECT_EQ(formatMoment("EEEE, d. MMMM"), "Freitag, 27. April");
    for (const char* text : { "27. April 2018", "27.\u00A0April\u202F2018" })
        EXPECT_EQ(app().parseDate(text), moment.date) << text;
}

TEST(Formats, BlanksThatHoldNumbersTogetherArePlain)
{
    if (!inPlace("fr_FR.UTF-8"))
        return;
    EXPECT_EQ(formatString("%'.1f", 1234567.5), "1 234 567,5");
    // Typed or pasted numbers may hold no-break spaces, even in front, and must read like plain
    // ones.
    for (const char* text : { "1 234,5", "1\u00A0234,5", "\u202F1\u202F234,5" })
        EXPECT_EQ(app().parseLocalDouble(text), 1234.5) << text;
}

TEST(Formats, SecondsHaveTwoDigitsBeforeAnyDecimalPoint)
{
    if (!inPlace("fa_IR.UTF-8"))
        return;
    // The width of 4 counts characters: "5٫5" has three and gets one zero. In bytes it is already
    // four, since the separator takes two, and would get none.
    EXPECT_EQ(formatString("%0*.*f", 4, 1, 5.5), "05٫5");
}

// Fields have no room for the words.
TEST(Formats, TimesAreWrittenInFigures)
{
    for (const auto& [locale, text] : { std::pair("ko_KR.UTF-8", "오전 7:05:09"),
             { "fr_BE.UTF-8", "07:05:09" }, { "fi_FI.UTF-8", "7.05.09" } }) {
        if (inPlace(locale)) {
            EXPECT_EQ(app().longTimeText(moment.time), text);
        }
    }
}

TEST(Formats, MonthsBendAfterADay)
{
    if (!inPlace("pl_PL.UTF-8"))
        return;
    // The same MMMM gives the genitive beside a day and the nominative without one.
    EXPECT_EQ(formatMoment("d MMMM"), "27 kwietnia");
    EXPECT_EQ(formatMoment("MMMM yyyy"), "kwiecień 2018");
}

TEST(Formats, EveryLanguageWritesTheFirstOfAMonthInItsOwnWay)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        { "en_US.UTF-8", "January 1", "Jan 1" },
        { "de_DE.UTF-8", "1. Januar", "1. Jan." },
        { "es_ES.UTF-8", "1 de enero", "1 de ene" },
        { "hu_HU.UTF-8", "január 1.", "jan. 1." },
        { "lv_LV.UTF-8", "1. janvāris", "1. janv." },
        { "ja_JP.UTF-8", "1月1日", "1月1日" },
    };
    for (const auto& [locale, text, shortText] : cases) {
        if (!inPlace(locale))
            continue;
        const auto formatter = createByName<PKDateTimeFormatter>("PADateTimeFormatter");
        // The last argument asks for the short month. Japanese has the same text for both.
        EXPECT_EQ(formatter->formatDayAndMonth(PKDate(2026, 1, 1), false), text);
        EXPECT_EQ(formatter->formatDayAndMonth(PKDate(2026, 1, 1), true), shortText);
    }
}

TEST(Formats, OnlyArabicDigitsRunFromTheRight)
{
    // The day comes first: 2 January. Egypt's form has a right-to-left mark after day and month.
    // Each of these locales must read all three spellings, not just its own.
    for (const auto& [locale, text] : { std::pair("ar_MA.UTF-8", "2/1/2027"), { "ar_AE.UTF-8", "2/1/2027" },
             { "ar_EG.UTF-8", "٢\u200F/١\u200F/٢٠٢٧" } }) {
        if (!inPlace(locale))
            continue;
        const PKDate date(2027, 1, 2);
        EXPECT_EQ(app().shortDateText(date), text);
        for (const char* typed : { "2/1/2027", "2\u200F/1\u200F/2027", "٢/١/٢٠٢٧" })
            EXPECT_EQ(app().parseDate(typed), date) << typed;
    }
}

TEST(Formats, RecentDaysHaveNames)
{
    const PKDate today = PKDate::today();
    // Six days back is the last to go by its weekday, as seven back would share today's. Tomorrow
    // gets a plain date.
    const std::pair<int, std::string> cases[] = {
        { 0, "Today" },
        { -1, "Yesterday" },
        { -6, app().dayName(today - 6, false) },
        { -7, app().shortDateText(today - 7) },
        { 1, app().shortDateText(today + 1) },
    };
    for (const auto& [days, text] : cases)
        EXPECT_EQ((today + days).friendlyDateString(), text);
}

TEST(Formats, ReadDatesInTheUsersOrder)
{
    // An empty PKDate means the text is refused. 27/4/2018 is not turned round to suit, because
    // there is no month 27. Two-digit years fall on either side of 2000: 18 is 2018, 68 is 1968.
    const std::pair<const char*, PKDate> cases[] = {
        { "2018-04-27", moment.date },
        { " 4/27/2018 ", moment.date },
        { "4-27-18", moment.date },
        { "4/27/68", PKDate(1968, 4, 27) },
        { "April 27, 2018", moment.date },
        { "27 Apr 2018", moment.date },
        { "Friday, April 27, 2018", moment.date },
        { "27/4/2018", PKDate() },
        { "10-5-2", PKDate() }, // arithmetic
        { "10:05:20", PKDate() },
        { "4/27", PKDate() },
        { "", PKDate() },
    };
    for (const auto& [text, date] : cases)
        EXPECT_EQ(app().parseDate(text), date) << text;
}

TEST(Formats, EveryLanguageReadsBackItsOwnDates)
{
    // The dates lie over a hundred years apart, so no single century rule could restore both from
    // two digits: the short form must carry the whole year. Days up to 12 expose a swap with the
    // month.
    for (const char* locale : { "en_GB.UTF-8", "de_DE.UTF-8", "hu_HU.UTF-8", "bg_BG.UTF-8", "ja_JP.UTF-8",
             "ar_EG.UTF-8", "ko_KR.UTF-8", "hr_HR.UTF-8" })
        if (inPlace(locale))
            for (const PKDate& date : { PKDate(1948, 3, 9), PKDate(2051, 12, 1) }) {
                EXPECT_EQ(app().parseDate(app().shortDateText(date)), date)
                    << locale << app().shortDateText(date);
                EXPECT_EQ(app().parseDate(app().longDateText(date)), date)
                    << locale << app().longDateText(date);
            }
}
