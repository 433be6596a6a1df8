#pragma once

#include <QObject>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The drives and watches below the folders where desktops and people mount them, from the kernel's table of
// mounts. Folders of the network are left out: a server that does not answer would stop whoever looks at
// them.
std::vector<std::string> removableMountPoints(std::string_view mountInfo);

// Tells of each volume that comes or goes, one after the other: what the program does about one may take long
// and run its own event loop.
class VolumeWatcher : public QObject {
    Q_OBJECT
public:
    using Report = std::function<void(const std::string& path, bool isMounted)>;
    VolumeWatcher(std::vector<std::string> mounted, Report);

public Q_SLOTS:
    void compare(); // with what is mounted now

private:
    void reportNext();

    std::vector<std::string> _mounted; // as reported so far
    Report _report;
    bool _isReporting = false;
};
