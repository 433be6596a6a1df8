/*
 * Holds the table of builtin functions to its word: what a row declares about its name, arity,
 * example, units and needs is compared with what evaluation does. The fixture fills a parser with
 * series and links a workout to an athlete, so that calls can be tried on both kinds of document.
 * The tests walk allBuiltins(), so a new row is covered as soon as it is added. Calls are made
 * from a row's example or put together by callText().
 */
#include "core/text/text.h"
#include "expression/builtins.h"
#include "expression/documents.h"

#include <gmock/gmock.h>

namespace {
// What examples and expressions name: a ride with an hour of samples, and a season of workouts.
class BuiltinTable : public testing::Test {
protected:
    BuiltinTable()
    {
        std::vector<double> seconds;
        std::vector<double> watts;
        std::vector<double> kilometres;
        std::vector<double> beats;
        // Power alternates between 200 and 280 W in blocks of 500 seconds, with 0 to 6 W on top:
        // second 500 has 280 + 3 = 283. Distance grows by 0.01 km a second, which agrees with the
        // constant speed of 36 km/h given below. The count of 4000 also has to match the duration
        // and the workout's own length.
        for (int i = 1; i <= 4000; ++i) {
            seconds.push_back(i);
            watts.push_back(200 + i / 500 % 2 * 80 + i % 7);
            kilometres.push_back(i * 0.01);
            beats.push_back(130 + i % 20);
        }
        for (const char* name : { "power", "bikepower" })
            parser.give(name, watts, "WATTS", seconds);
        parser.give("heartrate", beats, "BPM", seconds);
        parser.give("elapsedtime", seconds, "HHMMSS", seconds);
        parser.give("elapseddistance", kilometres, "KM", seconds);
        parser.give("speed", std::vector<double>(4000, 36), "KPH", seconds);
        std::vector<double> days;
        // One value a day, at noon, from 1 January 2018 (day 42734) on. The half day makes sure
        // that functions cope with dates that carry a time.
        for (int i = 0; i < 100; ++i)
            days.push_back(42734.5 + i);
        parser.give("tss", std::vector<double>(100, 80), "TSS", days, "DATE");
        parser.give("ctlconstant", { 42 });
        parser.give("weight", { 70 }, "KG");
        parser.give("duration", { 4000 }, "HHMMSS");
        athlete.addChildDocument(workout);
    }
    // Members are destroyed in reverse order, the workout before the athlete, so the link has to
    // be cut here while both still exist.
    ~BuiltinTable() override { athlete.removeChildDocument(workout); }

    // The parser gets a bare pointer to the range, so the local variable keeps the range alive
    // until evaluation is over.
    PKExpressionValue evaluate(const std::string& text, PKDocumentBase* document)
    {
        const auto range = document->findRange("all");
        return parser.evaluate(text, document, range.get());
    }

    OpenHome home;
    SeriesParser parser;
    // Takes the parser by reference and so has to be declared after it.
    TestSubParsers subParsers { parser };
    SeasonAthlete athlete;
    SeasonWorkout workout { 4000 };
};

// Joins the arguments with commas and tells the last one by its address. An empty string stands
// for an omitted argument: "3" and "" for a function named if give if(3,), while a single empty
// one gives abs({}).
std::string callText(const Builtin& row, const std::vector<std::string>& arguments)
{
    std::string text(row.name);
    text += '(';
    for (const std::string& argument : arguments)
        text += argument + (&argument == &arguments.back() ? "" : ",");
    // A lone omitted argument would be none at all.
    return arguments == std::vector<std::string> { "" } ? text + "{})" : text + ")";
}
} // namespace

