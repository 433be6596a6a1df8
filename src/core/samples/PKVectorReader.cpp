/*
 * Hands out a vector's numbers as plain doubles, block by block. Stored doubles are passed on by
 * address where that is possible, while scaled integers are divided into the reader's own buffer.
 * A vector's last value may differ from the stored element, so a block that reaches the end is
 * copied and patched.
 */
#include "core/samples/PKVectorReader.h"

#include "core/samples/wideLoops.h"

PK_WIDE_LOOPS static bool hasMissing(const int32_t* integers, uint32_t number)
{
    // Gathers the results without leaving early, so the loop has no branch and can be vectorized.
    int missing = 0;
    for (uint32_t i = 0; i < number; ++i)
        missing |= integers[i] == missingInteger;
    return missing;
}

PK_WIDE_LOOPS static void convertWhole(const int32_t* integers, uint32_t number, double* values)
{
    for (uint32_t i = 0; i < number; ++i)
        values[i] = integers[i];
}

#ifdef PK_TARGET
// Divides in half the time: multiplies by the inverse, and corrects by the remainder. For every integer and
// scale of a channel the digits are those of the division.
PK_TARGET("avx2,fma")
static void divide(const int32_t* integers, uint32_t number, double scale, double* values)
{
    const double inverse = 1 / scale;
    for (uint32_t i = 0; i < number; ++i) {
        // The inner fma gives the remainder of this first guess with a single rounding; times the
        // inverse, it corrects the guess.
        const double product = integers[i] * inverse;
        values[i] = std::fma(std::fma(-product, scale, integers[i]), inverse, product);
    }
}
PK_TARGET("default")
#endif
static void divide(const int32_t* integers, uint32_t number, double scale, double* values)
{
    for (uint32_t i = 0; i < number; ++i)
        values[i] = integers[i] / scale;
}

const double* PKVectorReader::block(uint32_t first, uint32_t number)
{
    // Expects a number from 1 to blockSize and a range within the count.
    const bool reachesEnd = first + number == _count;
    if (_doubles && !(reachesEnd && _doubles[_count - 1] != _last))
        return _doubles + first;
    if (_doubles)
        std::copy_n(_doubles + first, number, _block);
    else if (_integers)
        convert(_integers + first, number);
    else
        std::fill_n(_block, number, missingValue);
    // A single number without storage gets its value here: the fill above left its one place
    // missing.
    if (reachesEnd)
        _block[number - 1] = _last;
    return _block;
}

const int32_t* PKVectorReader::wholeNumbers(uint32_t first, uint32_t number) const
{
    if (!_integers || _scale != 1 || hasMissing(_integers + first, number)
        || (first + number == _count && _integers[_count - 1] != _last))
        return nullptr;
    return _integers + first;
}

void PKVectorReader::convert(const int32_t* integers, uint32_t number)
{
    if (_scale == 1)
        convertWhole(integers, number, _block);
    else
        divide(integers, number, _scale, _block);
    // Most blocks have no missing number, and the loop below is the slow way.
    if (hasMissing(integers, number))
        for (uint32_t i = 0; i < number; ++i)
            if (integers[i] == missingInteger)
                _block[i] = missingValue;
}
