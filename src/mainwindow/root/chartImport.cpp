/*
 * Brings charts into My Charts from single files, archives and the cloud library, and from there
 * into the athlete's own folder. takeChart checks name, size and kind before it writes;
 * openChartFile then renews the athlete's copy, puts the chart on top and shows it. The athlete's
 * copy has to be opened before the file in My Charts is overwritten, as it is judged against that
 * file. The questions asked on the way can outlast this widget or its document, so the longer
 * paths hold a life watch and test it afterwards.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/myCharts.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/chartLinks.h"
#include "core/channelTables.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/saveChanged.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKZipFile.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/mayReplaceFile.h"
#include "mainwindow/root/PKRootWidget.h"

#include <algorithm>

namespace {

constexpr unsigned mostChartsInArchive = 500; // twice what a full dashboard links to
// In bytes. The largest chart that comes with the program has 22 KB.
constexpr uint64_t largestChart = 1 << 20, mostBytesInArchive = 32 << 20;
constexpr std::string_view tooLargeText = "It is too large to be a chart.";

bool isKindOfChart(std::string_view kind)
{
    return kind == DocumentKind::athlete || kind == DocumentKind::workout;
}

void refuseChart(std::string_view reason)
{
    PKApp::current()->showError(formatString("Error reading chart file. %s\n", reason));
}

// Empty, with the reason, when it is no chart.
std::string kindOfChartData(std::string_view fileName, std::string_view bytes, std::string& error)
{
    // The whole chart is loaded just to learn its kind, so bytes that do not load are turned away
    // before anything is written.
    PKChartDocument chart;
    PKMemoryReader reader(bytes, fileName);
    if (!chart.loadDocument(reader, chartExtension, error))
        return {};
    if (isKindOfChart(chart.documentType()))
        return chart.documentType();
    error = "It is made neither for an athlete nor for a workout.";
    return {};
}

// As the archive lists them: an exported chart comes before those that it links to.
std::vector<PKZipFile::Entry> chartsInOrder(const PKZipFile& archive)
{
    std::vector<PKZipFile::Entry> charts;
    for (const auto& [name, entry] : archive.entries()) {
        // Entries without a usable chart name are passed over in silence: they count neither
        // towards the limit of charts nor as failures.
        if (!safeChartName(name).empty())
            charts.push_back(entry);
    }
    // openChartZip shows the first chart that comes in unless another is named, so the order in
    // the archive has to be restored here.
    std::ranges::sort(charts, {}, &PKZipFile::Entry::place);
    return charts;
}

// False, too, for a file that is missing or cannot be read; the import then goes on to write it.
bool hasSameBytes(const std::string& path, std::string_view bytes)
{
    const auto& app = *PKApp::current();
    std::string known, error;
    return app.fileExists(path) && app.readFile(path, known, error) && known == bytes;
}

// A copy counts as changed when it differs from what My Charts had when it was opened: opened later, hers
// would pass for her own work.
void openCopyBeforeReplacing(
    PKAthleteDocument& athlete, std::string_view kind, std::string_view sportGroup, std::string_view fileName)
{
    // Called for its effect on the athlete's document alone. Without a file of this name there is
    // no copy of hers to compare later, and nothing is opened.
    const auto& app = *PKApp::current();
    if (app.fileExists(app.joinPath(athlete.chartsFolder(kind, sportGroup), fileName)))
        athlete.openChartDocument(kind, sportGroup, fileName);
}

[[nodiscard]] bool copyCloudChart(std::string_view kind, std::string_view fileName, std::string& error)
{
    const auto& app = *PKApp::current();
    const std::string source = app.joinPath(app.settingsDocument()->cloudLibraryFolder(kind), fileName);
    const std::string target = myChartsPath(kind, fileName);
    std::string bytes;
    // The source is read to its end before the target is written, so a cloud chart that cannot be
    // read leaves the one in My Charts as it was.
    if (app.readFile(source, bytes, error) && app.writeFile(target, bytes, error))
        return true;
    error = formatString("Unable to copy %s to %s. %s", source, target, error);
    return false;
}

// Fetches the linked charts that My Charts lacks and leaves those it has, without a question. A
// failure is only logged, as the chart itself has already come in. Links of the linked charts are
// not followed.
void copyLinkedCloudCharts(std::string_view kind, const PKPanelConfig& definition)
{
    auto& app = *PKApp::current();
    for (const std::string& link : definition.linkedCharts()) {
        const std::string name = safeChartName(link);
        if (std::string error;
            !name.empty() && app.isMissing(myChartsPath(kind, name)) && !copyCloudChart(kind, name, error))
            app.log("Error copying linked chart %s to %s",
                app.joinPath(app.settingsDocument()->cloudLibraryFolder(kind), name),
                myChartsPath(kind, name));
    }
}

// Puts a new definition into the athlete's copy. The document stays, so that the tab keeps its place and she
// always has the chart.
void replaceDefinition(PKChartDocument& copy, const PKPanelConfig& original)
{
    // From here on isChartModified measures the copy against the new definition. A copy that
    // already equals it is neither swapped nor saved.
    copy.takeSnapshot(original);
    if (!copy.isChartModified())
        return;
    {
        // The lock covers only the swap of the definition and is released before the file is
        // saved.
        PKUniqueLock lock("replaceDefinition", copy.updateMutex());
        copy.setConfiguration(original.clone());
    }
    saveChanged(copy);
}

// Renews the athlete's copy of a chart, and with it the linked charts that she has not changed.
void renewCopy(PKAthleteDocument& athlete, std::string_view kind, std::string_view sportGroup,
    std::string_view fileName, const PKPanelConfig& original)
{
    // This copy is replaced even if it was changed, because openChartFile has asked by then.
    // Nobody was asked about the linked ones, so the loop leaves changed copies alone.
    if (PKChartDocument* const copy = athlete.openChartDocument(kind, sportGroup, fileName))
        replaceDefinition(*copy, original);
    for (const std::string& link : original.linkedCharts()) {
        PKChartDocument* const copy = athlete.openChartDocument(kind, sportGroup, link);
        if (!copy || copy->isChartModified())
            continue;
        // Where My Charts has no definition of the linked chart, her copy stays as it is.
        if (const auto linked = myChartsDefinition(kind, copy->fileName()))
            replaceDefinition(*copy, *linked);
    }
}

// Says nothing where neither file exists: an archive need not hold a chart of its own name.
void tellWhichDoesNotOpen(const std::string& herPath, const std::string& libraryPath)
{
    auto& app = *PKApp::current();
    const std::string& path = app.fileExists(herPath) ? herPath : libraryPath;
    if (app.fileExists(path))
        app.showError(formatString("Unable to open the chart %s.", path));
}

// Renames a chart's file that does not open, as it would stand in the way of the chart for good.
bool putDamagedChartAside(const std::string& path)
{
    auto& app = *PKApp::current();
    std::string bytes, error;
    if (!app.readFile(path, bytes, error))
        return false;
    PKMemoryReader reader(bytes, path);
    PKChartDocument chart;
    // A chart that loads after all, or that is refused for its build, is not damaged and keeps its
    // place. A file that could not even be read was left alone above, since nothing is known of
    // its content.
    if (chart.loadDocument(reader, chartExtension, error) || chart.isRefusedForBuild())
        return false;
    if (putDamagedFileAside(
            path, "The chart from My Charts takes its place; what was changed in it is missing.", error))
        return true;
    app.log("%s", error);
    return false;
}

bool mayOverwriteMyChart(std::string_view fileName)
{
    // 0 is the first button, Overwrite; any other answer leaves the file alone.
    return PKApp::current()->alert(
               formatString("\"%s\" is already in My Charts. Do you want to overwrite it?", fileName),
               "This chart is already in your My Charts folder. If you choose to overwrite it then any "
               "changes you made will be lost. Do you want to continue?",
               "Overwrite|Cancel")
        == 0;
}

// A copy that she has never touched counts as changed, too, where My Charts has a newer one.
bool mayReplaceChangedCopy(std::string_view kind, const PKChartDocument& copy)
{
    return PKApp::current()->alert(
               formatString("\"%s\" is already checked out. Do you want to continue?", copy.fileName()),
               isNewerInMyCharts(kind, copy)
                   ? "Your version of the chart is older than the one in My Charts. If you continue then it "
                     "will be replaced, and any changes that you made to it are lost."
                   : "This chart is already checked-out and changed. If you continue then your version of "
                     "the chart will be replaced with the version from the Chart Library.",
               "Continue|Cancel")
        == 0;
}

} // namespace

// Whether somebody is shown for whom charts can be checked out.
bool PKRootWidget::canTakeCharts() const
{
    // setDocument opens only what belongs to an athlete, so once this holds,
    // currentAthleteDocument() may be dereferenced, as takeChart does without a test of its own.
    if (document())
        return true;
    PKApp::current()->showError("Open an athlete or a workout first, then open the chart again.");
    return false;
}

// On Failed, an empty kind means that the bytes or the name were refused, and a filled one that a
// good chart could not be saved. The caller has to pass kind in empty, as the first two refusals
// do not touch it. Kept means that the user chose to leave the present file.
PKRootWidget::ChartImport PKRootWidget::takeChart(
    std::string_view givenName, std::string_view bytes, std::string& kind, std::string& error)
{
    using enum ChartImport;
    auto& app = *PKApp::current();
    const std::string fileName = safeChartName(givenName);
    if (fileName.empty()) {
        error = formatString("\"%s\" is no name for a chart.", givenName);
        return Failed;
    }
    if (bytes.size() > largestChart) {
        error = tooLargeText;
        return Failed;
    }
    kind = kindOfChartData(fileName, bytes, error);
    if (kind.empty())
        return Failed;

    const std::string target = myChartsPath(kind, fileName);
    // The same bytes count as imported, so opening a chart a second time asks nothing and writes
    // nothing.
    if (hasSameBytes(target, bytes))
        return Imported;
    openCopyBeforeReplacing(*currentAthleteDocument(), kind, sportGroupForCheckout(kind), fileName);
    if (app.fileExists(target) && !mayReplaceFile(fileName))
        return Kept;
    if (app.writeFile(target, bytes, error))
        return Imported;
    error = formatString("Unable to save chart. %s", error);
    return Failed;
}

bool PKRootWidget::importChartData(std::string_view givenName, std::string_view bytes, std::string& kind)
{
    kind.clear();
    if (!canTakeCharts())
        return false;
    std::string error;
    const ChartImport result = takeChart(givenName, bytes, kind, error);
    // The kind decides the wording. A file of 2 MB fails before its kind is known and is reported
    // as an error in reading the chart; a failed write comes with the kind set and already has its
    // own full sentence.
    if (result == ChartImport::Failed && kind.empty())
        refuseChart(error);
    else if (result == ChartImport::Failed)
        PKApp::current()->showError(error);
    return result == ChartImport::Imported;
}

bool PKRootWidget::importChartFile(std::string_view path, std::string& kind)
{
    const auto& app = *PKApp::current();
    kind.clear();
    std::string bytes, error;
    if (app.readFile(path, bytes, error))
        return importChartData(app.fileName(path), bytes, kind);
    refuseChart(error);
    return false;
}

void PKRootWidget::openChartZip(std::string_view path, std::string_view mainChart)
{
    const auto& app = *PKApp::current();
    if (!canTakeCharts())
        return;
    PKZipFile archive;
    if (!archive.openArchive(path))
        return refuseChart(formatString("Unable to open the archive %s.", path));
    const std::vector<PKZipFile::Entry> charts = chartsInOrder(archive);
    if (charts.size() > mostChartsInArchive)
        return refuseChart(formatString("The archive holds more than %u charts.", mostChartsInArchive));

    std::string shownChart, shownKind, firstFailure;
    unsigned failures = 0;
    uint64_t bytesLeft = mostBytesInArchive;
    const auto alive = life().watch();
    for (const PKZipFile::Entry& entry : charts) {
        const std::string chart = safeChartName(entry.name);
        // Each chart may take 1 MB, or what is left of the 32 MB for all. With 31.5 MB used, a
        // chart of 0.7 MB is refused although it is below its own limit. The subtraction below
        // relies on readEntry giving no more than this, or the unsigned rest would wrap around.
        const uint64_t largest = std::min(largestChart, bytesLeft);
        // The text is chosen beforehand for the case that readEntry fails; takeChart puts its own
        // reason in its place.
        std::string bytes, kind, error(entry.size > largest ? tooLargeText : "It is damaged.");
        const bool isFailure = !archive.readEntry(entry.name, bytes, largest)
            || takeChart(chart, bytes, kind, error) == ChartImport::Failed;
        bytesLeft -= bytes.size();
        // The watch is tested first, as document() reads a member. Without a document the next
        // round could not ask for the current athlete.
        if (!alive || !document()) // it may have asked a question
            return;
        if (isFailure && ++failures == 1)
            firstFailure = formatString("%s: %s", chart, error);
        // The first chart that did not fail is shown until the one named mainChart turns up. With
        // a, b and main in the archive, a is noted, b is passed over and main takes its place; if
        // main fails, a remains. A chart that the user chose to keep counts here as well.
        if (!isFailure && (shownChart.empty() || app.compareNoCase(chart, mainChart) == 0)) {
            shownChart = chart;
            shownKind = kind;
        }
    }
    // If no chart came in, both strings are empty and this returns at once, leaving only the
    // message below.
    openChartFile(shownKind, shownChart);
    if (failures)
        PKApp::current()->showError(
            formatString("%u of the charts in the archive did not come in. %s", failures, firstFailure));
}

void PKRootWidget::checkoutCloudChart(std::string_view kind, std::string_view givenName)
{
    auto& app = *PKApp::current();
    const std::string fileName = safeChartName(givenName);
    if (!document() || fileName.empty() || !isKindOfChart(kind))
        return;
    const auto alive = life().watch();
    openCopyBeforeReplacing(*currentAthleteDocument(), kind, sportGroupForCheckout(kind), fileName);
    if (app.fileExists(myChartsPath(kind, fileName)) && !mayOverwriteMyChart(fileName))
        return;
    if (std::string error; !copyCloudChart(kind, fileName, error)) {
        app.logText(error);
        return app.showError(error);
    }
    // The linked charts have to be in My Charts before openChartFile runs, because renewCopy looks
    // for their definitions there. A definition that does not load is left for openChartFile to
    // report.
    if (const auto definition = myChartsDefinition(kind, fileName))
        copyLinkedCloudCharts(kind, *definition);
    if (alive)
        openChartFile(kind, fileName);
}

// Charts for athletes have no sport group. For workouts it is the group of the shown one, or else
// of the workout that exploreToKind will go to, so that the chart lands among the tabs that are
// shown next. Bike serves an athlete without workouts. Needs a current athlete.
std::string PKRootWidget::sportGroupForCheckout(std::string_view kind) const
{
    if (kind != DocumentKind::workout)
        return {};
    if (std::string group = shownSportGroup(); !group.empty())
        return group;
    const auto workout = workoutToShow(*currentAthleteDocument());
    return std::string(workout ? sportGroup(workout->fields.sport) : SportGroup::bike);
}

// The workout to show after the athlete's own page: the one that was last selected, or her latest.
std::shared_ptr<const PKWorkoutCacheItem> PKRootWidget::workoutToShow(const PKAthleteDocument& athlete) const
{
    const std::string stored = storedViewSetting(
        explorer().name(), PKExplorerWidget::selectionSettingsKey(athlete.relativePath()));
    // The stored selection may go on after a tab, and only the part before it is the path. Without
    // a tab, find gives npos and the whole text is taken.
    const std::string path = PKApp::current()->fromUniformPath(stored.substr(0, stored.find('\t')));
    if (auto selected = athlete.findWorkoutByPath(path))
        return selected;
    const PKWorkouts workouts = athlete.workouts();
    return workouts.empty() ? nullptr : workouts[workouts.size() - 1];
}

void PKRootWidget::openChartFile(std::string_view kind, std::string_view givenName)
{
    const std::string fileName = safeChartName(givenName);
    if (!document() || fileName.empty() || !isKindOfChart(kind))
        return;
    // Holds the athlete open to the end, even if the question below lets the pane move on to
    // another document.
    const OpenedDocument<PKAthleteDocument> athlete(currentAthleteDocument()->path());
    const std::string group = sportGroupForCheckout(kind);
    const auto alive = life().watch();

    // Where My Charts lacks the chart, the athlete's copy is the only one.
    const auto original = myChartsDefinition(kind, fileName);
    const PKChartDocument* copy = athlete->openChartDocument(kind, group, fileName);
    const std::string copyPath = PKApp::current()->joinPath(athlete->chartsFolder(kind, group), fileName);
    // The damaged file is moved only when My Charts has a chart to take its place. Otherwise it
    // stays, and the user is told that it does not open.
    if (!copy && original && putDamagedChartAside(copyPath))
        copy = athlete->openChartDocument(kind, group, fileName);
    if (!copy)
        return tellWhichDoesNotOpen(copyPath, myChartsPath(kind, fileName));
    // Asks only when something would be lost: a changed copy whose definition equals the one in My
    // Charts is renewed without a question.
    if (original && copy->isChartModified() && !objectsEqual(*copy->configuration(), *original)
        && !mayReplaceChangedCopy(kind, *copy))
        return;
    if (!alive)
        return;

    // Worked out after the question, since the pane may show something else by then.
    const bool isInView
        = currentAthleteDocument() == &*athlete && document() && document()->documentType() == kind;
    if (isInView) {
        // What is being typed has to be stored while its widgets still exist.
        commitPending();
        deleteViews(); // panels and dialogs know the old definitions
    }
    // Without a definition in My Charts her copy is used as it is and only moves to the top.
    if (original)
        renewCopy(*athlete, kind, group, fileName, *original);
    athlete->checkoutChartTop(kind, group, fileName);
    saveChanged(*athlete);
    if (isInView) {
        showViewsAnew(fileName);
    } else if (currentAthleteDocument() == &*athlete) {
        // Has to be set before exploring, because setDocument takes it and clears it when it
        // builds the view. If another athlete is current by now, the chart is checked out but not
        // shown.
        _chartToShow = fileName;
        exploreToKind(kind, *athlete);
    }
}

// Goes to what the chart can show: one of her workouts, or herself in the list of athletes.
void PKRootWidget::exploreToKind(std::string_view kind, const PKAthleteDocument& athlete)
{
    const auto& app = *PKApp::current();
    // The text for the explorer is the document to list, a tab, and the item to select in it. An
    // athlete without workouts is only listed, and not again if the explorer is already there.
    if (kind == DocumentKind::athlete)
        exploreForUser(formatString("%s\t%s", app.toUniformPath(app.homeDocument()->path()),
            app.toUniformPath(athlete.relativePath())));
    else if (const auto workout = workoutToShow(athlete))
        exploreForUser(
            formatString("%s\t%s", app.toUniformPath(athlete.path()), app.toUniformPath(workout->path)));
    else if (explorer().document() != &athlete)
        exploreForUser(app.toUniformPath(athlete.path()));
}
