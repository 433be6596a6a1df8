/*
 * Carries out the commands of a chart's menu: configuring, saving to My Charts, closing, exporting
 * and help. savingOf is the shared judgement, which sets the menu's save entry and decides whether
 * mayCloseCharts has to ask. For closing, chartsClosedWith finds the charts that would no longer
 * be shown, and mayCloseCharts then asks about each and saves through saveChartToMyCharts. Saving
 * and exporting both write a chart's pending changes to its own file first and then copy from that
 * file. Dialogs are reached through hooks, and a command whose hook is not set does nothing.
 */
#include "panels/chartCommands.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/myCharts.h"
#include "charts/PKChartPane.h"
#include "core/app/PKCoreHooks.h"
#include "core/app/PKNotices.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKZipFile.h"
#include "core/network/PKAddresses.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKDialogHooks.h"

#include <algorithm>

namespace {

constexpr std::string_view archiveType = "zip";
constexpr std::string_view archiveTypeOnly = "zip|Compressed file (.zip)";
constexpr std::string_view allExportTypes = "zeq4chart|ZEQ4 Chart (.zeq4chart)|zip|Compressed file (.zip)";

// The values follow the order of the buttons in askBeforeClosing, whose index is cast to this
// type. Cancel gives 2, which equals neither value, so callers must not treat "not Save" as
// Discard.
enum class CloseAnswer { Save, Discard };

// What saving an athlete's chart does to My Charts
enum class Saving { ChangesNothing, KeepsHerWork, KeepsTheOnlyCopy, ReplacesNewer };

// The missing file is tested first, so even an unchanged chart is worth saving when My Charts
// lacks it. Only for a changed chart does it matter which of the two is newer.
Saving savingOf(std::string_view kind, const PKChartDocument& chart)
{
    // A chart that My Charts has lost since it was opened counts as unchanged.
    if (PKApp::current()->isMissing(myChartsPath(kind, chart.fileName())))
        return Saving::KeepsTheOnlyCopy;
    if (!chart.isChartModified())
        return Saving::ChangesNothing;
    // A chart that she has never touched differs, too, once she has saved that of another sport.
    return isNewerInMyCharts(kind, chart) ? Saving::ReplacesNewer : Saving::KeepsHerWork;
}

CloseAnswer askBeforeClosing(const PKChartDocument& chart, Saving saving, bool isKept)
{
    auto& app = *PKApp::current();
    const std::string title = chart.documentTitle();
    if (saving == Saving::ReplacesNewer)
        return CloseAnswer(app.alert(formatString("Do you want to replace the newer %s in My Charts?", title),
            "The chart that you are closing is older than the one in My Charts. If you discard it, any "
            "changes that you made to it are lost.",
            "Replace|Discard|Cancel"));
    std::string text
        = "You made some changes. You can save this chart back to the Library, or you can discard changes.";
    // A chart that is kept elsewhere is still asked about, but without the warning that all of it
    // would be lost.
    if (saving == Saving::KeepsTheOnlyCopy && !isKept)
        text += "\n\nMy Charts does not have this chart. If you discard it, the whole chart is lost.";
    return CloseAnswer(app.alert(
        formatString("Do you want to save the changes you made to %s?", title), text, "Save|Discard|Cancel"));
}

PKDialogFrameBase* openConfigDialogOf(const PKWidgetBase& owner)
{
    // The dialog's name contains that of its owner, so each owner finds its own. Without an open
    // dialog this is null, and the callers do nothing.
    return dynamic_cast<PKDialogFrameBase*>(PKApp::current()->findDialog("chartconfig|" + owner.name()));
}

PKChartDocument* openChart(const ChartShelf& shelf, std::string_view fileName)
{
    return shelf.athlete->openChartDocument(shelf.kind, shelf.sportGroup, fileName);
}

std::string helpArticle(const PKChartDocument* chart)
{
    const std::string article = chart && chart->configuration() ? chart->configuration()->helpUrl() : "";
    return PKApp::current()->isBlank(article) ? std::string() : article;
}

// Also saves an unchanged chart that has no file yet.
[[nodiscard]] bool saveChanges(PKChartDocument& chart, std::string& error)
{
    const bool isSaved = !chart.isModified() && PKApp::current()->fileExists(chart.path());
    return isSaved || chart.saveDocumentNow(error);
}

[[nodiscard]] bool copyChartFile(PKChartDocument& chart, std::string_view target, std::string& error)
{
    const auto& app = *PKApp::current();
    std::string bytes;
    // The copy is made from the file, so changes in memory have to be saved to it first. The chain
    // stops at the first failure, with that step's reason in the error.
    return saveChanges(chart, error) && app.readFile(chart.path(), bytes, error)
        && coreHooks().exportFile(target, bytes, error);
}

// The chart, and after it those that it leads to. Those that do not open are named in the other list.
std::vector<PKChartDocument*> chartsForArchive(
    const ChartShelf& shelf, const PKChartDocument& chart, std::vector<std::string>& leftOut)
{
    std::vector<PKChartDocument*> charts;
    for (const std::string& name :
        shelf.athlete->withLinkedCharts(shelf.kind, shelf.sportGroup, { chart.fileName() })) {
        if (PKChartDocument* const linked = openChart(shelf, name))
            charts.push_back(linked);
        else
            leftOut.push_back(name);
    }
    return charts;
}

[[nodiscard]] bool writeChartArchive(
    const std::vector<PKChartDocument*>& charts, std::string_view target, std::string& error)
{
    const auto& app = *PKApp::current();
    // The archive grows under a hidden, unique name beside the target, so an existing target is
    // not touched until the draft is complete.
    const std::string draft = app.joinPath(app.parentFolder(target), "." + app.newUUID() + ".zip");
    PKZipFile archive;
    bool isWhole = archive.createArchive(draft);
    // After the first failure, the remaining charts are neither saved nor added.
    for (PKChartDocument* chart : charts)
        isWhole = isWhole && saveChanges(*chart, error) && archive.addFile(chart->fileName(), chart->path());
    // closeArchive stands on the left so that it also runs after a failure; the other way round,
    // && would skip it.
    isWhole = archive.closeArchive() && isWhole;

    std::string bytes, ignored;
    isWhole = isWhole && app.readFile(draft, bytes, error) && coreHooks().exportFile(target, bytes, error);
    // The draft goes in either case. Its own error is kept apart so that it cannot replace the
    // reason reported below.
    app.deleteFile(draft, ignored);
    // The archive calls give no reason, so the error may be empty here. With "disk full" the
    // message becomes "Unable to create .zip file. disk full", without a reason it ends after the
    // first sentence.
    if (!isWhole)
        error = "Unable to create .zip file." + (error.empty() ? error : " " + error);
    return isWhole;
}

bool mayOverwriteChart(std::string_view path)
{
    auto& app = *PKApp::current();
    // A free path needs no question. Otherwise 0 is the first button, Overwrite.
    return !app.fileExists(path)
        || app.alert("Overwrite existing chart?",
               formatString("A chart named %s already exists. Do you wish to overwrite that chart?", path),
               "Overwrite|Cancel")
        == 0;
}

} // namespace

