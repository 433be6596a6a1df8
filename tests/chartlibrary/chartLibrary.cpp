/*
 * Puts chart files into two folders, one filled by a server exchange and one that is the user's
 * own, and checks what the exchange, the picker dialog and the page of linked charts make of them.
 * A test writes its files with put, then runs an exchange or builds a Picker, and judges by the
 * files on disk, the log and the stored library items. Library dialogs and questions block the
 * call that opens them, so clicks and answers have to be queued beforehand.
 */
#include "chartlibrary/config/PKLinkedChartsPage.h"
#include "chartlibrary/library/libraryRules.h"
#include "chartlibrary/library/PKChartGridWidget.h"
#include "chartlibrary/library/PKChartPickerDialog.h"
#include "charts/definitions/panelKinds.h"
#include "core/encoding/digest.h"
#include "platform/controls/PANativePeer.h"
#include "platform/drawing/PAImage.h"
#include "support/BuiltChart.h"
#include "support/ChartServer.h"
#include "support/SaveCounter.h"
#include "support/TestPane.h"
#include "support/TestRoot.h"
#include "support/waitUntil.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <gmock/gmock.h>
#include <QAbstractScrollArea>
#include <QTest>

#include <filesystem>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ChartLibrary : public testing::Test {
protected:
    static constexpr std::string_view kind = DocumentKind::athlete;

    // Holds the picker page in a dialog that is prepared but not run, so the test keeps control
    // and can call the page directly. A test that needs a window on the screen shows it itself.
    struct Picker {
        explicit Picker(std::string_view source = {})
            : page(dialog.make<PKChartPickerDialog>("page", kind, source))
        {
            dialog.prepare();
        }
        PKChartGridWidget& grid() const
        {
            // The cast is unchecked: the child named "charts" has to be a PKChartGridWidget.
            return static_cast<PKChartGridWidget&>(*page.childNamed("charts"));
        }
        std::vector<std::string> titles() const
        {
            // Collected row by row as the grid shows them, so the list reflects both the search
            // and the sort order.
            std::vector<std::string> titles;
            for (int row = 0; row < grid().shownRowCount(); ++row)
                titles.push_back(grid().charts().chartAt(row).title);
            return titles;
        }
        std::string badge() const
        {
            return static_cast<PKButtonWidget*>(page.descendantNamed("cloudcharts"))->nativeWidget()->badge();
        }
        // Has to stay above page: members are initialised in the order of their declaration, and
        // page is made by this dialog.
        PKModalDialog dialog { "Chart Library", nullptr };
        PKChartPickerDialog& page;
    };

    // Equal arguments have to give equal bytes. The tests compare files with a second call, and
    // the exchange compares digests of them.
    static std::string chartBy(std::string_view author, PKTagSet tags = {})
    {
        PKCalendar5Config definition;
        definition.setAuthor(author);
        definition.setTagSet(std::move(tags));
        return athleteChartBytes(definition);
    }
    // A failed write is reported with its reason, but the path is returned all the same and the
    // test goes on.
    std::string put(const std::string& folder, const std::string& title, std::string_view bytes)
    {
        const std::string path = folder + '/' + title + ".zeq4chart";
        std::string error;
        EXPECT_TRUE(app.writeFile(path, bytes, error)) << error;
        return path;
    }
    std::string cloud() const { return library.settings->cloudLibraryFolder(kind); }
    std::string mine() const { return library.home->chartLibraryFolder(kind); }
    std::string read(const std::string& path) const
    {
        std::string bytes, error;
        // A file that cannot be read yields the error text in place of its bytes, so a failed
        // comparison prints the reason.
        return app.readFile(path, bytes, error) ? bytes : error;
    }
    std::string log() const { return read(app.dataFolder() + "/zeq4.log"); }
    ChartServer::Files chartFilesAtHome() const
    {
        ChartServer::Files files;
        // Walks the whole home folder and not just the library, so a chart that lands in a wrong
        // folder below it also shows up in a comparison.
        for (const auto& file : std::filesystem::recursive_directory_iterator(TestApp::home())) {
            if (file.path().extension() == ".zeq4chart")
                files[file.path()] = read(file.path());
        }
        return files;
    }
    // Runs in the library dialog that opens next.
    void doubleClickFirstChart()
    {
        // The timer fires once an event loop runs, which is that of the modal dialog. Hence this
        // call has to come before the one that opens the dialog, since that one does not return
        // until the dialog ends.
        QTimer::singleShot(0, [] {
            QWidget* const rows
                = QApplication::activeModalWidget()->findChild<QAbstractScrollArea*>()->viewport();
            // The point is relative to the viewport and has to fall into the first row.
            QTest::mouseDClick(rows, Qt::LeftButton, {}, { 300, 50 });
        });
    }

    PKApp& app = *PKApp::current();
    TestLibrary library;
    TestAnswers answers;
};

