/*
 * Cuts a date pattern into tokens in one pass, from left to right. Each run of one repeated letter
 * is looked up whole in a table, while the text between runs gathers in a buffer that becomes a
 * Literal token when the next run or the end comes. So "h:mm a" gives Hour12, ":",
 * MinuteTwoDigits, " " and HalfOfDay, in the order of the pattern.
 */
#include "core/time/PKDateTimeFormatter.h"

namespace {
using Part = PKDateTimeFormatter::Part;

constexpr std::string_view letters = "yMdEhHmsa";
constexpr std::string_view separators = " :-./,";

// Matched by exact length, so "yyy" and "EE" have no row and yield no token.
constexpr struct {
    std::string_view run;
    Part part;
} runs[] = {
    { "yy", Part::ShortYear },
    { "yyyy", Part::Year },
    { "M", Part::Month },
    { "MM", Part::MonthTwoDigits },
    { "MMM", Part::ShortMonthName },
    { "MMMM", Part::MonthName },
    { "d", Part::Day },
    { "dd", Part::DayTwoDigits },
    { "EEE", Part::ShortWeekday },
    { "EEEE", Part::Weekday },
    { "h", Part::Hour12 },
    { "hh", Part::Hour12TwoDigits },
    { "H", Part::Hour },
    { "HH", Part::HourTwoDigits },
    { "m", Part::Minute },
    { "mm", Part::MinuteTwoDigits },
    { "s", Part::Second },
    { "ss", Part::SecondTwoDigits },
    { "a", Part::HalfOfDay },
};
} // namespace

std::vector<PKDateTimeFormatter::Token> PKDateTimeFormatter::parsePattern(std::string_view pattern)
{
    std::vector<Token> tokens;
    std::string literal;
    const auto endLiteral = [&] {
        if (!literal.empty())
            tokens.push_back({ Part::Literal, std::move(literal) });
        // A moved-from string has no promised content, so it is emptied before reuse.
        literal.clear();
    };
    bool quoted = false;
    for (size_t at = 0; at < pattern.size();) {
        const char byte = pattern[at];
        if (byte == '\'') {
            // Two apostrophes mean one, inside quotes and out: 'o''clock' gives o'clock.
            const bool doubled = pattern.substr(at).starts_with("''");
            if (doubled)
                literal += '\'';
            else
                quoted = !quoted;
            at += doubled ? 2 : 1;
        } else if (!quoted && letters.find(byte) != letters.npos) {
            endLiteral();
            const size_t end = std::min(pattern.find_first_not_of(byte, at), pattern.size());
            for (const auto& [run, part] : runs)
                if (run == pattern.substr(at, end - at))
                    tokens.push_back({ part, std::string(run) });
            at = end;
        } else {
            if (quoted || separators.find(byte) != separators.npos)
                literal += byte;
            ++at;
        }
    }
    endLiteral();
    return tokens;
}
