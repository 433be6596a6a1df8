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

// Tells of each volume that comes or goes. What the program does about one that has come may ask the user and
// run its own event loop. So these wait for a free window, one after the other, and only what is still there
// then is told of. Changes while the program asks about one are looked at once it has its answer: a device
// whose plug lost contact for a moment would be asked about again.
class VolumeWatcher : public QObject {
    Q_OBJECT
public:
    using Report = std::function<void(const std::string& path, bool isMounted)>;
    VolumeWatcher(std::vector<std::string> mounted, Report);

public Q_SLOTS:
    void compare(); // with what is mounted now
    void compareSoon(); // a desktop tells of a watch shortly before its folder is there

private:
    void reportNew();

    std::vector<std::string> _mounted; // as reported so far
    Report _report;
    bool _isWaiting = false; // to report one that has come
    bool _isReportingNew = false;
};
