/*
 * Looks up the values of a series at given x positions, interpolating linearly between
 * neighbouring points. The positions are sorted once, then the data is walked in its own order,
 * and each point and each stretch between two points claims the open positions that it covers. A
 * claimed position is closed, so where data passes the same x again the first pass wins. Positions
 * that nothing claims keep a missing value.
 */
#include "expression/PKExpressionParser.h"

#include <algorithm>

namespace {
// Positions in ascending order, each handed out once, to the first stretch of data that holds it. That lets
// data go back and forth without a walk for each position.
class OpenPositions {
public:
    explicit OpenPositions(const std::vector<double>& positions)
        : _order(positions.size())
        , _next(positions.size() + 1)
    {
        for (uint32_t i = 0; i < _order.size(); ++i)
            _order[i] = i;
        // Positions {30, 10, 30} give the order {1, 0, 2} and the sorted values {10, 30, 30}, so
        // results can be stored under the original index.
        std::ranges::stable_sort(_order, {}, [&](uint32_t i) { return positions[i]; });
        _sorted.reserve(positions.size());
        for (uint32_t i : _order)
            _sorted.push_back(positions[i]);
        // The extra last entry stands for the end. It is never closed, so a search for an open
        // position stops there at the latest.
        for (uint32_t i = 0; i < _next.size(); ++i)
            _next[i] = i;
    }

    // Calls take(index, position) for the open positions from low to high that the test accepts.
    template <class Test, class Take> void takeBetween(double low, double high, Test accepts, Take take)
    {
        uint32_t i = uint32_t(std::ranges::lower_bound(_sorted, low) - _sorted.begin());
        for (i = firstOpen(i); i < _sorted.size() && _sorted[i] <= high; i = firstOpen(i + 1)) {
            // A refused position stays open for later data.
            if (!accepts(_sorted[i]))
                continue;
            take(_order[i], _sorted[i]);
            _next[i] = i + 1;
        }
    }

private:
    uint32_t firstOpen(uint32_t i)
    {
        while (_next[i] != i) {
            // Shortens the chain while following it. With 1 and 2 closed, the search from 1 links
            // 1 directly to 3, so long closed runs are not walked one by one again.
            _next[i] = _next[_next[i]];
            i = _next[i];
        }
        return i;
    }

    std::vector<uint32_t> _order;
    std::vector<double> _sorted;
    std::vector<uint32_t> _next; // itself while open, else a later one
};

double interpolated(double position, double x0, double y0, double x1, double y1)
{
    if (isMissingValue(y0) || isMissingValue(y1))
        return missingValue;
    // Halfway from (10, 100) to (20, 200), position 15 gives 0.5 * 100 + 5 * 200 / 10 = 150. The
    // two x must differ, which holds because callers pass positions strictly between them.
    const double value = (1 - (position - x0) / (x1 - x0)) * y0 + ((position - x0) * y1) / (x1 - x0);
    // Rounding must not carry the result beyond the two neighbours.
    return std::clamp(value, std::min(y0, y1), std::max(y0, y1));
}

// The value of y at each searched position of x, and that position as the data has it.
std::pair<PKVector, PKVector> interpolate(const PKVector& x, const PKVector& y, const PKVector& searched)
{
    const bool isText = y.isText();
    const auto dataX = x.values();
    const auto dataY = isText ? std::vector<double>() : y.values();
    const auto dataTexts = isText ? y.texts() : std::vector<std::string>();
    auto foundX = searched.values();
    std::vector<double> foundY(isText ? 0 : foundX.size(), missingValue);
    std::vector<std::string> foundTexts(isText ? foundX.size() : 0, std::string(missingText));

    OpenPositions open(foundX);
    const auto takePoint = [&](double at, auto take) {
        // The window grows with the position, about 5e-12 to each side at 1000. The tiny constant
        // keeps it open at 0, and nearlyEqual then makes the decision.
        const double tolerance = std::fabs(at) * 5e-15 + DBL_MIN;
        open.takeBetween(
            at - tolerance, at + tolerance, [at](double position) { return nearlyEqual(at, position); },
            take);
    };
    // The point before the first one also takes part, so positions between it and the first sample
    // can be interpolated. For text it supplies no value.
    double previousX = x.previousValue();
    double previousY = y.previousValue();
    takePoint(previousX, [&](uint32_t index, double) {
        foundX[index] = previousX;
        if (!isText)
            foundY[index] = previousY;
    });
    const uint32_t count = std::min(x.count(), y.count());
    for (uint32_t i = 0; i < count; ++i) {
        const double nextX = dataX[i];
        const double nextY = isText ? missingValue : dataY[i];
        // The point goes before the stretch that leads to it, so a nearly equal position gets the
        // exact value and not an interpolated one.
        takePoint(nextX, [&](uint32_t index, double) {
            foundX[index] = nextX;
            if (isText)
                foundTexts[index] = dataTexts[i];
            else
                foundY[index] = nextY;
        });
        // A missing x breaks the line; nothing is interpolated across it.
        if (!isMissingValue(previousX) && !isMissingValue(nextX)) {
            const double low = std::min(previousX, nextX);
            const double high = std::max(previousX, nextX);
            open.takeBetween(
                low, high, [&](double position) { return position > low && position < high; },
                [&](uint32_t index, double position) {
                    // Between two texts there is no value, so the position keeps the missing text,
                    // but it counts as claimed all the same.
                    if (!isText)
                        foundY[index] = interpolated(position, previousX, previousY, nextX, nextY);
                });
        }
        previousX = nextX;
        previousY = nextY;
    }
    return { isText ? PKVector(std::move(foundTexts)) : PKVector(std::move(foundY)),
        PKVector(std::move(foundX)) };
}
} // namespace

PKExpressionValue PKExpressionParser::li(const PKDataFrame& series, const PKDataFrame& positions)
{
    const PKVector* y = series.findVector("y");
    const PKVector* x = series.findVector("x");
    const PKVector* searched = positions.findVector("y");
    if (!y)
        return fail("Missing data y value.");
    if (!x)
        return fail("Missing data x value.");
    if (!searched)
        return fail("Missing search value.");

    auto result = std::make_unique<PKDataFrame>();
    for (std::string_view units : { "unitsy", "unitsx" })
        if (const PKVector* channel = series.findVector(units))
            result->addVector(units, *channel);
    if (_unitsOnly) {
        result->addEmptyVector("y");
        result->addEmptyVector("x");
        return result;
    }
    // The result has one element per searched position, so their number is checked before the work
    // starts.
    if (!allowsRepeating(*y, searched->count()))
        return nullptr;

    // The function takes x before y but returns y first.
    auto [foundY, foundX] = interpolate(*x, *y, *searched);
    result->addVector("y", std::move(foundY));
    result->addVector("x", std::move(foundX));
    return result;
}
