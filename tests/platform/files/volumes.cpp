#include "platform/files/volumes.h"
#include "core/app/PKCoreHooks.h"
#include "platform/PrivateBus.h"
#include "support/TestApp.h"

#include <gmock/gmock.h>

#include <deque>
#include <filesystem>
#include <QDBusMessage>
#include <QTest>

using testing::ElementsAre;

TEST(Volumes, AreMountPointsOfPeople)
{
    EXPECT_THAT(
        removableMountPoints("21 1 8:1 / / rw - ext4 /dev/sda1 rw\n"
                             "22 21 0:5 / /media rw - tmpfs none rw\n"
                             "30 21 8:17 / /run/media/ann/My\\040Watch\\134 rw shared:1 - vfat /dev/sdb rw\n"
                             "31 21 8:18 / /mnt rw - ext4 /dev/sdc rw\n"
                             "32 31 8:18 / /mnt rw - ext4 /dev/sdc rw\n"
                             "33 21 8:19 / /mntother rw - ext4 /dev/sdd rw\n"
                             "34 21 8:20 / /media/FLOGGER rw - vfat /dev/sde rw\n"
                             "35 21 0:50 / /mnt/phone rw master:1 shared:2 - fuse.jmtpfs jmtpfs rw\n"
                             "36 21 0:51 / /mnt/nas rw shared:3 - nfs4 nas:/rides rw\n"
                             "37 21 0:52 / /media/dev rw - cifs //nas/dev/ rw\n"
                             "broken line - vfat\n"
                             "- vfat /dev/sdf\n"),
        ElementsAre("/run/media/ann/My Watch\\", "/mnt", "/media/FLOGGER", "/mnt/phone"));
}

// Those that come wait until the program may ask about them.
TEST(Volumes, ChangesAreReportedOneAfterTheOther)
{
    const PACoreApp& app = *PACoreApp::current();
    const std::string mounts = qgetenv("XDG_RUNTIME_DIR").toStdString() + "/gvfs/";
    std::vector<std::string> before = app.mountedVolumes(); // this machine may have some
    before.push_back("/media/old");
    for (const char* folder : { "mtp:host=a/Watch", "mtp:host=b/Gone", "mtp:host=c/Phone", "smb:server" })
        std::filesystem::create_directories(mounts + folder);

    std::deque<std::function<void()>> waiting;
    coreHooks().whenWindowIsFree = [&](std::function<void()> call) { waiting.push_back(std::move(call)); };
    std::vector<std::string> reports;
    bool hasLostContact = false;
    VolumeWatcher watcher(before, [&](const std::string& path, bool isMounted) {
        reports.push_back((isMounted ? "+" : "-") + app.fileName(path));
        if (reports.back() != "+Watch" || std::exchange(hasLostContact, true))
            return;
        // Its plug does so while the dialog about it is open.
        std::filesystem::remove_all(path);
        watcher.compare();
        std::filesystem::create_directories(path);
        watcher.compare();
    });
    EXPECT_THAT(reports, ElementsAre("-old"));
    std::filesystem::remove_all(mounts + "mtp:host=b");
    watcher.compare();
    for (; !waiting.empty(); waiting.pop_front())
        waiting.front()();
    EXPECT_THAT(reports, ElementsAre("-old", "+Watch", "+Phone"));

    std::filesystem::remove_all(mounts);
    watcher.compare();
    EXPECT_THAT(reports, ElementsAre("-old", "+Watch", "+Phone", "-Watch", "-Phone"));
    coreHooks().whenWindowIsFree = nullptr;
}

TEST(Volumes, AWatchIsFoundThatIsThereOnlyAfterTheDesktopTellsOfIt)
{
    PrivateBus bus;
    coreHooks().whenWindowIsFree = [](const std::function<void()>& call) { call(); };
    std::vector<std::string> reports;
    const PKApp& app = *PKApp::current();
    VolumeWatcher watcher(
        app.mountedVolumes(), [&](const std::string& path, bool) { reports.push_back(app.fileName(path)); });
    bus.services.send(
        QDBusMessage::createSignal("/org/gtk/vfs/mounttracker", "org.gtk.vfs.MountTracker", "Mounted"));
    QTest::qWait(100);
    std::filesystem::create_directories(qgetenv("XDG_RUNTIME_DIR").toStdString() + "/gvfs/mtp:host=a/Watch");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !reports.empty(); }));
    EXPECT_THAT(reports, ElementsAre("Watch"));
    coreHooks().whenWindowIsFree = nullptr;
}
