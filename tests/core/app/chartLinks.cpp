/*
 * Follows chart links from a zeq4 address to the import, with the download, import and opening
 * replaced by hooks that note what they were asked to do. A worker thread calls the download hook,
 * and the main thread handles the result once its events are processed, so follow() waits for both
 * before a test looks at events. Other tests check how names from outside are cut down to a plain
 * file name, and how a workout's path leads to the document of its athlete.
 */
#include "core/app/chartLinks.h"

#include "core/app/PKCoreHooks.h"
#include "core/encoding/PKZipFile.h"
#include "support/TestApp.h"
#include "support/TestDocuments.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

namespace {

TEST(ChartLinks, NamesFromOutsideStayInTheirFolder)
{
    // Only what follows the last slash or backslash counts. It needs the chart extension in any
    // case, something before it, and no control characters; otherwise the result is empty. The
    // name with the zero byte is given its length, 5 + 1 + 10 = 16, because a plain literal would
    // end at that byte.
    const std::pair<std::string_view, const char*> cases[] = {
        { "Power.zeq4chart", "Power.zeq4chart" },
        { "My charts/Über.ZEQ4CHART", "Über.ZEQ4CHART" },
        { "../../home/.ssh/keys.zeq4chart", "keys.zeq4chart" },
        { "C:\\charts\\Power.zeq4chart", "Power.zeq4chart" },
        { ".zeq4chart", "" },
        { "..", "" },
        { "Power.exe", "" },
        { "Power.zeq4chart/", "" },
        { "Po\nwer.zeq4chart", "" },
        { std::string_view("Power\0.zeq4chart", 16), "" },
        { "", "" },
    };
    for (auto [name, expected] : cases)
        EXPECT_EQ(safeChartName(name), expected) << name;
}

class ChartLink : public testing::Test {
protected:
    ChartLink()
    {
        auto& hooks = coreHooks();
        hooks.downloadFile
            = [this](std::string_view address, PKThread& thread, std::string& bytes, std::string&) {
                  events.push_back("get " + std::string(address));
                  bytes = download;
                  // Has to come last: follow() reads events only after it sees this pointer, and
                  // the atomic store makes the writes before it visible to the main thread.
                  worker = &thread;
                  return true;
              };
        hooks.importChartData = [this](std::string_view name, std::string_view bytes, std::string& imported) {
            events.push_back("import " + std::string(name) + ' ' + std::string(bytes));
            imported = "athlete";
            return true;
        };
        hooks.openChartZip = [this](std::string_view path, std::string_view mainChart) {
            // The archive is there only during this call, so its presence is noted now and the
            // path kept for checking later that it is gone.
            if (PKApp::current()->fileExists(path))
                events.push_back("open archive of " + std::string(mainChart));
            archivePath = path;
        };
        hooks.openChartFile = [this](std::string_view imported, std::string_view name) {
            events.push_back("open " + std::string(imported) + ' ' + std::string(name));
        };
    }
    // The hooks hold this fixture's address and must not outlive it.
    ~ChartLink() override { coreHooks() = {}; }

    void follow(std::string_view link)
    {
        PKApp::current()->openChartLink(link);
        ASSERT_TRUE(waitUntil([this] { return worker.load(); }));
        // Taking the pointer out readies the fixture for the next link. The thread has to be
        // finished before events are processed, so that its result is already waiting for the main
        // thread.
        worker.exchange(nullptr)->wait();
        QCoreApplication::processEvents();
    }

    std::atomic<PKThread*> worker = nullptr;
    std::string download = "bytes";
    std::string archivePath;
    std::vector<std::string> events;
};

TEST_F(ChartLink, ImportsAndOpensAChart)
{
    auto& app = *PKApp::current();
    // Only the zeq4 scheme is followed; the download then uses http in its place.
    app.openChartLink("http://charts.test/Power.zeq4chart");
    EXPECT_TRUE(events.empty());

    // In the name %20 becomes a space, while %2 is no complete escape and stays as it is. The
    // second link decodes to a path ending in start.sh, which is no chart, so after the download
    // nothing is imported.
    follow("zeq4://charts.test/a/Best%20power%2.zeq4chart");
    follow("zeq4://charts.test/..%2F..%2Fstart.sh");
    EXPECT_EQ(events,
        (std::vector<std::string> { "get http://charts.test/a/Best%20power%2.zeq4chart",
            "import Best power%2.zeq4chart bytes", "open athlete Best power%2.zeq4chart",
            "get http://charts.test/..%2F..%2Fstart.sh" }));
}

TEST_F(ChartLink, ImportsAnArchiveAndLeavesNoCopy)
{
    auto& app = *PKApp::current();
    TestStore store;
    TestFolder folder;
    std::string error;
    PKZipFile archive;
    ASSERT_TRUE(app.writeFile(folder / "chart", "bytes", error)) << error;
    ASSERT_TRUE(archive.createArchive(folder / "charts.zip"));
    ASSERT_TRUE(archive.addFile("Power.zeq4chart", folder / "chart"));
    // Closing writes the directory at the end of the zip file, so the bytes can be read only after
    // that.
    ASSERT_TRUE(archive.closeArchive());
    ASSERT_TRUE(app.readFile(folder / "charts.zip", download, error)) << error;

    follow("zeq4://charts.test/Power.zip");
    EXPECT_EQ(events,
        (std::vector<std::string> { "get http://charts.test/Power.zip", "open archive of Power.zeq4chart" }));
    EXPECT_TRUE(app.isPathInFolder(archivePath, store.path("Trash")));
    EXPECT_FALSE(app.fileExists(archivePath));

    events.clear();
    // Bytes that are no archive end the matter after the download, so "get" is the only event.
    download = "no archive";
    follow("zeq4://charts.test/Power.zip");
    EXPECT_EQ(events.size(), 1u);
}

TEST(AthletePath, FollowsTheFolderOrTheNameOfAnImportedFile)
{
    TestStore store;
    auto& app = *PKApp::current();
    // Takes what stands before the first underscore as the name, and fails if there is none.
    coreHooks().parseWorkoutFileName = [](std::string_view fileName, std::string& name, PKDateTime&) {
        name = fileName.substr(0, fileName.find('_'));
        return fileName.find('_') != std::string_view::npos;
    };
    // Inside the store the first folder names the athlete, however deep the file lies. In Import
    // the file name decides, so Bob_2018_04_27_10_30_00.fit leads to Bob. A path outside the store
    // gives nothing.
    const std::pair<std::string, std::string> cases[] = {
        { store.path("Ann/2018/ride.zeq4"), store.path("Ann/Ann.zeq4athlete") },
        { store.path("Ann/Ann.zeq4athlete"), store.path("Ann/Ann.zeq4athlete") },
        { store.path("Import/Bob_2018_04_27_10_30_00.fit"), store.path("Bob/Bob.zeq4athlete") },
        { "/elsewhere/Ann/ride.zeq4", "" },
    };
    for (const auto& [path, expected] : cases)
        EXPECT_EQ(app.athleteDocumentPath(path), expected) << path;
    coreHooks() = {};
}

} // namespace
