/*
 * Checks how text typed by a user becomes a value in given units, in English first and then in
 * languages with other number marks. parseEntry has three kinds of answer: a number, missingValue
 * for an entry left blank or dashed, and no value for text it refuses. Text must make sense as a
 * whole; a readable beginning is not enough.
 */
#include "core/units/parseEntry.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/time/PKDate.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

namespace {
// An empty value means that the text must be refused, which differs from missingValue, an accepted
// blank.
struct TypedEntry {
    std::string_view units;
    const char* text;
    std::optional<double> value;
};

void expectEntries(std::initializer_list<TypedEntry> cases)
{
    for (const auto& [units, text, value] : cases) {
        const std::optional<double> read = parseEntry(PKApp::current()->unitsByName(units), text);
        EXPECT_EQ(read.has_value(), value.has_value()) << text;
        // For a refused text both sides fall back to 0, so the check above decides. The tolerance
        // allows rounded expectations such as 1.609 kilometres for a mile.
        EXPECT_NEAR(read.value_or(0), value.value_or(0), 1e-3) << text;
    }
}
} // namespace

TEST(ParseEntry, TakesOnlyTextsThatAreAValueAsAWhole)
{
    using namespace UnitsKey;
    // A comma before exactly three digits groups thousands, so "1,500" is 1500, but "72,5" is
    // 72.5, and "0,500" is 0.5 because no group starts with a lone zero. A bare 45 as a duration
    // means minutes, 2700 seconds. Of a balance the second share counts: "52/48" gives 0.48.
    expectEntries({ { watts, " 250 ", 250 }, { watts, "-1,234.5", -1234.5 }, { watts, "+.5", 0.5 },
        { watts, "7.", 7 }, { watts, "72,5", 72.5 }, { watts, "0,500", 0.5 }, { watts, "1,500", 1500 },
        { watts, "۲٥０", 250 }, { mi, "1", 1.609 }, { hhmmss, "1:05:09.5", 3909.5 }, { hhmmss, "45", 2700 },
        { hhmmss, "1:", 3600 }, { pacekm, "4:30", 4.5 }, { balance, "52/48", 0.48 },
        { date, "6/16/2021", PKDate(2021, 6, 16).dayNumber() },

        { watts, " ", missingValue }, { watts, "--", missingValue }, { pacekm, "--:--", missingValue },

        { watts, "abc", {} }, { watts, "25o", {} }, { watts, "2*45", {} }, { watts, "1e3", {} },
        { watts, "-", {} }, { watts, ".", {} }, { watts, "1.2.3", {} }, { watts, "1.234,5", {} },
        { watts, "1_000", {} }, { watts, "1:30", {} }, { watts, "1/2", {} }, { hhmmss, "1:60", {} },
        { hhmmss, "1::5", {} }, { hhmmss, ":", {} }, { hhmmss, "7:75", {} }, { pacekm, "4:75", {} },
        { pacekm, "4,30", {} }, { pacekm, "-0:30", {} }, { balance, "52/", {} }, { date, "soon", {} } });
}

TEST(ParseEntry, TakesNamesOfUnits)
{
    using namespace UnitsKey;
    // A number after a named part belongs to the next smaller unit: "2h05'30" is 7200 + 300 + 30 =
    // 7530 seconds. A name behind a clock text applies to its first part, so "1:30 min" is 90
    // seconds. Parts must go from large to small, and later ones stay below 60. Names of other
    // units are refused, not converted: "10 mi" is no entry in kilometres. Eight minutes a mile
    // are stored per kilometre, hence the division by 1.609344.
    expectEntries({ { kg, "72.5 KG", 72.5 }, { km, "1'020km", 1020 }, { percent, "48%", 0.48 },
        { km, "km", {} }, { km, "40x25", {} }, { km, "10 mi", {} }, { kg, "7 2", {} },

        { hhmmss, "1h30", 5400 }, { hhmmss, "1H 5 min", 3900 }, { hhmmss, "2h05'30", 7530 },
        { hhmmss, "24h", 86400 }, { hhmmss, "1.5h", 5400 }, { hhmmss, "45'30\"", 2730 },
        { hhmmss, "5\u2019", 300 }, { hhmmss, "50 min", 3000 }, { hhmmss, "90s", 90 },
        { hhmmss, "1'020", 1020 }, { hhmmss, "1:30:00h", 5400 }, { hhmmss, "24:00 h", 86400 },
        { hhmmss, "1:30 min", 90 }, { hhmmss, "1h5:09", 3909 }, { hhmmss, "1 hour, 5 Min.", 3900 },
        { pacekm, "4'35 min/km", 4 + 35 / 60. }, { pacemi, "8m", 8 / 1.609344 },
        { pacekm, "4:35 /km", 4 + 35 / 60. }, { pacemi, "8:00/MI", 8 / 1.609344 },
        { pace100m, "1:45 /100m", 1.75 }, { pace100m, "1:45 min/100m", 1.75 }, { pacekm, "4:35 /mi", {} },
        { pacekm, "/km", {} }, { pacekm, "4:35 /km min/km", {} }, { kph, "30 /h", {} },

        { hhmmss, "1x30", {} }, { hhmmss, "1h75", {} }, { hhmmss, "1 30", {} }, { hhmmss, "1h3 0", {} },
        { hhmmss, "1.5h30", {} }, { hhmmss, "30'1h", {} }, { hhmmss, "90s30", {} }, { hhmmss, "1'020 s", {} },
        { hhmmss, "h30", {} }, { hhmmss, "h30m", {} }, { hhmmss, ":10h", {} }, { hhmmss, "-5'", {} },
        { hhmmss, "1:30:00 min", {} }, { watts, "5'", {} } });
}

TEST(ParseEntry, InOtherLanguages)
{
    using namespace UnitsKey;
    // The point groups thousands in German, yet "72.5" is read as a decimal since one digit makes
    // no group. As a time, "1.30" could mean several things and is refused.
    if (inPlace("de_DE.UTF-8"))
        expectEntries({ { km, "42,195", 42.195 }, { km, "1.234,5", 1234.5 }, { km, "72.5", 72.5 },
            { km, "1.500", 1500 }, { hhmmss, "1.30", {} }, { hhmmss, "1,5h", 5400 }, { hhmmss, "1.30h", {} },
            { hhmmss, "50 Min.", 3000 }, { hhmmss, "2 Stunden", 7200 }, { hhmmss, "5´30", 330 } });
    // The Swiss apostrophe has two meanings: before three digits it groups thousands, otherwise it
    // marks minutes, so "1'30" is 90 seconds.
    if (inPlace("de_CH.UTF-8"))
        expectEntries({ { km, "1'020", 1020 }, { km, "1\u2019020.5", 1020.5 }, { hhmmss, "1'30", 90 },
            { hhmmss, "1'020", 1020 }, { hhmmss, "5'", 300 } });
    // A space may group digits or surround a unit, but "1 30" has neither a full group nor a unit
    // and is refused.
    if (inPlace("fr_FR.UTF-8"))
        expectEntries({ { km, "1\u202F020,5 km", 1020.5 }, { hhmmss, "1 h", 3600 },
            { hhmmss, "1\u00A0h\u00A030", 5400 }, { hhmmss, "1 30", {} } });
}
