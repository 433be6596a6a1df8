/*
 * Limits the size of results and frames the functions that turn one series into another. The size
 * checks report the failure themselves, so callers only have to stop. transformSeries() checks its
 * input, has y computed and carries the units and x over; mapNumbers() builds on it for functions
 * of a single number.
 */
#include "core/samples/PKVectorReader.h"
#include "expression/PKExpressionParser.h"

#include <algorithm>

static constexpr std::string_view tooLarge = "The result is too large.";

bool PKExpressionParser::allowsElements(double count)
{
    // Negated so that NaN fails too. Counts come as doubles, so large sums do not wrap before they
    // are compared.
    if (!(count <= maximumElements))
        fail(tooLarge);
    return count <= maximumElements;
}

bool PKExpressionParser::allowsTexts(double count, double characters)
{
    const bool fits = count * sizeof(std::string) + characters <= maximumBytes;
    if (!fits)
        fail(tooLarge);
    return fits;
}

bool PKExpressionParser::allowsRepeating(const PKVector& vector, double count)
{
    if (!vector.isText())
        return allowsElements(count);
    // Each copy is counted at the length of the longest text: with texts of 2 and 10 characters, a
    // count of 3 is taken as 30 characters.
    size_t longest = 0;
    const PKVectorLock lock(vector);
    const PKTextReader texts(vector);
    for (uint32_t i = 0; i < vector.count(); ++i)
        longest = std::max(longest, texts[i].size());
    return allowsTexts(count, count * double(longest));
}

bool PKExpressionParser::requireSeries(const PKDataFrame& value)
{
    if (!value.findVector("y"))
        fail("Internal error: Missing y.");
    else if (!value.findVector("unitsy"))
        fail("Internal error: Missing y units.");
    // An earlier failure makes this false as well.
    return !hasFailed();
}

void PKExpressionParser::carryX(const PKDataFrame& series, PKDataFrame& result) const
{
    const PKVector* x = series.findVector("x");
    const PKVector* unitsx = series.findVector("unitsx");
    if (!x || !unitsx)
        return;
    // Where only units are asked for, x is still present but empty.
    result.addVector("x", _unitsOnly ? PKVector() : *x);
    result.addVector("unitsx", *unitsx);
}

PKExpressionValue PKExpressionParser::transformSeries(
    const PKDataFrame& series, const std::function<PKVector(const PKVector&)>& compute)
{
    if (!requireSeries(series))
        return nullptr;
    const PKVector& y = *series.findVector("y");
    auto result = std::make_unique<PKDataFrame>();
    if (_unitsOnly)
        result->addEmptyVector("y");
    else
        result->addVector("y", y.isNumeric() ? compute(y) : PKVector::makeFilled(y.count(), missingValue));
    result->addVector("unitsy", *series.findVector("unitsy"));
    carryX(series, *result);
    // compute may itself have failed, and its result is then dropped.
    return hasFailed() ? nullptr : std::move(result);
}

PKExpressionValue PKExpressionParser::mapNumbers(const PKDataFrame& series, double (*function)(double))
{
    return transformSeries(series, [function](const PKVector& y) {
        auto values = y.values();
        for (double& value : values)
            if (!isMissingValue(value))
                value = function(value);
        // The value before the first row goes through the function like the rows, so that it stays
        // comparable with them.
        const double previous = y.previousValue();
        return PKVector(
            std::move(values), isMissingValue(previous) ? previous : finiteOrMissing(function(previous)));
    });
}
