/*
 * Checks how PKJson parses, reads, builds, merges and copies values. Reading is forgiving: a value
 * that is absent or of another type gives INT_MAX, missingValue or an empty string, according to
 * the getter. Parsing reports failure by its result and leaves a message in the member error.
 */
#include "core/encoding/PKJson.h"
#include "core/text/numbers.h"

#include <climits>
#include <gtest/gtest.h>

static PKJson parsed(std::string_view text)
{
    PKJson json;
    // An ASSERT would not compile here, because it returns without a value.
    EXPECT_TRUE(json.parse(text)) << text;
    return json;
}

TEST(Json, NumbersReadByTheFormTheyWereWrittenIn)
{
    // The written form decides. intValue takes integers that fit an int, doubleValue takes numbers
    // with a point or an exponent, and numberValue takes both, so 5000000000 is lost to the first
    // two but reads as 5e9 from the third.
    const struct {
        const char* text;
        int integer;
        double real;
        double number;
    } cases[] = {
        { "5", 5, missingValue, 5 },
        { "5.0", INT_MAX, 5, 5 },
        { "-3", -3, missingValue, -3 },
        { "5000000000", INT_MAX, missingValue, 5e9 },
        { "18446744073709551615", INT_MAX, missingValue, 18446744073709551615. },
        { "1e2", INT_MAX, 100, 100 },
        { "0e-94", INT_MAX, 0, 0 },
        { "0.000000000000000000000000000000", INT_MAX, 0, 0 },
        { "0.1234567890123456789", INT_MAX, 0.1234567890123456789, 0.1234567890123456789 },
        { "\"5\"", INT_MAX, missingValue, missingValue },
        { "null", INT_MAX, missingValue, missingValue },
    };
    for (const auto& c : cases) {
        const PKJson json = parsed(std::string("[") + c.text + "]");
        EXPECT_EQ(json.at(0).intValue(), c.integer) << c.text;
        EXPECT_EQ(json.at(0).doubleValue(), c.real) << c.text;
        EXPECT_EQ(json.at(0).numberValue(), c.number) << c.text;
    }
}

TEST(Json, AbsentAndOddlyTypedValuesReadAsNothing)
{
    const PKJson json = parsed(R"({"text":"a\u0000b","none":null,"list":[1,2]})");
    EXPECT_EQ(json.size(), 3u);
    EXPECT_EQ(json.lookupMember("text").stringValue(), "a");
    // A null member counts in the size above, but hasMember treats it like an absent one.
    EXPECT_FALSE(json.hasMember("none"));
    EXPECT_FALSE(json.hasMember("absent"));
    EXPECT_EQ(json.lookupMember("list").size(), 2u);
    EXPECT_EQ(json.lookupMember("list").at(2).intValue(), INT_MAX);
    // Looking something up in an absent value gives another absent value, so a chain needs no
    // checks in between.
    EXPECT_EQ(json.lookupMember("absent").lookupMember("deeper").stringValue(), "");
    EXPECT_EQ(json.lookupMember("text").at(0).size(), 0u);
    EXPECT_FALSE(json.hasMember({}));
}

TEST(Json, BuildsObjectsInTheOrderOfTheirMembers)
{
    PKJson json;
    json.member("z").setDouble(1);
    json.member("a").setString("\"quoted\"");
    json.member("list").append().setInt(7);
    json.member("list").append().member("deep");
    // Setting a member again changes its value and keeps its place, so z stays first with 2.5.
    json.member("z").setDouble(2.5);
    json.member({}).setString({});
    EXPECT_EQ(json.stringify(), R"({"z":2.5,"a":"\"quoted\"","list":[7,{"deep":null}],"":""})");

    json.member("list").setDouble(std::nan(""));
    PKJson again = parsed(json.stringify());
    EXPECT_EQ(again.lookupMember("list").numberValue(), missingValue);
}

TEST(Json, MergesOnlyWhatIsAbsentOrNull)
{
    PKJson ours = parsed(R"({"kept":0,"blank":"","filled":null})");
    ours.mergeMissingMembers(parsed(R"({"kept":1,"blank":"x","filled":[1],"added":{"b":2}})"));
    // 0 and the empty string are values and stay; null gives way.
    EXPECT_EQ(ours.stringify(), R"({"kept":0,"blank":"","filled":[1],"added":{"b":2}})");
}

TEST(Json, CopiesAreDeepEvenOutOfThemselves)
{
    PKJson json = parsed(R"({"a":{"b":[1,2]}})");
    PKJson copy(json.lookupMember("a"));
    // The source is part of the value being replaced, so it must outlive the old contents until it
    // has been taken over.
    json.assignValue(json.lookupMember("a"));
    EXPECT_EQ(json.stringify(), R"({"b":[1,2]})");
    json.setNull();
    EXPECT_EQ(copy.stringify(), R"({"b":[1,2]})");
}

TEST(Json, ParseErrorsTellWhere)
{
    PKJson json;
    for (const char* text : { "", "{\"a\":1,}", "[1] [2]" }) {
        EXPECT_FALSE(json.parse(text)) << text;
        EXPECT_TRUE(json.lookupMember("error").stringValue().starts_with("Error parsing JSON at offset "))
            << text;
    }
    EXPECT_FALSE(json.parse(""));
    EXPECT_TRUE(json.lookupMember("error").stringValue().starts_with("Error parsing JSON at offset 0: "));
}

TEST(Json, DeepNestingIsAnErrorAndNoCrash)
{
    PKJson json;
    EXPECT_TRUE(json.parse(std::string(200, '[') + std::string(200, ']')));
    EXPECT_FALSE(json.parse(std::string(10'000'000, '[')));
    // The failed parse before must not spoil the object for the next one.
    EXPECT_TRUE(json.parse("[]"));
}
