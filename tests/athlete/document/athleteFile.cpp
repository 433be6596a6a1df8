/*
 * Checks what an athlete's file keeps and which files she accepts, and how her dated settings are
 * looked up. Two helpers write a document to a string and load one from it, so the tests can
 * compare, cut and damage files without touching the disk. One test writes its own files field by
 * field, to include what the document itself would not write.
 */
#include "athlete/support.h"

namespace {

std::string bytesOf(PKAthleteDocument& athlete)
{
    PKMemoryWriter writer;
    EXPECT_TRUE(athlete.writeDocument(writer));
    return writer.takeBytes();
}

// Gives the outcome as one string, so a failed comparison shows the reason for the refusal.
std::string load(PKAthleteDocument& athlete, const std::string& bytes)
{
    PKMemoryReader reader(bytes, "Ann.zeq4athlete");
    std::string error;
    return athlete.loadDocument(reader, athleteExtension, error) ? "loaded" : error;
}

} // namespace

TEST_F(AthleteTest, ComesBackFromHerFile)
{
    closeRide({ 2020, 5, 1, 10, 30, 0 });
    athlete->editFields([](PKAthleteFields& fields) {
        fields.firstName = "Ann";
        fields.lastName = "Smith";
        fields.gender = "female";
        fields.birthDate = PKDate(1990, 2, 28);
        fields.tags = { "coached" };
        fields.photoFileName = "../Photo.jpg";
        fields.deletedServiceWorkoutIds = { 7, -1 };
        fields.deletionsToSend = { { 7, "2024-02-29T10:00:00" }, { 8, "" } };
        fields.lastFullSync = PKDateTime(2024, 2, 29, 23, 59, 59);
        fields.rampLimits.warningHigh = 6;
        fields.devices = { PKDevice("Garmin", "EDGE520", "77") };
    });
    // The ride of that day has 250 watts, so its tss becomes 100 * (250 / 270.5)^2, about 85.4,
    // which the end of the test expects.
    athlete->setDatedValue(270.5, AthleteSetting::sftp, PKDate(2020, 5, 1));
    athlete->insertChartName(DocumentKind::workout, SportGroup::bike, "Power.zeq4chart", {});
    athlete->addAthleteRange(
        std::make_shared<PKAthleteRangeItem>("Camp", athlete->newRangeId(), PKDateRange(), true));
    athlete->startUpdateDocument();
    // Until the updates are done the ride may be missing from the list, and the bytes could change
    // between two writes.
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    const std::string first = bytesOf(*athlete);
    PKAthleteDocument copy;
    ASSERT_EQ(load(copy, first), "loaded");
    // Compared inside EXPECT_TRUE, so that a failure does not print two binary files.
    EXPECT_TRUE(bytesOf(copy) == first);

    const PKAthleteFields fields = copy.fields();
    EXPECT_EQ(copy.athleteName(), "Ann Smith");
    EXPECT_EQ(fields.birthDate, PKDate(1990, 2, 28));
    // The "../" of the name she was given is gone, so it cannot lead out of a folder.
    EXPECT_EQ(fields.photoFileName, "_Photo.jpg");
    EXPECT_EQ(fields.deletedServiceWorkoutIds, (std::vector { 7, -1 }));
    // Joined, the two must be the date of 7 alone, since that of 8 is empty. If either id were
    // lost, at() would throw.
    EXPECT_EQ(fields.deletionsToSend.at(7) + fields.deletionsToSend.at(8), "2024-02-29T10:00:00");
    EXPECT_EQ(fields.rampLimits.warningHigh, 6);
    EXPECT_EQ(fields.devices.size(), 1u);
    EXPECT_EQ(copy.datedValue(AthleteSetting::sftp, PKDate(2020, 5, 1)), 270.5);
    EXPECT_TRUE(copy.containsChartName(DocumentKind::workout, SportGroup::bike, "Power.zeq4chart"));
    EXPECT_TRUE(copy.findRangeByName("Camp"));
    ASSERT_EQ(copy.countWorkouts(), 1u);
    // It follows from the threshold of the day and is not in the file.
    EXPECT_NEAR(copy.workouts()[0]->metricValue(Metric::tss), 100 * std::pow(250 / 270.5, 2), 1e-9);
}

