/*
 * Pins down the elementwise arithmetic, logic and comparisons on vectors of numbers and texts.
 * Short cases run through one table of function pointers, while long channels, texts, single
 * operands and previous values have tests of their own. The expectations cover how operands of
 * different lengths pair up, where a missing value spreads, and what becomes of the value before
 * the first element. Most results are compared exactly, which works because the missing value
 * equals itself, unlike NaN.
 */
#include "core/samples/vectorOperations.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

static constexpr double missing = missingValue;

TEST(VectorOperations, NumbersPairUp)
{
    using Numbers = std::vector<double>;
    // Operand lengths are handled differently by operation: adding { 1, 2 } to three elements
    // makes all three missing, subtracting keeps the two that pair up, and raising to a power
    // gives an empty vector. A missing operand need not spoil the result either: 1 to a missing
    // power is 1, and missing or 1 is 1, whereas missing or 0 stays missing.
    const struct {
        const char* name;
        PKVector (*operation)(const PKVector&, const PKVector&);
        Numbers a, b, expected;
    } cases[] = {
        { "add", vectorAdd, { 1, 2, 3 }, { 10, 20, 30 }, { 11, 22, 33 } },
        { "a single element goes with all", vectorAdd, { 1, 2, 3 }, { 10 }, { 11, 12, 13 } },
        { "on either side", vectorSubtract, { 10 }, { 1, 2, 3 }, { 9, 8, 7 } },
        { "lengths that do not fit", vectorAdd, { 1, 2, 3 }, { 1, 2 }, { missing, missing, missing } },
        { "differences go as far as both", vectorSubtract, { 1, 2, 3 }, { 1, 1 }, { 0, 1, missing } },
        { "no power of unequal lengths", vectorPower, { 1, 2, 3 }, { 1, 2 }, {} },
        { "nothing and something", vectorSubtract, {}, { 1, 2 }, {} },
        { "missing stays missing", vectorMultiply, { 1, missing, 3 }, { 2, 2, missing },
            { 2, missing, missing } },
        { "overflow is missing", vectorMultiply, { 1e300, 1 }, { 1e300, 1 }, { missing, 1 } },
        { "divide", vectorDivide, { 1, 1, 6 }, { 0, 1e-310, 4 }, { missing, missing, 1.5 } },
        { "power", vectorPower, { 1, 2, missing, -8, 2 }, { missing, missing, 2, 0.5, 10 },
            { 1, missing, missing, missing, 1024 } },
        { "logarithm", vectorLog, { 8, 8, 8 }, { 2, 0, 1 }, { 3, missing, missing } },
        { "and rounds", vectorAnd, { 0.4, 0.5, -0.4, missing }, { 1 }, { 0, 1, 0, missing } },
        { "or does not", vectorOr, { 0.4, 0, missing, missing }, { 0, 0, 1, 0 }, { 1, 0, 1, missing } },
        { "nearly equal is equal", vectorEqual, { 0.1 + 0.2, 1, missing }, { 0.3, 2, 1 }, { 1, 0, missing } },
        { "and not different", vectorNotEqual, { 0.1 + 0.2, 1 }, { 0.3, 2 }, { 0, 1 } },
        { "nor less", vectorLess, { 0.3, 1, 2 }, { 0.1 + 0.2, 2, 1 }, { 0, 1, 0 } },
        { "nor greater", vectorGreater, { 0.1 + 0.2, 1, 2 }, { 0.3, 2, 1 }, { 0, 0, 1 } },
        { "less or equal", vectorLessOrEqual, { 0.1 + 0.2, 1, 2 }, { 0.3, 2, 1 }, { 1, 1, 0 } },
        { "greater or equal", vectorGreaterOrEqual, { 0.3, 1, 2 }, { 0.1 + 0.2, 2, 1 }, { 1, 0, 1 } },
    };
    for (const auto& [name, operation, a, b, expected] : cases)
        EXPECT_THAT(operation(PKVector(a), PKVector(b)).values(), ElementsAreArray(expected)) << name;
}

