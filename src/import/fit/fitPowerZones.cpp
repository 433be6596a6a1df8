/*
 * Encodes power zones as a FIT settings file and puts it on a mounted device. The device's
 * identity is read first, because the new file repeats its maker, product and serial number; where
 * that fails, nothing is written.
 */
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "import/fit/codec/FitEncoder.h"
#include "import/fit/fitFiles.h"

#include <algorithm>

bool writePowerZones(std::string_view mountPath, const PKPowerZones& zones, std::string& error)
{
    using enum FitType;
    constexpr double sportSettings = 3;
    const double noEnd = 65534;
    const PKApp& app = *PKApp::current();
    const std::string folder = app.joinPath(mountPath, "Garmin");
    const auto device = garminDeviceinfo(app.joinPath(folder, "Device.fit"));
    if (!device) {
        error = "The device does not say what it is.";
        return false;
    }

    FitEncoder file;
    file.add(FitMessageNumber::fileId,
        { { FitFileId::type, Enum, sportSettings },
            { FitFileId::manufacturer, UInt16, double(device->manufacturer) },
            { FitFileId::product, UInt16, double(device->product) },
            { FitFileId::serialNumber, UInt32z, double(device->serial) } });
    // Fits a power into 16 bits: 250.6 becomes 251, and 70000 becomes 65534. The limit stays one
    // below 65535, which FIT keeps for a missing value.
    const auto watts = [noEnd](double power) { return std::clamp(std::round(power), 0.0, noEnd); };
    if (zones.thresholdPower > 0)
        file.add(FitMessageNumber::zonesTarget,
            { { FitZonesTarget::thresholdPower, UInt16, watts(zones.thresholdPower) } });
    for (size_t index = 0; index < zones.zones.size(); ++index)
        file.add(FitMessageNumber::powerZone,
            { { fitMessageIndex, UInt16, double(index) },
                { FitPowerZone::highValue, UInt16, watts(zones.zones[index].highest) },
                { FitPowerZone::name, zones.zones[index].name } });

    const std::string inbox = app.joinPath(folder, "NewFiles");
    // The file is finished and written only once the folder has been made; if either step fails,
    // the result is false.
    return app.makeFolder(inbox, error)
        && app.writeFile(app.joinPath(inbox, "ZEQ4Levels.fit"), file.finish(), error);
}
