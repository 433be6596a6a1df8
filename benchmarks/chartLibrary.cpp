/*
 * Measures the dialog for picking charts, and the exchange with a chart server, with 300 charts.
 * fullLibrary() writes the charts to the folder and publishes the same ones on the server;
 * openLibrary() builds on it and keeps one dialog open for searching and painting. The benchmarks
 * for opening make a dialog of their own in every round.
 */
#include "athlete/library/PKHomeDocument.h"
#include "chartlibrary/library/PKChartPickerDialog.h"
#include "harness.h"
#include "LargeLibrary.h"
#include "platform/controls/PANativePeer.h"
#include "support/BuiltChart.h"
#include "support/ChartServer.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <QWidget>

#include <filesystem>

namespace {

constexpr int libraryCharts = 300;

// Writing, publishing and touching the files all take the name from here, so they mean the same
// 300 charts.
std::string numberedChart(int number)
{
    return formatString("Curve %d.zeq4chart", number);
}

// The same charts in My Charts and on a server.
struct FullLibrary {
    FullLibrary()
    {
        // Called for its effect: the next line needs the home document that it opens.
        largeLibrary();
        folder = PKApp::current()->homeDocument()->chartLibraryFolder(DocumentKind::athlete);
        // One chart serves for all 300, which differ in name alone.
        const std::string bytes = athleteChartBytes(*defaultChart("Athlete/Power Curve"));
        for (int number = 0; number < libraryCharts; ++number) {
            if (std::string error;
                !PKApp::current()->writeFile(folder + '/' + numberedChart(number), bytes, error))
                std::abort();
            // The server gets the name and bytes that were just written to disk, so an exchange
            // has no differences to carry over.
            files["Athlete/" + numberedChart(number)] = bytes;
        }
        server.publish(files);
    }
    std::string folder;
    ChartServer::Files files;
    ChartServer server;
};

FullLibrary& fullLibrary()
{
    static auto& library = makeLasting<FullLibrary>();
    return library;
}

struct OpenLibrary {
    OpenLibrary()
    {
        dialog.prepare();
        paint();
    }
    // grab() renders the widget before it returns, so the paint falls inside the clock.
    void paint() const { keep(windowOf(dialog)->grab()); }
    PKModalDialog dialog { "Chart Library", nullptr };
    // Made inside `dialog`, which therefore has to be declared before it.
    PKChartPickerDialog& page = dialog.make<PKChartPickerDialog>("page", DocumentKind::athlete, "");
};

OpenLibrary& openLibrary()
{
    // The files have to be in the folder before the dialog is built and first painted.
    fullLibrary();
    static auto& library = makeLasting<OpenLibrary>();
    return library;
}

void touchLibraryCharts()
{
    for (int number = 0; number < libraryCharts; ++number) {
        // The time moves back by another minute at every call, so every file looks changed each
        // time although its bytes stay the same.
        const std::string path = fullLibrary().folder + '/' + numberedChart(number);
        std::filesystem::last_write_time(
            path, std::filesystem::last_write_time(path) - std::chrono::minutes(1));
    }
}

// The temporary is painted by its constructor and destroyed at once, so closing is timed as well.
// The lasting dialog from prepare has shown the same charts before.
const Benchmark libraryOpen({
    .name = "library-open",
    .what = "the library of 300 charts, to its first paint",
    .measured = [] { OpenLibrary(); },
    .prepare = [] { openLibrary(); },
    .milliseconds = 100,
});

const Benchmark libraryOpenChanged({
    .name = "library-open-changed",
    .what = "the same when every file has changed",
    .measured = [] { OpenLibrary(); },
    .prepare = touchLibraryCharts,
    .milliseconds = 300,
});

const Benchmark librarySearch({
    .name = "library-search",
    .what = "a key in the search field, with the paint",
    .measured =
        [] {
            PKChartPickerDialog& page = openLibrary().page;
            // Alternates between "c" and "cu", so every round changes the text of the search.
            page.setTextForName("search", page.textForName("search") == "c" ? "cu" : "c");
            openLibrary().paint();
        },
    .prepare = [] { openLibrary(); },
    .milliseconds = 16,
});

const Benchmark libraryPaint({
    .name = "library-paint",
    .what = "rows that were seen before",
    .measured = [] { openLibrary().paint(); },
    .prepare = [] { openLibrary(); },
    .milliseconds = 8,
});

const Benchmark libraryExchange({
    .name = "library-exchange",
    .what = "an exchange of 300 charts that finds nothing new",
    .measured = ChartServer::exchange,
    .prepare =
        [] {
            // This first exchange, outside the clock, settles whatever is new. The measured one
            // then has nothing left to do.
            fullLibrary().server.becomeChartServer();
            ChartServer::exchange();
        },
    .milliseconds = 300,
});

} // namespace