TEST(VectorOperations, LongChannelsOfEveryKind)
{
    // Longer than the blocks that the work is done in, with an end between two samples.
    constexpr uint32_t count = 3000;
    // Different scales make the two operands store their numbers differently: whole units here,
    // tenths for the speed.
    PKVector watts(count, count, ElementKind::ScaledInteger, 1);
    PKVector speed(count, count, ElementKind::ScaledInteger, 10);
    for (uint32_t i = 0; i < count; ++i) {
        // Every seventh sample is missing, starting with the first, so gaps fall at changing
        // places within the blocks.
        watts.setValueAt(i, i % 7 ? i : missing);
        speed.setValueAt(i, i / 10.0);
    }
    // The end at 2999.5 lies halfway between the last two samples, 299.8 and 299.9, so the final
    // element becomes 299.85, which whole tenths cannot hold.
    const PKVector cut = speed.sliceInterpolated(0, count - 0.5);
    const auto sum = vectorAdd(watts, cut).values();
    // Stops the test on a wrong length, because the loop below indexes by count.
    ASSERT_EQ(sum.size(), count);
    // The last element is left out here, since its speed is interpolated and is checked with a
    // tolerance below.
    for (uint32_t i = 0; i + 1 < count; ++i)
        ASSERT_EQ(sum[i], i % 7 ? i + i / 10.0 : missing) << i;
    EXPECT_DOUBLE_EQ(sum.back(), 2999 + 299.85);
}

TEST(VectorOperations, Texts)
{
    using Texts = std::vector<std::string>;
    const PKVector words(Texts { "apple", "b", "" });
    // Case is ignored, and a single text is compared with all elements, as with numbers.
    EXPECT_THAT(vectorEqual(words, PKVector(Texts { "APPLE" })).values(), ElementsAre(1, 0, 0));
    EXPECT_THAT(
        vectorLess(PKVector(Texts { "b" }), PKVector(Texts { "a", "c" })).values(), ElementsAre(0, 1));
    EXPECT_THAT(vectorAdd(words, PKVector(Texts { "s" })).texts(), ElementsAre("apples", "bs", "s"));
    EXPECT_THAT(vectorAnd(words, PKVector(Texts { "x" })).values(), ElementsAre(1, 1, 0));
    EXPECT_THAT(vectorHas(words, PKVector(Texts { "PL" })).values(), ElementsAre(1, 0, 0));
    // "apple" contains "a" and "b" contains "b", so the zeros come from the lengths, three against
    // two, that do not fit.
    EXPECT_THAT(vectorHas(words, PKVector(Texts { "a", "b" })).values(), ElementsAre(0, 0, 0));
    // Blank text counts as empty, while "--" is the missing mark and stays missing.
    EXPECT_THAT(vectorNot(PKVector(Texts { "", "  ", "x", "--" })).values(), ElementsAre(1, 1, 0, missing));

    const PKVector number = PKVector::makeFilled(1, 5);
    // Text mixed with a number gives a missing element per text, but the search below gives no
    // elements at all.
    EXPECT_THAT(vectorAdd(words, number).values(), ElementsAre(missing, missing, missing));
    EXPECT_THAT(vectorHas(words, number).values(), IsEmpty());
    EXPECT_THAT(vectorNegate(words).values(), ElementsAre(missing, missing, missing));
}

TEST(VectorOperations, OneOperand)
{
    // The second argument is the previous value. It is rounded and inverted like the elements: 0.4
    // and 0 both become 1.
    const PKVector numbers({ 0.4, 0.6, missing }, 0);
    EXPECT_THAT(vectorNot(numbers).values(), ElementsAre(1, 0, missing));
    EXPECT_EQ(vectorNot(numbers).previousValue(), 1);
    EXPECT_THAT(vectorNegate(PKVector({ 2, missing }, 3)).values(), ElementsAre(-2, missing));
    EXPECT_EQ(vectorNegate(PKVector({ 2, missing }, 3)).previousValue(), -3);
}

// The previous value is the base of the first difference, so it follows the elements' arithmetic.
TEST(VectorOperations, PreviousValue)
{
    const PKVector a({ 1, 2 }, 5);
    const PKVector b({ 1, 2 }, 2);
    const PKVector single({ 2 }, 7);
    EXPECT_EQ(vectorSubtract(a, b).previousValue(), 3);
    EXPECT_EQ(vectorDivide(a, b).previousValue(), 2.5);
    // A single element stands in for its own previous value: 5 - 2 = 3, where its previous value 7
    // would have given -2.
    EXPECT_EQ(vectorSubtract(a, single).previousValue(), 3);
    EXPECT_EQ(vectorSubtract(single, a).previousValue(), -3);
    // No previous value comes out here, although the same division by a vector of equal length
    // above yields 2.5.
    EXPECT_EQ(vectorDivide(a, single).previousValue(), missing);
    EXPECT_EQ(vectorAdd(a, PKVector({ 1, 2 })).previousValue(), missing);
    EXPECT_EQ(vectorLess(a, b).previousValue(), missing);
}
