#include "platform/files/volumes.h"

#include "core/app/PKCoreHooks.h"
#include "core/text/text.h"
#include "platform/app/PACoreApp.h"

#include <fcntl.h>

#include <algorithm>
#include <filesystem>
#include <QDBusConnection>
#include <QFile>
#include <QPointer>
#include <QSocketNotifier>
#include <QTimer>

namespace {

// Mount tables have blanks and backslashes as three octal digits.
std::string unescaped(std::string_view text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 3 < text.size()) {
            result += char((text[i + 1] - '0') << 6 | (text[i + 2] - '0') << 3 | (text[i + 3] - '0'));
            i += 3;
        } else {
            result += text[i];
        }
    }
    return result;
}

// The watches and phones that the desktop mounts for its user alone, as "mtp:host=…". Their memories lie one
// folder further down.
std::vector<std::string> desktopMounts(const PKApp& app)
{
    const std::string top = app.joinPath(qgetenv("XDG_RUNTIME_DIR").toStdString(), "gvfs");
    std::vector<std::string> volumes;
    std::error_code error;
    // Not by listFolder, which asks for attributes: a server among the mounts may not answer.
    for (std::filesystem::directory_iterator mount(top, error), end; !error && mount != end;
         mount.increment(error)) {
        const std::string path = mount->path();
        if (!app.fileName(path).starts_with("mtp:"))
            continue;
        for (const PKFileAttributes& memory : app.listFolder(path, {}, 0, ListKinds::Folders))
            volumes.push_back(app.joinPath(path, memory.path));
    }
    std::ranges::sort(volumes);
    return volumes;
}

// Whether a line of the table of mounts tells of a drive or a watch, and not of a server. Its type and source
// stand after a dash, before which there are six columns or more.
bool isDevice(const std::vector<std::string>& columns)
{
    const auto dash = std::ranges::find(columns, "-");
    return columns.end() - dash > 2
        && (dash[1].find("mtp") != std::string::npos || dash[2].starts_with("/dev/"));
}

std::vector<std::string> missingIn(const std::vector<std::string>& list, std::vector<std::string> paths)
{
    std::erase_if(paths, [&](const std::string& path) { return std::ranges::count(list, path) > 0; });
    return paths;
}

} // namespace

std::vector<std::string> removableMountPoints(std::string_view mountInfo)
{
    std::vector<std::string> points;
    for (const std::string& line : splitString(mountInfo, '\n')) {
        const std::vector<std::string> columns = splitString(line, ' ');
        if (!isDevice(columns) || columns.size() < 5)
            continue;
        const std::string point = unescaped(columns[4]);
        const bool isRemovable = point == "/mnt"
            || std::ranges::any_of(
                std::initializer_list<std::string_view> { "/media/", "/run/media/", "/mnt/" },
                [&](std::string_view folder) { return point.starts_with(folder); });
        if (isRemovable && std::ranges::find(points, point) == points.end())
            points.push_back(point);
    }
    return points;
}

std::vector<std::string> PACoreApp::mountedVolumes() const
{
    std::string table, error;
    std::vector<std::string> volumes;
    if (readFile("/proc/self/mountinfo", table, error))
        volumes = removableMountPoints(table);
    std::ranges::move(desktopMounts(*this), std::back_inserter(volumes));
    return volumes;
}

VolumeWatcher::VolumeWatcher(std::vector<std::string> mounted, Report report)
    : _mounted(std::move(mounted))
    , _report(std::move(report))
{
    auto* table = new QFile("/proc/self/mountinfo", this);
    if (table->open(QFile::ReadOnly)) {
        // The kernel calls a change of this file an exceptional condition.
        auto* notifier = new QSocketNotifier(table->handle(), QSocketNotifier::Exception, this);
        connect(notifier, &QSocketNotifier::activated, this, &VolumeWatcher::compare);
    }
    for (const char* change : { "Mounted", "Unmounted" })
        QDBusConnection::sessionBus().connect(
            {}, "/org/gtk/vfs/mounttracker", "org.gtk.vfs.MountTracker", change, this, SLOT(compareSoon()));
    compare(); // a volume may have come or gone since the list was made
}

void VolumeWatcher::compareSoon()
{
    QTimer::singleShot(std::chrono::seconds(1), this, &VolumeWatcher::compare);
}

void VolumeWatcher::compare()
{
    if (_isReportingNew)
        return;
    const std::vector<std::string> now = PKApp::current()->mountedVolumes();
    for (const std::string& path : missingIn(now, _mounted)) {
        std::erase(_mounted, path);
        _report(path, false);
    }
    auto& whenWindowIsFree = coreHooks().whenWindowIsFree;
    if (!whenWindowIsFree || missingIn(_mounted, now).empty() || std::exchange(_isWaiting, true))
        return;
    whenWindowIsFree([watcher = QPointer(this)] {
        if (watcher)
            watcher->reportNew();
    });
}

void VolumeWatcher::reportNew()
{
    _isWaiting = false;
    const std::vector<std::string> come = missingIn(_mounted, PKApp::current()->mountedVolumes());
    if (come.empty())
        return;
    _mounted.push_back(come.front());
    _isReportingNew = true;
    _report(come.front(), true);
    _isReportingNew = false;
    compare();
}

void PACoreApp::programReady()
{
    const std::vector<std::string> mounted = mountedVolumes();
    PKApp::programReady(); // reports those
    _volumeWatcher
        = std::make_shared<VolumeWatcher>(mounted, [this](const std::string& path, bool isMounted) {
              isMounted ? volumeMounted(path) : volumeUnmounted(path);
          });
}
