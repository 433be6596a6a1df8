#include "core/units/parseEntry.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/time/PKDate.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

namespace {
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
        EXPECT_NEAR(read.value_or(0), value.value_or(0), 1e-3) << text;
    }
}
} // namespace

TEST(ParseEntry, TakesOnlyTextsThatAreAValueAsAWhole)
{
    using namespace UnitsKey;
    expectEntries({ { watts, " 250 ", 250 }, { watts, "-1,234.5", -1234.5 }, { watts, "+.5", 0.5 },
        { watts, "7.", 7 }, { watts, "72,5", 72.5 }, { watts, "0,500", 0.5 }, { watts, "1,500", 1500 },
        { watts, "۲٥०", 250 }, { mi, "1", 1.609 }, { hhmmss, "1:05:09.5", 3909.5 }, { hhmmss, "45", 2700 },
        { hhmmss, "1:", 3600 }, { pacekm, "4:30", 4.5 }, { balance, "52/48", 0.48 },
        { date, "6/16/2021", PKDate(2021, 6, 16).dayNumber() },

        { watts, " ", missingValue }, { watts, "--", missingValue }, { pacekm, "--:--", missingValue },

        { watts, "abc", {} }, { watts, "25o", {} }, { watts, "2*45", {} }, { watts, "1e3", {} },
        { watts, "-", {} }, { watts, ".", {} }, { watts, "1.2.3", {} }, { watts, "1.234,5", {} },
        { watts, "1_000", {} }, { watts, "1:30", {} }, { watts, "1/2", {} }, { hhmmss, "1:60", {} },
        { hhmmss, "1::5", {} }, { hhmmss, ":", {} }, { hhmmss, "7:75", {} }, { pacekm, "4:75", {} },
        { pacekm, "4,30", {} }, { pacekm, "-0:30", {} }, { balance, "52/", {} }, { date, "soon", {} } });
}

TEST(ParseEntry, InGerman)
{
    if (!inPlace("de_DE.UTF-8"))
        return;
    using namespace UnitsKey;
    expectEntries({ { km, "42,195", 42.195 }, { km, "1.234,5", 1234.5 }, { km, "72.5", 72.5 },
        { km, "1.500", 1500 }, { hhmmss, "1.30", {} } });
}
