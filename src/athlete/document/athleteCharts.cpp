/*
 * Opens, adds, renames and deletes an athlete's charts, whose files lie in folders by kind and
 * sport group. Most of it goes through openChartDocument, which answers a chart that is already
 * kept open, else opens its file, else builds it from the library while a background thread copies
 * the file. Open charts lie in keptDocuments, under the document mutex. The lists of names are
 * separate from the files, so renaming and deleting must bring both into step.
 */
#include "athlete/document/athleteContents.h"
#include "athlete/library/folderNames.h"
#include "athlete/library/myCharts.h"
#include "core/app/chartLinks.h"
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/saveChanged.h"
#include "core/keys.h"

#include <algorithm>
#include <mutex>

// An athlete works with copies of her own of the library's charts, and her views list them by file name.

namespace {

std::string listKey(std::string_view kind, std::string_view sportGroup)
{
    // Athlete charts share one list whatever the sport group, while workout charts have one for
    // each group. The empty key of another kind tells the callers that there is no list.
    if (kind == DocumentKind::athlete)
        return std::string(kind);
    return kind == DocumentKind::workout ? formatString("%s|%s", kind, sportGroup) : std::string();
}

bool isSameName(std::string_view a, std::string_view b)
{
    return PKApp::current()->comparePaths(a, b) == 0;
}

// Ignores letter case itself: the disk cannot, for a chart without a file.
auto findChart(auto& openDocuments, const std::string& path)
{
    // The iterator holds only as long as the caller keeps the document mutex, which guards the
    // kept documents.
    return std::ranges::find_if(
        openDocuments, [&](const auto& open) { return compareNoCase(open.document->path(), path) == 0; });
}

// An athlete's charts: those that her views list, and after them those that only other charts link.
std::vector<std::string> allCharts(
    PKAthleteDocument& athlete, std::string_view kind, std::string_view sportGroup)
{
    // Takes a copy, so that the files found below do not get into the athlete's own list. The kind
    // must be one that has a list, as chartNames answers null for others.
    std::vector<std::string> charts = *athlete.chartNames(kind, sportGroup);
    const std::string folder = athlete.chartsFolder(kind, sportGroup);
    for (const auto& file : PKApp::current()->listFolder(folder, chartExtension, 0, ListKinds::Files))
        if (std::ranges::none_of(charts, [&](const auto& known) { return isSameName(known, file.path); }))
            charts.push_back(file.path);
    return charts;
}

void saveChart(PKDocumentBase& chart)
{
    std::string error;
    chart.setModified(true);
    if (!chart.saveDocumentNow(error))
        PKApp::current()->log("Error saving %s: %s", chart.path(), error);
}

std::mutex copyTurn; // taken before every other

// Copies a chart's file in the background: on a slow disk the window would wait for every chart of a new
// athlete.
void copyWhileOpen(const std::string& source, const std::string& path)
{
    // Captures the paths by value, since the task may outlive the caller's strings.
    PKApp::current()->runInBackground("copychart", [source, path](PKThread&) {
        auto& app = *PKApp::current();
        std::lock_guard turn(copyTurn);
        // The chart may have got a file by its own save meanwhile, or another name.
        if (std::string error;
            app.findOpenDocument(path) && app.isMissing(path) && !app.copyFile(source, path, error))
            app.log("Error copying %s to %s. %s", source, path, error);
    });
}

// Deletes the file of a chart that was closed or renamed. Waits for a copy that is being written, which would
// bring the file back.
bool deleteChartFile(const std::string& path, std::string& error)
{
    // The caller must have closed or renamed the chart before. A copy whose turn comes later then
    // finds no open document at this path and leaves the file missing.
    std::lock_guard turn(copyTurn);
    return PKApp::current()->deleteFile(path, error);
}

// Without a file yet
PKChartDocument* makeChart(
    std::string_view kind, const std::string& path, const PKPanelConfig& definition, std::string& handle)
{
    auto* const chart = dynamic_cast<PKChartDocument*>(PKApp::current()->newDocument(chartExtension));
    // The caller takes over this handle and has to give it to keepOpen or close the document with
    // it.
    handle = chart->addHandleToTree({});
    chart->setPath(path);
    chart->setDocumentType(kind);
    // Clones the definition because the name is changed to that of the file, which must not reach
    // the caller's object.
    auto copy = definition.clone();
    copy->setName(chart->fileName());
    chart->setConfiguration(std::move(copy));
    return chart;
}

} // namespace

