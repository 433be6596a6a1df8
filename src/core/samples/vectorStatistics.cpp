/*
 * Reduces a vector to one number or text, returned as a vector with a single element. Numbers are
 * read block by block and missing ones left out; count, sum and mean come from one pass of
 * totalOf, and the variances add a second pass for the distances from that mean. The standard
 * deviations are roots of those variances. Climbs and descents share one walk that differs only in
 * sign.
 */
#include "core/samples/PKVectorReader.h"

#include <algorithm>
#include <numeric>

// Calls visit(value) for each present number, in order, so that sums come out the same to the last digit.
template <class Visit> static void forEachPresent(const PKVector& vector, Visit visit)
{
    forEachBlock(vector, [&](const double* block, uint32_t number) {
        for (uint32_t i = 0; i < number; ++i)
            if (!isMissingValue(block[i]))
                visit(block[i]);
    });
}

struct Total {
    uint32_t count = 0;
    double sum = 0;

    // Without any present number there is no mean, while the sum stays 0.
    double mean() const { return count ? finiteOrMissing(sum / count) : missingValue; }
};

static Total totalOf(const PKVector& vector)
{
    Total total;
    forEachBlock(vector, [&](const double* block, uint32_t number) {
        // The whole block is checked first, so that a block without gaps can be summed without
        // testing each element. Both ways carry the running sum on in element order, so the split
        // into blocks does not change the rounding.
        const auto missing = uint32_t(std::count(block, block + number, missingValue));
        total.count += number - missing;
        if (!missing)
            total.sum = std::accumulate(block, block + number, total.sum);
        else
            for (uint32_t i = 0; i < number; ++i)
                total.sum += isMissingValue(block[i]) ? 0 : block[i];
    });
    return total;
}

static PKVector single(double value)
{
    return PKVector::makeFilled(1, value);
}

PKVector PKVector::countValid() const
{
    if (!isText())
        return single(totalOf(*this).count);
    const PKVectorLock lock(*this);
    // The vector is a window of its storage that begins at the offset. Only "--" marks a missing
    // text; an empty one counts as valid.
    const auto texts = _storage->texts().begin() + _offset;
    return single(_count - std::count(texts, texts + _count, "--"));
}

PKVector PKVector::sum() const
{
    return single(isText() ? missingValue : totalOf(*this).sum);
}

PKVector PKVector::mean() const
{
    return single(totalOf(*this).mean());
}

// The sum of the squared distances from the mean over the count, or over one less for a sample. A single
// value has no spread.
static double varianceOf(const PKVector& vector, uint32_t less)
{
    // The mean must be complete before the distances can be added, hence two passes. For 2, 4, 6
    // the mean is 4 and the squares add up to 8: the sample variance is 8 / 2 = 4, the population
    // variance 8 / 3, about 2.67. Requiring two values also keeps the divisor above 0.
    const Total total = totalOf(vector);
    const double mean = total.mean();
    if (total.count < 2 || isMissingValue(mean))
        return missingValue;
    double squares = 0;
    forEachPresent(vector, [&](double value) { squares += (value - mean) * (value - mean); });
    return finiteOrMissing(squares / (total.count - less));
}

// The root of the missing value would be an ordinary number and pass as a result.
static double rootOf(double variance)
{
    return isMissingValue(variance) ? missingValue : std::sqrt(variance);
}

PKVector PKVector::variance() const
{
    return single(varianceOf(*this, 1));
}

PKVector PKVector::stddev() const
{
    return single(rootOf(varianceOf(*this, 1)));
}

PKVector PKVector::populationVariance() const
{
    return single(varianceOf(*this, 0));
}

PKVector PKVector::populationStddev() const
{
    return single(rootOf(varianceOf(*this, 0)));
}

PKVector PKVector::minimum() const
{
    if (isText()) {
        const PKVectorLock lock(*this);
        // Texts are compared by their characters, so case counts and "Z" comes before "a". An
        // empty vector gives an empty text.
        const auto texts = _storage->texts().begin() + _offset;
        return makeFilledText(1, _count ? *std::min_element(texts, texts + _count) : std::string());
    }
    // The missing value is the largest of all, so it never wins.
    double least = missingValue;
    forEachBlock(*this, [&](const double* block, uint32_t number) {
        for (uint32_t i = 0; i < number; ++i)
            least = block[i] < least ? block[i] : least;
    });
    return single(least);
}

PKVector PKVector::maximum() const
{
    if (isText()) {
        const PKVectorLock lock(*this);
        const auto texts = _storage->texts().begin() + _offset;
        return makeFilledText(1, _count ? *std::max_element(texts, texts + _count) : std::string());
    }
    // Here the missing value would win, so it is turned into its negative, which lies below the
    // other numbers. If nothing greater turns up, no number was present and the answer is missing.
    double greatest = -missingValue;
    forEachBlock(*this, [&](const double* block, uint32_t number) {
        for (uint32_t i = 0; i < number; ++i) {
            const double value = isMissingValue(block[i]) ? -missingValue : block[i];
            greatest = value > greatest ? value : greatest;
        }
    });
    return single(greatest == -missingValue ? missingValue : greatest);
}

PKVector PKVector::firstValid() const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    uint32_t index = 0;
    while (index < _count && isMissingValue(values[index]))
        ++index;
    return single(values[index]);
}

PKVector PKVector::lastValid() const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    uint32_t index = _count;
    while (index && isMissingValue(values[index - 1]))
        --index;
    return single(values[index - 1]);
}

// Adds up climbs (direction 1) or descents (-1). Each counts once it reaches the threshold, measured from the
// last change that did: the ripple of a barometer adds up to nothing.
static PKVector totalChange(const PKVector& vector, double threshold, double direction)
{
    // Only an empty vector gives missing; one that holds nothing but missing values gives 0.
    if (vector.isEmpty())
        return single(missingValue);
    const auto reaches
        = [threshold](double change) { return change >= threshold || nearlyEqual(change, threshold); };
    double total = 0;
    double reference = missingValue;
    forEachPresent(vector, [&](double value) {
        // With threshold 3, the heights 100, 102, 104, 103, 100, 105 climb 9: 104 adds 4 and
        // becomes the reference, 100 only moves the reference down, and 105 adds 5. For descents
        // the sign is turned, so the total is positive as well.
        const double change = isMissingValue(reference) ? 0 : (value - reference) * direction;
        if (isMissingValue(reference)) {
            // The first present value only sets the reference.
            reference = value;
        } else if (reaches(change)) {
            total += change;
            reference = value;
        } else if (reaches(-change)) {
            // A change the other way adds nothing but must move the reference, or the next climb
            // would be measured from the old peak. Smaller changes leave it alone, so slow steps
            // such as 100, 101, 102, 103 still add up to 3.
            reference = value;
        }
    });
    return single(total);
}

PKVector PKVector::totalAscent(double threshold) const
{
    return totalChange(*this, threshold, 1);
}

PKVector PKVector::totalDescent(double threshold) const
{
    return totalChange(*this, threshold, -1);
}
