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
    uint32_t serial = 0; // the same three as numbers
    uint16_t manufacturer = 0xFFFF;
    uint16_t product = 0xFFFF;
};

// The moment of a FIT file's seconds, in universal or local time, whichever they count. Unset for noFitTime,
// and beyond the calendar.
PKDateTime dateTimeFromFitTime(int64_t seconds);
// "2017-06-03-08-15-00.fit": the local start, as many devices name their files.
bool dateTimeFromDeviceFileName(std::string_view path, PKDateTime&);
// The first time in a file, as local time: by the device's own offset, else as the file's name tells it, else
// in the time zone of this computer, which may have been elsewhere.
PKDateTime localFitStart(uint32_t first, std::optional<int> localOffset, const PKDateTime& named);
// The local start of a recording, without loading it.
bool garminWorkoutDateTime(PKReader&, PKDateTime&);
std::optional<FitDeviceIdentity> garminDeviceinfo(std::string_view path);

// Puts the zones where a bike computer looks for new settings when it is switched on.
[[nodiscard]] bool writePowerZones(std::string_view mountPath, const PKPowerZones&, std::string& error);

// How far the device's local time was ahead of universal time, from its activity message.
std::optional<int> fitLocalTimeOffset(const FitMessage& activity);
