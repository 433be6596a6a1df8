/*
 * Pins how stored numbers become text and come back, how precisions round, and how units are found
 * by key, label or variable. The tests on formatting and parsing read units from the running
 * application through one helper. Tests that count units or make custom ones build their own
 * PKAllUnits, so what they add does not disturb the others. Most tests are tables of cases, and a
 * new rule is best pinned by adding a row.
 */
#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/samples/PKVector.h"
#include "core/units/PKAllUnits.h"

#include <gtest/gtest.h>
#include <thread>

// The result is a reference into the application's table and the call goes through
// PKApp::current(), so an application object must exist before a test uses this.
static const PKUnits& units(std::string_view key)
{
    return PKApp::current()->unitsByName(key);
}

TEST(Units, ConstructorKeepsFactorsAndPrecisionsSound)
{
    // A factor of 0 becomes 1, so converting never divides by zero. A precision of 7 is kept,
    // while 8 is out of range and turns into the automatic one.
    EXPECT_EQ(PKUnits("X", 7, "", 0).factor(), 1);
    EXPECT_EQ(PKUnits("X", 7, "", 1).precision(), 7);
    EXPECT_EQ(PKUnits("X", 8, "", 1).precision(), automaticPrecision);
}

TEST(Units, NumbersAsTheUserReadsThem)
{
    // A negative precision counts decimals and a positive one counts places rounded away before
    // the point: 1234.5678 gives 1,234.57 with -2 and 1,200 with 2. Halves go away from zero, so
    // 72.5 W reads 73. A value that rounds to zero loses its minus sign. BALANCE stores the second
    // share, so 0.48 reads 52/48, and a share above 1 reads as missing.
    const struct {
        std::string_view key;
        double stored;
        int precision;
        const char* text;
    } cases[] = {
        { "NONE", 1234.5678, -2, "1,234.57" },
        { "NONE", 1234.5678, 2, "1,200" },
        { "NONE", 2.5, ownPrecision, "2.5" },
        { "WATTS", 72.5, ownPrecision, "73" },
        { "KM", 45.25, -1, "45.3" },
        { "NONE", 3, ownPrecision, "3" },
        { "NONE", 1.5e20, ownPrecision, "1.5e+20" },
        { "NONE", -0.0, 0, "0" },
        { "NONE", -0.001, -1, "0.0" },
        { "NONE", missingValue, 0, "--" },
        { "NONE", NAN, 0, "--" },
        { "KJ", 1234567, ownPrecision, "1,235" },
        { "WATTS_E", 2.5, -1, "+/-2.5" },
        { "WATTS_E", missingValue, -1, "--" },
        { "FAHRENHEIT", 100, ownPrecision, "212" },
        { "PERCENT", 0.1234, -1, "12.3" },
        { "PERCENT", INFINITY, -1, "--" },
        { "BALANCE", 0.48, 0, "52/48" },
        { "BALANCE", 0, 0, "100/0" },
        { "BALANCE", 0.4825, automaticPrecision, "51.75/48.25" },
        { "BALANCE", 1.2, 0, "--/--" },
        { "BALANCE", missingValue, 0, "--/--" },
        { "PHENOTYPE", 2, 0, "Sprinter" },
        { "PHENOTYPE", missingValue, 0, "--" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(units(c.key).formatDisplay(c.stored, c.precision), c.text) << c.key << ' ' << c.stored;
}

TEST(Units, ShortDistancesChangeTheirUnit)
{
    // MI is stored in kilometres like KM: 0.1 is 328 ft, and 0.25 is 0.155 miles, shown as 0.2.
    // Zero keeps the larger unit. A missing value still gets its label, and units without a label
    // get no thin space either.
    const struct {
        std::string_view key;
        double stored;
        const char* text;
    } cases[] = {
        { "WATTS", 250, "250\u2009W" },
        { "WATTS", missingValue, "--\u2009W" },
        { "NONE", 5, "5" },
        { "KM", 0.5, "500\u2009m" },
        { "KM", 0, "0.0\u2009km" },
        { "KM", 1, "1.0\u2009km" },
        { "MI", 0.1, "328\u2009ft" },
        { "MI", 0.25, "0.2\u2009mi" },
        { "HHMMSS", 65, "0:01:05" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(units(c.key).formatDisplayWithLabel(c.stored), c.text);
}

TEST(Units, WhatIsTypedComesBackAsStored)
{
    // Parsing drops thousands separators and a trailing label, then undoes the display conversion,
    // so 2 kJ is stored as 2000. A balance typed as one number is taken as the second share. The
    // comparison works for missingValue only because that is an ordinary number: NaN would not
    // equal itself.
    const struct {
        std::string_view key;
        const char* text;
        double stored;
    } cases[] = {
        { "NONE", "--", missingValue },
        { "NONE", "", missingValue },
        { "NONE", "1,234.5", 1234.5 },
        { "NONE", "12 W", 12 },
        { "KJ", "2", 2000 },
        { "PERCENT", "12.3", 0.123 },
        { "PERCENT", "--", missingValue },
        { "FAHRENHEIT", "212", 100 },
        { "BALANCE", "52/48", 0.48 },
        { "BALANCE", "48", 0.48 },
        { "BALANCE", "--/--", missingValue },
    };
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(units(c.key).parseDisplay(c.text), c.stored) << c.key << ' ' << c.text;
}

TEST(Units, MultiplesOfThePrecisionStayWhereTheyAre)
{
    // In doubles 0.3 / 0.1 is just below 3, so a bare floor would give 0.2. Both directions have
    // to recognise a value that is already a multiple.
    const PKUnits tenths("X", -1, "", 1);
    for (const double value : { 0.3, 0.7, 1.1, 1.2, -0.7 }) { // none of them divides evenly by 0.1
        EXPECT_DOUBLE_EQ(tenths.floorToPrecision(value), value);
        EXPECT_DOUBLE_EQ(tenths.ceilToPrecision(value), value);
    }
    // Precision 2 means steps of 100. The tie at -1250 goes away from zero, to -1300.
    const PKUnits hundreds("X", 2, "", 1);
    EXPECT_EQ(hundreds.floorToPrecision(1299), 1200);
    EXPECT_EQ(hundreds.ceilToPrecision(1201), 1300);
    EXPECT_EQ(hundreds.roundToPrecision(-1250), -1300);

    // Paces are held in minutes but step by whole seconds: 275 / 60 is 4:35 and stays, while 4.999
    // minutes is 299.94 seconds and falls to 299.
    const auto& pace = units("PACEKM");
    EXPECT_DOUBLE_EQ(pace.ceilToPrecision(275 / 60.0), 275 / 60.0);
    EXPECT_DOUBLE_EQ(pace.floorToPrecision(4.999), 299 / 60.0);
}

TEST(Units, WholeVectors)
{
    // Missing elements pass through unconverted; scaling them would turn them into numbers that
    // look real.
    const PKVector shown
        = units("FAHRENHEIT").vectorToDisplay(PKVector(std::vector { 0., missingValue, 100. }));
    EXPECT_EQ(shown.values(), (std::vector { 32., missingValue, 212. }));
    // There is nothing to convert in texts, so the result shares the storage instead of copying
    // it.
    const PKVector texts(std::vector<std::string> { "a" });
    EXPECT_TRUE(units("KM").vectorToDisplay(texts).sharesStorageWith(texts));
}

TEST(AllUnits, CustomUnitsBehaveLikeTheUnitTheyName)
{
    // The count is read before a custom key is asked for, because such a lookup adds units. Keys
    // are case-sensitive: "watts" is unknown and gives the shared unitless object, which is
    // compared by address.
    const PKAllUnits all;
    EXPECT_EQ(all.count(), 63u);
    EXPECT_EQ(&all.unitsForKey("watts"), &unitlessUnits());

    // What follows CUSTOM is the label, and a unit recognised in it lends its key and precision. A
    // label that is a plain number can set the precision instead: -2 does, while 02 and 9 stay
    // mere labels with automatic precision.
    const struct {
        const char* key;
        const char* label;
        const char* kind;
        int precision;
    } cases[] = {
        { "CUSTOMW/kg", "W/kg", "WATTSKG", -1 },
        { "CUSTOMWatts per hour", "Watts per hour", "WATTS", 0 },
        { "CUSTOM-2", "-2", "NONE", -2 },
        { "CUSTOM02", "02", "NONE", automaticPrecision },
        { "CUSTOM9", "9", "NONE", automaticPrecision },
        { "CUSTOM", "", "NONE", automaticPrecision },
    };
    for (const auto& c : cases) {
        const auto& custom = all.unitsForKey(c.key);
        EXPECT_EQ(custom.name(), c.key);
        EXPECT_EQ(custom.label(), c.label);
        EXPECT_EQ(custom.key(), c.kind);
        EXPECT_EQ(custom.precision(), c.precision);
        // Asking again must give the same object, since callers hold references and compare
        // addresses.
        EXPECT_EQ(&all.unitsForKey(c.key), &custom);
    }
    EXPECT_EQ(all.unitsForKey("CUSTOM% of FTP").formatDisplay(0.5), "50.00"); // the class comes along
}

TEST(AllUnits, FoundByLabel)
{
    const PKAllUnits all;
    // Labels, unlike keys, match whatever their case and surrounding spaces. An unknown label
    // makes a custom unit, whereas an empty one means no unit.
    EXPECT_EQ(&all.unitsForLabel(" KM "), &all.unitsForKey("KM"));
    EXPECT_EQ(all.unitsForLabel("").name(), "NONE");
    EXPECT_EQ(all.unitsForLabel("furlongs").name(), "CUSTOMfurlongs");
}

TEST(AllUnits, ThreadsMakeCustomUnitsTogether)
{
    const PKAllUnits all;
    // The vector has its final size before the threads start, because each thread writes through a
    // reference to its own element.
    std::vector<const PKUnits*> answers(4);
    std::vector<std::thread> threads;
    for (auto& answer : answers)
        threads.emplace_back([&] {
            // The threads ask for the same fifty keys, so they compete to make each unit. The
            // total of 63 + 50 = 113 shows that no key was added twice.
            for (int i = 0; i < 50; ++i)
                answer = &all.unitsForKey("CUSTOMthing " + std::to_string(i));
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(all.count(), 113u);
    for (const auto* answer : answers)
        EXPECT_EQ(answer, &all.unitsForKey("CUSTOMthing 49"));
}

TEST(UnitsByVariable, BothSystems)
{
    // Longer names can find their units by how they end or begin, as "XC Skispeed" and "powerleft"
    // do. Case counts: "BikePower" is known but "Power" is not. Unknown and empty names give NONE.
    const struct {
        const char* variable;
        const char* english;
        const char* metric;
    } cases[] = {
        { "distance", "MI", "KM" },
        { "weight", "LB", "KG" },
        { "temperature", "FAHRENHEIT", "CELSIUS" },
        { "power", "WATTS", "WATTS" },
        { "runpace", "PACEMI", "PACEKM" },
        { "XC Skispeed", "MPH", "KPH" },
        { "BikePower", "WATTS", "WATTS" },
        { "Power", "NONE", "NONE" },
        { "powerleft", "WATTS", "WATTS" },
        { "heartratezone", "BPM", "BPM" },
        { "@ftp", "NONE", "NONE" },
        { "", "NONE", "NONE" },
    };
    const PKAllUnits all;
    for (const auto& c : cases) {
        // Argument 0 selects the English system and 1 the metric one.
        EXPECT_EQ(all.defaultUnitsByVariable(0).unitsForVariable(c.variable).key(), c.english) << c.variable;
        EXPECT_EQ(all.defaultUnitsByVariable(1).unitsForVariable(c.variable).key(), c.metric) << c.variable;
    }
}