TEST_F(ChartLibrary, AnExchangeAddsRemovesAndUpdates)
{
    ChartServer server;
    const std::string x = chartBy("Ann"), power = chartBy("Bea", { "watts" });
    put(cloud(), "x", x);
    // It has the bytes of x but no entry in the list, so it is the one removal. The digest of x
    // agrees and leaves it alone, and Power #2 is the one addition.
    const std::string z = put(cloud(), "z", x);
    server.publish({ { "Athlete/x.zeq4chart", x }, { "Athlete/Power #2.zeq4chart", power } });
    server.exchange();
    EXPECT_THAT(log(), HasSubstr("Added 1 new charts, removed 1 charts, and updated 0 charts."));
    EXPECT_FALSE(app.fileExists(z));

    // The digests in this list are in upper case. If the comparison minded the case, both charts
    // would be fetched again and the count of requests below would be 3 instead of 1.
    const auto inCapitals = [&](const char* path, const std::string& bytes) {
        return formatString(R"({"file":"%s","md5":"%s"})", path, app.upper(hexDigest(app.digest(bytes))));
    };
    server.setList('[' + inCapitals("Athlete/x.zeq4chart", x) + ','
        + inCapitals("Athlete/Power #2.zeq4chart", power) + ']');
    server.forgetRequests();
    // Has to exist before the exchange that it watches. An exchange without changes must not write
    // the settings.
    SaveCounter saves(library.settings->folderPath());
    server.exchange();
    EXPECT_EQ(server.count(), 1u);
    EXPECT_EQ(saves.count(library.settings->fileName()), 0);
    {
        // The block ends the picker before the restart below.
        const Picker picker;
        EXPECT_EQ(picker.badge(), "1");
        picker.page.setTextForName("source", "cloudcharts");
        ASSERT_THAT(picker.titles(), ElementsAre("Power #2", "x"));
        const auto& row = picker.grid().charts().chartAt(0);
        EXPECT_EQ(ribbonOf(row, app.utcNow()), ChartNews::New);
        EXPECT_EQ(row.author, "Bea");
        EXPECT_THAT(row.tags, ElementsAre("watts"));
    }
    // Showing the cloud charts has used up the count of new ones. The restart proves that this was
    // stored and not just kept in memory.
    library.restart();
    EXPECT_EQ(Picker().badge(), "");

    // Folder and file differ from the local x in case alone, so this is an update: the file keeps
    // its old name and gets the new bytes. Power #2 is no longer listed and goes.
    server.publish({ { "athlete/X.zeq4chart", power } });
    server.exchange();
    EXPECT_EQ(chartFilesAtHome(), (ChartServer::Files { { cloud() + "/x.zeq4chart", power } }));
    EXPECT_EQ(ribbonOf(library.settings->libraryItem(kind, "x.zeq4chart"), app.utcNow()), ChartNews::Updated);
}

TEST_F(ChartLibrary, InAFirstExchangeOnlyTheDashboardIsNews)
{
    ChartServer server;
    server.publish(
        { { "Athlete/A.zeq4chart", chartBy("") }, { "Athlete/Athlete Dashboard.zeq4chart", chartBy("") } });
    server.exchange();
    // Two charts arrive but one counts as new. That one also leads the list below, although "A"
    // would come first by name.
    EXPECT_EQ(library.settings->newLibraryChartCount(kind), 1u);
    EXPECT_THAT(Picker("cloudcharts").titles(), ElementsAre("Athlete Dashboard", "A"));
}

