/*
 * Checks what surrounds the samples of a file: when it began, which device wrote it, and how power
 * zones get onto a device. Start times come from the contents, from the name of the file, or from
 * both, and the quick look and the full loader are compared on the same bytes. Zones are written
 * to a folder that plays the device and are then decoded again. Temporary folders hold the files
 * that the tests write.
 */
#include "import/FitRecording.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "import/fit/codec/FitDecoder.h"
#include "import/fit/fitFiles.h"
#include "import/fit/fitNames.h"
#include "support/TestApp.h"

#include <fstream>

TEST(FitFiles, TimesCountFromTheEndOf1989)
{
    // 1,000,000,000 seconds are 11,574 days and 6,400 seconds, hence 01:46:40. Times before the
    // epoch count backwards, and a value that stands for no time gives the first day of 1901
    // instead of overflowing.
    const std::pair<int64_t, std::string_view> cases[] = {
        { 0, "1989-12-31T00:00:00" }, { 1'000'000'000, "2021-09-08T01:46:40" },
        { 86399, "1989-12-31T23:59:59" }, { -1, "1989-12-30T23:59:59" }, // local time, west of Greenwich
        { noFitTime, "1901-01-01T00:00:00" }, { noFitTime - 1, "1901-01-01T00:00:00" }, // after the calendar
    };
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(dateTimeFromFitTime(seconds).isoString(), text);
}

TEST(FitFiles, DevicesNameTheirFilesByTheStart)
{
    // Six numbers are needed, with or without leading zeros, and they must form a real date and
    // time: hour 24 and 30 February are refused. Hyphens in the folder do not count.
    const std::pair<std::string_view, std::string_view> cases[] = {
        { "/media/a-b/2017-06-03-08-15-00.fit", "2017-06-03T08:15:00" },
        { "2017-6-3-8-15-0.fit", "2017-06-03T08:15:00" },
        { "2017-06-03-08-15.fit", "" },
        { "2017-06-03-24-00-00.fit", "" },
        { "2017-02-30-08-15-00.fit", "" },
        { "my-old-ride-on-the-bike.fit", "" },
    };
    for (const auto& [path, expected] : cases) {
        PKDateTime dateTime;
        EXPECT_EQ(dateTimeFromDeviceFileName(path, dateTime), !expected.empty()) << path;
        // A refused name must also leave the date unset, not half filled.
        EXPECT_EQ(dateTime.isSet() ? dateTime.isoString() : "", expected) << path;
    }
}

TEST(FitFiles, TheStartIsInTheTimeOfTheDevice)
{
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin")) // two hours ahead in September
        return;
    // The quick look and the loader have an expectation each, because the loader answers with the
    // first record, a second after the timer starts, unless it takes the time from the name.
    struct Case {
        int localOffset;
        std::string_view name, sniffed, loaded;
    };
    // The ride starts at 01:46:40 in Greenwich. An offset of 3600 gives 02:46:40 and outranks the
    // name. 3601 seconds and 15 hours are no time zones, so Berlin's 03:46:40 is used. Then the
    // name can help: 21:47:20 is four hours behind Greenwich and 40 seconds late, which both
    // readers accept. 21:52:00 is 5:20 late, too much for the quick look, while the loader still
    // takes it.
    const Case cases[] = {
        { 3600, "ride.fit", "2021-09-08T02:46:40", "2021-09-08T02:46:41" },
        { -8 * 3600, "ride.fit", "2021-09-07T17:46:40", "2021-09-07T17:46:41" },
        { 3601, "ride.fit", "2021-09-08T03:46:40", "2021-09-08T03:46:41" }, // no time zone
        { 15 * 3600, "ride.fit", "2021-09-08T03:46:40", "2021-09-08T03:46:41" },
        { 3601, "2017-06-03-08-15-00.fit", "2021-09-08T03:46:40", "2017-06-03T08:15:00" },
        // the name is of New York, a little late; then of nowhere
        { 3601, "2021-09-07-21-47-20.fit", "2021-09-07T21:47:20", "2021-09-07T21:47:20" },
        { 3601, "2021-09-07-21-52-00.fit", "2021-09-08T03:46:40", "2021-09-07T21:52:00" },
        { 3600, "2021-09-07-21-46-40.fit", "2021-09-08T02:46:40", "2021-09-08T02:46:41" },
    };
    for (const Case& test : cases) {
        FitRecording ride;
        // It lies ten minutes before the timer starts and must not be taken for the start of the
        // ride.
        ride.event(-600, 38, 3, 1); // the battery's level
        ride.timer(0, 0);
        ride.heartRates(1, 3);
        ride.activity(test.localOffset);
        const std::string bytes = ride.finish();
        PKMemoryReader reader(bytes, test.name);
        PKDateTime sniffed;
        EXPECT_TRUE(garminWorkoutDateTime(reader, sniffed));
        EXPECT_EQ(sniffed.isoString(), test.sniffed);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, bytes, test.name));
        EXPECT_EQ(workout.startDateTime().isoString(), test.loaded);
    }
    // Here the summary precedes the records and no timer event helps. Its timestamp is an hour
    // after its start time, so reading the wrong one would give 04:46:40.
    FitRecording summaryFirst;
    summaryFirst.add(FitMessageNumber::session,
        { { fitTimestamp, UInt32, fitStart + 3600. }, { FitSession::startTime, UInt32, fitStart } });
    summaryFirst.heartRates(1, 3);
    const std::string summarized = summaryFirst.finish();
    PKMemoryReader summaryReader(summarized);
    PKDateTime start;
    EXPECT_TRUE(garminWorkoutDateTime(summaryReader, start));
    EXPECT_EQ(start.isoString(), "2021-09-08T03:46:40"); // not when it ended

    FitRecording timeless;
    timeless.fileId(1, 2067, 77);
    const std::string bytes = timeless.finish();
    PKMemoryReader reader(bytes);
    PKDateTime sniffed;
    EXPECT_FALSE(garminWorkoutDateTime(reader, sniffed));
}

