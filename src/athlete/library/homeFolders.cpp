/*
 * Finds and creates the folders of the home document and supplies its chart library with default
 * charts. Asking for a chart library folder creates it, and a library that was not there before is
 * filled from the program data folder. Two mark files record how far that copying got, and
 * fillEmptyChartLibrary reads them to decide whether to copy again. The last functions handle the
 * entries that the document itself stores for library charts.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/copyFolderTree.h"
#include "core/app/PKApp.h"
#include "core/documents/OpenedDocument.h"

#include <algorithm>

namespace {

constexpr std::string_view chartLibraryName = "Chart Library";

// Hidden files in the chart library. The first is there while the default charts are copied, the second ever
// after: a user who deletes them all does not want them back.
constexpr std::string_view unfinishedMark = ".unfinished", filledMark = ".filled";

bool hasAnyChart(PKAthleteDocument& athlete)
{
    return !athlete.chartNames(DocumentKind::athlete, {})->empty()
        || std::ranges::any_of(SportGroup::all, [&](std::string_view group) {
               return !athlete.chartNames(DocumentKind::workout, group)->empty();
           });
}

} // namespace

// Creates the folder if need be. An empty result means that this failed, with the reason in the
// log.
std::string PKHomeDocument::importFolder()
{
    auto& app = *PKApp::current();
    const std::string folder = app.joinPath(folderPath(), "Import");
    std::string error;
    if (app.makeFolder(folder, error))
        return folder;
    app.log("ERROR: There was a problem creating %s. %s", folder, error);
    return {};
}

std::string trashFolderForDocument(const PKDocumentBase& document)
{
    // Only builds the path; nothing is created here.
    return PKApp::current()->joinPath(document.folderPath(), "Trash");
}

std::string PKHomeDocument::chartLibraryFolder(std::string_view documentKind)
{
    auto& app = *PKApp::current();
    const std::string library = app.joinPath(folderPath(), chartLibraryName);
    const std::string folder = chartFolderForKind(library, documentKind);
    // Has to be asked before makeFolder brings the library into being. It also ends the recursion:
    // copyDefaultChartLibrary calls this method again, which then finds the library there and
    // starts no second copy.
    const bool isNew = !app.fileExists(library);
    std::string error;
    if (!app.makeFolder(folder, error))
        app.log("Unable to create folder %s. %s", folder, error);
    else if (isNew)
        copyDefaultChartLibrary();
    // Returned even when the folder could not be made, so the path does not prove that it exists.
    return folder;
}

void PKHomeDocument::copyDefaultChartLibrary()
{
    auto& app = *PKApp::current();
    // Any level other than beginner, an empty one included, gets the advanced charts.
    const std::string source = app.joinPath(app.programDataFolder(),
        chartSetLevel() == Setting::beginner ? "Default Charts-Beginner" : "Default Charts-Advanced");
    const std::string library = chartLibraryFolder({});
    app.log("Attempting to copy the default library from %s to %s", source, library);
    const std::string unfinished = app.joinPath(library, unfinishedMark);
    std::string error;
    // The order matters: the unfinished mark is written before the first chart and deleted only
    // after the filled mark is there. If a later step fails, the unfinished mark stays behind and
    // makes fillEmptyChartLibrary copy again.
    if (app.writeFile(unfinished, {}, error) && copyFolderTree(source, library, error)
        && app.writeFile(app.joinPath(library, filledMark), {}, error) && app.deleteFile(unfinished, error)) {
        app.log("Copied the default library from %s to %s", source, library);
        return;
    }
    app.log("An error occurred copying the default library. Make sure ZEQ4 is properly installed, otherwise "
            "you won't have any charts.");
    if (!error.empty())
        app.showError(formatString("An error occurred copying the default library. %s", error));
}

void PKHomeDocument::fillEmptyChartLibrary()
{
    auto& app = *PKApp::current();
    const std::string library = app.joinPath(folderPath(), chartLibraryName);
    const auto isEmpty = [&] { return app.listFolder(library, {}, unsigned(-1), ListKinds::Files).empty(); };
    const auto has = [&](std::string_view mark) { return app.fileExists(app.joinPath(library, mark)); };
    // A copy that broke off is repeated whatever the library holds. Otherwise the library must be
    // empty and lack the filled mark, so charts without either mark are left alone.
    const bool lacksCharts = has(unfinishedMark) || (isEmpty() && !has(filledMark));
    // A chart library that cannot be read is no empty one.
    if (std::string error;
        !lacksCharts || !app.makeFolder(library, error) || !app.canListFolder(library, error))
        return;
    // makeFolder above has made sure that the library exists. If it did not, chartLibraryFolder
    // would take it for new and the copying would run twice, one inside the other.
    copyDefaultChartLibrary();
    if (isEmpty())
        return;
    // Only athletes without a single chart, in whichever sport group, get the defaults. One whose
    // document does not open is skipped.
    for (const auto& listed : athletes())
        if (const OpenedDocument<PKAthleteDocument> athlete(listed->path());
            athlete && !hasAnyChart(*athlete))
            athlete->installDefaultCharts();
}

PKChartLibraryItem PKHomeDocument::libraryItem(std::string_view documentKind, std::string_view fileName) const
{
    PKSharedLock lock("PKHomeDocument::libraryItem", updateMutex());
    return _libraryItems.item(documentKind, fileName);
}

void PKHomeDocument::setLibraryItem(
    std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem& item)
{
    {
        PKUniqueLock lock("PKHomeDocument::setLibraryItem", updateMutex());
        if (!_libraryItems.setItem(documentKind, fileName, item))
            return;
    }
    setModified(true);
}

void PKHomeDocument::setChartTags(
    std::string_view documentKind, std::string_view fileName, const PKTagSet& tags)
{
    // Held across reading and writing back, so that no other change to the item is lost in
    // between. Both calls lock the same mutex again, so it has to be one that its owner can take
    // repeatedly.
    PKUniqueLock lock("PKHomeDocument::setChartTags", updateMutex());
    PKChartLibraryItem item = libraryItem(documentKind, fileName);
    item.tags = tags;
    setLibraryItem(documentKind, fileName, item);
}
