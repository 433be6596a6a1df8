/*
 * Checks how chart documents are saved, loaded and refused, down to the single bytes. A chart file
 * is the text zeq4chart with an end byte, a root record 400 with the kind of document, the class
 * name of the panel and the panel's own record 402, and four closing bytes. Loading makes the
 * panel by its class name, so the fixture registers TestPanel first. The fixture's document serves
 * for one load after another, so a failed load must not leave the earlier panel behind.
 */
#include "support/TestApp.h"
#include "support/TestDocuments.h"
#include "support/TestPanel.h"

#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKZipFile.h"
#include "core/keys.h"

#include <gtest/gtest.h>

namespace {

class ChartDocument : public testing::Test {
protected:
    ChartDocument() { registerPanelConfig<TestPanel>("TestPanel"); }

    // Writes the record 400 of a chart file, and answers what loading it from the path says.
    std::string load(std::string_view path, const std::function<void(PKEncoder&)>& fill)
    {
        PKEncoder root(400);
        fill(root);
        PKMemoryWriter writer;
        // The same start as in a saved file, but without the four bytes that follow the root
        // record there; loading does not need them.
        EXPECT_TRUE(writer.writeString("zeq4chart\x1A") && root.writeTo(writer));
        PKMemoryReader reader(writer.bytes(), path);
        std::string error;
        return document.loadDocument(reader, {}, error) ? "loaded" : error;
    }
    static void addPanel(PKEncoder& root) { root.addObject(402).encodeString(1, "power"); }

    PKApp& app = *PKApp::current();
    PKChartDocument document;
};

} // namespace

TEST_F(ChartDocument, ComesBackFromTheDisk)
{
    TestStore store;
    const std::string path = store.path("Ann/Charts/Power.zeq4chart");
    std::string handle, error;
    auto* chart = dynamic_cast<PKChartDocument*>(app.newDocument(chartExtension));
    ASSERT_TRUE(chart);
    handle = chart->addHandle({});
    auto panel = std::make_unique<TestPanel>();
    panel->text = "power";
    chart->takeSnapshot(*panel);
    chart->setDocumentType(DocumentKind::workout);
    // The snapshot has a panel while the document has no configuration yet; once it gets the same
    // panel, the two agree.
    EXPECT_TRUE(chart->isChartModified());
    chart->setConfiguration(std::move(panel));
    EXPECT_FALSE(chart->isChartModified());
    chart->setPath(path);
    ASSERT_TRUE(chart->saveDocumentNow(error)) << error;
    chart->closeDocument(handle);

    chart = openAs<PKChartDocument>(path, handle);
    ASSERT_TRUE(chart) << handle;
    EXPECT_EQ(chart->documentType(), DocumentKind::workout);
    EXPECT_EQ(chart->documentTitle(), "Power");
    EXPECT_EQ(chart->configuration()->name(), "Power.zeq4chart");
    EXPECT_EQ(dynamic_cast<TestPanel*>(chart->configuration())->text, "power");
    EXPECT_EQ(chart->chartNames({}, {}), &chart->configuration()->linkedCharts());
    EXPECT_EQ(store.home->chartTags["workoutdocument/Power.zeq4chart"], PKTagSet { "power" });
    chart->closeDocument(handle);

    // The library's own charts are for copying.
    std::string bytes;
    // The bytes are the same, so only the place of the file can make the chart read-only.
    ASSERT_TRUE(app.readFile(path, bytes, error) && app.makeFolder(store.path("Chart Library"), error)
        && app.writeFile(store.path("Chart Library/Power.zeq4chart"), bytes, error))
        << error;
    chart = openAs<PKChartDocument>(store.path("Chart Library/Power.zeq4chart"), handle);
    ASSERT_TRUE(chart) << handle;
    EXPECT_TRUE(chart->isReadOnly());
    chart->closeDocument(handle);
}

TEST_F(ChartDocument, HasItsPublishedBytes)
{
    auto panel = std::make_unique<TestPanel>();
    panel->text = "x";
    document.setDocumentType("d");
    document.setConfiguration(std::move(panel));
    PKMemoryWriter writer;
    ASSERT_TRUE(document.writeDocument(writer));
    const std::string build = app.versionString();
    // The version can change in length from build to build, and the root with it, so both lengths
    // are computed; each has to fit in one byte here.
    const std::string length(1, char(build.size()));
    // The literal is split because d is a hexadecimal digit and would become part of the escape
    // before it.
    std::string root = "\x83\x3E\x01"
                       "d\x8B\x19\x09TestPanel";
    root += "\xF3\x3D" + length + build + "\xFB\x3D" + length + build + "\x94\x19\x03\x0B\x01x";
    // The length of the closing bytes is given because the last one is zero and would otherwise be
    // left out.
    EXPECT_EQ(writer.bytes(),
        "zeq4chart\x1A\x84\x19" + std::string(1, char(root.size())) + root
            + std::string("\xA4\xB2\x02\0", 4));
}

