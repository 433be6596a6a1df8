#pragma once

#include "import/fit/codec/FitDecoder.h"
#include "import/formats/fillWorkout.h"

#include <memory>
#include <optional>

class PKWorkoutDocument;

inline constexpr uint16_t noFitNumber = 0xFFFF;

// What one recording says, before it becomes a workout.
struct FitData {
    std::string bytes; // the messages are views into it
    std::unique_ptr<FitDecoder> decoder; // owns their definitions

    std::vector<FitMessage> messages; // records, laps, lengths and events in file order
    std::vector<FitMessage> deviceInfos;
    std::vector<FitMessage> hrvMessages;

    uint16_t manufacturer = noFitNumber;
    uint16_t product = noFitNumber;
    uint32_t serialNumber = 0;
    std::string manufacturerName = "Unknown";
    std::string productName = "FIT";
    std::string powerMeterMake;
    std::string powerMeterModel;

    bool isRoute = false; // to be followed, unless a session tells that it was ridden
    std::optional<int> localTimeOffset; // seconds that local time is ahead
    std::optional<FitMessage> firstSession;
    std::vector<FitMessage> swims; // the sessions of that sport
    uint32_t sessionStartTime = noFitTime;
    double sessionElapsedTime = 0; // of all sessions
    double sessionTimerTime = 0; // the same without pauses; 0 when the file does not say
    double sessionDistance = 0; // of all sessions; 0 when the file does not say
    std::string sportName;
    SessionSports sports;

    unsigned sport() const { return sessionNumber(FitSession::sport); }
    bool isInOpenWater() const
    {
        constexpr unsigned openWater = 18;
        return sessionNumber(FitSession::subSport) == openWater;
    }

private:
    unsigned sessionNumber(uint8_t field) const
    {
        return firstSession ? firstSession->number<uint8_t>(field, 0xFF) : 0xFF;
    }
};

// Decodes the bytes. False, and a line in the log, when the file is damaged.
[[nodiscard]] bool decodeFitFile(FitData&, std::string_view path);
unsigned fitDeviceType(const FitMessage& deviceInfo); // 255 when it does not say

// These fill the samples, the laps and the sport of a workout.
[[nodiscard]] bool loadFITRecords(PKWorkoutDocument&, const FitData&, std::string& error);
[[nodiscard]] bool loadFITPoolSwim(PKWorkoutDocument&, const FitData&, std::string& error);
