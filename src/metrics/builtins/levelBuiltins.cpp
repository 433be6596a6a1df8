/*
 * Tells where the levels of a training scheme begin and end, what they are called and how many
 * there are. Bounds are read in boundsOnDates, which builds the levels for a day first; a
 * LevelBound tells it which end to read. boundsInRange takes the days from the workout or the
 * parser's range, boundsOnGivenDates from an argument. levelname and levelcount ask the scheme
 * without building levels. Expressions count levels from 0 for the lowest while schemes store the
 * highest first, so an index is count - 1 - number.
 */
#include "core/documents/PKRangeItemBase.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "expression/builtins.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "expression/unlessQuitting.h"
#include "metrics/builtins/levelArguments.h"

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;
using Scheme = PKTrainingLevelCalculatorBase;

// One end of a level, and how the error texts of its built-in spell it.
struct LevelBound {
    // A pointer to member, so that one code path reads either from or to and serves both
    // built-ins.
    double PKTrainingLevel::*value;
    std::string_view name;
    std::string_view nameWithoutScheme;
};
constexpr LevelBound lowerBound { &PKTrainingLevel::from, "levelfrom", "levelfrom" };
constexpr LevelBound upperBound { &PKTrainingLevel::to, "levelto", "levelTo" };

Value boundsValue(const P& parser, const Scheme& scheme, PKVector bounds, PKVector dates)
{
    Value value = makeValue(std::move(bounds), scheme.units(parser.athleteDocument()).key());
    if (!parser.workoutDocument()) {
        value->addVector("x", std::move(dates));
        value->addVector("unitsx", unitsVector(UnitsKey::date));
    }
    return value;
}

// The bound of each of these levels on each of these dates; missing where there is no such level or date.
Value boundsOnDates(P& parser, const LevelBound& bound, Scheme& scheme, const std::vector<double>& levels,
    const std::vector<double>& dates)
{
    std::vector<double> bounds;
    std::vector<double> positions;
    // The day for which the scheme's levels were last built. Equal days in a row build once, but a
    // day that returns after another is built again. Starting as missing makes the first valid day
    // build.
    double builtDay = missingValue;
    for (double date : dates) {
        const double day = floorKeepMissing(date);
        // Guards the cast below: only a day in this range becomes an unsigned number and a PKDate.
        // Any other date still gets its rows, with missing bounds.
        const bool isDay = day >= 0 && day <= lastDayNumber;
        if (isDay && day != builtDay) {
            scheme.buildLevels(*parser.athleteDocument(), PKDate(uint32_t(day)), parser.thread());
            if (parser.shouldQuit())
                return nullptr;
            builtDay = day;
        }
        for (double number : levels) {
            const size_t level = roundToUnsigned(number);
            // Zero for a date that is no valid day, so level < count fails and no level of an
            // earlier day is read.
            const size_t count = isDay ? scheme.levels().size() : 0;
            // With seven levels, number 0 reads index 6 and number 6 reads index 0. The date is
            // stored once for each level, so two levels on three dates give six rows, date by
            // date.
            bounds.push_back(level < count ? scheme.levels()[count - 1 - level].*bound.value : missingValue);
            positions.push_back(date);
        }
    }
    return boundsValue(parser, scheme, PKVector(std::move(bounds)), PKVector(std::move(positions)));
}

Value boundsInRange(
    P& parser, const LevelBound& bound, const PKDataFrame& schemeKey, const PKDataFrame& levels)
{
    const PKVector* key = schemeKey.findVector("y");
    const PKVector* numbers = levels.findVector("y");
    if (!key || !key->isText() || !numbers)
        return parser.fail("Unrecognized argument to %s", bound.nameWithoutScheme);
    const auto scheme = trainingLevelScheme(schemeKey);
    if (!scheme)
        return parser.fail(
            "Unknown training level name \"%s\".", toLowerCase(singleText(schemeKey).value_or("")));
    // Units need a known scheme, but neither an athlete document nor numeric levels, so this comes
    // before those checks.
    if (parser.unitsOnly())
        return boundsValue(parser, *scheme, {}, {});
    if (!numbers->isNumeric())
        return parser.fail("Unrecognized argument to %s", bound.name);
    if (!parser.athleteDocument())
        return parser.fail("Internal error document.");
    if (const PKWorkoutDocumentBase* workout = parser.workoutDocument())
        return boundsOnDates(
            parser, bound, *scheme, numbers->values(), { workout->startDateTime().fractionalDayNumber() });

    const PKRangeItemBase* range = parser.rangeItem();
    if (!range)
        return parser.fail("Internal error: Missing range.");
    const double first = std::floor(range->start());
    // A start of 100.5 and a length of 2 give 100 and 103, so the loop visits days 100, 101 and
    // 102: a day touched in part counts whole.
    const double end = std::ceil(range->start() + range->length());
    // end is exclusive, hence the + 1. The negation also refuses a range that is not a number.
    if (!(first >= 0 && end <= lastDayNumber + 1))
        return parser.fail("The days must lie between 1901 and 2099.");
    std::vector<double> days;
    // Only a single level that the scheme has gives a curve over the days. A list of levels, or a
    // number past the last one, leaves days empty, and the result has no points.
    if (numbers->count() == 1 && roundToUnsigned(numbers->valueAt(0)) < scheme->levelCount())
        for (double day = first; day < end; ++day)
            days.push_back(day);
    return boundsOnDates(parser, bound, *scheme, numbers->values(), days);
}

