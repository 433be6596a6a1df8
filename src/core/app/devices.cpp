/*
 * Keeps track of mounted recording devices in _devices, by mount path, and offers their files for
 * import. volumeMounted tries both kinds of device on each volume; one that is recognised goes
 * through connectDevice into the map and into the home document, and then its import page runs.
 * For a Garmin device a levels thread is started after that, if an athlete is found for it.
 * _devicesMutex guards the map, but it is not held while the import page is open. volumeUnmounted
 * removes the entry again.
 */
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"

#include <algorithm>
#include <filesystem>

namespace {

// Stands in the header of every log file of the logger.
std::string factorSerialNumber(const PKApp& app, std::string_view folder)
{
    for (const auto& file : app.listFolder(folder, "log", 0, ListKinds::Files)) {
        PKFileReader reader(app.joinPath(folder, file.path));
        uint8_t header[32];
        if (reader.readBytes(header, sizeof header) == sizeof header) {
            // The number is stored with its lowest byte first: 39 30 00 00 in hex gives 0x3039,
            // which is 12345. The top byte is widened to unsigned first, since 128 or more would
            // otherwise be shifted into the sign bit of an int.
            const uint32_t number
                = header[16] | header[17] << 8 | header[18] << 16 | uint32_t(header[19]) << 24;
            return formatString("%u", number);
        }
    }
    return {};
}

// What lies in a folder of a device, by its name in lower case. Only the names are read, and whoever goes on
// uses them as they are: the desktop asks a watch for whole folders to find a name that is spelled otherwise.
std::map<std::string, std::string> entriesOf(const std::string& folder)
{
    // A folder that cannot be read, or an empty path, gives an empty map and not an exception. Of
    // two names that differ only in case, the one met first is kept.
    std::map<std::string, std::string> paths;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        paths.emplace(toLowerCase(entry->path().filename().string()), entry->path());
    return paths;
}

void runImportPage(std::string_view folder, const PKDevice& device, std::string_view extension)
{
    if (auto& run = coreHooks().runDeviceImportPage)
        run(folder, device, extension);
}

} // namespace

void PKApp::volumeMounted(std::string_view mountPath)
{
    if (!_homeDocument)
        return;
    log("Mounted a device at %s", mountPath);
    connectFactorLogger(mountPath);
    connectGarminDevice(mountPath);
}

void PKApp::connectFactorLogger(std::string_view mountPath)
{
    // The name of the mount folder alone tells this device, and it has to match in case.
    if (fileName(mountPath) != "FLOGGER")
        return;
    const auto serialNumber = factorSerialNumber(*this, mountPath);
    if (serialNumber.empty())
        return;
    const PKDevice device("Factor", "Logger", serialNumber);
    connectDevice(mountPath, device);
    runImportPage(mountPath, device, "log");
}

void PKApp::connectGarminDevice(std::string_view mountPath)
{
    // The index operator gives an empty path for a name that is not there. On a volume without
    // such a folder the inner lookup therefore yields "", the outer map stays empty, and the test
    // of activityFolder below ends the attempt.
    auto garmin = entriesOf(entriesOf(std::string(mountPath))["garmin"]);
    const auto activityFolder = garmin[garmin.contains("activities") ? "activities" : "activity"];
    const auto deviceFile = garmin["device.fit"];
    PKDevice device, present;
    auto& readDeviceFile = coreHooks().readDeviceFile;
    if (activityFolder.empty() || !readDeviceFile || !readDeviceFile(deviceFile, device))
        return;
    // Comes before the import page, so that mountedDevices lists the device while the page is
    // open.
    connectDevice(mountPath, device);
    runImportPage(activityFolder, device, "fit");
    // Another one may have taken its place while the page was open.
    if (readDeviceFile(deviceFile, present) && !present.compareObjects(device))
        return connectGarminDevice(mountPath);
    // Not reached for a device that was exchanged meanwhile: the call above begins anew for the
    // same mount path and registers the newcomer in place of the old entry.
    startLevelsThread(device);
}

