/*
 * Evaluates expressions given as text and compares value and unit with what is expected. The
 * fixture sets up an athlete and a measured ride with known numbers, and evaluate turns a result
 * into one short string, so that tables of cases can cover names, ranges, units and error texts.
 * Expected values follow from the samples in the constructor: 300 s at 100 W, then 300 s at 200 W,
 * at a speed of 30 km/h.
 */
#include "support.h"

#include "core/documents/PKRangeItemBase.h"
#include "core/objects/PKThread.h"
#include "workout/PKWorkoutExpressionParser.h"

namespace {

// Answers with fixed values, so that results can be written down: 7 for any constant but
// ctlconstant, and a missing value for any other series or day.
class Athlete : public DatedAthlete {
public:
    PKDate birthDate() const override { return { 1980, 5, 1 }; }
    double loadConstant(std::string_view name) const override
    {
        return name == AthleteSetting::ctlconstant ? 42 : 7;
    }
    double dailyValue(std::string_view name, const PKDate& day) const override
    {
        return name == AthleteSeries::tsb && day == PKDate(2018, 4, 27) ? -11.5 : missingValue;
    }
};

// Ten minutes on a bike, the second half at twice the power; the pulse is taken every five seconds.
class WorkoutExpressions : public testing::Test {
protected:
    WorkoutExpressions()
    {
        registerWorkoutExpressions();
        athlete.values["sftp"] = 250;
        athlete.addChildDocument(workout);
        workout.setStartDateTime({ 2018, 4, 27, 12, 0, 0 });
        workout.setSportType(Sport::roadBike);
        workout.setTitle("Hills");
        workout.setTags({ "Race", "Alps" });
        workout.setPlannedTotals({ .stress = 80 });
        std::vector<double> power(600, 100);
        std::fill(power.begin() + 300, power.end(), 200);
        // 120 rows of 5 s cover the same 600 s as the power. The pulse climbs by one with each
        // row, from 100 to 219, so a value tells which row it came from.
        std::vector<double> pulse(120);
        for (size_t row = 0; row < pulse.size(); ++row)
            pulse[row] = 100 + double(row);
        // The channel is stored as "@Core" and asked for as "@core", so the lookup has to ignore
        // case.
        EXPECT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, power },
            { Channel::speed, std::vector<double>(600, 30) }, { "@Core", std::vector<double>(600, 37) } })));
        EXPECT_TRUE(workout.addDataFrame(makeFrame({ { Channel::heartrate, pulse } }, 5)));
        workout.updateDocument(nullptr);
    }

    // The value, or its only element; an error text when there is none.
    std::string evaluate(std::string_view text, const PKRangeItemBase* range = nullptr)
    {
        // No range means the range of the whole workout. An error comes back as text, so it can
        // stand in a table like a value.
        PKWorkoutExpressionParser parser;
        const auto value
            = parser.evaluate(text, &workout, range ? range : workout.findRange(RangeId::all).get());
        if (!value)
            return parser.errorText();
        const PKVector* y = value->findVector("y");
        std::string result;
        // At most three elements are listed. An empty or absent vector leaves just a space and the
        // unit, as in " WATTS".
        for (uint32_t i = 0; y && i < std::min(y->count(), 3u); ++i) {
            const std::string number
                = isMissingValue(y->valueAt(i)) ? "--" : formatString("%g", y->valueAt(i));
            result += (i ? "," : "") + (y->isText() ? y->textAt(i) : number);
        }
        return result + ' ' + unitsText(*value);
    }

    Athlete athlete;
    PKWorkoutDocument workout;
};

