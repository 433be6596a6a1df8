#include "import/fit/fitData.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "import/fit/fitFiles.h"
#include "import/fit/fitNames.h"
#include "import/fit/fitTimes.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

// Nearly four months of seconds. Two bytes make a message, so a small file could ask for all the memory.
constexpr size_t mostMessages = 10'000'000;

constexpr unsigned transition = 3; // stands between two sports of a triathlon

// The sport of somebody on a machine in a gym. Empty where the machine leaves it open, as a treadmill does,
// on which people walk, too.
std::string_view sportOnGymMachine(unsigned subSport)
{
    switch (subSport) {
    case 5: // spinning
    case 6: // cycling indoors
    case 10: // on a recumbent bicycle
        return Sport::roadBike;
    case 14:
        return Sport::row;
    case 15: // a crosstrainer
    case 16: // stairs
        return Sport::other;
    case 20:
        return Sport::strength;
    case 25:
        return Sport::xCSki;
    case 27:
        return Sport::walk;
    case 45:
        return Sport::run;
    }
    return {};
}

// Empty where the file names no sport: the samples then tell it. A sport that the program doesn't know is
// "Other", as its samples would pass for a run.
std::string_view sportNameOf(unsigned sport, unsigned subSport)
{
    constexpr unsigned generic = 0, gymMachine = 4, training = 10, all = 254, notSet = 255;
    constexpr unsigned mountain = 8, downhill = 9, strength = 20, mountainWithMotor = 47;
    switch (sport) {
    case generic:
    case all:
    case notSet:
        return {};
    case 1:
        return Sport::run;
    case 2: // cycling
    case 21: // with a motor
        return subSport == mountain || subSport == downhill || subSport == mountainWithMotor
            ? Sport::mountainBike
            : Sport::roadBike;
    case gymMachine:
        return sportOnGymMachine(subSport);
    case 5:
        return Sport::swim;
    case training:
        return subSport == strength ? Sport::strength : Sport::other;
    case 11:
    case 17: // a hike
    case 35: // on snowshoes
        return Sport::walk;
    case 12:
        return Sport::xCSki;
    case 15:
        return Sport::row;
    }
    return Sport::other;
}

void readFileId(FitData& data, const FitMessage& message)
{
    constexpr uint8_t course = 6;
    data.isRoute = message.number<uint8_t>(FitFileId::type, 0xFF) == course;
    data.serialNumber = message.number<uint32_t>(FitFileId::serialNumber, 0);
    const auto manufacturer = message.number(FitFileId::manufacturer, noFitNumber);
    if (manufacturer == noFitNumber)
        return;
    data.manufacturer = manufacturer;
    data.manufacturerName = fitManufacturerName(manufacturer);
    const auto product = message.number(FitFileId::product, noFitNumber);
    if (product == noFitNumber)
        return;
    data.product = product;
    data.productName = fitProductName(manufacturer, product);
}

void readDeviceInfo(FitData& data, const FitMessage& message)
{
    constexpr unsigned bikePower = 11;
    data.deviceInfos.push_back(message);
    if (fitDeviceType(message) != bikePower)
        return;
    const auto manufacturer = message.number(FitDeviceInfo::manufacturer, noFitNumber);
    const auto product = message.number(FitDeviceInfo::product, noFitNumber);
    data.powerMeterMake = fitManufacturerName(manufacturer);
    data.powerMeterModel
        = product == noFitNumber ? std::string_view() : fitProductName(manufacturer, product);
}

void addSport(FitData& data, unsigned sport, std::string_view name)
{
    if (sport != transition)
        data.sports.add(name);
    if (data.sports.areMixed())
        data.sportName = Sport::other;
}

// Takes the sport that the device was set to, in case it went off before it wrote a session.
void readSport(FitData& data, const FitMessage& message)
{
    const unsigned sport = message.number<uint8_t>(FitSport::sport, 0xFF);
    const std::string_view name = sportNameOf(sport, message.number<uint8_t>(FitSport::subSport, 0xFF));
    if (data.firstSession || name.empty())
        return;
    if (data.sportName.empty())
        data.sportName = name;
    addSport(data, sport, name);
}