TEST(FitFiles, ANameDatesWhatItsContentsDoNot)
{
    registerImport();
    const TestFolder folder;
    // The extension may be in capitals. The second name holds no date, so nothing is left to
    // answer with.
    const std::pair<std::string, std::string_view> cases[] = {
        { folder / "2017-06-03-08-15-00.FIT", "2017-06-03T08:15:00" },
        { folder / "ride.fit", "" },
    };
    for (const auto& [path, expected] : cases) {
        // The stream is a temporary and closes at the end of the statement, so the text is on the
        // disk before the app reads it. It cannot be decoded, which leaves the name as the one
        // source.
        std::ofstream(path) << "damaged";
        PKDateTime start;
        EXPECT_EQ(PKApp::current()->workoutDateTimeFromFile(path, start), !expected.empty());
        EXPECT_EQ(start.isSet() ? start.isoString() : "", expected);
    }
}

TEST(FitFiles, TheDeviceFileNamesTheDevice)
{
    registerImport();
    const TestFolder folder;
    // Each call overwrites the same file, whose name has a space and a letter beyond ASCII to try
    // the handling of paths. A refused device gives an empty text.
    const auto identityOf = [&](int manufacturer, int product, uint32_t serialNumber) {
        FitRecording device;
        device.fileId(manufacturer, product, serialNumber);
        const std::string path = folder / "Device ü.fit";
        std::ofstream(path, std::ios::binary) << device.finish();
        PKDevice found;
        return coreHooks().readDeviceFile(path, found)
            ? found.manufacturer + '/' + found.model + '/' + found.serialNumber
            : "";
    };
    EXPECT_EQ(identityOf(1, 2067, 77), "Garmin/EDGE520/77");
    // An unknown model leaves its place empty and the device is still accepted, whereas a serial
    // number of 0 or a maker without a name makes the whole file refused.
    EXPECT_EQ(identityOf(1, 9999, 77), "Garmin//77");
    EXPECT_EQ(identityOf(1, 2067, 0), "");
    EXPECT_EQ(identityOf(41, 1, 77), "");
    EXPECT_FALSE(garminDeviceinfo(folder / "none.fit"));
}

