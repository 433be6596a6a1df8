/*
 * Reorders, moves, filters and accumulates the samples of a series, or exchanges its axes, for use
 * in expressions. Functions that change only the y values hand a lambda to transformSeries or
 * mapNumbers, while those that change the order, the number or the roles of the samples build a
 * new data frame. Arguments are never modified. When only units are asked for, the functions
 * answer empty channels with the right units, so each of them has to deal with that case before it
 * reads samples or leave it to a helper that does.
 */
#include "expression/builtins.h"

#include <algorithm>
#include <numeric>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// The samples from last to first. In front of them now lies the one that followed the last.
PKVector reversed(const PKVector& vector)
{
    // Filled from the back, so three samples give the rows 2, 1, 0.
    std::vector<uint32_t> rows(vector.count());
    std::iota(rows.rbegin(), rows.rend(), 0);
    PKVector result = vector.pick(rows);
    // For a window of three samples at offset 10, the result holds elements 12, 11, 10 of the
    // whole storage, and element 13 becomes the value before them.
    result.setPreviousValue(vector.wholeStorage().valueAt(vector.offset() + vector.count()));
    return result;
}

// The elements from a place on, which may lie outside; missing where there are none.
template <class Element>
std::vector<Element> elementsFrom(
    const std::vector<Element>& all, int64_t first, uint32_t count, const Element& missing)
{
    // Starting with missing values means that only places inside the source need copying. From {
    // 5, 6, 7 }, three elements from place -1 on are missing, 5, 6.
    std::vector<Element> result(count, missing);
    for (uint32_t i = 0; i < count; ++i)
        if (first + i >= 0 && first + i < int64_t(all.size()))
            result[i] = all[size_t(first + i)];
    return result;
}

// Moves the samples to later places, or to earlier ones if the amount is negative. A lap is a window on the
// whole ride, so samples from beside it move in.
PKVector shifted(const PKVector& vector, int amount)
{
    const PKVector whole = vector.wholeStorage();
    // The cast comes before the subtraction because the result is negative when the window moves
    // past the start of the ride.
    const int64_t first = int64_t(vector.offset()) - amount;
    if (vector.isText())
        return PKVector(elementsFrom(whole.texts(), first, vector.count(), std::string()));
    std::vector<double> numbers = whole.values();
    // One element is put in front, so every index now means the element before it in the whole
    // storage. Reading one more than needed from first on therefore yields the new previous value,
    // followed by the samples. With { 1, 2, 3, 4 }, a window on 2, 3 and an amount of 1, first is
    // 0 and the elements read are missing, 1, 2. The previous value of a window that starts later
    // isn't the one before the whole ride, so it can't be used here.
    numbers.insert(numbers.begin(), vector.offset() ? missingValue : vector.previousValue());
    numbers = elementsFrom(numbers, first, vector.count() + 1, missingValue);
    const double previous = numbers.front();
    numbers.erase(numbers.begin());
    return PKVector(std::move(numbers), previous);
}

enum class Direction { Up, Down };

Value sortSeries(P& parser, const PKDataFrame& series, std::string_view key, Direction direction)
{
    // A series without the key comes back as an unsorted copy; this is what sortx does when there
    // is no x.
    if (!parser.requireSeries(series))
        return nullptr;
    auto result = std::make_unique<PKDataFrame>(series);
    if (!series.findVector(key))
        return result;
    if (parser.unitsOnly()) {
        // Only y, x and the units channels are put back; other channels are dropped in this mode.
        result->clear();
        for (const auto& [name, vector] : series.channels())
            if (name == "y" || name == "x")
                result->addEmptyVector(name);
            else if (name.starts_with("units"))
                result->addVector(name, vector);
    } else if (direction == Direction::Up) {
        result->sortAscending(key);
    } else {
        result->sortDescending(key);
    }
    return result;
}

