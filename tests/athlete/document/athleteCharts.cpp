/*
 * Checks how an athlete keeps charts of her own that start as copies from the library. The tests
 * write charts into the library folder, then reach them through the athlete by kind, sport group
 * and file name. What she lists, the files in her chart folder and the open chart documents have
 * to agree after each step. Some files are written in the background, so a look for a new file may
 * have to wait. The test of a crash also limits the size of files, so that one of two saves that
 * belong together fails.
 */
#include "athlete/support.h"
#include "support/TestPanel.h"

#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"

#include <sys/resource.h>

#include <filesystem>

namespace {

// hasFile() spells out the folder of this kind and the group below, so all three have to change
// together.
constexpr auto kind = DocumentKind::workout;
constexpr auto group = SportGroup::bike;

struct AthleteCharts : AthleteTest {
    // A chart read from a file gets its panel back by this type name, and textOf() relies on that
    // panel being a TestPanel.
    AthleteCharts() { registerPanelConfig<TestPanel>("TestPanel"); }

    // A chart of the library. Its text is also its tag.
    void addToLibrary(std::string_view file, std::string_view text) const
    {
        // The chart is encoded in memory and only its bytes go to the library, so the athlete has
        // to find it there as a file.
        auto& app = *PKApp::current();
        PKChartDocument chart;
        auto panel = std::make_unique<TestPanel>();
        panel->text = text;
        chart.setConfiguration(std::move(panel));
        chart.setDocumentType(kind);
        PKMemoryWriter writer;
        EXPECT_TRUE(chart.writeDocument(writer));
        std::string error;
        const std::string folder = library.home->chartLibraryFolder(kind);
        // The folder has to exist before the file is written. The && stops at the first failure,
        // whose message is then in error.
        EXPECT_TRUE(
            app.makeFolder(folder, error) && app.writeFile(app.joinPath(folder, file), writer.bytes(), error))
            << error;
    }
    // Returns a reference, so a test can edit the panel in place without any call on the chart.
    // The chart must have been made from a TestPanel, as the cast gives null for another type.
    static std::string& textOf(PKChartDocument* chart)
    {
        return dynamic_cast<TestPanel*>(chart->configuration())->text;
    }
    // Copies the list, so a result stays the same while the athlete goes on changing hers.
    std::vector<std::string> names() const { return *athlete->chartNames(kind, group); }
    bool hasFile(std::string_view file) const
    {
        return PKApp::current()->fileExists(library.path("Ann/Charts/Workout/Bike/" + std::string(file)));
    }
};

} // namespace

TEST_F(AthleteCharts, SheWorksWithACopy)
{
    addToLibrary("Power.zeq4chart", "power");
    auto* chart = athlete->openChartDocument(kind, group, "Power.zeq4chart");
    ASSERT_TRUE(chart);
    // File names are compared without regard to case, and a second opening gives the same
    // document, not another copy.
    EXPECT_EQ(athlete->openChartDocument(kind, group, "power.zeq4chart"), chart);
    EXPECT_TRUE(waitUntil([&] { return hasFile("Power.zeq4chart"); }) && !chart->isReadOnly());
    EXPECT_FALSE(chart->isChartModified());
    // No setter is called here. The chart has to find out by comparison that "power^2" is not the
    // "power" of the library.
    textOf(chart) = "power^2";
    EXPECT_TRUE(chart->isChartModified()) << "the library has another one";
    std::string bytes, error;
    EXPECT_TRUE(chart->saveDocumentNow(error)) << error;
    EXPECT_TRUE(PKApp::current()->readFile(chart->path(), bytes, error)) << error;
    EXPECT_NE(bytes.find("power^2"), bytes.npos) << "the copy came after the chart, and before its edit";
    // An empty name, an unknown one, a path that climbs out of the folder and a name without its
    // extension all give null.
    for (const char* name : { "", "None.zeq4chart", "../../../../../etc/passwd", "Power" })
        EXPECT_FALSE(athlete->openChartDocument(kind, group, name)) << name;
}

