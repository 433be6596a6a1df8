/*
 * Works out an athlete's training levels for one day on a thread of its own, then hands their text
 * to a callback, writes them to her mounted devices, or both. run() opens her document in the
 * library folder and lets the calculator build the levels; writeToDevices() turns the same
 * calculator into power zones. The hook set by registerDeviceLevels() makes such threads for
 * today, without a callback.
 */
#include "athlete/PKCalculateLevelsThread.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <algorithm>
#include <ranges>

namespace {

// The only scheme for devices: for the others they divide a threshold themselves.
constexpr std::string_view deviceScheme = "vantreloptimized";

PKPowerZones powerZones(const PKTrainingLevelCalculatorBase& scheme)
{
    PKPowerZones zones;
    // The zones come out in the reverse order of the scheme's levels.
    for (const PKTrainingLevel& level : std::views::reverse(scheme.levels())) {
        zones.zones.push_back({ std::string(level.name), level.to });
        // A level that starts at a share of the threshold gives the threshold back: 225 at a
        // fraction of 0.9 makes 250. A fraction of 0 is passed over, as it cannot be divided by.
        // If several levels qualify, the last one visited wins, which is the first of the scheme.
        if (!isMissingValue(level.from) && !isMissingValue(level.fromFraction) && level.fromFraction > 0)
            zones.thresholdPower = level.from / level.fromFraction;
    }
    return zones;
}

} // namespace

PKCalculateLevelsThread::PKCalculateLevelsThread(Completed completed, std::string_view athleteUniqueName,
    std::string_view scheme, const PKDate& date, bool toDevices)
    : PKThread("levels")
    , _completed(std::move(completed))
    , _athlete(athleteUniqueName)
    , _scheme(scheme)
    , _date(date)
    , _toDevices(toDevices)
{
}

void registerDeviceLevels()
{
    coreHooks().makeDeviceLevelsThread = [](std::string_view athlete) {
        return std::make_unique<PKCalculateLevelsThread>(
            PKCalculateLevelsThread::Completed(), athlete, deviceScheme, PKDate::today(), true);
    };
}

void PKCalculateLevelsThread::run()
{
    auto& app = *PKApp::current();
    const auto scheme = createTrainingLevelCalculator(_scheme);
    std::string text;
    if (scheme && app.homeBase()) {
        const std::string folder = app.joinPath(app.homeBase()->folderPath(), _athlete);
        const OpenedDocument<PKAthleteDocumentBase> athlete(
            app.joinPath(folder, _athlete + '.' + std::string(athleteExtension)));
        if (athlete) {
            scheme->buildLevels(*athlete, _date, this);
            text = scheme->levelsText();
        }
    }
    // Once asked to quit, the thread neither writes to a device nor calls back, whatever it has
    // built.
    if (shouldQuit())
        return;
    if (_toDevices && _scheme == deviceScheme && scheme && !scheme->levels().empty())
        writeToDevices(*scheme);
    if (_completed)
        _completed(text);
}

void PKCalculateLevelsThread::writeToDevices(const PKTrainingLevelCalculatorBase& scheme) const
{
    auto& app = *PKApp::current();
    const auto& write = coreHooks().writeDeviceLevels;
    if (!write)
        return;
    for (const auto& [mountPath, device] : app.mountedDevices()) {
        // Several people's devices may be mounted at once, so each is matched with the library's
        // athletes before anything is written to it.
        const bool isHers
            = app.homeBase()->findAthleteByDevice(device.manufacturer, device.model, device.serialNumber)
            == _athlete;
        std::string error;
        // A failed write is logged, and the loop goes on to the next device.
        if (isHers && device.supportsLevels() && !write(mountPath, powerZones(scheme), error))
            app.log("Error writing training levels to %s. %s", mountPath, error);
    }
}