std::vector<std::string>* PKAthleteDocument::chartNames(std::string_view kind, std::string_view sportGroup)
{
    const std::string key = listKey(kind, sportGroup);
    if (key.empty())
        return nullptr;
    // The lock covers the lookup only, not later use of the pointer. renameChart calls this while
    // it holds the same mutex, so a thread must be able to take it twice. A list that does not
    // exist yet is created empty.
    PKUniqueLock lock("PKAthleteDocument::chartNames", updateMutex());
    return &_contents->chartLists[key];
}

std::string PKAthleteDocument::chartsFolder(std::string_view kind, std::string_view sportGroup) const
{
    auto& app = *PKApp::current();
    std::string folder = app.joinPath(folderPath(), "Charts");
    if (kind == DocumentKind::workout)
        folder = app.joinPath(app.joinPath(folder, "Workout"), sportGroup);
    else
        folder = app.joinPath(folder, "Athlete");
    // Makes the folder even when only its path is wanted. A failure is logged and the path still
    // answered, so callers meet the trouble when they use a file in it.
    if (std::string error; !app.makeFolder(folder, error))
        app.log("Unable to create folder %s. %s", folder, error);
    return folder;
}

bool PKAthleteDocument::isChartDeleted(std::string_view path) const
{
    // Her own file is the sign that the disk is there: if it is missing too, the chart does not
    // count as deleted.
    const auto& app = *PKApp::current();
    return !app.isMissing(this->path()) && app.isMissing(path);
}

// Answers null for an unusable name, a kind without a list, or a chart that neither her folder nor
// the library can supply. The athlete keeps the handle, so callers must not close the chart.
PKChartDocument* PKAthleteDocument::openChartDocument(
    std::string_view kind, std::string_view sportGroup, std::string_view wanted)
{
    auto& app = *PKApp::current();
    const std::string file = safeChartName(wanted);
    if (file.empty() || listKey(kind, sportGroup).empty())
        return nullptr;
    const std::string path = app.joinPath(chartsFolder(kind, sportGroup), file);
    {
        // A shared lock is enough for the search. It ends before anything is opened, because
        // keepOpen takes the same mutex exclusively.
        PKSharedLock lock("PKAthleteDocument::openChartDocument", app.documentMutex());
        const auto kept = findChart(_contents->keptDocuments, path);
        if (kept != _contents->keptDocuments.end())
            return dynamic_cast<PKChartDocument*>(kept->document);
    }

    std::string handle;
    // Needed even when she has a file: it repairs a chart without a configuration and is what
    // changes are measured against.
    const auto original = myChartsDefinition(kind, file);
    PKDocumentBase* document = nullptr;
    if (app.fileExists(path)) {
        document = app.openDocument(path, handle);
    } else if (original && app.isMissing(path)) {
        // A full disk takes no copy, nor does a library that nobody may write. The chart shows all the same.
        document = makeChart(kind, path, *original, handle);
        // It equals the library's chart so far, so there is nothing to save; its file comes from
        // the background copy.
        document->setModified(false);
        copyWhileOpen(myChartsPath(kind, file), path);
    }
    if (!document)
        return nullptr;
    auto* chart = dynamic_cast<PKChartDocument*>(document);
    if (chart && !chart->configuration() && original) {
        chart->setConfiguration(original->clone());
        saveChart(*chart);
    }
    if (!chart || !chart->configuration()) {
        // The handle has not gone to keepOpen yet, so it must be given back here.
        document->closeDocument(handle);
        return nullptr;
    }
    // A chart counts as changed when it differs from the library's. One that the library does not have is the
    // only copy there is.
    if (original)
        chart->takeSnapshot(*original);
    keepOpen(*chart, handle);
    return chart;
}

std::vector<std::string> PKAthleteDocument::withLinkedCharts(std::string_view kind,
    std::string_view sportGroup, const std::vector<std::string>& charts, std::string_view chartWithoutLinks)
{
    // Serves both as the result and as the queue of charts still to be opened. If A links B and C,
    // and B links A, it grows from A to A, B, C; B then adds nothing, and the loop ends after C.
    // Names that cannot be opened stay in the result.
    std::vector<std::string> found;
    const auto add = [&](const std::vector<std::string>& names) {
        for (const std::string& listed : names)
            if (const std::string name = safeChartName(listed); !name.empty()
                && std::ranges::none_of(found, [&](const auto& known) { return isSameName(known, name); }))
                found.push_back(name);
    };
    add(charts);
    // Goes by index, since add may move the elements while the loop runs.
    for (size_t next = 0; next < found.size(); ++next)
        if (auto* const chart = openChartDocument(kind, sportGroup, found[next]);
            chart && !isSameName(found[next], chartWithoutLinks))
            add(*chart->chartNames(kind, sportGroup));
    return found;
}

