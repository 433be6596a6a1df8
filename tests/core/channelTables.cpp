/*
 * Checks the lookups by name for channels, metrics, tags, sports and units: display names, kinds,
 * value ranges and groups. Most tests are tables of names and expected answers, with names that
 * nearly match to show where a match ends. A lookup that finds nothing has a set answer, such as
 * 99 for a kind, Other for a sport or the empty text for units.
 */
#include "core/channelTables.h"
#include "core/keys.h"
#include "core/text/numbers.h"

#include <gtest/gtest.h>

TEST(ChannelTables, DisplayNames)
{
    const std::pair<const char*, const char*> cases[] = {
        { "power", "Power" },
        { "power2", "Power" },
        { "torque_hub", "Hub Torque" },
        { "stancetimepercent", "Stance Time %" },
        { "elevation3", "Corrected Elevation" },
        { "60/speed", "Pace" },
        { "60/speedy", "Pace" },
        { "pace", "Pace" },
        { "@Left Power Phase", "Left Power Phase" },
        { "@", "@" },
        { "", "" },
    };
    for (const auto& [channel, name] : cases)
        EXPECT_EQ(channelDisplayName(channel), name);
}

TEST(ChannelTables, EveryMetricHasAName)
{
    // A metric whose display name is still its key counts as nameless.
    for (const std::string_view metric : Metric::all)
        EXPECT_NE(channelDisplayName(metric), metric);
}

TEST(ChannelTables, ChannelsWithAndWithoutSport)
{
    // The three answers are independent: _elevation is a channel but not plotted, @_x is the
    // reverse, and powerbalance is neither and still has kind 1.
    const struct {
        const char* name;
        bool isChannel;
        bool isPlotted;
        int kind;
    } cases[] = {
        { "power", true, true, 1 },
        { "Power", false, false, 99 },
        { "bikepower", true, true, 99 },
        { "XC SKIspeed", true, true, 99 },
        { "runsmoothness", true, true, 99 },
        { "Bike", false, false, 99 },
        { "rowpace", false, false, 4 },
        { "_elevation", true, false, 99 },
        { "elapsedtime", true, false, 0 },
        { "elapseddistance", true, false, 10 },
        { "latitude", true, false, 8 },
        { "@Left Power Phase", false, true, 99 },
        { "@_x", false, true, 99 },
        { "powerbalance", false, false, 1 },
        { "", false, false, 99 },
    };
    for (const auto& c : cases) {
        EXPECT_EQ(isWorkoutChannelName(c.name), c.isChannel) << c.name;
        EXPECT_EQ(isPlottedChannel(c.name), c.isPlotted) << c.name;
        EXPECT_EQ(channelKind(c.name), c.kind) << c.name;
    }
}

TEST(ChannelTables, ValuesStayInTheirChannelsRange)
{
    // Limits go by the exact channel name: power ends at 4094, while power2 lets 5000 pass. The
    // missing value comes back as it is in spite of the limits.
    const struct {
        const char* channel;
        double value;
        double expected;
    } cases[] = {
        { "power", 5000, 4094 },
        { "power2", 5000, 5000 },
        { "heartrate", -3, 0 },
        { "temperature", -20, -20 },
        { "crankposition", 360, 359.9 },
        { "power", missingValue, missingValue },
    };
    for (const auto& c : cases)
        EXPECT_EQ(clampChannelValue(c.channel, c.value), c.expected) << c.channel;
    // NaN is not equal to itself, so EXPECT_EQ could not check it.
    EXPECT_TRUE(std::isnan(clampChannelValue("power", NAN)));
}

TEST(ChannelTables, TagsSportsAndOldUnits)
{
    EXPECT_EQ(rangeTagKind("\ttransient"), 0);
    EXPECT_EQ(rangeTagKind("\ttransient2"), 99);
    EXPECT_EQ(rangeTagKind("\tbestpower"), 3);
    EXPECT_EQ(rangeTagKind("user"), 99);

    EXPECT_EQ(sportGroup("Mountain Bike"), "Bike");
    EXPECT_EQ(sportGroup("Walk"), "Run");
    EXPECT_EQ(sportGroup("XC Ski"), "XC Ski");
    EXPECT_EQ(sportGroup("road bike"), "Other");

    // The table ends at 69; -1, 0 and 70 lie outside it and give the empty text.
    const std::pair<int, std::string_view> units[] = { { -1, "" }, { 0, "" }, { 19, "FT" }, { 50, "PERCENT" },
        { 51, "NONE" }, { 69, "WATTS4" }, { 70, "" } };
    for (const auto& [id, key] : units)
        EXPECT_EQ(unitsKeyForLegacyId(id), key) << id;
}
