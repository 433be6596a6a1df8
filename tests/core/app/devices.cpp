/*
 * Plays the mounting and unmounting of sport devices with folders on disk, and checks which import
 * pages are asked for and which devices are known afterwards. The fixture replaces the import page
 * with a hook that notes the folder, serial number and file extension it was given. Further tests
 * cover the choice of a date reader by extension, and the stored form, equality and model names of
 * PKDevice.
 */
#include "core/app/PKCoreHooks.h"
#include "core/encoding/PKEncoder.h"
#include "core/encoding/PKReader.h"
#include "support/TestApp.h"
#include "support/TestDocuments.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

class Devices : public testing::Test {
protected:
    Devices()
    {
        app.setHomeDocument(&home, "test");
        coreHooks().runDeviceImportPage
            = [this](std::string_view path, const PKDevice& device, std::string_view extension) {
                  pages.push_back(fs::path(path).filename().string() + ' ' + device.serialNumber + ' '
                      + std::string(extension));
              };
    }
    ~Devices() override
    {
        // The app points to home, so it must let go before that member is destroyed; the hooks
        // hold this fixture too.
        app.setHomeDocument(nullptr, {});
        coreHooks() = {};
    }
    void write(const std::string& name, const std::string& bytes)
    {
        // Creates the folders on the way, so a test can lay out a device with a few calls.
        const auto path = fs::path(folder.path()) / name;
        fs::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << bytes;
    }

    PKApp& app = *PKApp::current();
    TestHome home;
    TestFolder folder;
    std::vector<std::string> pages;
};

TEST_F(Devices, AFactorLoggerIsNamedByItsFirstWholeLog)
{
    write("FLOGGER/a.log", "too short");
    // The serial number is the four bytes at offset 16, lowest first: 15 CD 5B F7 is 0xF75BCD15,
    // or 4149988629. It is above the range of a signed 32-bit number, so it must be read as
    // unsigned. The 9 bytes of a.log do not reach that far, and c.log comes too late to matter.
    write("FLOGGER/b.log", std::string(16, '\0') + "\x15\xCD\x5B\xF7" + std::string(12, '\0'));
    write("FLOGGER/c.log", std::string(32, '1'));
    app.volumeMounted(folder / "FLOGGER");

    ASSERT_EQ(home.knownDevices.size(), 1u);
    EXPECT_TRUE(objectsEqual(home.knownDevices[0], PKDevice("Factor", "Logger", "4149988629")));
    EXPECT_EQ(pages, std::vector<std::string> { "FLOGGER 4149988629 log" });
}

TEST_F(Devices, AGarminBringsItsRidesAndTakesItsAthletesLevelsWhileItIsThere)
{
    // Static, because the methods of a local class cannot use the local variables of the function
    // around it.
    static std::atomic<int> running;
    struct Levels : PKThread {
        void run() override
        {
            ++running;
            // Runs until it is told to quit, so running shows whether unmounting really stops the
            // thread.
            while (!shouldQuit())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            --running;
        }
    };
    std::string athlete;
    coreHooks().readDeviceFile = [](std::string_view path, PKDevice& device) {
        device = PKDevice("garmin", "edge520", "77");
        // Sets the device even when the file is missing, so the app has to heed the result.
        return PKApp::current()->fileExists(path);
    };
    coreHooks().makeDeviceLevelsThread = [&](std::string_view name) {
        athlete = name;
        return std::make_unique<Levels>();
    };
    write("Garmin/Activity/1.fit", "");
    write("Garmin/Activities/1.fit", "");
    app.volumeMounted(folder.path());
    EXPECT_TRUE(pages.empty()); // nothing says which device it is

    write("Garmin/DEVICE.FIT", "");
    app.volumeMounted(folder.path());
    // Both folders hold a ride, but only one page is asked for, with Activities.
    EXPECT_EQ(pages, std::vector<std::string> { "Activities 77 fit" });
    EXPECT_EQ(athlete, "Ann");
    ASSERT_TRUE(waitUntil([] { return running == 1; }));

    // The second mount must not forget the thread of the first.
    app.volumeMounted(folder.path());
    EXPECT_TRUE(app.findDevice("garmin", "edge520", "77"));
    // The slash at the end must not keep the path from matching the mounted one.
    app.volumeUnmounted(folder.path() + "/");
    EXPECT_FALSE(app.findDevice("garmin", "edge520", "77"));
    EXPECT_TRUE(waitUntil([] { return running == 0; }));
}

