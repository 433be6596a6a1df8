/*
 * Fits a least-squares straight line to a series and gives expressions four functions on it: the
 * two end points of the line, its height at x = 0, its slope and its quality of fit. A Line takes
 * in the samples in its constructor and keeps only running sums, from which its methods compute
 * their answers on demand. The functions that answer a single number go through answerLine, while
 * slr builds a series of two points itself. Both paths ask canFit first, so no line is built when
 * only units are wanted.
 */
#include "core/app/PKApp.h"
#include "expression/builtins.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// The straight line through a series that leaves the least squares. Only the samples with a y and an x count;
// without an x channel, the number of the element is its x.
class Line {
public:
    // The series must have a y, which is read here without a check. An x shorter than y is filled
    // up with missing values, so the y samples beyond its end don't count; a longer x is cut.
    explicit Line(const PKDataFrame& series)
    {
        const PKVector* xChannel = series.findVector("x");
        const std::vector<double> y = series.findVector("y")->values();
        std::vector<double> x = xChannel ? xChannel->values() : std::vector<double>();
        x.resize(y.size(), missingValue);
        for (size_t i = 0; i < y.size(); ++i)
            add(xChannel ? x[i] : double(i), y[i]);
    }

    double leastX() const { return _leastX; }
    double greatestX() const { return _greatestX; }

    // Offsets from the first sample don't change a slope. The samples (10, 100), (20, 140) and
    // (30, 180) are summed as (0, 0), (10, 40) and (20, 80), which gives (3 * 2000 - 30 * 120) /
    // (3 * 500 - 30 * 30) = 4. Without samples, or when all have the same x, this is 0 / 0 and the
    // slope is missing.
    double slope() const
    {
        return finiteOrMissing((_count * _sumXY - _sumX * _sumY) / (_count * _sumXX - _sumX * _sumX));
    }

    double at(double x) const
    {
        // The line passes through the mean point, so the height is measured from there, with the
        // origins added back. In the example at slope(), the mean is (20, 140), and x = 0 gives
        // 140 + 4 * -20 = 60.
        const double meanY = _originY + _sumY / _count;
        const double distance = x - _originX - _sumX / _count;
        if (isMissingValue(slope()))
            return distance == 0 ? finiteOrMissing(meanY) : missingValue; // all samples have the same x
        return finiteOrMissing(meanY + slope() * distance);
    }

    double correlationSquared() const
    {
        // If all y are the same, numerator and spread are both 0, so a flat series gets a missing
        // value and not a perfect fit.
        const double numerator = _count * _sumXY - _sumX * _sumY;
        const double spread = (_count * _sumYY - _sumY * _sumY) * (_count * _sumXX - _sumX * _sumX);
        return finiteOrMissing(numerator * numerator / spread);
    }

private:
    void add(double x, double y)
    {
        if (isMissingValue(x) || isMissingValue(y))
            return;
        // Squares of day numbers would use up the digits, so everything is measured from the first sample.
        if (!_count) {
            _originX = x;
            _originY = y;
        }
        _leastX = std::min(_leastX, x);
        _greatestX = std::max(_greatestX, x);
        x -= _originX;
        y -= _originY;
        ++_count;
        _sumX += x;
        _sumY += y;
        _sumXX += x * x;
        _sumXY += x * y;
        _sumYY += y * y;
    }

    double _originX = 0;
    double _originY = 0;
    // These start values rely on missingValue being greater than any sample: the first sample then
    // replaces both.
    double _leastX = missingValue;
    double _greatestX = -missingValue;
    double _count = 0;
    double _sumX = 0;
    double _sumY = 0;
    double _sumXX = 0;
    double _sumXY = 0;
    double _sumYY = 0;
};

bool canFit(const P& parser, const PKDataFrame& series)
{
    // Callers must have made sure that there is a y. This counts elements, whether missing or not,
    // so a Line can still end up with fewer than two samples; its slope is then missing.
    return !parser.unitsOnly() && series.findVector("y")->count() >= 2;
}

template <class Answer>
Value answerLine(const P& parser, const PKDataFrame& series, std::string_view unitsKey, Answer answer)
{
    if (!series.findVector("y") || !series.findVector("unitsy"))
        return std::make_unique<PKDataFrame>();
    return canFit(parser, series) ? makeNumber(answer(Line(series)), unitsKey) : makeValue({}, unitsKey);
}

// The name of units within those of a slope. Times are seconds there: a climbing rate is per second.
std::string_view labelOf(const std::string& unitsKey)
{
    const bool isTime
        = unitsKey == UnitsKey::hhmmss || unitsKey == UnitsKey::hmslong || unitsKey == UnitsKey::hmsshort;
    return PKApp::current()->allUnits().unitsForKey(isTime ? UnitsKey::seconds : unitsKey).label();
}

std::string slopeUnits(const PKDataFrame& series)
{
    const std::string x = unitsText(series, "unitsx");
    const std::string y = unitsText(series);
    if (x.empty() || y.empty())
        return std::string(UnitsKey::none);
    if (labelOf(x).empty())
        return y; // plain numbers have no label to put after the slash
    return PKApp::current()->allUnits().unitsForLabel(formatString("%s/%s", labelOf(y), labelOf(x))).name();
}

constexpr Builtin regressionTable[] = {
    { "slr", one(&P::slr), argumentUnits, "The straight line that fits a series best, from end to end",
        "slr(power)" },
    { "slrb", one(&P::slrb), UnitsKey::none, "The height of that line at x = 0", "slrb((power, heartrate))" },
    { "slrm", one(&P::slrm), derivedUnits, "The slope of that line", "slrm((power, heartrate))" },
    { "slrrsq", one(&P::slrrsq), UnitsKey::none, "How well that line fits, from 0 to 1",
        "slrrsq((power, heartrate))" },
};
} // namespace
constinit const std::span<const Builtin> regressionBuiltins = regressionTable;

PKExpressionValue PKExpressionParser::slrm(const PKDataFrame& series)
{
    // The text from slopeUnits is a temporary that lives until the end of this statement, so the
    // view that answerLine takes of it stays valid.
    return answerLine(*this, series, slopeUnits(series), [](const Line& line) { return line.slope(); });
}

PKExpressionValue PKExpressionParser::slrb(const PKDataFrame& series)
{
    return answerLine(*this, series, UnitsKey::none, [](const Line& line) { return line.at(0); });
}

PKExpressionValue PKExpressionParser::slrrsq(const PKDataFrame& series)
{
    return answerLine(
        *this, series, UnitsKey::none, [](const Line& line) { return line.correlationSquared(); });
}

PKExpressionValue PKExpressionParser::slr(const PKDataFrame& series)
{
    auto result = std::make_unique<PKDataFrame>();
    const PKVector* unitsy = series.findVector("unitsy");
    if (!series.findVector("y") || !unitsy)
        return result;
    // Without a slope, neither branch adds anything, and the result carries units but no y or x.
    if (!canFit(*this, series)) {
        result->addEmptyVector("y");
        result->addEmptyVector("x");
    } else if (const Line line(series); !isMissingValue(line.slope())) {
        const double from = line.leastX();
        const double to = line.greatestX();
        result->addVector("y", PKVector(std::vector { line.at(from), line.at(to) }));
        result->addVector("x", PKVector(std::vector { from, to }));
    }
    result->addVector("unitsy", *unitsy);
    const PKVector* unitsx = series.findVector("unitsx");
    // Without an x channel the line was fitted over element numbers, which have no units.
    result->addVector("unitsx", unitsx ? *unitsx : unitsVector(UnitsKey::none));
    return result;
}