TEST(FitFiles, ADeviceGetsItsZonesInItsInbox)
{
    const TestFolder mount;
    PKApp& app = *PKApp::current();
    std::string error;
    // The fractions and the open top zone are deliberate: the file stores whole watts, so 250.4
    // becomes 250 and 187.6 becomes 188, and the missing limit becomes 65534, the highest value
    // below the 0xFFFF that means invalid.
    const PKPowerZones zones { 250.4, { { "1", 140 }, { "2", 187.6 }, { "7", missingValue } } };
    // This must run before the folder is made, since the folder is what the refusal depends on.
    EXPECT_FALSE(writePowerZones(mount.path(), zones, error)); // this is no device
    EXPECT_NE(error, "");

    ASSERT_TRUE(app.makeFolder(mount / "Garmin", error));
    FitRecording device;
    device.fileId(1, 2067, 77);
    std::ofstream(mount / "Garmin/Device.fit", std::ios::binary) << device.finish();
    ASSERT_TRUE(writePowerZones(mount.path(), zones, error)) << error;
    // Writing again while the first file still waits must succeed and leave a single file, as the
    // count below shows.
    ASSERT_TRUE(writePowerZones(mount.path(), zones, error)) << error; // not yet fetched

    const auto files = app.listFolder(mount / "Garmin/NewFiles", "fit", 0, ListKinds::Files);
    ASSERT_EQ(files.size(), 1);
    std::string bytes;
    ASSERT_TRUE(app.readFile(mount / "Garmin/NewFiles/" + files[0].path, bytes, error));
    std::vector<std::string> found;
    FitDecoder decoder(bytes);
    // Whatever is neither the file id nor the threshold is printed as a zone, so an unexpected
    // message would show up as an extra line. Comparing the whole list also checks the order: id,
    // threshold, then zones from the lowest.
    EXPECT_TRUE(decoder.decode([&](const FitMessage& message) {
        if (message.definition->message == FitMessageNumber::fileId)
            found.push_back(formatString(
                "type %g serial %g", message.value(FitFileId::type), message.value(FitFileId::serialNumber)));
        else if (message.definition->message == FitMessageNumber::zonesTarget)
            found.push_back(formatString("threshold %g", message.value(FitZonesTarget::thresholdPower)));
        else
            found.push_back(formatString("%g %s %g", message.value(fitMessageIndex),
                std::string(message.text(FitPowerZone::name)), message.value(FitPowerZone::highValue)));
        return true;
    }));
    EXPECT_EQ(found,
        (std::vector<std::string> {
            "type 3 serial 77", "threshold 250", "0 1 140", "1 2 188", "2 7 65534" }));
}

TEST(FitFiles, NamesOfMakersAndModels)
{
    EXPECT_EQ(fitManufacturerName(28), "Orvindale");
    EXPECT_EQ(fitManufacturerName(41), "");
    EXPECT_EQ(fitManufacturerName(0xFFFF), "");
    // Models are looked up within their maker: 2067 has a name under maker 1 and none under maker
    // 2. Unlike a maker, a model of 0xFFFF does get a name.
    EXPECT_EQ(fitProductName(1, 65534), "CONNECT");
    EXPECT_EQ(fitProductName(1, 0xFFFF), "INVALID");
    EXPECT_EQ(fitProductName(1, 0), "");
    EXPECT_EQ(fitProductName(2, 2067), "");
    EXPECT_EQ(fitProductName(68, 28), "Stealth 10");
}
