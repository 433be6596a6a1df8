#pragma once

#include "core/objects/PKObject.h"
#include "core/time/PKDateTime.h"

#include <vector>

// Writes moments by a pattern such as "EEEE d MMMM yyyy, h:mm a", names in the user's language. Made by the
// class name "PADateTimeFormatter"; one thread at a time.
class PKDateTimeFormatter : public PKObject {
public:
    enum class Part {
        ShortYear, // yy
        Year, // yyyy
        Month, // M
        MonthTwoDigits,
        ShortMonthName,
        MonthName,
        Day, // d
        DayTwoDigits,
        ShortWeekday, // EEE
        Weekday, // EEEE
        Hour12, // h
        Hour12TwoDigits,
        Hour, // H
        HourTwoDigits,
        Minute, // m
        MinuteTwoDigits,
        Second, // s
        SecondTwoDigits,
        HalfOfDay, // a
        Literal
    };
    struct Token {
        Part part;
        std::string text; // of a literal, without its quotes
        friend bool operator==(const Token&, const Token&) = default;
    };

    virtual std::string format(const PKDateTime&, std::string_view pattern) = 0;
    // As the user's language writes it: "January 1", "1. Januar"; in short "Jan 1".
    virtual std::string formatDayAndMonth(const PKDate&, bool isShort) = 0;

    // Leaves out runs of letters whose length means nothing, and stray bytes outside quotes.
    static std::vector<Token> parsePattern(std::string_view pattern);
};