void adaptChart(PKChartDocument& chart, PKDocumentBase* shown)
{
    // Adapting may turn an unchanged chart into a changed one, or back. Only such a turn marks the
    // document as modified, so merely showing a chart does not cause it to be saved.
    const bool wasModified = chart.isChartModified();
    chart.adaptTo(shown);
    if (chart.isChartModified() != wasModified)
        chart.setModified(true);
}

// Commands that cannot run at the moment stay in the menu, but disabled. Two are left out
// entirely: saving when there is no chart, and help when the chart names no article.
std::vector<PKMenuItem> chartMenuItems(std::string_view kind, const PKChartDocument* chart)
{
    PKMenuItem menu;
    const auto add = [&](std::string_view key, std::string_view title, bool isEnabled) {
        menu.addSubItem(key, title, isEnabled ? 0 : PKMenuItem::disabled);
    };
    add(ChartCommand::configure, "Configure...", bool(dialogHooks().showChartConfigDialog));
    add(ChartCommand::exportChart, "Export...", bool(dialogHooks().runExportDialog));
    add(ChartCommand::clone, "Make a Copy", true);
    menu.addSeparator();
    add(ChartCommand::copyToClipboard, "Copy to Clipboard", true);
    menu.addSeparator();
    if (chart) {
        const Saving saving = savingOf(kind, *chart);
        add(ChartCommand::save,
            saving == Saving::ReplacesNewer ? "Replace Newer Chart in My Charts" : "Save Chart to My Charts",
            saving != Saving::ChangesNothing);
    }
    add(ChartCommand::close, "Close Chart", true);
    if (!helpArticle(chart).empty()) {
        menu.addSeparator();
        add(ChartCommand::help, "Learn More About This Chart",
            !PKApp::current()->addresses().helpSite.empty());
    }
    // A member of a local variable is not moved by a plain return, so without std::move the items
    // would be copied.
    return std::move(menu.subItems);
}

