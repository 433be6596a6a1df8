/*
 * Relates an athlete's charts to the originals in the home document's chart library. myChartsPath
 * says where an original lies, and the other functions use it to load a definition, compare file
 * times or find a free name.
 */
#include "athlete/library/myCharts.h"

#include "core/app/chartLinks.h"
#include "core/app/PKApp.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKPanelConfig.h"
#include "core/text/text.h"

#include <algorithm>

std::string myChartsPath(std::string_view kind, std::string_view fileName)
{
    auto* home = PKApp::current()->homeBase();
    // More than a lookup: a PKHomeDocument creates the folder when asked for it, and fills a new
    // library with the default charts.
    return home ? PKApp::current()->joinPath(home->chartLibraryFolder(kind), fileName) : std::string();
}

std::unique_ptr<PKPanelConfig> myChartsDefinition(std::string_view kind, std::string_view fileName)
{
    const std::string path = myChartsPath(kind, fileName);
    // An empty file name would leave the path of the folder itself, which may well exist.
    if (fileName.empty() || !PKApp::current()->fileExists(path))
        return nullptr;
    const OpenedDocument<PKChartDocument> chart(path);
    // Cloned because the opened document is gone when this returns; the caller owns the copy.
    return chart && chart->configuration() ? chart->configuration()->clone() : nullptr;
}

bool isNewerInMyCharts(std::string_view kind, const PKDocumentBase& copy)
{
    const auto& app = *PKApp::current();
    PKFileAttributes hers, original;
    // A copy with unsaved changes is not reported, and equal times do not count as newer.
    return !copy.isModified() && app.fileAttributes(copy.path(), hers)
        && app.fileAttributes(myChartsPath(kind, copy.fileName()), original)
        && original.modified > hers.modified
        && original.modified <= app.now().toUniversalTime(); // else a clock was wrong, and it tells nothing
}

std::string freeChartName(std::string_view kind, std::string_view folder, std::string_view title,
    std::string_view ownName, std::string_view firstName)
{
    const auto& app = *PKApp::current();
    const auto hers = app.listFolder(folder, chartExtension, 0, ListKinds::Files);
    const auto originals = app.listFolder(myChartsPath(kind, {}), chartExtension, 0, ListKinds::Files);
    // Numbers are added to the stem, so if "Power #3" is taken, the next try is "Power #2" and not
    // "Power #3 #2".
    const std::string stem = stripNumberSuffix(title);
    for (unsigned number = 1;; ++number) {
        std::string name
            = safeChartName(number == 1 ? formatString("%s.%s", title, chartExtension)
                                        : formatString("%s #%u.%s", stem, number, chartExtension));
        const auto isName = [&](std::string_view file) { return compareNoCase(file, name) == 0; };
        const auto isIn = [&](const std::vector<PKFileAttributes>& files) {
            return std::ranges::any_of(files, isName, &PKFileAttributes::path);
        };
        // Looks at open charts, too: one that she has opened under that name since may have no file yet.
        const bool isFirstName = name == firstName && !app.findOpenDocument(app.joinPath(folder, name));
        // An empty name has to end the loop, as further numbers might never give a usable one. A
        // file in the athlete's folder blocks a name unless it is the chart's own; firstName only
        // lifts the block by an original.
        if (name.empty() || isName(ownName) || (!isIn(hers) && (isFirstName || !isIn(originals))))
            return name;
    }
}
