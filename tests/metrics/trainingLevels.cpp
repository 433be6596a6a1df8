/*
 * Builds training levels for a test athlete by the key of a scheme and checks the bounds and the
 * table text made from them. Simple schemes take percentages of a threshold, while the model-based
 * ones evaluate a mean-max curve first. That evaluation is shared between calculators, so the
 * athlete records each one it is asked for, and the tests change its stamp to tell when a new one
 * is due.
 */
#include "metrics/levelSupport.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include "core/objects/PKThread.h"

namespace {
const PKDate someDay(2018, 4, 27);

// The day is fixed, so results do not depend on the clock. The key must be a known one, as the
// calculator is used without a check.
std::unique_ptr<PKTrainingLevelCalculatorBase> build(std::string_view key, LeveledAthlete& athlete)
{
    auto levels = createTrainingLevelCalculator(key);
    levels->buildLevels(athlete, someDay);
    return levels;
}
} // namespace

TEST(TrainingLevels, TableOfAPowerScheme)
{
    LeveledAthlete athlete;
    athlete.settings["sftp"] = 200;
    // Neighbours share their bound: 56 % of 200 W is 112 W, the end of level 1 and the start of
    // level 2. The letter behind the escape marks the header (H) or alternates between rows (A,
    // N).
    EXPECT_EQ(build("vantrelclassic", athlete)->levelsText(),
        "\033HLevel\tDescription\tPower\tPercent\n"
        "\033A1\tActive Recovery\t112\u2009W or less\t56\u2009% or less\n"
        "\033N2\tEndurance\t112 to 152\u2009W\t56 to 76\u2009%\n"
        "\033A3\tTempo\t152 to 182\u2009W\t76 to 91\u2009%\n"
        "\033N4\tThreshold\t182 to 212\u2009W\t91 to 106\u2009%\n"
        "\033A5\tVO2max\t212 to 242\u2009W\t106 to 121\u2009%\n"
        "\033N6\tAnaerobic Capacity\t242\u2009W or more\t121\u2009% or more");
}

TEST(TrainingLevels, PacesFallAsTheIntensityRises)
{
    LeveledAthlete athlete;
    athlete.isMetric = false;
    const auto levels = build("pzipace", athlete);
    EXPECT_EQ(levels->units(&athlete).key(), "PACEMI");
    EXPECT_EQ(levels->levelDescription(4), "Thresh");
    EXPECT_NEAR(levels->levels()[4].from * 60, 6 * 60 + 26, 0.5);
    const std::string text = levels->levelsText();
    // A slower pace is a larger number, so the easiest level is the one that reads "or more". At
    // the other end 5:32 is 332 s, 86 % of the 386 s in 6:26.
    EXPECT_NE(text.find("\033A1\tGray\t8:41\u2009min/mi or more\t\n"), std::string::npos) << text;
    EXPECT_NE(text.find("\033N10\tSpeed\t5:32\u2009min/mi or less\t86\u2009% or less"), std::string::npos)
        << text;
}

TEST(TrainingLevels, ModelBasedLevelsFollowTheReserve)
{
    LeveledAthlete athlete;
    const auto levels = build("vantreloptimized", athlete);
    ASSERT_EQ(levels->levels().size(), 9u);
    const struct {
        double from, seconds;
    } expected[] = { { 932.9, 11.09 }, { 673.3, 33.27 }, { 385.6, 132.1 }, { 257.25, 1530 } };
    for (size_t i = 0; i < std::size(expected); ++i) {
        const PKTrainingLevel& level = levels->levels()[i];
        EXPECT_NEAR(level.from, expected[i].from, 0.05) << level.name;
        EXPECT_NEAR(level.fromDuration / expected[i].seconds, 1, 5e-4) << level.name;
        // The list runs from the hardest level down, the text the other way. Each level must end
        // where the harder one before it begins, without a gap.
        EXPECT_EQ(levels->levels()[i + 1].to, level.from) << level.name;
    }
    const std::string text = levels->levelsText();
    EXPECT_TRUE(text.starts_with("\033HLevel\tDescription\tPower\tPercent\tDuration\n")) << text;
    EXPECT_NE(text.find("\033N5\tFRC/FTP\t257 to 386\u2009W\t\t25:30 to 2:12\n"), std::string::npos) << text;
    EXPECT_TRUE(text.ends_with("\033A7\tPmax\t933\u2009W or more\t\t0:11 or less")) << text;
}

TEST(TrainingLevels, ModelBasedLevelsAreBuiltOnceADay)
{
    LeveledAthlete athlete;
    build("vantreloptimized", athlete);
    build("ilevels", athlete);
    // Ninety days with the day itself included, hence 89 back. The second key asks for the same
    // period and adds no evaluation.
    const std::string period = formatStringLocale("meanmax(bikepower) %u 90 2", someDay.dayNumber() - 89);
    EXPECT_EQ(athlete.evaluations, std::vector { period });

    // Other rides behind another day's levels leave these alone.
    const auto otherDay = createTrainingLevelCalculator("vantreloptimized");
    athlete.stamp = 2;
    otherDay->buildLevels(athlete, someDay + 1);
    athlete.stamp = 1;
    build("vantreloptimized", athlete);
    EXPECT_EQ(athlete.evaluations.size(), 2u);
    // Drops the other day's entry, so that a size of two below means exactly one new evaluation.
    athlete.evaluations.pop_back();

    athlete.stamp = 2;
    // Too short for a fit, which leaves no levels and an empty text rather than a bare header.
    athlete.longestEffort = 2000;
    const auto levels = build("vantreloptimized", athlete);
    EXPECT_EQ(athlete.evaluations.size(), 2u);
    EXPECT_TRUE(levels->levels().empty());
    EXPECT_EQ(levels->levelsText(), "");

    // What a build that was given up has found is no answer for the next one.
    athlete.stamp = 3;
    athlete.longestEffort = 7200;
    PKThread thread;
    // The quit is requested before the build starts, so this build ends without levels, and the
    // next one has to evaluate again to get its nine.
    thread.requestQuit();
    levels->buildLevels(athlete, someDay, &thread);
    EXPECT_TRUE(levels->levels().empty());
    levels->buildLevels(athlete, someDay);
    EXPECT_EQ(levels->levels().size(), 9u);
}

TEST(TrainingLevels, KeysAreExact)
{
    for (std::string_view key : { "", "VantrelClassic", "hidezones" })
        EXPECT_FALSE(createTrainingLevelCalculator(key)) << key;
    LeveledAthlete athlete;
    EXPECT_EQ(build("ctspower", athlete)->levelsText(), "");
}