void showChartConfigDialog(
    PKWidgetBase& owner, PKWidgetBase& panel, PKChartDocument& chart, std::string_view tag)
{
    if (const auto& show = dialogHooks().showChartConfigDialog)
        show(&owner, &panel, &chart, tag);
}

void closeChartConfigDialog(const PKWidgetBase& owner)
{
    if (PKDialogFrameBase* const dialog = openConfigDialogOf(owner))
        dialog->endDialog(owner.name());
}

void renewConfiguredPicture(const PKWidgetBase& owner)
{
    if (PKDialogFrameBase* const dialog = openConfigDialogOf(owner))
        dialog->sendAction(dialog->name(), "renewpicture", {});
}

void openChartHelp(const PKChartDocument& chart)
{
    const std::string site = PKApp::current()->addresses().helpSite;
    if (const std::string article = helpArticle(&chart); !site.empty() && !article.empty())
        PKApp::current()->openUrl(site + "/hc/en-us/articles/" + article);
}

bool saveChartToMyCharts(PKWidgetBase& owner, const ChartShelf& shelf, std::string_view chartFileName)
{
    auto& app = *PKApp::current();
    std::vector<std::string> names
        = shelf.athlete->withLinkedCharts(shelf.kind, shelf.sportGroup, { std::string(chartFileName) });
    // Linked charts that My Charts already has are dropped, so saving one chart does not overwrite
    // the others. If A links to B and C and My Charts has B, then A and C remain, and C is saved
    // first.
    std::erase_if(names, [&](const std::string& name) {
        return name != chartFileName && !app.isMissing(myChartsPath(shelf.kind, name));
    });
    // The chart itself comes last: when a linked one fails, it still counts as changed and can be saved
    // again.
    std::ranges::reverse(names);
    std::string error;
    const bool isSaved = std::ranges::all_of(names, [&](const std::string& name) {
        PKChartDocument* const chart = openChart(shelf, name);
        if (!chart) // a link that leads nowhere
            return true;
        if (!copyChartFile(*chart, myChartsPath(shelf.kind, name), error))
            return false;
        // The saved configuration becomes the one that later changes are measured against.
        chart->takeSnapshot(*chart->configuration());
        return true;
    });
    // Sent after a failure as well, since some of the linked charts may have been saved by then.
    PKChartPane::of(owner)->sendNotice(Notice::chartTabsChanged); // each may be a tab and a tile
    if (!isSaved)
        app.showError(formatString("Unable to save chart. %s", error));
    return isSaved;
}

