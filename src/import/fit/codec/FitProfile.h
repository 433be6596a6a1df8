/*
 * Names the numbers that stand for messages, fields and stored types in a FIT file, and declares
 * the lookups for them. A message number and a field number together select a FitProfileField,
 * which tells how to turn the stored number into a value. A field number means something only
 * within its message, so the constants are grouped in one namespace per message.
 */
#pragma once

#include <cstdint>
#include <string_view>

// The part of the public FIT profile that the program knows.

enum class FitType : uint8_t {
    // These are the bytes that stand in the file, so they must not be renumbered. Types wider than
    // one byte have the bit 0x80 set: UInt16 is 0x80 + 4, while UInt8 is plain 2.
    Enum = 0x00,
    Int8 = 0x01,
    UInt8 = 0x02,
    Int16 = 0x83,
    UInt16 = 0x84,
    Int32 = 0x85,
    UInt32 = 0x86,
    Text = 0x07,
    Float32 = 0x88,
    Float64 = 0x89,
    UInt8z = 0x0A, // "z": zero means that there is no value
    UInt16z = 0x8B,
    UInt32z = 0x8C,
    Byte = 0x0D,
    Int64 = 0x8E,
    UInt64 = 0x8F,
    UInt64z = 0x90,
};
unsigned fitTypeSize(FitType); // 0 for an unknown type

struct FitProfileField {
    uint16_t message;
    uint8_t number;
    // Views a string literal in the table, so it outlives every caller.
    std::string_view name;
    // With scale 5 and offset 500, a stored altitude of 2600 is 2600 / 5 - 500 = 20. The scale is
    // a divisor and must not be 0.
    double scale = 1; // value = stored number / scale - offset
    double offset = 0;
};
// Null for a field that the profile does not have.
const FitProfileField* findFitProfileField(uint16_t message, uint8_t number);

namespace FitMessageNumber {
// The blocks of the profile table follow the order of these numbers. It has no rows for
// zonesTarget and powerZone, so findFitProfileField gives null for their fields.
inline constexpr uint16_t fileId = 0, zonesTarget = 7, powerZone = 9, sport = 12, session = 18, lap = 19,
                          record = 20, event = 21, deviceInfo = 23, activity = 34, hrv = 78, length = 101,
                          fieldDescription = 206, developerDataId = 207;
}
// The profile table lists this number and the next one under record only; for other messages the
// lookup gives null.
inline constexpr uint8_t fitTimestamp = 253; // in every message
inline constexpr uint8_t fitMessageIndex = 254;

namespace FitFileId {
// Not to be used for another message: 2 is the product here, but the start time in a session and
// the altitude in a record.
inline constexpr uint8_t type = 0, manufacturer = 1, product = 2, serialNumber = 3, productName = 8;
}
namespace FitZonesTarget {
inline constexpr uint8_t thresholdPower = 3;
}
namespace FitPowerZone {
inline constexpr uint8_t highValue = 1, name = 2;
}
namespace FitSport {
inline constexpr uint8_t sport = 0, subSport = 1;
}
namespace FitSession {
inline constexpr uint8_t startTime = 2, sport = 5, subSport = 6, totalElapsedTime = 7, totalTimerTime = 8,
                         totalDistance = 9, poolLength = 44;
}
namespace FitLap {
inline constexpr uint8_t startTime = 2, totalElapsedTime = 7, totalTimerTime = 8, totalDistance = 9;
}
namespace FitLength {
inline constexpr uint8_t startTime = 2, totalElapsedTime = 3, totalStrokes = 5, averageSpeed = 6,
                         swimStroke = 7, averageCadence = 9, lengthType = 12;
}
namespace FitEvent {
inline constexpr uint8_t event = 0, eventType = 1, data16 = 2, data = 3, frontGear = 10, rearGear = 12;
}
namespace FitRecord {
// Speed and altitude each have a plain and an enhanced field, with the same scale and offset in
// the table.
inline constexpr uint8_t latitude = 0, longitude = 1, altitude = 2, heartRate = 3, cadence = 4, distance = 5,
                         speed = 6, power = 7, compressedSpeedDistance = 8, temperature = 13, balance = 30,
                         verticalOscillation = 39, stanceTimePercent = 40, stanceTime = 41,
                         leftEffectiveness = 43, rightEffectiveness = 44, leftSmoothness = 45,
                         rightSmoothness = 46, smoothness = 47, time128 = 48, cadence256 = 52,
                         fractionalCadence = 53, saturatedHemoglobin = 57, leftPco = 67, rightPco = 68,
                         enhancedSpeed = 73, enhancedAltitude = 78;
}
namespace FitDeviceInfo {
inline constexpr uint8_t deviceType = 1, manufacturer = 2, serialNumber = 3, product = 4;
}
namespace FitActivity {
inline constexpr uint8_t localTimestamp = 5;
}
namespace FitHrv {
inline constexpr uint8_t time = 0;
}
namespace FitDescription {
inline constexpr uint8_t developerDataIndex = 0, fieldNumber = 1, baseType = 2, fieldName = 3, scale = 6,
                         offset = 7;
}
namespace FitDeveloperDataId {
// The index is field 3 here but field 0 in FitDescription, so the two constants can't stand in for
// each other.
inline constexpr uint8_t developerDataIndex = 3;
}