TEST_F(AthleteCharts, ChecksOutWhatAChartLinks)
{
    addToLibrary("Top.zeq4chart", "top");
    addToLibrary("Low.zeq4chart", "low");
    addToLibrary("Deep.zeq4chart", "deep");
    auto* top = athlete->openChartDocument(kind, group, "Top.zeq4chart");
    // Top links Low, itself and a chart that does not exist, and Low links Deep. The checkout must
    // neither run in circles nor fail for the missing one.
    top->chartNames(kind, group)->assign({ "Low.zeq4chart", "Top.zeq4chart", "Gone.zeq4chart" });
    auto* low = athlete->openChartDocument(kind, group, "Low.zeq4chart");
    low->chartNames(kind, group)->assign({ "Deep.zeq4chart" });
    EXPECT_TRUE(athlete->checkoutChartTop(kind, group, "Top.zeq4chart"));
    EXPECT_TRUE(waitUntil([&] { return hasFile("Low.zeq4chart"); }));
    // Linked charts get files of their own, but only the one that was checked out by name enters
    // the list.
    EXPECT_EQ(names(), std::vector<std::string> { "Top.zeq4chart" });
    EXPECT_FALSE(athlete->checkoutChartTop(kind, group, "Top.zeq4chart")) << "nothing is left to do";

    // With false as the last argument a chart that another one links is kept: Top links Low, and
    // Low links Deep. The true further down deletes Low all the same.
    for (const char* linked : { "Low.zeq4chart", "Deep.zeq4chart" })
        EXPECT_FALSE(athlete->deleteChartDocument(kind, group, linked, false)) << linked;
    // Renaming also corrects the links in other charts, here the one in the open Low.
    EXPECT_TRUE(athlete->renameChart(kind, group, "Deep.zeq4chart", "Deeper.zeq4chart"));
    EXPECT_EQ(low->chartNames(kind, group)->front(), "Deeper.zeq4chart");
    EXPECT_TRUE(athlete->deleteChartDocument(kind, group, "Low.zeq4chart", true));
    EXPECT_FALSE(hasFile("Low.zeq4chart"));
    // Top is still linked by itself, which does not keep it from being deleted.
    EXPECT_TRUE(athlete->deleteChartDocument(kind, group, "Top.zeq4chart", false));
    EXPECT_TRUE(names().empty());
}

TEST_F(AthleteCharts, AddsAndRenames)
{
    addToLibrary("Power.zeq4chart", "power");
    ASSERT_TRUE(athlete->checkoutChartTop(kind, group, "Power.zeq4chart"));
    auto* power = athlete->openChartDocument(kind, group, "Power.zeq4chart");
    // "Power" is taken, so this one becomes "Power #2". In the next name the slash would make a
    // folder and is replaced by an underscore.
    auto* copy = athlete->addChartDocument(kind, group, "Power", *power->configuration(), "Power.zeq4chart");
    auto* slashed
        = athlete->addChartDocument(kind, group, "Power/HR", *power->configuration(), "Power.zeq4chart");
    ASSERT_TRUE(copy && slashed);
    // Both were inserted right behind Power.zeq4chart, so the later one, Power_HR, stands before
    // Power #2.
    EXPECT_EQ(names(),
        (std::vector<std::string> { "Power.zeq4chart", "Power_HR.zeq4chart", "Power #2.zeq4chart" }));
    EXPECT_TRUE(copy->isChartModified()) << "it is the only copy there is";
    copy->chartNames(kind, group)->assign({ "Power.zeq4chart" });

    // A name that another chart has is refused, and so is one without the extension. The chart
    // keeps its old name, as the third attempt shows.
    EXPECT_FALSE(athlete->renameChart(kind, group, "Power.zeq4chart", "Power_HR.zeq4chart"));
    EXPECT_FALSE(athlete->renameChart(kind, group, "Power.zeq4chart", "Watts"));
    ASSERT_TRUE(athlete->renameChart(kind, group, "Power.zeq4chart", "Watts.zeq4chart"));
    EXPECT_EQ(power->fileName(), "Watts.zeq4chart");
    EXPECT_EQ(power->configuration()->name(), "Watts.zeq4chart");
    EXPECT_TRUE(hasFile("Watts.zeq4chart") && !hasFile("Power.zeq4chart"));
    EXPECT_EQ(names().front(), "Watts.zeq4chart");
    EXPECT_EQ(copy->chartNames(kind, group)->front(), "Watts.zeq4chart");
    EXPECT_EQ(athlete->openChartDocument(kind, group, "Watts.zeq4chart"), power);
}