// Devices of one maker often have the same name, and so the same path.
TEST_F(Devices, AGarminThatTakesThePlaceOfAnotherOneIsAskedAboutToo)
{
    coreHooks().readDeviceFile = [this](std::string_view, PKDevice& device) {
        // Answers 77 until the first page has been asked for, then 78. One mount gives both pages,
        // so the device has to be read again after a page, and asking ends when it is the same as
        // before.
        device = PKDevice("garmin", "edge520", pages.empty() ? "77" : "78");
        return true;
    };
    write("Garmin/Activity/1.fit", "");
    app.volumeMounted(folder.path());
    EXPECT_EQ(pages, (std::vector<std::string> { "Activity 77 fit", "Activity 78 fit" }));
    app.volumeUnmounted(folder.path());
}

TEST_F(Devices, TheExtensionInAnyCasePicksWhoReadsTheDate)
{
    const PKDateTime start(2018, 4, 27, 10, 30, 0);
    // The key is in small letters, so ride.FIT is found only if its extension is lowered first.
    // The size of 4 shows that the reader has the whole content, "ride". No reader is set for txt,
    // so that file has no date.
    coreHooks().workoutDateSniffers["fit"] = [&](PKReader& reader, PKDateTime& dateTime) {
        dateTime = start;
        return reader.size() == 4;
    };
    write("ride.FIT", "ride");
    write("ride.txt", "ride");
    PKDateTime dateTime;
    EXPECT_TRUE(app.workoutDateTimeFromFile(folder / "ride.FIT", dateTime));
    EXPECT_EQ(dateTime, start);
    EXPECT_FALSE(app.workoutDateTimeFromFile(folder / "ride.txt", dateTime));
}

TEST(Device, StoredFormAndEquality)
{
    PKDevice device("Factor", "Logger", "7");
    device.copiedFiles = { "/media/b.log", "/media/a.log" };
    PKEncoder encoder(1);
    device.encode(encoder);
    PKDevice read("other", "device", "");
    // Decoding has to replace this list, not add to it.
    read.copiedFiles = { "old" };
    ASSERT_TRUE(read.decode(encoder.payload()));
    EXPECT_TRUE(objectsEqual(read, device));
    EXPECT_EQ(read.copiedFiles, device.copiedFiles);

    // Copied files are not part of a device's identity: the two stay equal without them, but not
    // with another serial number.
    read.copiedFiles.clear();
    EXPECT_TRUE(objectsEqual(read, device));
    read.serialNumber = "8";
    EXPECT_FALSE(objectsEqual(read, device));

    // Every field is there, even of a blank device.
    PKEncoder blank(1);
    PKDevice().encode(blank);
    EXPECT_EQ(blank.payload().size(), 5 * 4u);
}

TEST(Device, ModelsThatTakeTrainingLevels)
{
    // Case does not matter, and more may follow the number, as in "edge820 Plus". A space before
    // the number is not accepted, although "_Explore_" is.
    const std::pair<const char*, bool> cases[] = { { "EDGE520", true }, { "edge820 Plus", true },
        { "Edge_Explore_820", true }, { "EDGE 820", false }, { "EDGE51", false }, { "", false } };
    for (auto [model, expected] : cases)
        EXPECT_EQ(PKDevice("GARMIN", model, "1").supportsLevels(), expected) << model;
}

} // namespace