// A value whose "y" and "x" are channels of another one.
Value rearranged(P& parser, const PKDataFrame& series, std::string_view y, std::string_view x)
{
    // The order decides which error is reported when several channels are missing. Both axes are
    // required even for xx, which doesn't use the y it is given.
    const std::pair<std::string_view, std::string_view> needed[] = { { "y", "Missing y." },
        { "unitsy", "Missing y units." }, { "x", "Missing x." }, { "unitsx", "Missing x units." } };
    for (auto [channel, error] : needed)
        if (!series.findVector(channel))
            return parser.fail(error);
    auto result = std::make_unique<PKDataFrame>();
    for (auto [name, source] : { std::pair("y", y), std::pair("x", x) }) {
        // Units travel with their channel: for yx, the new y takes the old x together with unitsx.
        result->addVector(name, parser.unitsOnly() ? PKVector() : *series.findVector(source));
        result->addVector("units" + std::string(name), *series.findVector("units" + std::string(source)));
    }
    return result;
}

constexpr Builtin seriesTable[] = {
    { "cumsum", one(&P::cumsum), argumentUnits, "The sum of all values so far", "cumsum(tss)" },
    { "nozero", one(&P::nozero), argumentUnits, "The series with zeros as missing values",
        "avg(nozero(power))" },
    { "noinvalid", one(&P::noinvalid), argumentUnits, "The series without its missing values",
        "noinvalid(power)" },
    { "isvalid", one(&P::isvalid), UnitsKey::none, "1 where there is a value, 0 where it is missing",
        "isvalid(power)" },
    { "rev", one(&P::rev), argumentUnits, "The series from its end to its start", "rev(power)" },
    { "shift", two(&P::shift), argumentUnits, "The values that many samples later; earlier when negative",
        "power - shift(power, 1)" },
    { "sort", one(&P::sort), argumentUnits, "Ordered by value, the least first", "sort(power)" },
    { "sortd", one(&P::sortd), argumentUnits, "Ordered by value, the greatest first", "sortd(power)" },
    { "sortx", one(&P::sortx), argumentUnits, "Ordered by x, the least first", "sortx((heartrate, power))" },
    { "sortxd", one(&P::sortxd), argumentUnits, "Ordered by x, the greatest first",
        "sortxd((heartrate, power))" },
    { "xx", one(&P::xx), derivedUnits, "The x of a series, over itself", "xx(power)" },
    { "yx", one(&P::yx), derivedUnits, "The series with x and y exchanged", "yx(power)" },
};
} // namespace
constinit const std::span<const Builtin> seriesBuiltins = seriesTable;

PKExpressionValue PKExpressionParser::cumsum(const PKDataFrame& series)
{
    // A missing value adds nothing but still gets the sum so far: 2, missing, 3 becomes 2, 2, 5.
    return transformSeries(series, [](const PKVector& y) {
        std::vector<double> values = y.values();
        double sum = 0;
        for (double& value : values)
            value = sum += isMissingValue(value) ? 0 : value;
        // The sum before the first sample is 0, so the change into the first sample equals its own
        // value.
        return PKVector(std::move(values), 0);
    });
}

PKExpressionValue PKExpressionParser::nozero(const PKDataFrame& series)
{
    return mapNumbers(series, [](double value) { return nearlyEqual(value, 0) ? missingValue : value; });
}

PKExpressionValue PKExpressionParser::noinvalid(const PKDataFrame& series)
{
    if (!requireSeries(series))
        return nullptr;
    // This and the units below are used without a check, which relies on requireSeries having
    // refused a series that lacks them.
    const PKVector& y = *series.findVector("y");
    const PKVector* x = series.findVector("x");
    auto result = std::make_unique<PKDataFrame>();
    if (_unitsOnly) {
        result->addEmptyVector("y");
        if (x)
            result->addEmptyVector("x");
    } else if (y.isNumeric()) {
        std::vector<uint32_t> present;
        const std::vector<double> values = y.values();
        for (uint32_t i = 0; i < values.size(); ++i)
            if (!isMissingValue(values[i]))
                present.push_back(i);
        // y must be picked before the rows are trimmed for x, or values beyond the end of a
        // shorter x would be lost. With y = 5, missing, 7 the rows are 0 and 2; an x of only two
        // elements then keeps just row 0.
        result->addVector("y", y.pick(present));
        if (x) {
            // Without the samples that were left out, nobody can tell how long the first one lasted.
            std::erase_if(present, [x](uint32_t row) { return row >= x->count(); });
            result->addVector("x", x->pick(present))->setPreviousValue(missingValue);
        }
    } else {
        result->addVector("y", y);
        if (x)
            result->addVector("x", *x);
    }
    result->addVector("unitsy", *series.findVector("unitsy"));
    if (const PKVector* unitsx = series.findVector("unitsx"))
        result->addVector("unitsx", *unitsx);
    return result;
}