Value boundsOnGivenDates(P& parser, const LevelBound& bound, const PKDataFrame& schemeKey,
    const PKDataFrame& levels, const PKDataFrame& dates)
{
    if (!parser.athleteDocument())
        return parser.fail("Internal error document.");
    const auto scheme = trainingLevelScheme(schemeKey);
    if (!scheme)
        return parser.fail("Unknown training levels.");
    if (parser.unitsOnly())
        return boundsValue(parser, *scheme, {}, {});
    const PKVector* numbers = levels.findVector("y");
    const PKVector* days = dates.findVector("y");
    // One of the two must be a single value, so the result is as long as the other: six levels on
    // one date give six bounds, one level on 30 dates gives 30.
    if (!numbers || !numbers->isNumeric() || !days || !days->isNumeric()
        || (numbers->count() != 1 && days->count() != 1))
        return parser.fail("Unrecognized argument to %s", bound.name);
    return boundsOnDates(parser, bound, *scheme, numbers->values(), days->values());
}

constexpr Builtin levelTable[] = {
    { "bin", two(&P::bin), derivedUnits,
        "How long a series stays in each bin: bins of one width, between edges, or training levels",
        "bin(power, \"vantrelclassic\")", { .settings = true } },
    { "levelcount", one(&P::levelcount), UnitsKey::none, "The number of levels of a scheme",
        "levelcount(\"vantrelclassic\")" },
    { "levelfrom", two(&P::levelfrom), derivedUnits,
        "Where a training level begins, on every day; 0 is the lowest level",
        "levelfrom(\"vantrelclassic\", 3)", { .settings = true } },
    { "levelfrom", three(&P::levelfrom), derivedUnits, "Where training levels begin on the given dates",
        "levelfrom(\"vantrelclassic\", {0:5}, 2018-04-27)", { .settings = true, .otherDays = true } },
    { "levelname", two(&P::levelname), UnitsKey::none, "Names of training levels; 0 is the lowest level",
        "levelname(\"vantrelclassic\", {0:5})" },
    { "levelto", two(&P::levelto), derivedUnits,
        "Where a training level ends, on every day; 0 is the lowest level", "levelto(\"vantrelclassic\", 3)",
        { .settings = true } },
    { "levelto", three(&P::levelto), derivedUnits, "Where training levels end on the given dates",
        "levelto(\"vantrelclassic\", {0:5}, 2018-04-27)", { .settings = true, .otherDays = true } },
};
} // namespace
constinit const std::span<const Builtin> levelBuiltins = levelTable;

// Does not call buildLevels; a caller has to do so before it reads levels() or uses findLevel.
std::unique_ptr<PKTrainingLevelCalculatorBase> trainingLevelScheme(const PKDataFrame& key)
{
    return createTrainingLevelCalculator(toLowerCase(singleText(key).value_or("")));
}

PKExpressionValue PKExpressionParser::levelfrom(const PKDataFrame& scheme, const PKDataFrame& levels)
{
    return boundsInRange(*this, lowerBound, scheme, levels);
}

PKExpressionValue PKExpressionParser::levelto(const PKDataFrame& scheme, const PKDataFrame& levels)
{
    return boundsInRange(*this, upperBound, scheme, levels);
}

PKExpressionValue PKExpressionParser::levelfrom(
    const PKDataFrame& scheme, const PKDataFrame& levels, const PKDataFrame& dates)
{
    return boundsOnGivenDates(*this, lowerBound, scheme, levels, dates);
}

PKExpressionValue PKExpressionParser::levelto(
    const PKDataFrame& scheme, const PKDataFrame& levels, const PKDataFrame& dates)
{
    return boundsOnGivenDates(*this, upperBound, scheme, levels, dates);
}

// Names are the same for everybody, so no level is built: the series editor asks at every keystroke.
PKExpressionValue PKExpressionParser::levelname(const PKDataFrame& schemeKey, const PKDataFrame& levels)
{
    const PKVector* key = schemeKey.findVector("y");
    const PKVector* numbers = levels.findVector("y");
    // While only units are asked for, an argument without values need not be numeric yet, so an
    // empty one passes.
    const bool isKnownLater = _unitsOnly && numbers && numbers->isEmpty();
    if (!key || !key->isText() || !numbers || !(numbers->isNumeric() || isKnownLater))
        return fail("Unrecognized argument to levelname");
    if (!athleteDocument())
        return fail("Internal error document.");
    const auto scheme = trainingLevelScheme(schemeKey);
    if (!scheme)
        return fail("Unknown training levels.");
    std::vector<std::string> names;
    names.reserve(numbers->count());
    double characters = 0;
    for (double number : valuesUnlessQuitting(*this, *numbers)) {
        names.emplace_back(scheme->levelDescription(scheme->levelCount() - 1 - roundToUnsigned(number)));
        // characters is the total so far, so a list that is too long stops as soon as allowsTexts
        // refuses it, not after all names are made.
        if (shouldQuit() || !allowsTexts(numbers->count(), characters += double(names.back().size())))
            return nullptr;
    }
    return makeValue(PKVector(std::move(names)));
}

PKExpressionValue PKExpressionParser::levelcount(const PKDataFrame& schemeKeys)
{
    if (_unitsOnly)
        return makeValue();
    auto result = std::make_unique<PKDataFrame>();
    result->addVector("unitsy", unitsVector(UnitsKey::none));
    // An argument that is not text does not fail here: the result then has units but no y.
    const PKVector* keys = schemeKeys.findVector("y");
    if (keys && keys->isText()) {
        std::vector<double> counts;
        for (const std::string& key : keys->texts()) {
            // Created directly, since trainingLevelScheme reads a single text and this is a list.
            // An unknown key keeps its place with a missing count.
            const auto scheme = createTrainingLevelCalculator(toLowerCase(key));
            counts.push_back(scheme ? scheme->levelCount() : missingValue);
        }
        result->addVector("y", PKVector(std::move(counts)));
    }
    return result;
}
