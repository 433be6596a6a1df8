#include "import/fit/fitData.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "import/fit/fitFiles.h"
#include "import/fit/fitNames.h"

#include <cmath>

namespace {

// More than four months of seconds. Two bytes make a message, so a small file could ask for all the memory.
constexpr size_t mostMessages = 10'000'000;

constexpr unsigned transition = 3; // the sport between two sports

std::string_view sportNameOf(unsigned sport, unsigned subSport)
{
    constexpr unsigned mountain = 8;
    switch (sport) {
    case 1:
        return Sport::run;
    case 2:
        return subSport == mountain ? Sport::mountainBike : Sport::roadBike;
    case transition:
        return Sport::other;
    case 5:
        return Sport::swim;
    case 11:
        return Sport::walk;
    case 12:
        return Sport::xCSki;
    case 15:
        return Sport::row;
    }
    return {};
}

void readFileId(FitData& data, const FitMessage& message)
{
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
    if (!data.firstSession) {
        data.firstSession = message;
        data.sportName = sportNameOf(data.sport(), data.subSport());
    }
    if (const unsigned sport = message.number<uint8_t>(FitSession::sport, 0xFF); sport != transition)
        data.sports.add(sportNameOf(sport, 0));
    if (data.sports.areMixed())
        data.sportName = Sport::other;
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
        if (data.messages.size() + data.deviceInfos.size() + data.hrvMessages.size() < mostMessages)
            return true;
        PKApp::current()->log("[FIT] %s has too many messages; the rest is left out.", path);
        return false;
    };
    if (data.decoder->decode(receive))
        return true;
    PKApp::current()->log("ERROR: Fit file integrity check failed for %s. %s", path, data.decoder->error());
    return false;
}