TEST_F(AthleteCharts, ARenamedChartOutlivesACrash)
{
    addToLibrary("Power.zeq4chart", "the library's");
    ASSERT_TRUE(athlete->checkoutChartTop(kind, group, "Power.zeq4chart"));
    auto* const power = athlete->openChartDocument(kind, group, "Power.zeq4chart");
    textOf(power) = "hers";
    // The ids make her document larger than the limit below, while the chart stays under it.
    athlete->editFields([](PKAthleteFields& fields) { fields.deletedServiceWorkoutIds.assign(5000, 7); });
    std::string error;
    ASSERT_TRUE(power->saveDocumentNow(error) && athlete->saveDocumentNow(error)) << error;

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full { 5000, usual.rlim_max }; // takes a chart, but not her document
    // In the first round the renamed chart can be saved but her list cannot. In the second both
    // can, starting from "My Power.zeq4chart".
    for (const rlimit& limit : { full, usual }) {
        SCOPED_TRACE(limit.rlim_cur);
        // The limit holds for the whole process. A write beyond it fails with an error only while
        // SIGXFSZ is ignored; otherwise the signal ends the process.
        setrlimit(RLIMIT_FSIZE, &limit);
        const std::string name = names().front();
        const bool isRenamed = athlete->renameChart(kind, group, name, "My " + name);
        // A save in the background would replace files while they are copied.
        EXPECT_TRUE(waitUntil([] { return !PKApp::current()->hasPendingSaves(); }));
        // Lifted before the assertion, which may leave the test, and before the folder is copied,
        // which writes large files.
        setrlimit(RLIMIT_FSIZE, &usual);
        ASSERT_TRUE(isRenamed);
        // While her document on the disk still has the old name, the old file must stay, or a
        // restart would find a name without its chart.
        EXPECT_EQ(hasFile(name), limit.rlim_cur == full.rlim_cur) << "the file under the old name";

        const std::string crashed = library.path(formatString("After %u", limit.rlim_cur));
        // The copied folder is what a crash at this moment would leave. It has another path, so it
        // opens as a separate document that knows nothing of the changes in memory.
        std::filesystem::copy(athlete->folderPath(), crashed, std::filesystem::copy_options::recursive);
        const OpenedDocument<PKAthleteDocument> found(crashed + '/' + athlete->fileName());
        ASSERT_TRUE(found && found->chartNames(kind, group)->size() == 1);
        auto* const chart = found->openChartDocument(kind, group, found->chartNames(kind, group)->front());
        ASSERT_TRUE(chart);
        EXPECT_EQ(textOf(chart), "hers");
    }
}

TEST_F(AthleteCharts, ANewAthleteHasTheDefaultCharts)
{
    addToLibrary("b.zeq4chart", "Default");
    addToLibrary("A.zeq4chart", "default");
    addToLibrary("C.zeq4chart", "advanced");
    // Takes the charts tagged "default" in any case and sorts them without regard to case, so "A"
    // comes before "b". The one tagged "advanced" stays in the library.
    athlete->installDefaultCharts();
    EXPECT_EQ(names(), (std::vector<std::string> { "A.zeq4chart", "b.zeq4chart" }));
    EXPECT_EQ(athlete->chartNames(kind, SportGroup::other)->size(), 2u);
    // A kind without charts so far has an empty list, while the kind home has no list at all and
    // gives null.
    EXPECT_TRUE(athlete->chartNames(DocumentKind::athlete, {})->empty());
    EXPECT_FALSE(athlete->chartNames(DocumentKind::home, {}));
}