TEST_F(ChartDocument, DamagedFilesAreRefusedOrReadSafely)
{
    auto panel = std::make_unique<TestPanel>();
    panel->text = "power";
    document.setConfiguration(std::move(panel));
    PKMemoryWriter writer;
    ASSERT_TRUE(document.writeDocument(writer));
    const std::string whole = writer.takeBytes();
    // The four bytes after the root are not needed: a file cut at rootEnd or later loads, a
    // shorter one does not.
    const size_t rootEnd = whole.size() - 4;
    std::string error;
    for (size_t at = 0; at < whole.size(); ++at) {
        PKMemoryReader cut(std::string_view(whole).substr(0, at));
        EXPECT_EQ(document.loadDocument(cut, {}, error), at >= rootEnd) << at;
        std::string overwritten = whole;
        overwritten[at] = '\xFF';
        PKMemoryReader reader(overwritten);
        const bool loaded = document.loadDocument(reader, {}, error);
        // Whether a changed byte matters is left open here, but a panel has to be there exactly
        // when loading succeeded.
        EXPECT_EQ(loaded, document.configuration() != nullptr);
    }
}

TEST_F(ChartDocument, KindsOfOldAndForeignFiles)
{
    struct Case {
        std::string className;
        int kind; // as old files number it
        const char* path;
        const char* expected;
    };
    // The names that PKGraphConfig is turned into are not registered here, so the messages show
    // which one was chosen. A folder named Athlete wins over kind 3; without such a folder kind 2
    // gives the athlete's chart.
    const Case cases[] = {
        { "TestPanel", 3, "/a.zeq4chart", "loaded" },
        { "TestPanel", 5, "/a.zeq4chart",
            "Invalid chart document type. Must be either athletedocument or workoutdocument." },
        { "", 2, "/a.zeq4chart", "Invalid chart document. Object name not specified." },
        // A class that can be made by name, but is no panel.
        { "PAMutex", 2, "/a.zeq4chart", "Invalid chart document. Object name 'PAMutex' not recognized." },
        // The folder tells which chart an old name means, or else the kind of document.
        { "PKGraphConfig", 3, "/Views/Athlete/a.zeq4chart",
            "Invalid chart document. Object name 'PKAthleteGraphConfig' not recognized." },
        { "PKGraphConfig", 3, "/Chart Library/Workout/a.zeq4chart",
            "Invalid chart document. Object name 'PKWorkoutGraphConfig' not recognized." },
        { "PKGraphConfig", 2, "/a.zeq4chart",
            "Invalid chart document. Object name 'PKAthleteGraphConfig' not recognized." },
    };
    for (const Case& c : cases)
        EXPECT_EQ(load(c.path,
                      [&](PKEncoder& root) {
                          root.encodeInt(992, c.kind);
                          // An empty name leaves the field out altogether.
                          if (!c.className.empty())
                              root.encodeString(401, c.className);
                          addPanel(root);
                      }),
            c.expected);
    // The last case failed, so a good file is loaded before the kind is read: 3 means workout.
    load("/a.zeq4chart", [](PKEncoder& root) {
        root.encodeInt(992, 3);
        root.encodeString(401, "TestPanel");
        addPanel(root);
    });
    EXPECT_EQ(document.documentType(), DocumentKind::workout);
}

TEST_F(ChartDocument, ArchivesHoldChartsAndNothingElse)
{
    const TestFolder folder;
    const std::string chart = folder / "a.zeq4chart";
    std::string error;
    ASSERT_TRUE(app.writeFile(chart, "x", error));
    // Case does not count in the extension, entries for folders are passed over, and one other
    // file is enough to refuse.
    const std::pair<std::vector<std::string>, bool> cases[] = {
        { { "a.zeq4chart", "b.ZEQ4CHART" }, true },
        { { "a.zeq4chart", "readme.txt" }, false },
        { { "charts/", "charts of a folder.zeq4chart" }, true },
    };
    for (const auto& [names, expected] : cases) {
        const std::string path = folder / (names.back() + ".ZIP");
        PKZipFile archive;
        ASSERT_TRUE(archive.createArchive(path));
        for (const std::string& name : names)
            ASSERT_TRUE(archive.addFile(name, chart));
        ASSERT_TRUE(archive.closeArchive());
        EXPECT_EQ(isChartArchive(path), expected) << names.back();
    }
    EXPECT_FALSE(isChartArchive(chart));
}