// Stored charts and metrics call these, so none may go or change its number of arguments.
TEST(BuiltinNames, AreThoseThatChartsUse)
{
    // The position in this array is the number of arguments less one. A name stands in several
    // lists if it can be called in several ways, as date can with one or three.
    const std::string_view namesByArity[] = {
        "abs acos acosh asin asinh atan atanh avg ceil cos cosh cot count csc cumsum date day dayofweek "
        "deg2grad deg2rad delta displayname dmax dmaxe english fibertype filename findintervals floor frac "
        "frc frccurve frce from ftp ftpcurve ftpe grad2deg hastag isvalid length levelcount ln log10 max "
        "meanmax meanmaxgaps metric min month monthval noinvalid nozero pdcurve pdprofile phenotype pmax "
        "pmaxe pstddev pvariance rad2deg recordingrate rev round s se sec sign sin sinh slr slrb slrm slrrsq "
        "sort sortd sortx sortxd sqrt startofmonth startofweek startofyear stddev string sum sumsqr tan tanh "
        "targetname tau1 tau1e tau2 tau2e to trunc tte unique variance vo2max week weekval xx year yearval "
        "yx",
        "add atan2 avg bin count cross divide ewma fibertype first formatdate frc ftp gaussian greatest has "
        "if isef last least levelfrom levelname levelto li limit log logicaland logicalor max meanmax "
        "meanmaxfrom meanmaxgaps meanmaxto min multiply pdcurve pmax power range resample round shift "
        "subtract sum targetduration targetpower tl tte vo2max",
        "date filter if levelfrom levelto range",
    };
    std::set<std::string> expected;
    for (unsigned arity = 1; arity <= 3; ++arity)
        for (const std::string& name : splitString(namesByArity[arity - 1], ' '))
            expected.insert(formatString("%s/%u", name, arity));
    std::set<std::string> found;
    // insert() reports false in its second member for a pair of name and arity already seen, which
    // catches duplicate rows.
    for (const Builtin* row : allBuiltins())
        EXPECT_TRUE(found.insert(formatString("%s/%u", row->name, row->handler.arity)).second)
            << row->name << " is there twice";
    // A superset is enough: new functions may come without being listed here, but a listed one may
    // not vanish.
    EXPECT_THAT(found, testing::IsSupersetOf(expected));
}

TEST_F(BuiltinTable, EveryExampleWorks)
{
    // Some functions make sense only in a workout and others only for an athlete, so an example
    // passes if it works in either. The messages of both attempts are kept for the report.
    for (const Builtin* row : allBuiltins()) {
        std::string errors;
        bool works = false;
        for (PKDocumentBase* document :
            { static_cast<PKDocumentBase*>(&workout), static_cast<PKDocumentBase*>(&athlete) }) {
            const auto value = evaluate(std::string(row->example), document);
            works = works || (value && !parser.hasFailed());
            errors += "\n" + parser.errorText();
        }
        EXPECT_TRUE(works) << row->example << errors;
    }
}

// Editors and axes ask for units before there are numbers, and must get the same.
TEST_F(BuiltinTable, UnitsAreTheSameWithAndWithoutValues)
{
    // One argument of each sort: omitted, number, text, missing, workout series, daily series and
    // date. Three arguments make 7 * 7 * 7 = 343 calls, each run in two documents, so another kind
    // costs noticeable time.
    const std::vector<std::string> kinds = { "", "3", "\"text\"", "na", "power", "tss", "2018-04-27" };
    for (const Builtin* row : allBuiltins()) {
        size_t combinations = 1;
        for (unsigned i = 0; i < row->handler.arity; ++i)
            combinations *= kinds.size();
        for (size_t combination = 0; combination < combinations; ++combination) {
            std::vector<std::string> arguments;
            // Reads the combination as a number in base 7, lowest digit first. With two arguments,
            // 9 gives digit 2, the text, and then digit 1, the number 3.
            for (size_t rest = combination; arguments.size() < row->handler.arity; rest /= kinds.size())
                arguments.push_back(kinds[rest % kinds.size()]);
            const std::string text = callText(*row, arguments);
            for (PKDocumentBase* document :
                { static_cast<PKDocumentBase*>(&workout), static_cast<PKDocumentBase*>(&athlete) }) {
                const auto value = evaluate(text, document);
                const std::string units = value ? unitsText(*value) : std::string();
                // Calls that fail or give no units have nothing to compare; many combinations are
                // nonsense on purpose.
                if (parser.hasFailed() || units.empty())
                    continue;
                const auto range = document->findRange("all");
                const auto unitsOnly = parser.evaluateUnits(text, document, range.get());
                if (row->name != "findintervals") {
                    EXPECT_EQ(unitsOnly ? unitsText(*unitsOnly) : parser.errorText(), units) << text;
                }
                // A row marked argumentUnits promises the units of its first argument, so it must
                // take at least one. Any other mark but derivedUnits is itself the key of the
                // resulting units.
                if (row->units == argumentUnits) {
                    const auto first
                        = parser.evaluateUnits(arguments[0].empty() ? "{}" : arguments[0], document, nullptr);
                    EXPECT_EQ(unitsText(*first), units) << text;
                } else if (row->units != derivedUnits) {
                    EXPECT_EQ(row->units, units) << text;
                }
            }
        }
    }
}