TEST_F(ChartLibrary, NoBadListOrDownloadTouchesAChart)
{
    ChartServer server;
    const std::string chart = chartBy("Ann");
    put(cloud(), "x", chart);
    // Taken once; each bad list has to leave exactly this state behind.
    const auto before = chartFilesAtHome();
    // Chart requests get a valid chart by default, so a bad path that was accepted would really
    // produce a file and spoil the comparison.
    server.serve("/zeq4charts/.*", chart);
    server.serve(".*/noise.*", "\x91 no chart");
    server.order("GET", ".*/gone.*", 1, { .status = 404 });

    // Includes an empty list, which must not be read as an order to remove all charts, and a list
    // that is cut off in the middle.
    std::vector<std::string> lists { "[]", "[{}]", R"([{"file":"Athl)", "", R"({"error":"down"})" };
    // Names that climb out of the folder with either kind of slash, that start at the root, or
    // that have no folder at all.
    for (const char* name : { "../y", "Athlete/../../y", "..\\y", "Athlete/..\\y", "/y", "/Athlete/y", "y" })
        lists.push_back('[' + server.element(std::string(name) + ".zeq4chart", chart) + ']');
    // Each list pairs the unchanged x with one chart that fails: the digest of "wrong" does not
    // fit the served bytes, "gone" answers 404, and "noise" has the right digest but is no chart.
    for (const auto& [name, bytes] :
        ChartServer::Files { { "wrong", "other" }, { "gone", chart }, { "noise", "\x91 no chart" } })
        lists.push_back('[' + server.element("Athlete/x.zeq4chart", chart) + ','
            + server.element("Athlete/" + name + ".zeq4chart", bytes) + ']');
    server.order("GET", ".*php", 1, { .status = 500 });
    server.exchange();
    for (const std::string& list : lists) {
        server.setList(list);
        server.exchange();
        EXPECT_EQ(chartFilesAtHome(), before) << list;
    }
    for (const char* line : { "cloud charts HTTP error 500", "gone.zeq4chart: HTTP error 404",
             "noise.zeq4chart. Invalid chart file." })
        EXPECT_THAT(log(), HasSubstr(line));
}

TEST_F(ChartLibrary, ASilentServerIsAskedOnceAndDoesNotHoldTheExit)
{
    ChartServer server;
    server.order("GET", ".*", 1, { .stalls = true, .lasts = true });
    app.startChartExchange();
    // The first request has to be under way before the second start, or the test would not show
    // that a running exchange is left alone.
    ASSERT_TRUE(waitUntil([&] { return server.count() == 1; }));
    app.startChartExchange();
    // The request is still unanswered here, so the threads must be able to quit without its reply.
    EXPECT_TRUE(waitUntil([&] { return app.quitBackgroundThreads(); }));
    EXPECT_EQ(server.count(), 1u);
    const std::string text = log();
    // First and last position differ as soon as the line is there twice.
    EXPECT_EQ(text.find("Checking for new charts"), text.rfind("Checking for new charts"));
}

TEST_F(ChartLibrary, WithoutAServerNothingHappens)
{
    // No ChartServer object exists in this test, so the exchange has no address to ask.
    ChartServer::exchange();
    EXPECT_THAT(log(), testing::Not(HasSubstr("CHARTEXCHANGE")));
    EXPECT_FALSE(app.fileExists(library.settings->folderPath() + "/Cloud Library"));
}