TEST_F(AthleteTest, ReadsOnlyWhatItCanFollow)
{
    // Writes the signature and one root record by hand, with whatever fields the caller puts in.
    const auto fileWith = [](const std::function<void(PKEncoder&)>& fill) {
        PKEncoder root(Field::athleteRoot);
        fill(root);
        PKMemoryWriter writer;
        EXPECT_TRUE(writer.writeString("zeq4athlete\x1A") && root.writeTo(writer));
        return writer.takeBytes();
    };
    // The unknown field stands before the first name, so the name is only found if the reader
    // skips the right number of bytes.
    const auto ofBuild = [&](std::string_view build) {
        return fileWith([&](PKEncoder& root) {
            root.encodeString(Field::createdBuild, build);
            root.encodeString(60000, "of a later program");
            root.encodeString(Field::firstName, "Ann");
        });
    };
    PKAthleteDocument copy;
    EXPECT_EQ(load(copy, ofBuild("19")), "loaded");
    EXPECT_EQ(copy.athleteName(), "Ann");
    // The file has no weight, so this is the value she starts with.
    EXPECT_EQ(copy.datedValue(AthleteSetting::weight, PKDate(2020, 1, 1)), 70);
    // Build 19 is the oldest that is read here; 18 is refused with a message that names it.
    EXPECT_TRUE(load(copy, ofBuild("18")).starts_with("Your data was created by build 18, which is not"));
    EXPECT_EQ(load(copy, "zeq4\x1A"), "Invalid athlete file.");

    // Cut anywhere, a file is refused, or its backup would never take its place.
    const std::string whole = bytesOf(*athlete);
    // Tries each of the first offsets and then ever fewer: the step is 1 below 50, 2 at 50 and 21
    // at 1000. Offset 0 is the empty file.
    for (size_t at = 0; at < whole.size(); at += 1 + at / 50) {
        ASSERT_NE(load(copy, whole.substr(0, at)), "loaded") << at;
        std::string overwritten = whole;
        overwritten[at] = '\xFF';
        // A changed byte may still give a readable file, so the result is not checked. Loading
        // just has to come to an end, and the same copy is used again after every failure.
        load(copy, overwritten);
    }
}

TEST_F(AthleteTest, AValueHoldsFromItsDayOn)
{
    athlete->setDatedValue(270, AthleteSetting::sftp, PKDate(2020, 5, 1));
    const auto on = [&](const PKDate& date, bool exact = false) {
        return athlete->datedValue(AthleteSetting::sftp, date, exact);
    };
    // Even the value she starts with has a first day, and before it there is none.
    EXPECT_EQ(on(PKDate(1979, 12, 31)), missingValue);
    EXPECT_EQ(on(PKDate(2020, 4, 30)), 250);
    EXPECT_EQ(on(PKDate(2020, 5, 1), true), 270);
    EXPECT_EQ(on(PKDate(2020, 5, 2)), 270);
    // An exact lookup finds a value only on the day it was entered for, not on the days it still
    // holds.
    EXPECT_EQ(on(PKDate(2020, 5, 2), true), missingValue);
    EXPECT_EQ(athlete->datedValues(AthleteSetting::sftp).findVector(AthleteSetting::sftp)->values(),
        (std::vector<double> { 250, 270 }));
    EXPECT_TRUE(athlete->removeDatedValue(AthleteSetting::sftp, PKDate(2020, 5, 1)));
    // Nothing is left on that day, so the second call reports false, and the 250 before it holds
    // again.
    EXPECT_FALSE(athlete->removeDatedValue(AthleteSetting::sftp, PKDate(2020, 5, 1)));
    EXPECT_EQ(on(PKDate(2020, 5, 2)), 250);
}