PKExpressionValue PKExpressionParser::isvalid(const PKDataFrame& series)
{
    Value result = transformSeries(series, [](const PKVector& y) {
        std::vector<double> values = y.values();
        for (double& value : values)
            value = isMissingValue(value) ? 0 : 1;
        // The value before the first sample becomes 1 like the others, but stays missing instead
        // of turning into 0, as there may be no such sample.
        return PKVector(std::move(values), isMissingValue(y.previousValue()) ? missingValue : 1);
    });
    // The result of transformSeries can be null. Otherwise the units are replaced, because ones
    // and zeros are no longer in the units of the series.
    if (result)
        replaceVector(*result, "unitsy", unitsVector(UnitsKey::none));
    return result;
}

PKExpressionValue PKExpressionParser::rev(const PKDataFrame& series)
{
    // No function is passed, so transformSeries must not call one in either of these cases.
    if (_unitsOnly || !requireSeries(series))
        return transformSeries(series, {});
    auto result = std::make_unique<PKDataFrame>();
    // Every channel is turned round, x included, so that each value keeps its x.
    for (const auto& [name, vector] : series.channels())
        result->addVector(name, reversed(vector));
    return result;
}

PKExpressionValue PKExpressionParser::shift(const PKDataFrame& series, const PKDataFrame& samples)
{
    const PKVector* y = series.findVector("y");
    const PKVector* amount = samples.findVector("y");
    if (!y)
        return fail("Internal error");
    // The number of elements is checked only when there are values, since an argument may be empty
    // when only units are asked for.
    if (!amount || (!_unitsOnly && amount->count() != 1))
        return fail("Invalid shift amount.");
    auto result = std::make_unique<PKDataFrame>();
    if (const PKVector* x = series.findVector("x"))
        result->addVector("x", _unitsOnly ? PKVector() : *x);
    const int places = _unitsOnly ? 0 : roundToInt(amount->valueAt(0));
    // Only y moves while x stays, so values meet the x of another sample. For 100, 120, 110 and an
    // amount of 1, the second and third results are 100 and 120, and subtracting them from the
    // series gives the changes 20 and -10. An amount of 0 copies y as it is.
    result->addVector("y", _unitsOnly ? PKVector() : places ? shifted(*y, places) : *y);
    for (std::string_view channel : { "unitsx", "unitsy" })
        if (const PKVector* units = series.findVector(channel))
            result->addVector(channel, *units);
    return result;
}

PKExpressionValue PKExpressionParser::sort(const PKDataFrame& series)
{
    return sortSeries(*this, series, "y", Direction::Up);
}

PKExpressionValue PKExpressionParser::sortd(const PKDataFrame& series)
{
    return sortSeries(*this, series, "y", Direction::Down);
}

PKExpressionValue PKExpressionParser::sortx(const PKDataFrame& series)
{
    return sortSeries(*this, series, "x", Direction::Up);
}

PKExpressionValue PKExpressionParser::sortxd(const PKDataFrame& series)
{
    return sortSeries(*this, series, "x", Direction::Down);
}

PKExpressionValue PKExpressionParser::xx(const PKDataFrame& series)
{
    return rearranged(*this, series, "x", "x");
}

PKExpressionValue PKExpressionParser::yx(const PKDataFrame& series)
{
    return rearranged(*this, series, "x", "y");
}
