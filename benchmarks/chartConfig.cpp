/*
 * Measures the dialog that configures a large chart: opening it, showing the page of a series and
 * typing into a long expression. One LargeChartDialog keeps the chart and its pane for the whole
 * run, and the dialog itself is closed before every round, so its pages are built anew. Opening
 * and closing both end in paint(), which works off the waiting events.
 */
#include "chartlibrary/config/PKChartMainPage.h"
#include "charts/definitions/PKGraphConfig.h"
#include "LargeLibrary.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestPane.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <QTest>

namespace {

// A chart of 30 series; the expression of the first has 2,000 characters.
class LargeChartDialog {
public:
    LargeChartDialog()
    {
        PKAthleteGraphConfig definition;
        for (int number = 0; number < 30; ++number)
            definition.addSeries().expression = "meanmax(power, 3600)";
        // The expression starts with 20 characters and each turn adds 33, so 60 turns give 20 + 60
        // * 33 = 2,000 exactly.
        for (std::string& text = definition.series.front().expression; text.size() < 2000;)
            text += " + avg(meanmax(power, 300)) * 0.5";
        _chart = largeLibrary().athlete->addChartDocument(DocumentKind::athlete, {}, "Large", definition, {});
    }
    void open(std::string_view tag)
    {
        // The hook's result isn't used here; the dialog is looked up by a name that ends in the
        // name of this pane.
        dialogHooks().showChartConfigDialog(&_pane, nullptr, _chart, tag);
        _dialog
            = dynamic_cast<PKDialogFrameBase*>(PKApp::current()->findDialog("chartconfig|" + _pane.name()));
        paint();
    }
    void close()
    {
        // The pointer is empty before the first open() and once the dialog is gone, so close() may
        // be called when nothing is open.
        if (_dialog)
            _dialog->endDialog("cancel");
        paint();
    }
    // Needs an open dialog: the pointer is used without a check.
    PKChartMainPage& mainPage() { return dynamic_cast<PKChartMainPage&>(*_dialog->currentPage()); }
    static void paint()
    {
        // Twice, because handling the first batch of events can post new ones, such as paints.
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }

private:
    TestPane _pane { largeLibrary().athlete };
    PKChartDocument* _chart;
    PKWeakPointer<PKDialogFrameBase> _dialog;
};

LargeChartDialog& largeChartDialog()
{
    static auto& dialog = makeLasting<LargeChartDialog>();
    return dialog;
}

void reopenLargeChartDialog(std::string_view tag)
{
    largeChartDialog().close();
    largeChartDialog().open(tag);
}

const Benchmark configOpen({
    .name = "config-open",
    .what = "the dialog that configures a chart of 30 series, to its first paint",
    .measured = [] { largeChartDialog().open({}); },
    .prepare = [] { largeChartDialog().close(); },
    .milliseconds = 80,
});

const Benchmark configSeriesPage({
    .name = "config-series-page",
    .what = "the page of a series for the first time, painted",
    .measured =
        [] {
            // Row 10 is selected in a dialog that prepare has just opened, so the page behind it
            // hasn't been built yet.
            dynamic_cast<PKVirtualGridWidget&>(*largeChartDialog().mainPage().childNamed("objectlist"))
                .selectRow(10, false);
            LargeChartDialog::paint();
        },
    .prepare = [] { reopenLargeChartDialog({}); },
    .milliseconds = 80,
});

const Benchmark configKey({
    .name = "config-expression-key",
    .what = "a key in an expression of 2,000 characters over 5,000 workouts, coloured and painted",
    .measured =
        [] {
            // The tag "series0" in prepare opens the dialog at the first series, the one with the
            // long expression. The space goes to the window of that field.
            QTest::keyClick(windowOf(*largeChartDialog().mainPage().selectedPage()->childNamed("expr")), ' ');
            LargeChartDialog::paint();
        },
    .prepare = [] { reopenLargeChartDialog("series0"); },
    .milliseconds = 16,
});

} // namespace
