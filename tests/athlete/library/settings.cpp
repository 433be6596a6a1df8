/*
 * Checks what the settings document keeps when it is written and read again, once through a
 * restart of the library and once through a buffer in memory. It also checks where the folders for
 * cloud charts lie.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "support/TestLibrary.h"

#include <gtest/gtest.h>

TEST(Settings, SurviveARestart)
{
    TestLibrary library;
    PKChartLibraryItem chart;
    chart.digest = "0123";
    // Tags that differ in capitals alone count as one, so two of the three come back.
    chart.tags = { "Power", "power", "Run" };
    chart.useCount = 3;
    library.settings->setAppearance(2);
    library.settings->setNativeAppearance(true);
    library.settings->setLibraryItem(DocumentKind::workout, "Ride.zeq4chart", chart);
    library.settings->setNewLibraryChartCount(DocumentKind::workout, 4);
    // No document kind has this name, so its count is dropped and reads as 0 after the restart.
    library.settings->setNewLibraryChartCount("other", 5);
    const std::string location = library.settings->dataLocation();

    library.restart();
    const auto& settings = *library.settings;
    EXPECT_EQ(settings.dataLocation(), location);
    EXPECT_EQ(settings.appearance(), 2);
    EXPECT_TRUE(settings.nativeAppearance());
    const auto known = settings.libraryItem(DocumentKind::workout, "Ride.zeq4chart");
    EXPECT_EQ(known.tags, (PKTagSet { "Power", "Run" }));
    EXPECT_EQ(known.digest + std::to_string(known.useCount), "01233");
    // The kind is part of the key: the same chart name under athletes is unknown and gives an
    // empty item.
    EXPECT_EQ(settings.libraryItem(DocumentKind::athlete, "Ride.zeq4chart").useCount, 0u);
    EXPECT_EQ(settings.newLibraryChartCount(DocumentKind::workout), 4u);
    EXPECT_EQ(settings.newLibraryChartCount("other"), 0u);
}

TEST(Settings, RememberThatTheProgramCrashedOften)
{
    // Two crashes are not yet often, three are. The second document gets its answer from the bytes
    // alone, which shows that the counter is stored.
    for (const auto& [counter, crashedOften] : { std::pair(2u, false), { 3u, true } }) {
        PKSettingsDocument before, after;
        before.setCrashCounter(counter);
        PKMemoryWriter writer;
        std::string error;
        ASSERT_TRUE(before.writeDocument(writer));
        PKMemoryReader reader(writer.bytes());
        ASSERT_TRUE(after.loadDocument(reader, {}, error)) << error;
        EXPECT_EQ(after.hasCrashedOften(), crashedOften) << counter;
    }
}

TEST(Settings, CloudChartsLieBesideTheSettings)
{
    TestLibrary library;
    auto& app = *PKApp::current();
    const std::string cloud = app.dataFolder() + "/Cloud Library";
    // An empty kind stands for the folder above the others. Each folder has to exist once its path
    // has been asked for.
    const std::pair<std::string_view, std::string> cases[] = {
        { DocumentKind::athlete, cloud + "/Athlete" },
        { DocumentKind::workout, cloud + "/Workout" },
        { "", cloud },
    };
    for (const auto& [kind, folder] : cases) {
        EXPECT_EQ(library.settings->cloudLibraryFolder(kind), folder);
        EXPECT_TRUE(app.fileExists(folder));
    }
}