TEST_F(ChartLibrary, SearchesSortsDeletesAndChecksOut)
{
    for (const auto& [title, uses] :
        { std::pair("Power Curve", 0u), { "Power Duration", 7u }, { "Form", 3u } }) {
        // Form alone, the one with 3 uses, is a real chart with author and tag. The other two hold
        // no chart and are still listed under their file names.
        put(mine(), title, uses == 3 ? chartBy("Bea Miller", { "Load" }) : "no chart");
        PKChartLibraryItem item;
        item.useCount = uses;
        library.home->setLibraryItem(kind, std::string(title) + ".zeq4chart", item);
    }
    // This picker is gone at the end of the line. The next one is sorted by use all the same, so
    // the order is remembered outside the dialog.
    Picker().page.sendAction("chartmenu", "clicked", "mostused");
    const Picker picker;
    // Words match in either case and in another order than in the title, and a part of the
    // author's name will do. A tag has to be whole: "LOAD" finds Form, "loa" finds nothing.
    const std::pair<const char*, const char*> searches[] = {
        { "duration POWER", "Power Duration" },
        { "curve mill", "Form" },
        { "LOAD", "Form" },
        { "loa", "" },
        { "power  curve", "" },
        { "", "Power Duration,Form,Power Curve" },
    };
    for (const auto& [text, found] : searches) {
        picker.page.setTextForName("search", text);
        EXPECT_EQ(joinStrings(",", picker.titles()), found) << text;
    }

    // The last search was empty, so all three are shown by use, 7, 3 and 0, and row 1 is Form.
    picker.grid().selectRow(1, false);
    answers.buttons = { "Delete", "Delete" };
    picker.grid().raise("griddelete");
    EXPECT_THAT(picker.titles(), ElementsAre("Power Duration", "Power Curve"));
    // The selection keeps its place, which Power Curve has moved into.
    EXPECT_EQ(picker.grid().selectedRow(), 1);
    std::string path;
    // The new dialog also sorts by use, so its first row is Power Duration with 7 uses.
    doubleClickFirstChart();
    EXPECT_EQ(runChartLibraryDialog(nullptr, kind, {}, path), "checkout");
    EXPECT_EQ(path, mine() + "/Power Duration.zeq4chart");
}

TEST_F(ChartLibrary, ASearchOrTheOtherSourceBeginsWithTheSelectedChartInView)
{
    // Eleven charts in each source, six of them with an A. Even those six must not fit into the
    // view at once, or the assertion in the loop fails.
    for (const char* title :
        { "A 1", "A 2", "A 3", "A 4", "A 5", "A 6", "B 1", "B 2", "B 3", "B 4", "B 5" }) {
        put(mine(), title, "no chart");
        put(cloud(), title, "no chart");
    }
    const Picker picker;
    windowOf(picker.dialog)->show();
    PKNativeGridWidget& rows = *picker.grid().nativeWidget();
    const std::pair<const char*, const char*> changes[]
        = { { "search", "A" }, { "source", "cloudcharts" }, { "search", "" } };
    for (const auto& [name, value] : changes) {
        rows.showRow(rows.rowCount() - 1);
        // Without this the check below could pass although nothing was scrolled.
        ASSERT_FALSE(rows.isRowInView(0));
        picker.page.setTextForName(name, value);
        EXPECT_EQ(rows.selectedRow(), 0);
        EXPECT_TRUE(rows.isRowInView(0)) << name << ' ' << value;
    }
}

TEST_F(ChartLibrary, AFailedDeleteTellsItsReason)
{
    const std::string path = put(mine(), "Form", chartBy("Ann"));
    const Picker picker;
    // A folder in its place stops every user, which missing permissions would not.
    answers.whileAsking = [&] {
        std::filesystem::remove(path);
        std::filesystem::create_directory(path);
    };
    answers.buttons = { "Delete", "OK" };
    picker.grid().raise("griddelete");
    EXPECT_THAT(answers.takeAsked(),
        ElementsAre(HasSubstr("Delete Form?"), HasSubstr("Form.zeq4chart. Is a directory")));
}

TEST_F(ChartLibrary, AHugePictureIsNotKept)
{
    // 1024 is the greatest width that is kept. With one bit per pixel both pictures are small in
    // bytes, so the width is what decides.
    for (const int width : { 1024, 1025 }) {
        QImage pixels(width, 576, QImage::Format_Mono);
        // A new QImage has undefined pixels until it is filled.
        pixels.fill(0);
        const PAImage picture(pixels);
        PKCalendar5Config definition;
        definition.setPreviewImage(&picture);
        EXPECT_EQ(
            bool(readChartPreview(put(mine(), "x", athleteChartBytes(definition))).thumbnail), width == 1024);
    }
}

