/*
 * Plays edits of a chart's series through its dialog and compares the units the series end up
 * with. A row of a table holds steps and the units expected after them: unitsAfter adds the chart,
 * opens the dialog, hands the steps to take one by one and reads the units before it closes. The
 * third test draws its steps at random instead and checks a rule after each of them, so it calls
 * take itself.
 */
#include "chartlibrary/config/ConfigDialogTest.h"
#include "chartlibrary/config/series/checkExpression.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "support/soakRounds.h"

#include <random>

namespace {

// She makes charts of several series. A step is the expression of a new series, or something about one that
// is there: "0 := np" another expression, "0 Y W" and "0 X km" units that she chooses, "0 gone" that she
// deletes it. "REOPEN" closes the dialog and opens it again, "report" and "chart" change the type.
struct SeriesTogether : ConfigDialogTest {
    // The order of the branches decides what a step is: the words come first, then a digit with a
    // blank after it names a series. "250" and "100 + 50" start with a digit too, but their second
    // character is no blank, so they become new series. One character is read as the number, which
    // limits edits to series 0 to 9.
    void take(const std::string& step)
    {
        // substr throws if it starts beyond the end, so a step of one character has to give an
        // empty rest.
        const std::string rest = step.substr(std::min<size_t>(2, step.size()));
        if (step == "REOPEN") {
            close();
            configure();
        } else if (step == "report" || step == "chart") {
            select("chartmain");
            choose("type", step);
        } else if (!std::isdigit(step[0]) || step[1] != ' ') {
            clickBelowList("gridadd");
            put("expr", step.c_str());
        } else {
            select(std::string("series") + step[0]);
            if (rest == "gone")
                clickBelowList("griddelete");
            else if (rest.starts_with(":= "))
                put("expr", &rest[3]);
            else
                put(rest[0] == 'Y' ? "unitsy" : "unitsx", &rest[std::min<size_t>(2, rest.size())]);
        }
    }
    // The units of every series on both axes
    std::string unitsAfter(const std::vector<std::string>& steps, std::unique_ptr<PKGraphConfig> chart)
    {
        addChart("Own", *chart);
        configure();
        for (const std::string& step : steps)
            take(step);
        std::string units;
        for (const PKDataSeriesConfig& series : graph().series)
            units += (units.empty() ? "" : ", ") + series.unitsX() + ' ' + series.unitsY();
        close();
        return units;
    }
};

struct Case {
    std::vector<std::string> steps;
    const char* units;
};

} // namespace

TEST_F(SeriesTogether, APlainNumberLiesOnTheAxisOfTheOthers)
{
    // With power and heartrate over the same x there are two units to join, so 250 gets NONE; once
    // "1 gone" takes heartrate away, it moves to WATTS. A number that already lies on WATTS keeps
    // them when heartrate comes later.
    const Case ofRide[] = {
        { { "power", "250" }, "HHMMSS WATTS, HHMMSS WATTS" },
        { { "250", "power" }, "HHMMSS WATTS, HHMMSS WATTS" },
        { { "250", "power", "300", "sftp" }, "HHMMSS WATTS, HHMMSS WATTS, HHMMSS WATTS, HHMMSS WATTS" },
        { { "power", "heartrate", "250" }, "HHMMSS WATTS, HHMMSS BPM, HHMMSS NONE" },
        { { "power", "heartrate", "250", "1 gone" }, "HHMMSS WATTS, HHMMSS WATTS" },
        { { "power", "250", "0 gone", "heartrate" }, "HHMMSS BPM, HHMMSS BPM" },
        { { "power", "250", "0 := hear", "0 := heartrate" }, "HHMMSS BPM, HHMMSS BPM" },
        { { "power", "250", "heartrate" }, "HHMMSS WATTS, HHMMSS WATTS, HHMMSS BPM" },
        { { "power", "250", "1 := if" }, "HHMMSS WATTS, HHMMSS NONE" },
        { { "power", "meanmax(heartrate)", "150" }, "HHMMSS WATTS, HMSSHORT BPM, HMSSHORT BPM" },
        { { "power", "250", "0 := (elapseddistance, power)" }, "KM WATTS, KM WATTS" },
        { { "power", "250", "0 Y bpm" }, "HHMMSS BPM, HHMMSS BPM" },
        { { "report", "power", "250", "chart" }, "HHMMSS WATTS, HHMMSS WATTS" },
        { { "power", "250", "report" }, "HHMMSS WATTS, HHMMSS NONE" },
        // Her choice
        { { "heartrate", "250", "1 Y W", "0 := cadence", "1 := 260" }, "HHMMSS RPM, HHMMSS WATTS" },
        { { "heartrate", "250", "1 Y W", "REOPEN", "1 := 260" }, "HHMMSS BPM, HHMMSS WATTS" },
        { { "250", "0 Y W", "heartrate" }, "HHMMSS WATTS, HHMMSS BPM" },
    };
    const Case ofAthlete[] = {
        { { "tss", "100" }, "DATE TSS, DATE TSS" },
        { { "tss", "sum(hastag(\"race\"), \"month\")" }, "DATE TSS, DATE NONE" },
        { { "tss", "sum(hastag(\"race\"))" }, "DATE TSS, DATE NONE" },
    };
    for (const auto& [steps, units] : ofRide)
        EXPECT_EQ(unitsAfter(steps, std::make_unique<PKWorkoutGraphConfig>()), units)
            << testing::PrintToString(steps);
    root.showAthlete(*ann);
    for (const auto& [steps, units] : ofAthlete)
        EXPECT_EQ(unitsAfter(steps, std::make_unique<PKAthleteGraphConfig>()), units)
            << testing::PrintToString(steps);
}