TEST_F(WorkoutExpressions, AnswerEveryKindOfName)
{
    // Work is 300 * 100 + 300 * 200 = 90000 J, or 90 KJ. A pace of 2 is 60 / 30 minutes for a
    // kilometre. Dates count in days, so the ride of 600 s is shorter than 601/86400. Tags come
    // out in alphabetical order though Race was set first, and hastag ignores case but wants the
    // whole word.
    const std::pair<const char*, const char*> cases[] = {
        { "avg(power)", "150 WATTS" },
        { "count(power)", "600 NONE" },
        { "work", "90 KJ" },
        { "plannedtss", "80 TSS" },
        { "BikePower[0]", "100 WATTS" },
        { "runpower", " WATTS" }, // a ride is no run
        { "cadence", " RPM" }, // not recorded
        { "runsmoothness", " PERCENT" }, // no smoothness of a run
        { "pace[0]", "2 PACEKM" },
        { "@core[0]", "37 NONE" },
        { "@core := 5, @core", "5 NONE" },
        { "max(deltatime)", "1 HHMMSS" },
        { "sftp", "250 WATTS" },
        { "age", "37 YEARS" }, // her birthday is next week
        { "gender", "female NONE" },
        { "ctlconstant", "42 NONE" },
        { "tsb", "-11.5 TSSPERDAY" },
        { "title", "Hills NONE" },
        { "tags", "Alps,Race NONE" },
        { "hastag(\"race\")", "1 NONE" },
        { "hastag(\"raced\")", "0 NONE" },
        { "formatdate(date, \"yyyy-MM-dd\")", "2018-04-27 NONE" },
        { "enddate - begindate < 601/86400", "1 NONE" },
        { "pi > 3", "1 NONE" },
        { "bikenonsense", "Unknown symbol 'bikenonsense'." },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;
}

// docs/quirks.md says why.
TEST_F(WorkoutExpressions, StayAsStoredChartsKnowThem)
{
    // The date includes the time of noon, so it differs from the bare day until floor cuts that
    // off. The conditional average is half 2 * 2 and half 2, thus 3. The ten seconds are added to
    // the pace as a plain 10, thus 12.
    const std::pair<const char*, const char*> cases[] = {
        { "date = 2018-04-27", "0 NONE" },
        { "floor(date) = 2018-04-27", "1 NONE" },
        { "not sport = \"Run\"", "-- NONE" },
        { "speed[5]-speed[4]", "-- KPH" },
        { "avg(if(power > 100, pace, 2*pace))", "3 PACEKM" },
        { "pace[0] + 0:00:10", "12 NONE" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;
}

TEST_F(WorkoutExpressions, ReadSamplesAndMetricsOfTheirRange)
{
    // Starts at second 300 and lasts 300 s, so it has 200 W throughout and 200 * 300 = 60000 J.
    const PKWorkoutRangeItem half("Half", "half", PKWorkoutRangeItem::Kind::User, 300, 300);
    EXPECT_EQ(evaluate("avg(power)", &half), "200 WATTS");
    EXPECT_EQ(evaluate("work", &half), "60 KJ"); // nobody has measured it yet
    // The two lists are starts and ends taken in pairs, 0 to 300 and 300 to 600. They count from
    // the start of the workout and are not confined to the half passed in.
    EXPECT_EQ(evaluate("workoutrange({0,300}, {300,600}, avg(power))", &half), "100,200 WATTS");
    EXPECT_EQ(evaluate("ewma(power, 1)[0]", &half), "200 WATTS");
}

// In the pause of a minute nobody did anything.
TEST_F(WorkoutExpressions, AverageAPeakAsTheListOfRangesDoes)
{
    std::vector<double> power(400, 300);
    std::fill(power.begin() + 150, power.begin() + 210, missingValue);
    // Clearing the frames also drops the fixture's pulse, so heartrate comes from the new frame
    // and has the same gap as the power.
    workout.editFrames([&](PKDataFrameList& frames) {
        frames.clear();
        auto frame = makeFrame({ { Channel::power, power }, { Channel::heartrate, power } });
        EXPECT_TRUE(frames.addFrame(frame));
    });
    workout.updateDocument(nullptr);
    // A window of 300 s in 400 s starts at second 100 at the latest, so it contains the whole gap
    // from 150 to 210. Power counts those 60 s as zero: 240 * 300 / 300 = 240. The heart rate
    // leaves them out and stays at 300.
    const auto peak = workout.findRange("best_power_300");
    ASSERT_TRUE(peak);
    EXPECT_EQ(peak->metricValue("power:avg"), 240);
    const std::pair<const char*, const char*> cases[] = {
        { "avg(power)", "240 WATTS" },
        { "@p := bikepower, avg(@p)", "240 WATTS" },
        { "avg(heartrate)", "300 BPM" },
        { "avg(power[0:99])", "300 WATTS" },
        { "avg(nozero(power))", "300 WATTS" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text, peak.get()), expected) << text;
}

TEST_F(WorkoutExpressions, FindWhatLiesBeforeALap)
{
    // shift looks back past the start: samples 298, 299 and 300 give 100, 100, 200. delta finds a
    // sample before its first one too, so the differences of elapsed time add up to 100 and not
    // 99. An inner workoutrange is free of the outer one: its average of 150 is added to 100 and
    // to 200.
    const std::pair<const char*, const char*> cases[] = {
        { "workoutrange(300, 303, shift(power, 2))", "100,100,200 WATTS" },
        { "workoutrange(300, 303, delta(pace))", "0,0,0 PACEKM" },
        { "workoutrange(100.5, 200.5, sum(delta(elapsedtime)))", "100 HHMMSS" },
        { "workoutrange({0,300}, {300,600}, avg(power) + workoutrange(0, 600, avg(power)))",
            "250,350 WATTS" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;
}

TEST_F(WorkoutExpressions, ReadEachWorkoutAnew)
{
    PKWorkoutDocument other;
    ASSERT_TRUE(other.addDataFrame(makeFrame({ { Channel::power, { 70, 90 } } })));
    other.updateDocument(nullptr);
    // One parser serves both documents, so an average kept from the first would show as 150
    // instead of (70 + 90) / 2 = 80. The null range stands for the whole workout.
    PKWorkoutExpressionParser parser;
    for (const auto& [document, average] : { std::pair(&workout, 150), std::pair(&other, 80) }) {
        const auto value = parser.evaluate("avg(power)", document, nullptr);
        ASSERT_TRUE(value) << parser.errorText();
        EXPECT_EQ(singleNumber(*value), average);
    }
}

TEST_F(WorkoutExpressions, FollowTheFinerOfTwoRecordings)
{
    // The sixth second belongs to the second pulse.
    EXPECT_EQ(evaluate("(heartrate + 0*power)[4:6]"), "100,101,101 NONE");
    // The result has a row for each of the 600 power samples, not for the 120 pulses.
    EXPECT_EQ(evaluate("length(power/heartrate)"), "600 NONE");
}

TEST_F(WorkoutExpressions, KnowTheirUnitsWithoutSamples)
{
    PKWorkoutExpressionParser parser;
    // Units come without values: y is there but empty, and "unitsx" tells the unit of the other
    // axis, here a time.
    const auto units = parser.evaluateUnits("meanmax(bikepower)", &workout, nullptr);
    ASSERT_TRUE(units) << parser.errorText();
    EXPECT_EQ(unitsText(*units), UnitsKey::watts);
    EXPECT_EQ(unitsText(*units, "unitsx"), UnitsKey::hmsshort);
    EXPECT_TRUE(units->findVector("y")->isEmpty());
}

} // namespace

// The text of 400 bytes goes in as a link. Carried by each of 9999999 elements it would take about
// 4 GB, so an error is expected in place of a value.
TEST_F(WorkoutExpressions, LinksCountByTheirBytes)
{
    EXPECT_EQ(
        evaluate("range(1, 2, \"" + std::string(400, 'a') + "\") + {1:9999999}"), "The result is too large.");
}