TEST_F(ChartLibrary, LinkedChartsAreAddedMovedAndRemoved)
{
    PKAthleteDocument& athlete = *library.addAthlete("Smith", "Ann");
    PKDashboardConfig definition;
    definition.linkedCharts() = { "a", "b", "c" };
    const PKChartDocument& document = *athlete.addChartDocument(kind, {}, "Board", definition, {});
    app.finishSaves();
    put(mine(), "n", chartBy("Ann"));
    TestPane pane(&athlete);
    ConfiguredChart chart(pane, nullptr, document);
    auto& page = pane.make<PKLinkedChartsPage>("links", chart);
    page.create();
    auto& grid = static_cast<PKGridWidget&>(*page.childNamed("grid"));
    // Presses a button and puts the links and the selected row into one string, so that each check
    // covers both.
    const auto press = [&](const char* button) {
        grid.sendAction(button, "clicked", {});
        return formatString(
            "%s at %d", joinStrings(" ", document.configuration()->linkedCharts()), grid.selectedRow());
    };

    EXPECT_FALSE(page.childNamed("gridup")->isEnabled());
    grid.selectRow(1, false);
    // Queued first, because the button opens the library dialog and returns after it has closed.
    doubleClickFirstChart();
    // The new link takes the selected row, 1, and pushes b down.
    EXPECT_EQ(press("gridadd"), "a n.zeq4chart b c at 1");
    EXPECT_TRUE(app.fileExists(athlete.chartsFolder(kind, {}) + "/n.zeq4chart"));
    EXPECT_EQ(press("gridup"), "n.zeq4chart a b c at 0");
    grid.selectRow(2, false);
    EXPECT_EQ(press("griddown"), "n.zeq4chart a c b at 3");
    EXPECT_FALSE(page.childNamed("griddown")->isEnabled());
    // The deleted link was the last, in row 3, so the selection moves up to row 2.
    EXPECT_EQ(press("griddelete"), "n.zeq4chart a c at 2");

    grid.selectRow(0, false);
    std::filesystem::remove(mine() + "/n.zeq4chart"); // now hers is the only copy
    EXPECT_EQ(press("griddelete"), "a c at 0");
    put(mine(), "n", chartBy("Bea"));
    doubleClickFirstChart();
    EXPECT_EQ(press("gridadd"), "n.zeq4chart a c at 0");
    // A chart of that name was still in her folder. It is linked again and not overwritten by
    // Bea's from the library, and nobody is asked.
    EXPECT_EQ(read(athlete.chartsFolder(kind, {}) + "/n.zeq4chart"), chartBy("Ann"));
    EXPECT_TRUE(answers.takeAsked().empty());

    put(mine(), "damaged", "no chart");
    doubleClickFirstChart();
    EXPECT_EQ(press("gridadd"), "n.zeq4chart a c at 0");
    EXPECT_THAT(answers.takeAsked(), ElementsAre(HasSubstr("Invalid chart file.")));
    EXPECT_TRUE(app.isMissing(athlete.chartsFolder(kind, {}) + "/damaged.zeq4chart"));
}

TEST_F(ChartLibrary, Gallery)
{
    const auto picture = [](const char* name) {
        writeGalleryPicture(name, [] {
            const Picker picker("cloudcharts");
            picker.grid().selectRow(2, false);
            return windowOf(picker.dialog)->grab();
        });
    };
    // Has to come before the files are put, while the library is still empty.
    picture("chart-library-empty");

    const auto chart = defaultChart("Athlete/Power Curve");
    const std::string longTitle
        = "Power Curve of this season, held against the best of all earlier seasons and years";
    // The same chart object is changed between the calls, so each file holds its state at that
    // moment.
    put(cloud(), "Plain", athleteChartBytes(*chart));
    put(cloud(), "No Picture", chartBy(""));
    std::string description;
    while (description.size() < 1000)
        description += "The best power for every duration, from a jump to a long day. ";
    chart->setDescription(description);
    chart->setAuthor("Ann Smith");
    put(cloud(), longTitle, athleteChartBytes(*chart));
    chart->linkedCharts() = { "a", "b" };
    put(cloud(), "Stacked", athleteChartBytes(*chart));
    PKChartLibraryItem item;
    item.author = chart->author();
    item.updated = app.utcNow() - 7.9;
    item.added = app.utcNow() - 8.1;
    library.settings->setLibraryItem(kind, "Stacked.zeq4chart", item);
    item.added = app.utcNow();
    library.settings->setLibraryItem(kind, longTitle + ".zeq4chart", item);
    library.settings->setNewLibraryChartCount(kind, 12);
    // Comes before the last picture, because a picker that shows the cloud charts clears the
    // count.
    writeGalleryPicture("chart-library-badge", [] { return windowOf(Picker().dialog)->grab(); });
    picture("chart-library");
}

} // namespace