// Needs a home document, which volumeMounted has checked. A former entry at the same path is
// overwritten, and its levels thread goes with it.
void PKApp::connectDevice(std::string_view mountPath, const PKDevice& device)
{
    {
        PKUniqueLock lock("PKApp::volumeMounted", &_devicesMutex);
        _devices[std::string(mountPath)] = { device, nullptr };
    }
    log("Connected %s %s %s\n", device.manufacturer, device.model, device.serialNumber);
    _homeDocument->addKnownDevice(device);
    _homeDocument->setModified(true);
}

void PKApp::startLevelsThread(const PKDevice& device)
{
    // Held to the end, because mounted points into _devices and an unmount on another thread could
    // erase the entry.
    PKUniqueLock lock("PKApp::volumeMounted", &_devicesMutex);
    // The device may be gone: the import page was open for as long as the user liked.
    auto* mounted = findMountedDevice(device.manufacturer, device.model, device.serialNumber);
    if (!mounted)
        return;
    const auto athlete
        = _homeDocument->findAthleteByDevice(device.manufacturer, device.model, device.serialNumber);
    if (athlete.empty()) {
        log("Device %s %s %s is not associated with an athlete.", device.manufacturer, device.model,
            device.serialNumber);
        return;
    }
    log("Device %s %s %s is associated with athlete %s.", device.manufacturer, device.model,
        device.serialNumber, athlete);
    if (auto& makeThread = coreHooks().makeDeviceLevelsThread) {
        // The hook may return no thread, hence the test that follows.
        mounted->levelsThread.reset(makeThread(athlete).release());
        if (mounted->levelsThread)
            mounted->levelsThread->start();
    }
}

// Returns copies, so the caller can go through them without the lock while volumes come and go.
std::map<std::string, PKDevice> PKApp::mountedDevices() const
{
    PKSharedLock lock("PKApp::mountedDevices", &_devicesMutex);
    std::map<std::string, PKDevice> devices;
    for (const auto& [path, mounted] : _devices)
        devices.emplace(path, mounted.device);
    return devices;
}

void PKApp::volumeUnmounted(std::string_view mountPath)
{
    log("Unmounted a device at %s", mountPath);
    PKUniqueLock lock("PKApp::volumeUnmounted", &_devicesMutex);
    // The path reported here may be spelled otherwise than the key, for instance in upper or lower
    // case, so a plain lookup in the map could miss it.
    auto found = std::ranges::find_if(
        _devices, [&](const auto& mounted) { return comparePaths(mounted.first, mountPath) == 0; });
    if (found == _devices.end())
        return;
    const auto& device = found->second.device;
    // Must come before the erase, as device refers into the entry.
    log("Disconnected %s %s %s\n", device.manufacturer, device.model, device.serialNumber);
    _devices.erase(found);
}

// Takes no lock of its own. The result points into the map and is good only until the entry is
// erased, so callers have to hold _devicesMutex while they use it.
PKApp::MountedDevice* PKApp::findMountedDevice(
    std::string_view manufacturer, std::string_view model, std::string_view serialNumber)
{
    for (auto& [path, mounted] : _devices) {
        const auto& device = mounted.device;
        if (device.manufacturer == manufacturer && device.model == model
            && device.serialNumber == serialNumber)
            return &mounted;
    }
    return nullptr;
}

const PKDevice* PKApp::findDevice(
    std::string_view manufacturer, std::string_view model, std::string_view serialNumber)
{
    auto* mounted = findMountedDevice(manufacturer, model, serialNumber);
    return mounted ? &mounted->device : nullptr;
}

bool PKApp::workoutDateTimeFromFile(std::string_view path, PKDateTime& dateTime) const
{
    const auto& sniffers = coreHooks().workoutDateSniffers;
    // Sniffers are found by the extension in lower case: "RIDE.FIT" looks for "fit". A kind of
    // file without one simply has no date.
    auto sniffer = sniffers.find(toLowerCase(fileExtension(path)));
    if (sniffer == sniffers.end())
        return false;
    try {
        PKFileReader reader(path);
        return sniffer->second(reader, dateTime);
    } catch (const std::exception&) { // one file must not keep the others from being copied
        return false;
    }
}
