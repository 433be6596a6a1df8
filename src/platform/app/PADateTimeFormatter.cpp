/*
 * Turns dates and times into text in the user's language. format() splits a pattern into tokens,
 * keeps them for the next call with the same pattern, and joins the text of each token;
 * formatDayAndMonth() leaves the work to QLocale and the user's own pattern. As format() changes
 * the kept tokens, threads must not share a formatter without a lock.
 */
#include "platform/app/PADateTimeFormatter.h"

#include "platform/app/formats.h"

#include <QDate>

std::string PADateTimeFormatter::format(const PKDateTime& moment, std::string_view pattern)
{
    if (pattern != _pattern) {
        _pattern = pattern;
        _tokens = parsePattern(pattern);
        // Looks at the whole pattern, since the day may stand before or after the month.
        _hasDay = std::any_of(_tokens.begin(), _tokens.end(),
            [](const Token& token) { return token.part == Part::Day || token.part == Part::DayTwoDigits; });
    }

    const QLocale& locale = userFormats().locale;
    const auto monthName = [&](QLocale::FormatType length) {
        // Many languages inflect the name of a month that follows a day.
        const int month = int(moment.date.month());
        // In Russian, for example, January is "января" after a day but "январь" alone.
        return (_hasDay ? locale.monthName(month, length) : locale.standaloneMonthName(month, length))
            .toStdString();
    };
    const auto dayName = [&](QLocale::FormatType length) {
        // QLocale counts from Monday = 1 to Sunday = 7, while weekday() gives 0 for Sunday.
        return locale.dayName(moment.date.weekday() == 0 ? 7 : int(moment.date.weekday()), length)
            .toStdString();
    };
    const auto number = [](uint32_t value) { return std::to_string(value); };
    const auto twoDigits = [](uint32_t value) { return formatString("%02u", value); };
    const PKTime& time = moment.time;
    // Maps 0 to 12, 12 to 12 and 13 to 1: (13 + 11) % 12 + 1 = 1. A plain hour % 12 would show
    // midnight and noon as 0.
    const uint32_t hour12 = (time.hour() + 11) % 12 + 1;

    const auto textOf = [&](const Token& token) -> std::string {
        switch (token.part) {
        case Part::ShortYear:
            // 2005 % 100 is 5, which needs the padding to become "05".
            return twoDigits(moment.date.year() % 100);
        case Part::Year:
            return number(moment.date.year());
        case Part::Month:
            return number(moment.date.month());
        case Part::MonthTwoDigits:
            return twoDigits(moment.date.month());
        case Part::ShortMonthName:
            return monthName(QLocale::ShortFormat);
        case Part::MonthName:
            return monthName(QLocale::LongFormat);
        case Part::Day:
            return number(moment.date.day());
        case Part::DayTwoDigits:
            return twoDigits(moment.date.day());
        case Part::ShortWeekday:
            return dayName(QLocale::ShortFormat);
        case Part::Weekday:
            return dayName(QLocale::LongFormat);
        case Part::Hour12:
            return number(hour12);
        case Part::Hour12TwoDigits:
            return twoDigits(hour12);
        case Part::Hour:
            return number(time.hour());
        case Part::HourTwoDigits:
            return twoDigits(time.hour());
        case Part::Minute:
            return number(time.minute());
        case Part::MinuteTwoDigits:
            return twoDigits(time.minute());
        case Part::Second:
            return number(time.second());
        case Part::SecondTwoDigits:
            return twoDigits(time.second());
        case Part::HalfOfDay:
            return (time.hour() < 12 ? locale.amText() : locale.pmText()).toStdString();
        case Part::Literal:
            return token.text;
        }
        return {};
    };
    std::string text;
    for (const Token& token : _tokens)
        text += textOf(token);
    return text;
}

std::string PADateTimeFormatter::formatDayAndMonth(const PKDate& date, bool isShort)
{
    // A copy, so that shortening the month leaves the shared user formats as they are.
    QString pattern = userFormats().dayAndMonth;
    // "d MMMM" becomes "d MMM"; a pattern without a full month name stays the same.
    if (isShort)
        pattern.replace("MMMM", "MMM");
    return userFormats()
        .locale.toString(QDate(int(date.year()), int(date.month()), int(date.day())), pattern)
        .toStdString();
}
