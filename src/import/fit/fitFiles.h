#pragma once

#include "core/time/PKDateTime.h"

#include <optional>
#include <string>
#include <string_view>

class PKReader;
struct FitMessage;
struct PKPowerZones;

inline constexpr uint32_t largestFitFile = 0x7FFFFFFF;

// Which device wrote a FIT file.
struct FitDeviceIdentity {
    std::string serialNumber;
    std::string make;
    std::string model;
    uint32_t serial = 0; // as numbers
    uint16_t manufacturer = 0xFFFF;
    uint16_t product = 0xFFFF;
};

// Universal or local time, as the seconds are counted. Unset for no time, and for one after the calendar.
PKDateTime dateTimeFromFitTime(int64_t seconds);
// "2017-06-03-08-15-00.fit": the local start, as many devices name their files.
bool dateTimeFromDeviceFileName(std::string_view path, PKDateTime&);
// The first time in a file, as local time. The device's own offset decides, else the start in the file's
// name, else the computer, which may have been elsewhere.
PKDateTime localFitStart(uint32_t first, std::optional<int> localOffset, const PKDateTime& named);
// The local start of a recording, without loading it.
bool garminWorkoutDateTime(PKReader&, PKDateTime&);
std::optional<FitDeviceIdentity> garminDeviceinfo(std::string_view path);

// Puts the zones where a bike computer looks for new settings when it is switched on.
[[nodiscard]] bool writePowerZones(std::string_view mountPath, const PKPowerZones&, std::string& error);

// How far the device's local time was ahead of universal time, from its activity message.
std::optional<int> fitLocalTimeOffset(const FitMessage& activity);
