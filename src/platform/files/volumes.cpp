#include "platform/files/volumes.h"

#include "core/text/text.h"
#include "platform/app/PACoreApp.h"

#include <fcntl.h>

#include <algorithm>
#include <QDBusConnection>
#include <QFile>
#include <QSocketNotifier>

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

// What the desktop mounts for its user alone. "mtp:host=…" is a watch or a phone, whose memories lie one
// folder further down.
std::vector<std::string> desktopMounts(const PKApp& app)
{
    const std::string top = app.joinPath(qgetenv("XDG_RUNTIME_DIR").toStdString(), "gvfs");
    std::vector<std::string> volumes;
    for (const PKFileAttributes& mount : app.listFolder(top, {}, 0, ListKinds::Folders)) {
        const std::string path = app.joinPath(top, mount.path);
        if (!mount.path.starts_with("mtp:")) {
            volumes.push_back(path);
            continue;
        }
        for (const PKFileAttributes& memory : app.listFolder(path, {}, 0, ListKinds::Folders))
            volumes.push_back(app.joinPath(path, memory.path));
    }
    return volumes;
}

} // namespace

std::vector<std::string> removableMountPoints(std::string_view mountInfo)
{
    std::vector<std::string> points;
    for (const std::string& line : splitString(mountInfo, '\n')) {
        const std::vector<std::string> columns = splitString(line, ' ', 5);
        const std::string point = columns.size() < 5 ? "" : unescaped(columns[4]);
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
            {}, "/org/gtk/vfs/mounttracker", "org.gtk.vfs.MountTracker", change, this, SLOT(compare()));
    compare(); // a volume may have come or gone since the list was made
}

void VolumeWatcher::compare()
{
    if (!_isReporting)
        QMetaObject::invokeMethod(this, &VolumeWatcher::reportNext, Qt::QueuedConnection);
}

void VolumeWatcher::reportNext()
{
    if (_isReporting)
        return;
    const std::vector<std::string> now = PKApp::current()->mountedVolumes();
    const auto missingIn = [](const std::vector<std::string>& list) {
        return [&list](const std::string& path) { return std::ranges::find(list, path) == list.end(); };
    };
    std::string changed;
    const auto gone = std::ranges::find_if(_mounted, missingIn(now));
    const bool isMounted = gone == _mounted.end();
    if (!isMounted) {
        changed = *gone;
        _mounted.erase(gone);
    } else if (const auto come = std::ranges::find_if(now, missingIn(_mounted)); come != now.end()) {
        changed = *come;
        _mounted.push_back(changed);
    } else {
        return;
    }
    _isReporting = true;
    _report(changed, isMounted);
    _isReporting = false;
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