void readSession(FitData& data, const FitMessage& message)
{
    if (data.sessionStartTime == noFitTime)
        data.sessionStartTime = message.time(FitSession::startTime);
    const double elapsed = message.value(FitSession::totalElapsedTime);
    if (!std::isnan(elapsed))
        data.sessionElapsedTime += elapsed;
    const double timer = message.value(FitSession::totalTimerTime);
    if (!std::isnan(timer))
        data.sessionTimerTime += timer;
    const double metres = message.value(FitSession::totalDistance);
    if (!std::isnan(metres))
        data.sessionDistance += metres / 1000;
    const unsigned sport = message.number<uint8_t>(FitSession::sport, 0xFF);
    const std::string_view name = sportNameOf(sport, message.number<uint8_t>(FitSession::subSport, 0xFF));
    if (!data.firstSession) {
        data.firstSession = message;
        data.sportName = name;
        data.sports = {}; // what the device was set to may be wrong
    }
    if (name == Sport::swim)
        data.swims.push_back(message);
    addSport(data, sport, name);
}

// Puts events where their times say, as some apps tell the timer's last stop, or all events, before the first
// record. All else keeps its order: clocks are set back, and events are written late.
void putEventsInPlace(std::vector<FitMessage>& messages)
{
    const auto firstRecord = std::ranges::find_if(messages, isRecord);
    if (firstRecord == messages.end())
        return;
    const auto isEarly = [start = firstRecord->timestamp](const FitMessage& message) {
        return message.definition->message == FitMessageNumber::event && message.timestamp > start;
    };
    const auto isEarlyStop = [&](const FitMessage& message) {
        return fitTimerChange(message) == FitTimerChange::Stop && isEarly(message);
    };
    if (std::none_of(messages.begin(), firstRecord, isEarlyStop))
        return;
    auto place = std::stable_partition(messages.begin(), firstRecord, std::not_fn(isEarly));
    std::vector<FitMessage> events(place, firstRecord);
    std::ranges::stable_sort(events, {}, &FitMessage::timestamp);
    auto event = events.begin();
    for (auto message = firstRecord; message != messages.end(); ++message) {
        if (isRecord(*message) && message->timestamp != noFitTime)
            while (event != events.end() && event->timestamp < message->timestamp)
                *place++ = *event++;
        *place++ = *message;
    }
    std::copy(event, events.end(), place);
}

} // namespace

unsigned fitDeviceType(const FitMessage& deviceInfo)
{
    return deviceInfo.number<uint8_t>(FitDeviceInfo::deviceType, 0xFF);
}

bool decodeFitFile(FitData& data, std::string_view path)
{
    data.decoder = std::make_unique<FitDecoder>(data.bytes);
    const auto receive = [&](const FitMessage& message) {
        if (!message.definition->size)
            return true;
        switch (message.definition->message) {
        case FitMessageNumber::fileId:
            readFileId(data, message);
            break;
        case FitMessageNumber::deviceInfo:
            readDeviceInfo(data, message);
            break;
        case FitMessageNumber::activity:
            if (const auto offset = fitLocalTimeOffset(message))
                data.localTimeOffset = offset;
            break;
        case FitMessageNumber::sport:
            readSport(data, message);
            break;
        case FitMessageNumber::session:
            readSession(data, message);
            break;
        case FitMessageNumber::record:
        case FitMessageNumber::lap:
        case FitMessageNumber::length:
        case FitMessageNumber::event:
            data.messages.push_back(message);
            break;
        case FitMessageNumber::hrv:
            data.hrvMessages.push_back(message);
            break;
        }
        if (data.messages.size() + data.deviceInfos.size() + data.hrvMessages.size() + data.swims.size()
            < mostMessages)
            return true;
        PKApp::current()->log("[FIT] %s has too many messages; the rest is left out.", path);
        return false;
    };
    if (data.decoder->decode(receive)) {
        putEventsInPlace(data.messages);
        return true;
    }
    PKApp::current()->log("ERROR: Fit file integrity check failed for %s. %s", path, data.decoder->error());
    return false;
}