TEST_F(SeriesTogether, AnOldNumberStaysWhereItIsUntilSheChangesIt)
{
    // The chart is given 250 with NONE as series 1. Edits of series 0 leave that as it is, even
    // though there are WATTS to join; an edit of the number itself moves it there.
    const Case cases[] = {
        { { "0 := power / 2" }, "HHMMSS WATTS, HHMMSS NONE" },
        { { "0 := pow", "0 := power / 2" }, "HHMMSS WATTS, HHMMSS NONE" },
        { { "1 := 260" }, "HHMMSS WATTS, HHMMSS WATTS" },
    };
    for (const auto& [steps, units] : cases) {
        auto chart = std::make_unique<PKWorkoutGraphConfig>(powerChart());
        addSeries(*chart, "250", "HHMMSS", "NONE");
        EXPECT_EQ(unitsAfter(steps, std::move(chart)), units) << testing::PrintToString(steps);
    }
}

TEST_F(SeriesTogether, NoOrderOfEditsPartsANumberFromTheOthers)
{
    constexpr const char* expressions[] = { "power", "sftp", "heartrate", "meanmax(power)",
        "(elapseddistance, power)", "if", "250", "100 + 50", "pow" };
    // A fixed seed makes a failure come again with the same steps.
    std::mt19937 random(65);
    const auto oneOf = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
    for (int round = 0; round < soakRounds(12); ++round) {
        addChart("Own", PKWorkoutGraphConfig());
        configure();
        std::string done;
        for (int count = 0; count < 10; ++count) {
            std::string step = oneOf(expressions);
            // Changing and deleting wait for a second series, so a chart that has one keeps at
            // least one. Ten steps add at most ten series, so the last character of a name is the
            // whole number that take needs.
            if (const auto& series = graph().series; series.size() > 1 && random() % 3) {
                const char number = oneOf(series).name().back();
                step
                    = random() % 4 ? formatString("%c := %s", number, step) : formatString("%c gone", number);
            } else if (random() % 8 == 0)
                step = "REOPEN";
            take(step);
            done += " > " + step;
            for (const PKDataSeriesConfig& series : graph().series) {
                const auto check = checkExpression(series.expression, root->document());
                if (!check->error.empty())
                    continue;
                // An expression with units of its own must lie on these. One without them looks at
                // the series over the same x whose expressions bring units: a single unit among
                // them binds it, none or several leave it free. For 250 beside power that is
                // WATTS; with heartrate added there are two and nothing is demanded.
                std::set<std::string> fitting { check->units.y };
                if (check->units.y.empty()) {
                    fitting.clear();
                    for (const PKDataSeriesConfig& other : graph().series)
                        if (other.unitsX() == series.unitsX()
                            && !checkExpression(other.expression, root->document())->units.y.empty())
                            fitting.insert(other.unitsY());
                }
                EXPECT_TRUE(fitting.size() != 1 || fitting.contains(series.unitsY()))
                    << series.expression << " in " << series.unitsY() << done;
            }
        }
        close();
    }
}

TEST_F(SeriesTogether, OneValueStaysInTheTableOfTheColumnBesideIt)
{
    // A single value takes the x of the column beside it: NONE next to max(power), HHMMSS next to
    // power. Units chosen with "1 X km" outlast a new expression and REOPEN.
    const Case cases[] = {
        { { "max(power)", "heartrate", "1 := max(heartrate)" }, "NONE WATTS, NONE BPM" },
        { { "max(power)", "max(heartrate)", "0 := power", "0 := avg(power)" }, "NONE WATTS, NONE BPM" },
        { { "power", "max(heartrate)", "200" }, "HHMMSS WATTS, HHMMSS BPM, HHMMSS NONE" },
        { { "heartrate", "0 := max(heartrate)" }, "HHMMSS BPM" },
        { { "max(power)", "heartrate", "1 X km", "1 := max(heartrate)" }, "NONE WATTS, KM BPM" },
        { { "max(power)", "max(heartrate)", "1 X km", "REOPEN", "1 := min(heartrate)" },
            "NONE WATTS, KM BPM" },
    };
    for (const auto& [steps, units] : cases) {
        auto table = std::make_unique<PKWorkoutGraphConfig>();
        table->type = GraphType::Report;
        EXPECT_EQ(unitsAfter(steps, std::move(table)), units) << testing::PrintToString(steps);
    }
}
