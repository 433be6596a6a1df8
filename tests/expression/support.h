/*
 * Lets tests evaluate expressions over series of their own and compare the outcome. A test hands
 * its series to a SeriesParser by give(), which looks there before it asks its base class for a
 * symbol. check() and checkErrors() run tables of cases through one parser, and read the results
 * by numbers(), unitsText() and errorText().
 */
#pragma once

#include "core/documents/PKRangeItemBase.h"
#include "expression/PKExpressionParser.h"

#include <gtest/gtest.h>
#include <map>

// Short, for tables of cases.
inline constexpr double miss = missingValue;

// A parser that also knows the series a test gives it, under their names.
class SeriesParser : public PKExpressionParser {
public:
    explicit SeriesParser(PKThread* thread = nullptr)
        : PKExpressionParser("elapsedtime", thread)
    {
    }
    std::unique_ptr<PKExpressionParser> clone() const override
    {
        // The copy has its own series and counts its conversions from 0.
        auto parser = std::make_unique<SeriesParser>(thread());
        parser->series = series;
        return parser;
    }

    void give(std::string_view name, std::vector<double> y, std::string_view units = "NONE",
        std::vector<double> x = {}, std::string_view unitsx = "HHMMSS")
    {
        PKDataFrame& value = series[std::string(name)];
        // Replaces the whole frame, so a series given again without x loses the x it had.
        value = *makeValue(PKVector(std::move(y)), units);
        if (!x.empty()) {
            value.addVector("x", PKVector(std::move(x), 0));
            value.addVector("unitsx", unitsVector(unitsx));
        }
    }

    std::map<std::string, PKDataFrame, std::less<>> series;
    int conversions = 0; // how often a series was read for an evaluation

protected:
    Value evaluateSymbol(std::string_view name) override
    {
        // A series given by a test hides a symbol of the same name in the base class.
        const auto found = series.find(name);
        if (found == series.end())
            return PKExpressionParser::evaluateSymbol(name);
        return symbolOnce(name, [&] {
            ++conversions;
            // Works on a copy, as the cuts below would otherwise shorten the stored series for
            // later evaluations.
            auto value = std::make_unique<PKDataFrame>(found->second);
            const PKVector* x = value->findVector("x");
            if (x && rangeItem() && !unitsOnly()) {
                // The range leaves out its start and includes its end: with x of 1 to 5, a start
                // of 1 and a length of 2, the samples at 2 and 3 remain. Both indexes are found
                // before the loop, because it takes the vector that x points to out of the frame.
                const uint32_t first = x->findFirstAbove(rangeItem()->start());
                const uint32_t last = x->findLastAtOrBelow(rangeItem()->start() + rangeItem()->length());
                for (std::string_view channel : { "y", "x" }) {
                    const PKVector all = *value->takeVector(channel);
                    value->addVector(
                        channel, first <= last && last != noIndex ? all.slice(first, last) : PKVector());
                }
            }
            // The channels stay in place but empty, and the units next to them are kept.
            if (unitsOnly())
                for (std::string_view channel : { "y", "x" })
                    if (value->deleteVector(channel))
                        value->addEmptyVector(channel);
            return value;
        });
    }
};

inline std::vector<double> numbers(const PKExpressionValue& value, std::string_view channel = "y")
{
    // An expression that failed and a channel that is not there both read as an empty list, so
    // check() looks at the error and the value as well.
    const PKVector* vector = value ? value->findVector(channel) : nullptr;
    return vector ? vector->values() : std::vector<double>();
}

inline std::vector<std::string> texts(const PKExpressionValue& value, std::string_view channel = "y")
{
    const PKVector* vector = value ? value->findVector(channel) : nullptr;
    return vector ? vector->texts() : std::vector<std::string>();
}

// Equal within rounding, so that a missing element equals a missing one only.
inline void expectNumbers(
    const std::vector<double>& actual, const std::vector<double>& expected, std::string_view what)
{
    // Ends this function if the sizes differ, as the loop would read past the end of a shorter
    // expected list.
    ASSERT_EQ(actual.size(), expected.size()) << what;
    for (size_t i = 0; i < actual.size(); ++i)
        EXPECT_DOUBLE_EQ(actual[i], expected[i]) << what << ", element " << i;
}

struct Expected {
    const char* text;
    std::vector<double> y;
    // A row that names no units does not skip them: it demands NONE.
    const char* units = "NONE";
};

inline void check(
    PKExpressionParser& parser, const std::vector<Expected>& cases, PKDocumentBase* document = nullptr)
{
    for (const auto& [text, y, units] : cases) {
        const auto value = parser.evaluate(text, document, nullptr);
        EXPECT_EQ(parser.errorText(), "") << text;
        // Ends the whole table, since the units are read from the value below. Variables assigned
        // by one row are there for the next.
        ASSERT_TRUE(value) << text;
        expectNumbers(numbers(value), y, text);
        EXPECT_EQ(unitsText(*value), units) << text;
    }
}

inline void checkErrors(
    PKExpressionParser& parser, const std::vector<std::pair<const char*, const char*>>& cases)
{
    for (const auto& [text, error] : cases) {
        // The value is ignored, so a row with an empty message says only that there was no
        // complaint.
        parser.evaluate(text, nullptr, nullptr);
        EXPECT_EQ(parser.errorText(), error) << text;
    }
}
