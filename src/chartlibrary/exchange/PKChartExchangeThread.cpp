/*
 * Synchronizes a local folder of charts with the list of a server. run fetches the list, and
 * follow compares it with the files on disk: a missing chart is downloaded, a known one is checked
 * by its digest, and a file the list lacks is deleted. Each chart that was added or verified gets
 * its entry in the settings document, which other code may use at the same time, so entries and
 * counts change under its update mutex. finish saves the settings once, after all charts, and then
 * posts the notice.
 */
#include "chartlibrary/exchange/PKChartExchangeThread.h"

#include "athlete/library/PKSettingsDocument.h"
#include "chartlibrary/loadChartDefinition.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/encoding/digest.h"
#include "core/encoding/PKJson.h"
#include "core/network/logFailure.h"

#include <set>

namespace {

// Counts as new even in the first exchange, so that the badge leads a new user to the library.
constexpr std::string_view welcomeChart = "Athlete Dashboard.zeq4chart";

// Compared as plain text with the digests of the list, which are lower case, so this must give the
// same form.
std::string digestOf(std::string_view bytes)
{
    return hexDigest(PKApp::current()->digest(bytes));
}

// The reply may be a JSON error message in place of a chart, in which case its text says more than
// the mismatch.
void logMismatch(const CloudChart& chart, std::string_view reply)
{
    auto& app = *PKApp::current();
    if (PKJson json; json.parse(reply) && json.hasMember("error"))
        app.log(
            "Mismatched MD5 on cloud chart %s: %s", chart.path(), json.lookupMember("error").stringValue());
    else
        app.log("Mismatched MD5 on cloud chart %s", chart.path());
}

void copyAuthorAndTags(const PKPanelConfig& definition, PKChartLibraryItem& item)
{
    item.author = definition.author();
    item.tags = definition.tagSet();
}

} // namespace

PKChartExchangeThread::PKChartExchangeThread()
    : PKThread("ChartExchange")
{
}

void PKChartExchangeThread::run()
{
    auto& app = *PKApp::current();
    _server = app.addresses().chartServer;
    _settings = app.settingsDocument();
    // Nothing has been touched yet, so this way out also skips the saving and the notice of
    // finish.
    if (_server.empty() || !_settings)
        return;
    _folder = _settings->cloudLibraryFolder({});
    app.log("[CHARTEXCHANGE] Checking for new charts");
    _web = PKEasyWeb::make();
    if (_web) {
        _web->abortWith(*this);
        // An empty list also stands for a failed request and still counts as whole. Following it
        // would delete every local chart.
        if (const CloudList list = requestList(); !list.charts.empty())
            follow(list);
    }
    finish();
    _web.reset();
}

CloudList PKChartExchangeThread::requestList()
{
    auto& app = *PKApp::current();
    const std::string reply = _web->get(_server + "/zeq4charts.php");
    PKJson json;
    if (!reply.empty() && json.parse(reply) && !json.hasMember("error"))
        return readCloudList(json);
    const std::string error = json.lookupMember("error").stringValue();
    if (json.hasMember("error"))
        logFailure(error, "[CHARTEXCHANGE] Error requesting cloud charts %s", error);
    else
        app.log("[CHARTEXCHANGE] Unspecified error requesting cloud charts.");
    return {};
}

void PKChartExchangeThread::follow(const CloudList& list)
{
    const auto& app = *PKApp::current();
    // Ignores case, as the server may spell a path differently from the disk. With a multiset, two
    // files whose names differ only in case both stay known: one is matched and the other is left
    // over.
    std::multiset<std::string, NoCaseOrder> unlisted;
    for (const PKFileAttributes& file : app.listFolder(_folder, chartExtension, 1, ListKinds::Files, this))
        unlisted.insert(file.path);
    // Must be decided before the loop below takes paths out of the set. One time serves all charts
    // of this run.
    _stamp = unlisted.empty() ? PKDateTime() : app.utcNow();

    for (const CloudChart& chart : list.charts) {
        // Returns instead of leaving the loop, because the paths not yet matched would otherwise
        // look unlisted and be deleted.
        if (shouldQuit())
            return;
        // Taking the path out of the set leaves behind just the files that the list does not name.
        if (const auto local = unlisted.extract(chart.path()))
            checkChart(chart, local.value());
        else
            addChart(chart);
    }
    for (const std::string& path : unlisted) {
        if (list.isWhole && !shouldQuit())
            removeChart(path);
    }
}

// Reading, changing and storing happen under one lock, so that no change made in between is lost.
// The change works on a copy that already has the new digest, and fields it leaves alone keep
// their stored values.
template <class Change>
void PKChartExchangeThread::changeItem(const CloudChart& chart, std::string_view fileName, Change change)
{
    PKUniqueLock lock("PKChartExchangeThread::changeItem", _settings->updateMutex());
    PKChartLibraryItem item = _settings->libraryItem(chart.documentKind(), fileName);
    item.digest = chart.digest;
    change(item);
    _settings->setLibraryItem(chart.documentKind(), fileName, item);
}

