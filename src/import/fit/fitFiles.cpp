#include "import/fit/fitFiles.h"

#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "import/fit/codec/FitDecoder.h"
#include "import/fit/fitNames.h"

#include <charconv>

PKDateTime dateTimeFromFitTime(int64_t seconds)
{
    constexpr int64_t secondsPerDay = 86400;
    if (seconds == noFitTime)
        return {};
    const int64_t days = (seconds < 0 ? seconds - secondsPerDay + 1 : seconds) / secondsPerDay;
    const PKDate date = PKDate(1989, 12, 31) + int(days);
    const uint32_t second = uint32_t(seconds - days * secondsPerDay);
    return date.isSet()
        ? PKDateTime(date.year(), date.month(), date.day(), second / 3600, second / 60 % 60, second % 60)
        : PKDateTime();
}

bool dateTimeFromDeviceFileName(std::string_view path, PKDateTime& dateTime)
{
    const PKApp& app = *PKApp::current();
    const auto pieces = splitString(app.removeExtension(app.fileName(path)), '-');
    uint32_t numbers[6];
    if (pieces.size() != std::size(numbers))
        return false;
    for (size_t i = 0; i < pieces.size(); ++i) {
        const std::string& piece = pieces[i];
        if (std::from_chars(piece.data(), piece.data() + piece.size(), numbers[i]).ec != std::errc())
            return false;
    }
    const auto [year, month, day, hour, minute, second] = numbers;
    PKDateTime named;
    if (!named.setDateTime(year, month, day, hour, minute, second))
        return false;
    dateTime = named;
    return true;
}

std::optional<int> fitLocalTimeOffset(const FitMessage& activity)
{
    constexpr int64_t earliest = -12 * 3600, latest = 14 * 3600,
                      quarterHour = 900; // the time zones of the world
    const uint32_t local = activity.time(FitActivity::localTimestamp);
    if (local == noFitTime || !local || activity.timestamp == noFitTime || !activity.timestamp)
        return {};
    const int64_t offset = int64_t(local) - activity.timestamp;
    if (offset < earliest || offset > latest || offset % quarterHour)
        return {};
    return int(offset);
}

static void logDamage(std::string_view path, const FitDecoder& decoder)
{
    PKApp::current()->log("ERROR: Fit file integrity check failed for %s. %s", path, decoder.error());
}

bool garminWorkoutDateTime(PKReader& reader, PKDateTime& dateTime)
{
    dateTime = {};
    if (reader.size() > largestFitFile)
        return false;
    std::string bytes;
    reader.readAll(bytes);
    uint32_t first = noFitTime;
    const auto begin = [&](uint32_t time) {
        if (first == noFitTime)
            first = time;
    };
    std::optional<int> localOffset;
    FitDecoder decoder(bytes);
    const bool isDecoded = decoder.decode([&](const FitMessage& message) {
        switch (message.definition->message) {
        case FitMessageNumber::record:
        case FitMessageNumber::event:
            begin(message.timestamp);
            break;
        // The time of these is their end, and some devices write the session before its samples.
        case FitMessageNumber::length:
            begin(message.time(FitLength::startTime));
            begin(message.timestamp);
            break;
        case FitMessageNumber::session:
            begin(message.time(FitSession::startTime));
            begin(message.timestamp);
            break;
        case FitMessageNumber::activity:
            if (!localOffset)
                localOffset = fitLocalTimeOffset(message);
            break;
        }
        return true;
    });
    if (!isDecoded)
        logDamage(reader.path(), decoder);
    if (!isDecoded || first == noFitTime)
        return false;
    dateTime = localOffset ? dateTimeFromFitTime(int64_t(first) + *localOffset)
                           : dateTimeFromFitTime(first).toLocalTime();
    return true;
}

std::optional<FitDeviceIdentity> garminDeviceinfo(std::string_view path)
{
    // The first message tells, so there is no need to read a whole recording from a slow device.
    constexpr uint32_t enough = 65536;
    PKFileReader reader(path);
    if (!reader.isOpen())
        return {};
    std::string bytes(std::min(reader.size(), enough), '\0');
    bytes.resize(reader.readBytes(bytes.data(), uint32_t(bytes.size())));

    FitDeviceIdentity device;
    FitDecoder decoder(bytes);
    const bool isDecoded = decoder.decode([&](const FitMessage& message) {
        if (message.definition->message != FitMessageNumber::fileId)
            return true;
        device.serial = message.number<uint32_t>(FitFileId::serialNumber, 0);
        device.manufacturer = message.number<uint16_t>(FitFileId::manufacturer, 0xFFFF);
        device.product = message.number<uint16_t>(FitFileId::product, 0xFFFF);
        const std::string_view productName = message.text(FitFileId::productName);
        if (device.serial)
            device.serialNumber = formatString("%u", device.serial);
        device.make = fitManufacturerName(device.manufacturer);
        if (!productName.empty())
            device.model = PKApp::current()->textFromLegacyBytes(productName);
        else if (device.product != 0xFFFF)
            device.model = fitProductName(device.manufacturer, device.product);
        return false;
    });
    if (!isDecoded)
        logDamage(path, decoder);
    if (!isDecoded || device.serialNumber.empty() || device.make.empty())
        return {};
    return device;
}