// Whatever a row does not tell would outlive its change in the results that are kept.
TEST_F(BuiltinTable, WhatAFunctionNeedsBesideItsArgumentsStandsInItsRow)
{
    bool hasAskedOthers = false;
    // The capture copies the old factory before the assignment replaces it; reading the hook
    // inside the lambda would make it call itself. A request for an athlete parser is taken as the
    // sign that a function looks at other workouts.
    expressionHooks().makeAthleteParser = [&, make = expressionHooks().makeAthleteParser](PKThread* thread) {
        hasAskedOthers = true;
        return make(thread);
    };
    // A call without a value is answered with one missing number, so that results can be compared
    // whether or not the call succeeds.
    const auto answer = [&](const std::string& text) {
        const auto value = evaluate(text, &workout);
        return value ? std::pair(numbers(value), texts(value))
                     : std::pair(std::vector { miss }, texts(value));
    };
    BuiltinNeeds found;
    for (const Builtin* row : allBuiltins()) {
        std::vector<std::string> calls { std::string(row->example) };
        if (row->handler.arity == 1)
            calls.push_back(callText(*row, { "3" }));
        for (const std::string& text : calls) {
            hasAskedOthers = false;
            const auto before = answer(text);
            // Gender is put back before the setting is changed, so a difference from the first
            // answer has just one cause.
            athlete.athleteGender = "female";
            const bool needsGender = answer(text) != before;
            athlete.athleteGender = "male";
            athlete.settings["sftp"] = 200;
            const bool needsSettings = answer(text) != before;
            athlete.settings["sftp"] = 250;
            // The check goes one way: a need that shows must be declared, but a row may declare
            // one that these calls do not bring out.
            EXPECT_TRUE(row->needs.gender || !needsGender) << text;
            EXPECT_TRUE(row->needs.settings || !needsSettings) << text;
            EXPECT_TRUE(row->needs.otherWorkouts || !hasAskedOthers) << text;
            found.add({ .settings = needsSettings, .gender = needsGender, .otherWorkouts = hasAskedOthers });
        }
    }
    // Without these the loop would also pass if the changes above had no effect on anything.
    EXPECT_TRUE(found.settings);
    EXPECT_TRUE(found.gender);
    EXPECT_TRUE(found.otherWorkouts);
    // Names are found whatever their case, and only where a parenthesis follows. The arity decides
    // the row: pdcurve with a gender given needs none from the athlete. Commas inside nested
    // brackets do not count, so the third text calls pdcurve with one argument.
    const std::pair<const char*, bool> calls[] = {
        { "max(power * PDCurve(\"good\"))", true },
        { "max(power * pdcurve(\"good\", \"male\"))", false },
        { "pdcurve(max({1, 2}, (3, 4)))", true },
        { "pdcurve * max(power)", false },
    };
    for (const auto& [text, needsGender] : calls)
        EXPECT_EQ(needsOfCallsIn(text).gender, needsGender) << text;
}