bool PKAthleteDocument::checkoutChartTop(
    std::string_view kind, std::string_view sportGroup, std::string_view file)
{
    const std::string name = safeChartName(file);
    withLinkedCharts(kind, sportGroup, { name }); // opens them, and so copies those that she lacks
    // False also when the chart is already in the list, so true means that the list has changed.
    if (!openChartDocument(kind, sportGroup, name) || containsChartName(kind, sportGroup, name))
        return false;
    insertChartName(kind, sportGroup, name, {});
    setModified(true);
    return true;
}

PKChartDocument* PKAthleteDocument::addChartDocument(std::string_view kind, std::string_view sportGroup,
    std::string_view name, const PKPanelConfig& definition, std::string_view anchor)
{
    auto& app = *PKApp::current();
    if (listKey(kind, sportGroup).empty())
        return nullptr;
    const std::string folder = chartsFolder(kind, sportGroup);
    const std::string file = freeChartName(kind, folder, plainFileName(name));
    if (file.empty())
        return nullptr;

    std::string handle, error;
    PKChartDocument* const chart = makeChart(kind, app.joinPath(folder, file), definition, handle);
    // Saves at once, unlike a chart from the library: the definition came from the caller, and
    // without a file the chart is given up.
    if (!chart->saveDocumentNow(error)) {
        chart->setModified(false);
        chart->closeDocument(handle);
        return nullptr;
    }
    // Keeps the chart before its name is listed, so that whoever opens the listed name gets this
    // document.
    keepOpen(*chart, handle);
    insertChartName(kind, sportGroup, file, anchor);
    setModified(true);
    return chart;
}

// Keeps a chart that another one links, unless it is forced: the other one may be a file that nothing shows,
// as a chart that has left the page "Linked Charts" is.
bool PKAthleteDocument::deleteChartDocument(
    std::string_view kind, std::string_view sportGroup, std::string_view wanted, bool force)
{
    auto& app = *PKApp::current();
    const std::string file = safeChartName(wanted);
    if (file.empty() || listKey(kind, sportGroup).empty())
        return false;
    // Looking for links opens the other charts, which then stay open. If A links B, deleting B
    // answers false here and changes neither list nor file.
    if (!force)
        for (const std::string& other : allCharts(*this, kind, sportGroup)) {
            auto* chart = isSameName(other, file) ? nullptr : openChartDocument(kind, sportGroup, other);
            if (chart && chart->containsChartName(kind, sportGroup, file))
                return false;
        }

    const std::string path = app.joinPath(chartsFolder(kind, sportGroup), file);
    std::string handle, error;
    PKDocumentBase* chart = nullptr;
    {
        // Takes the chart out under the lock, so that openChartDocument no longer hands it out.
        // Saving and closing wait until the lock is gone. A chart that was not open leaves the
        // pointer null, and only its name and file remain to be removed.
        PKUniqueLock lock("PKAthleteDocument::deleteChartDocument", app.documentMutex());
        auto& kept = _contents->keptDocuments;
        const auto found = findChart(kept, path);
        if (found != kept.end()) {
            chart = found->document;
            handle = found->handle;
            kept.erase(found);
        }
    }
    if (chart) {
        // Saves now: a save that still waits would bring the deleted file back.
        if (!chart->saveDocumentNow(error))
            chart->setModified(false);
        chart->closeDocument(handle);
    }
    if (containsChartName(kind, sportGroup, file))
        removeChartName(kind, sportGroup, file);
    // The answer tells of the file alone: the name has left the list even when this fails.
    return deleteChartFile(path, error);
}