// The lock covers both the reading and the writing of the count, or two increments could end up as
// one. Marking the settings as modified makes finish save them.
void PKChartExchangeThread::countAsNew(const CloudChart& chart)
{
    PKUniqueLock lock("PKChartExchangeThread::countAsNew", _settings->updateMutex());
    const std::string_view kind = chart.documentKind();
    _settings->setNewLibraryChartCount(kind, _settings->newLibraryChartCount(kind) + 1);
    _settings->setModified(true);
}

void PKChartExchangeThread::addChart(const CloudChart& chart)
{
    auto& app = *PKApp::current();
    // The dialog looks into one folder for each kind, however the server spells it.
    const std::string folder = chart.documentKind().empty()
        ? app.joinPath(_folder, chart.folder)
        : chartFolderForKind(_folder, chart.documentKind());
    // The file comes first: without it neither an entry nor a count is made, and the chart is
    // still missing at the next run.
    const auto definition = downloadChart(chart, app.joinPath(folder, chart.fileName));
    if (!definition)
        return;
    app.log("[CHARTEXCHANGE] Added new chart to Chart Library: %s", chart.path());
    ++_added;
    // While an empty folder is filled, _stamp is not set, so charts get no date and are not
    // counted below; the welcome chart alone gets the current time. In later runs every added
    // chart gets _stamp and is counted.
    const PKDateTime added
        = !_stamp.isSet() && equalsIgnoreCase(chart.fileName, welcomeChart) ? app.utcNow() : _stamp;
    changeItem(chart, chart.fileName, [&](PKChartLibraryItem& item) {
        item.added = added;
        copyAuthorAndTags(*definition, item);
    });
    if (added.isSet())
        countAsNew(chart);
}

// The file keeps its name here, which may differ from the server's in letter case.
void PKChartExchangeThread::checkChart(const CloudChart& chart, const std::string& localPath)
{
    auto& app = *PKApp::current();
    const std::string path = app.joinPath(_folder, localPath);
    std::string bytes, error;
    // A file that cannot be read counts as outdated and is fetched again.
    const bool isCurrent = app.readFile(path, bytes, error) && digestOf(bytes) == chart.digest;
    // Even an unchanged file is loaded, since its author and tags are copied into the settings
    // each time.
    const auto definition = isCurrent ? loadChartDefinition(bytes, path, error) : downloadChart(chart, path);
    if (!definition)
        return;
    changeItem(chart, app.fileName(path), [&](PKChartLibraryItem& item) {
        // _stamp is set here, because at least this one file was found in the folder.
        if (!isCurrent)
            item.updated = _stamp;
        copyAuthorAndTags(*definition, item);
    });
    if (isCurrent)
        return;
    app.log("[CHARTEXCHANGE] Updated chart in cloud library: %s", chart.path());
    ++_updated;
    countAsNew(chart);
}

// A failed deletion is logged and not counted. The settings keep the chart's entry in either case.
void PKChartExchangeThread::removeChart(const std::string& localPath)
{
    auto& app = *PKApp::current();
    if (std::string error; !app.deleteFile(app.joinPath(_folder, localPath), error)) {
        app.log("[CHARTEXCHANGE] Error deleting %s. %s", localPath, error);
        return;
    }
    app.log("[CHARTEXCHANGE] Removed chart from cloud library: %s", localPath);
    ++_removed;
}

std::unique_ptr<PKPanelConfig> PKChartExchangeThread::downloadChart(
    const CloudChart& chart, const std::string& destination)
{
    auto& app = *PKApp::current();
    // Folder and name are encoded one by one, so that the slash between them stays a separator.
    const std::string bytes = _web->get(_server + "/zeq4charts/" + PKEasyWeb::urlEncode(chart.folder) + '/'
        + PKEasyWeb::urlEncode(chart.fileName));
    if (bytes.empty() || shouldQuit())
        return nullptr;
    if (digestOf(bytes) != chart.digest) {
        logMismatch(chart, bytes);
        return nullptr;
    }
    std::string error;
    // Loaded before anything is written, so a definition that cannot be read does not replace a
    // local file that can.
    auto definition = loadChartDefinition(bytes, destination, error);
    if (!definition) {
        app.log("Error loading cloud chart %s. %s", chart.path(), error);
        return nullptr;
    }
    if (!app.makeFolder(app.parentFolder(destination), error) || !app.writeFile(destination, bytes, error)) {
        app.log("Error saving cloud chart %s. %s", chart.path(), error);
        return nullptr;
    }
    return definition;
}

// Also runs after a failed request or an early stop, so the charts handled until then are saved
// and the notice is still posted.
void PKChartExchangeThread::finish()
{
    auto& app = *PKApp::current();
    if (std::string error; _settings->isModified() && !_settings->saveDocument(error))
        app.log("[CHARTEXCHANGE] Error saving %s. %s", _settings->path(), error);
    app.log("[CHARTEXCHANGE] Synchronized Chart Library: Added %u new charts, removed %u charts, and updated "
            "%u charts.",
        _added, _removed, _updated);
    app.postNotice(Notice::newChartCountChanged);
}
