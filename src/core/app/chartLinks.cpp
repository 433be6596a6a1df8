/*
 * Turns an address with the chart prefix into an open chart. openChartLink fetches the bytes in a
 * background errand, then hands them through callLater to openDownloadedChart. There the extension
 * of the link's last part decides: a zip goes to openChartArchive, which puts it in a temporary
 * file for the archive hook, and a chart is imported and opened under a name that safeChartName
 * has passed. Where a hook is not set, the link is dropped without a message.
 */
#include "core/app/chartLinks.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/network/urls.h"

#include <algorithm>

namespace {

constexpr std::string_view linkPrefix = "zeq4://";

bool hasExtension(std::string_view name, std::string_view extension)
{
    const auto& app = *PKApp::current();
    return app.compareNoCase(app.fileExtension(name), extension) == 0;
}

} // namespace

bool isChartLink(std::string_view address)
{
    return address.starts_with(linkPrefix);
}

std::string safeFileName(std::string_view name)
{
    if (auto separator = name.find_last_of("/\\"); separator != std::string_view::npos)
        name.remove_prefix(separator + 1);
    // Refusing a leading dot rules out ".." as well as hidden files: "a/.." is cut to ".." and
    // gives an empty result, while "../x" is cut to "x" and passes. An empty name gives an empty
    // result too, so callers need only one test.
    const bool isSafe = !name.starts_with('.')
        && std::ranges::none_of(name, [](unsigned char byte) { return byte < 0x20 || byte == 0x7F; });
    return isSafe ? std::string(name) : std::string();
}

std::string safeChartName(std::string_view name)
{
    return hasExtension(name, chartExtension) ? safeFileName(name) : std::string();
}

void PKApp::openChartLink(std::string_view link)
{
    if (!isChartLink(link) || !coreHooks().downloadFile)
        return;
    runInBackground("chartlink", [this, link = std::string(link)](PKThread& thread) {
        const auto address = "http://" + link.substr(linkPrefix.size());
        std::string bytes, error;
        const bool isFetched = coreHooks().downloadFile(address, thread, bytes, error);
        // A fetch that was broken off by a request to quit must not show up as an error.
        if (thread.shouldQuit())
            return;
        if (isFetched) {
            callLater([this, link, bytes = std::move(bytes)] { openDownloadedChart(link, bytes); });
            return;
        }
        log("ERROR: Unable to load the chart %s", address);
        showError(formatString("Unable to load the chart %s. %s", address, error));
    });
}

void PKApp::openDownloadedChart(std::string_view link, std::string_view bytes)
{
    const auto& hooks = coreHooks();
    // The link is cut before it is decoded, so an encoded slash can still put a separator into the
    // name. For charts, safeChartName cuts at that one as well.
    const auto name = percentDecoded(link.substr(link.rfind('/') + 1));
    if (hasExtension(name, "zip")) {
        openChartArchive(removeExtension(name), bytes);
        return;
    }
    const auto chartName = safeChartName(name);
    std::string importedName;
    if (!chartName.empty() && hooks.importChartData && hooks.importChartData(chartName, bytes, importedName))
        hooks.openChartFile(importedName, chartName);
}

void PKApp::openChartArchive(std::string_view name, std::string_view bytes)
{
    const auto& hooks = coreHooks();
    if (!_homeDocument || !hooks.openChartZip)
        return;
    const auto folder = joinPath(_homeDocument->folderPath(), "Trash");
    // A fresh UUID names the file, so the name in the link plays no part in the path.
    const auto path = joinPath(folder, newUUID() + ".zip");
    std::string error;
    if (!makeFolder(folder, error) || !writeFile(path, bytes, error)) {
        log("ERROR: %s", error);
        return;
    }
    if (isChartArchive(path))
        hooks.openChartZip(path, formatString("%s.%s", name, chartExtension));
    // Goes whether or not the file was an archive, so openChartZip must be done with it when it
    // returns.
    deleteFile(path, error);
}