bool PKAthleteDocument::renameChart(
    std::string_view kind, std::string_view sportGroup, std::string_view oldName, std::string_view newName)
{
    auto& app = *PKApp::current();
    // Names that comparePaths holds to be equal count as renamed, without any change.
    if (isSameName(oldName, newName))
        return true;
    const std::string file = safeChartName(newName);
    const std::string path = app.joinPath(chartsFolder(kind, sportGroup), file);
    auto* chart = openChartDocument(kind, sportGroup, oldName);
    if (!chart || file.empty() || app.fileExists(path))
        return false;

    // Copies, because moveTo changes both. They are needed to go back after a failed save, to find
    // the old name in the lists, and to delete the old file.
    const std::string oldPath = chart->path(), oldFile = chart->fileName();
    const auto moveTo = [chart](std::string_view path, std::string_view file) {
        chart->setPath(path);
        PKUniqueLock lock("PKAthleteDocument::renameChart", chart->updateMutex());
        chart->configuration()->setName(file);
    };
    std::string error;
    // Writes the chart under its new name while the old file still exists, so a failed save loses
    // nothing.
    moveTo(path, file);
    if (!chart->saveDocumentNow(error)) {
        moveTo(oldPath, oldFile);
        return false;
    }

    // Replaces the name in place, so that the chart keeps its position. The answer spares owners
    // that do not list it a save.
    const auto follow = [&](PKDocumentBase& listOwner) {
        PKUniqueLock lock("PKAthleteDocument::renameChart", listOwner.updateMutex());
        bool isChanged = false;
        for (std::string& name : *listOwner.chartNames(kind, sportGroup))
            if (isSameName(name, oldFile)) {
                name = file;
                isChanged = true;
            }
        return isChanged;
    };
    std::vector<PKDocumentBase*> listOwners { this };
    // Passes over the old name, whose file still exists: opening it would bring up a second
    // document. The renamed chart comes in under its new name, so a link to itself is followed
    // too.
    for (const std::string& other : allCharts(*this, kind, sportGroup))
        if (auto* linking = isSameName(other, oldFile) ? nullptr : openChartDocument(kind, sportGroup, other))
            listOwners.push_back(linking);
    // Deletes the old file last: after a crash, a list that still names it would get the library's chart in
    // its place.
    bool areListsSaved = true;
    for (PKDocumentBase* const listOwner : listOwners) {
        if (!follow(*listOwner))
            continue;
        listOwner->setModified(true);
        if (!listOwner->saveDocumentNow(error)) {
            areListsSaved = false;
            saveChanged(*listOwner); // which tells the user
        }
    }
    // If a list could not be saved, its file may still name the old chart, so the old file stays.
    if (areListsSaved && !deleteChartFile(oldPath, error))
        app.log("Unable to delete %s. %s", oldPath, error);
    // Once the chart is saved under its new name, the renaming counts as done, whatever became of
    // the lists and the old file.
    return true;
}

void PKAthleteDocument::installDefaultCharts()
{
    struct LibraryChart {
        std::string file;
        PKTagSet tags;
        bool isDefault = false;
    };
    constexpr size_t withoutDefaults = 8;
    auto& app = *PKApp::current();
    const auto install
        = [&](std::string_view kind, std::string_view sportGroup, const std::vector<LibraryChart>& charts) {
              // Asked over the charts of the whole kind, not of the group. If the only default
              // chart is tagged for another sport group, this group gets none.
              const bool hasDefaults = std::ranges::any_of(charts, &LibraryChart::isDefault);
              const auto suits = [&](const LibraryChart& chart) {
                  const auto isGroup = [&](std::string_view group) { return chart.tags.contains(group); };
                  // A workout chart suits its own groups, or every group when it is tagged with
                  // none. Athlete charts always suit.
                  return kind == DocumentKind::athlete || isGroup(sportGroup)
                      || std::ranges::none_of(SportGroup::all, isGroup);
              };
              std::vector<std::string> names;
              // Without any default, the first eight are taken and their tags are not asked: of
              // twelve charts, four are left out.
              for (const LibraryChart& chart : charts)
                  if (hasDefaults ? chart.isDefault && suits(chart) : names.size() < withoutDefaults)
                      names.push_back(chart.file);
              for (const std::string& name : names)
                  insertChartName(kind, sportGroup, name, {});
          };
    for (const auto kind : { DocumentKind::athlete, DocumentKind::workout }) {
        std::vector<LibraryChart> charts;
        for (const auto& file : app.listFolder(myChartsPath(kind, {}), chartExtension, 0, ListKinds::Files))
            if (const auto definition = myChartsDefinition(kind, file.path)) {
                const PKTagSet tags = definition->tagSet();
                charts.push_back({ file.path, tags, tags.contains("Default") });
            }
        // Sorts by name, so that the choice of the first eight does not depend on the order in
        // which the folder is listed.
        std::ranges::sort(
            charts, [](const auto& a, const auto& b) { return compareNoCase(a.file, b.file) < 0; });
        if (kind == DocumentKind::athlete)
            install(kind, {}, charts);
        else
            for (const auto group : SportGroup::all)
                install(kind, group, charts);
    }
    setModified(true);
}
