/*
 * Types keys into a TypedDateTime and compares the moment it holds with the expected one, both
 * while a part is unfinished and after finish(). A table row gives the order of the parts and the
 * keys as one string, which type() turns into calls. Parts that nobody typed keep their value from
 * the moment passed to the constructor.
 */
#include "widgets/entries/TypedDateTime.h"

#include "core/text/formatString.h"

#include <gtest/gtest.h>

using Part = TypedDateTime::Part;

namespace {

// Casts the position of each letter in the list to Part, so the list must keep the order of the
// enumerators: "Mdy" gives the parts 1, 2 and 0. A letter that is not in the list has no valid
// position.
std::vector<Part> partsOf(std::string_view letters)
{
    constexpr std::string_view all = "yMdhmsa"; // as Part names them
    std::vector<Part> parts;
    for (const char letter : letters)
        parts.push_back(Part(all.find(letter)));
    return parts;
}

// Maps one character to one call. Capital letters, spaces and punctuation all end up as
// separators, so letters for the half of the day must be lower case here.
void type(TypedDateTime& typed, std::string_view keys)
{
    for (const char key : keys) {
        if (key == '\b')
            typed.erase();
        else if (key == '<')
            typed.goLeft();
        else if (key == '>')
            typed.goRight();
        else if (key >= '0' && key <= '9')
            typed.typeDigit(key - '0');
        else if (key >= 'a' && key <= 'z')
            typed.typeLetter({ &key, 1 });
        else
            typed.typeSeparator();
    }
}

} // namespace

TEST(TypedDateTime, IsAMomentAfterEveryKey)
{
    const PKDateTime before(2019, 11, 24, 15, 30, 9, 250);
    // An impossible value leaves its part as it was while typing goes on, and finish() then drops
    // everything typed: "5/0/1" shows May at first, but ends as the original moment. A year of two
    // digits is the other way round, as 20 counts only once finish() makes it 2020. A day too
    // large for its month is cut, so "31.2" gives February 28.
    const struct {
        const char* order;
        const char* keys;
        const char* moment;
        const char* part; // that comes next, with its digits so far
        const char* finished = nullptr; // where that is another one
    } cases[] = {
        { "Mdy", "", "2019-11-24 15:30", "M" },
        { "Mdy", "1", "2019-01-24 15:30", "M1" },
        { "Mdy", "17", "2019-11-24 15:30", "M17" },
        { "Mdy", "17/5", "2019-11-24 15:30", "M17" },
        { "Mdy", "17\b2", "2019-12-24 15:30", "d" },
        { "Mdy", "5/0/1", "2019-05-24 15:30", "d0", "2019-11-24 15:30" },
        { "Mdy", "5/6/20", "2019-05-06 15:30", "y20", "2020-05-06 15:30" },
        { "Mdy", "5/6/202", "2019-05-06 15:30", "y202", "2019-11-24 15:30" },
        { "Mdy", "12/31/1985\b\b\b\b\b\b\b\b\b\b", "2019-11-24 15:30", "M" },
        { "Mdy", "5><<6", "2019-06-24 15:30", "M6" },
        { "Mdy", "5<6>>2020", "2020-06-24 15:30", "y" },
        { "dMy", "31.2", "2019-02-28 15:30", "M2" },
        { "dMy", "29.2.2020", "2020-02-29 15:30", "y" },
        { "yMdhms", "2026-12-31 7:05", "2026-12-31 07:05", "s" },
        { "yMdhms", "2026-12-31 7:75", "2026-12-31 07:30", "m75", "2019-11-24 15:30" },
        { "hmsa", "7:05", "2019-11-24 19:05", "s" },
        { "hmsa", "7:05a", "2019-11-24 07:05", "a" },
        { "hmsa", "7:05:06 am 8", "2019-11-24 07:05", "a" },
        { "hmsa", "12:05 am", "2019-11-24 00:05", "a" },
        { "hmsa", "apm", "2019-11-24 15:30", "a" },
        { "hms", "7h05 min", "2019-11-24 07:05", "s" },
        { "ahms", "7:05", "2019-11-24 19:05", "s" },
        { "ahms", "am 7:05", "2019-11-24 07:05", "s" },
        { "ahms", "am 7\b8:05", "2019-11-24 08:05", "s" },
    };
    const auto text = [](const PKDateTime& moment) {
        return moment.date.isoString() + ' '
            + formatString("%02u:%02u", moment.time.hour(), moment.time.minute());
    };
    for (const auto& [order, keys, moment, part, finished] : cases) {
        SCOPED_TRACE(formatString("%s: %s", order, keys));
        TypedDateTime typed(partsOf(order), { "am", "pm" }, before);
        type(typed, keys);
        EXPECT_EQ(text(typed.moment()), moment);
        // Joins the letter of the current part and its digits so far, as in "M17". A letter alone
        // means that nothing is typed in that part yet.
        EXPECT_EQ("yMdhmsa"[int(typed.part())] + typed.digitsOf(typed.part()), part);
        typed.finish();
        EXPECT_EQ(text(typed.moment()), finished ? finished : moment);
        EXPECT_EQ(typed.moment().time.millisecond(), 250);
    }
}

TEST(TypedDateTime, ReadsAsManyLettersOfTheHalfOfTheDayAsItNeeds)
{
    // Both Korean names begin alike, so the first letter changes nothing and the second decides.
    // In Greek the first letter is enough, but the μ after π must complete πμ instead of starting
    // μμ, and the hour stays 7.
    const struct {
        TypedDateTime::HalfNames names;
        std::vector<std::pair<const char*, uint32_t>> hoursAfterLetters;
    } cases[] = {
        { { "오전", "오후" }, { { "오", 7 }, { "후", 19 }, { "오", 19 }, { "전", 7 } } },
        { { "πμ", "μμ" }, { { "μ", 19 }, { "μ", 19 }, { "π", 7 }, { "μ", 7 } } },
    };
    for (const auto& [names, hoursAfterLetters] : cases) {
        TypedDateTime typed(partsOf("ahm"), names, PKDateTime(2019, 11, 24, 7, 5, 0));
        for (const auto& [letter, hour] : hoursAfterLetters) {
            typed.typeLetter(letter);
            EXPECT_EQ(typed.moment().time.hour(), hour) << letter;
        }
    }
}