std::vector<std::string> chartsClosedWith(
    std::string_view chartFileName, PKDocumentBase& listOwner, const ChartShelf& shelf)
{
    const auto& [athlete, kind, group] = shelf;
    const auto isNamed = [](std::string_view name) {
        return [name](std::string_view other) { return PKApp::current()->comparePaths(name, other) == 0; };
    };
    std::vector<std::string> shown = *listOwner.chartNames(kind, group);
    // One mention is removed, not all: a chart that is listed a second time stays shown and is not
    // closed.
    if (const auto closed = std::ranges::find_if(shown, isNamed(chartFileName)); closed != shown.end())
        shown.erase(closed);
    if (&listOwner != athlete)
        std::ranges::copy(*athlete->chartNames(kind, group), std::back_inserter(shown));
    // The links of the list's owner are in there already, but for the closed one.
    shown = athlete->withLinkedCharts(kind, group, shown, listOwner.fileName());

    auto charts = athlete->withLinkedCharts(kind, group, { std::string(chartFileName) });
    // What is still shown, directly or through a link, stays open. With tabs A and B, where A
    // links to C and D and B links to D, closing A gives A and C.
    std::erase_if(charts, [&](const std::string& name) {
        return std::ranges::any_of(shown, isNamed(name)) || !openChart(shelf, name);
    });
    return charts;
}

bool mayCloseCharts(PKWidgetBase& owner, const ChartShelf& shelf,
    const std::vector<std::string>& chartFileNames, bool areKept)
{
    // The owner can be deleted while a question is open or by the notice that saving sends. It is
    // therefore checked before saving and again before the answer counts.
    const auto alive = owner.life().watch();
    // The first Cancel or failed save ends the questions and answers false. Charts saved before
    // that stay saved.
    return std::ranges::all_of(chartFileNames, [&](const std::string& name) {
        const PKChartDocument* const chart = openChart(shelf, name);
        const Saving saving = chart ? savingOf(shelf.kind, *chart) : Saving::ChangesNothing;
        if (saving == Saving::ChangesNothing)
            return true;
        const CloseAnswer answer = askBeforeClosing(*chart, saving, areKept);
        const bool isSaved = alive && answer == CloseAnswer::Save && saveChartToMyCharts(owner, shelf, name);
        return alive && (isSaved || answer == CloseAnswer::Discard);
    });
}

// The shelf is copied: while the dialog is open, the pane may go on to another athlete and delete its owner.
void exportChart(PKWidgetBase& owner, ChartShelf shelf, std::string_view chartFileName)
{
    auto& app = *PKApp::current();
    // This and the chart opened below are the function's own holds on the documents, so both
    // remain usable after the dialog even if the pane has let go of them.
    const OpenedDocument<PKAthleteDocument> heldAthlete(shelf.athlete->path());
    const PKChartDocument* const listed = openChart(shelf, chartFileName);
    if (!listed || !dialogHooks().runExportDialog)
        return;
    const OpenedDocument<PKChartDocument> chart(listed->path());

    // A chart with links is offered as an archive alone, since a single chart file could not bring
    // the linked ones along.
    const bool hasLinks = !chart->configuration()->linkedCharts().empty();
    std::string target, type;
    // Choosing the chart's own file ends the export quietly, before any question about
    // overwriting, as the chart would be written over itself.
    if (!dialogHooks().runExportDialog(&owner, formatString("Export %s", chart->fileName()), chart->path(),
            hasLinks ? archiveTypeOnly : allExportTypes, target, type)
        || app.isSameExistingPath(target, chart->path()) || !mayOverwriteChart(target))
        return;

    std::string error;
    std::vector<std::string> leftOut;
    // An archive can also be chosen for a chart without links. Linked charts that do not open are
    // left out without making the export fail, and are named at the end.
    const bool isWritten = type == archiveType
        ? writeChartArchive(chartsForArchive(shelf, *chart, leftOut), target, error)
        : copyChartFile(*chart, target, error);
    if (!isWritten)
        app.showError(error);
    else if (!leftOut.empty())
        app.showError(formatString("%s was exported without the linked charts that do not open: %s",
            app.fileName(target), joinStrings(", ", leftOut)));
}
