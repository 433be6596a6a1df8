/*
 * Checks that the program writes the same bytes to disk whatever the language. addContents fills a
 * library with an athlete, a ride, results and a chart, waiting for the background work after each
 * stage; files restarts the library and reads back what was written, with the folder's name evened
 * out. The test packs these pairs into one file, names it in an environment variable and, once the
 * German locale is in place, compares its own files with the ones that the variable names.
 */
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/support.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/PKChartDocument.h"
#include "core/text/PKStringPairs.h"
#include "core/text/text.h"
#include "support/TestPanel.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <filesystem>

namespace {

struct WrittenFiles : AthleteTest {
    WrittenFiles()
    {
        registerWorkoutExpressions();
        registerAthleteExpressions();
        registerPanelConfig<TestPanel>("TestPanel");
    }

    void addContents()
    {
        // Before the ride, as its curves are kept with what she weighed when they were worked out.
        athlete->editFields([](PKAthleteFields& fields) {
            fields.firstName = "Zoë";
            fields.birthDate = PKDate(1990, 2, 28);
            fields.rampLimits.warningHigh = 6.5;
        });
        athlete->setDatedValue(70.25, AthleteSetting::weight, PKDate(2020, 5, 1));
        athlete->addDefaultAthleteRanges();
        athlete->startUpdateDocument();
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

        std::string handle, error;
        std::vector<double> powers(3600);
        // Uneven powers from 150 to below 360 W, the same in each run: sample 15 gets 225 % 211 =
        // 14 more than 150, so 164.
        for (size_t i = 0; i < powers.size(); ++i)
            powers[i] = 150 + double(i * i % 211);
        PKWorkoutDocument* ride = addRide({ 2020, 5, 1, 10, 30, 15 }, handle, powers);
        ride->editFields([](PKWorkoutFields& fields) {
            fields.title = "Hügel";
            fields.planned = { 80.5, 5400, 45.5, 900000 };
            fields.tags = { "race", "Hills" };
        });
        auto lap = std::make_shared<PKWorkoutRangeItem>(
            "Lap 1", ride->newRangeId(), PKWorkoutRangeItem::Kind::Device, 0.5, 1200.25);
        ASSERT_TRUE(ride->addRange(lap));
        ride->updateDocument(nullptr);
        ASSERT_TRUE(ride->saveDocumentNow(error)) << error;
        // Gives back the handle that addRide filled in; the variable is then free for the chart.
        ride->closeDocument(handle);

        // On a busy machine the update leaves the curves of a ride to whoever asks for them first.
        athlete->startUpdateDocument();
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
        for (const char* expression :
            { "meanmax(power)", "meanmax(bikepower)", "meanmax(_rapower4)", "max(meanmax(power)) * 1234.5" })
            ASSERT_TRUE(
                athlete->evaluateExpression(nullptr, athlete->findRange(RangeId::all).get(), {}, expression));

        auto* chart = dynamic_cast<PKChartDocument*>(PKApp::current()->newDocument(chartExtension));
        handle = chart->addHandle({});
        auto panel = std::make_unique<TestPanel>();
        panel->text = "power * 1.5";
        chart->setConfiguration(std::move(panel));
        chart->setPath(library.path("Power.zeq4chart"));
        ASSERT_TRUE(chart->saveDocumentNow(error)) << error;
        chart->closeDocument(handle);
    }

    // What lies on the disk when the program has ended, by name; without backups.
    PKStringPairs files()
    {
        library.restart();
        PKApp& app = *PKApp::current();
        const std::string folder = library.path("");
        std::vector<std::string> paths = { app.settingsFilePath() };
        // extension() is what follows the last dot: "Ann.zeq4athlete" is taken, but
        // "Ann.zeq4athlete.1" has the extension ".1" and is left out.
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (entry.is_regular_file() && entry.path().extension().string().starts_with(".zeq4"))
                paths.push_back(entry.path());
        PKStringPairs files;
        for (const std::string& path : paths) {
            std::string bytes, error;
            EXPECT_TRUE(app.readFile(path, bytes, error)) << error;
            // The settings name the folder, which is another one in each run; and so are the numbers behind
            // them.
            if (path == app.settingsFilePath())
                bytes = DocumentFile::contentsWithout({}, bytes);
            // Without its last character, the separator, so that places which name the folder
            // without one are evened out too. The keys below are cut at the full length and so
            // begin with no separator.
            replaceAll(bytes, folder.substr(0, folder.size() - 1), "library");
            files.setValueForKey(path.starts_with(folder) ? path.substr(folder.size()) : "settings", bytes);
        }
        return files;
    }
};

} // namespace

// Numbers with a comma and dates with points are for the screen; a library moves between machines.
TEST_F(WrittenFiles, AreTheSameInEveryLanguage)
{
    addContents();
    const PKStringPairs written = files();
    std::set<std::string> kinds;
    for (const auto& [name, bytes] : written.pairs())
        kinds.insert(PKApp::current()->fileExtension(name));
    // If a kind of file were no longer written, the comparison below would not notice, as it would
    // be absent on both sides.
    EXPECT_EQ(kinds.size(), 6u) << "settings, home, athlete, workout, chart and results";

    const TestFolder folder;
    PKEncoder encoded(1);
    written.encode(encoded);
    std::string error, bytes;
    ASSERT_TRUE(PKApp::current()->writeFile(folder / "english", encoded.payload(), error)) << error;
    // The false keeps a value that is already there: a run that starts with the variable set reads
    // the file named by it, not the one just written.
    setenv("ZEQ_TEST_ENGLISH_FILES", (folder / "english").c_str(), false);
    if (!inPlace("de_DE.UTF-8"))
        return;
    // Proves that the locale really groups by points and has a decimal comma; otherwise equal
    // files would show nothing.
    EXPECT_EQ(formatString("%'.2f", 1234567.891), "1.234.567,89");
    ASSERT_TRUE(PKApp::current()->readFile(std::getenv("ZEQ_TEST_ENGLISH_FILES"), bytes, error)) << error;
    PKStringPairs english;
    ASSERT_TRUE(english.decode(bytes));
    EXPECT_EQ(written.pairs().size(), english.pairs().size());
    // Goes through the English names only, so a file too many in this run shows just in the sizes
    // above. EXPECT_TRUE keeps the raw bytes out of the message.
    for (const auto& [name, bytesOfFile] : english.pairs())
        EXPECT_TRUE(written.valueForKey(name) == bytesOfFile) << name;
}
