#include "import/fit/fitFiles.h"

#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/fit/fitNames.h"
#include "import/fit/fitTimes.h"

#include <charconv>
#include <cmath>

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

// The time zone in which local time is that far ahead of universal time, in seconds. Empty when there is
// none.
static std::optional<int> timeZoneAhead(int64_t seconds, int64_t tolerance = 0)
{
    constexpr int64_t earliest = -12 * 3600, latest = 14 * 3600, quarterHour = 900;
    const int64_t zone = std::llround(double(seconds) / quarterHour) * quarterHour;
    if (zone < earliest || zone > latest || std::abs(seconds - zone) > tolerance)
        return {};
    return int(zone);
}

std::optional<int> fitLocalTimeOffset(const FitMessage& activity)
{
    const uint32_t local = activity.time(FitActivity::localTimestamp);
    if (local == noFitTime || !local || activity.timestamp == noFitTime || !activity.timestamp)
        return {};
    return timeZoneAhead(int64_t(local) - activity.timestamp);
}

PKDateTime localFitStart(uint32_t first, std::optional<int> localOffset, const PKDateTime& named)
{
    if (localOffset)
        return dateTimeFromFitTime(int64_t(first) + *localOffset);
    return named.isSet() ? named : dateTimeFromFitTime(first).toLocalTime();
}

// The local start that a file's name tells. Unset when its difference from the first time in the file is no
// time zone: then somebody has renamed the file.
static PKDateTime startNamedBy(std::string_view path, uint32_t first)
{
    constexpr int64_t tolerance = 60; // between the start and the first time in the file
    PKDateTime named;
    if (!dateTimeFromDeviceFileName(path, named))
        return {};
    const Milliseconds ahead
        = named.millisecondsSinceStart() - dateTimeFromFitTime(first).millisecondsSinceStart();
    return timeZoneAhead(ahead / 1000, tolerance) ? named : PKDateTime();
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
    FitStart start;
    std::optional<int> localOffset;
    FitDecoder decoder(bytes);
    const bool isDecoded = decoder.decode([&](const FitMessage& message) {
        switch (message.definition->message) {
        case FitMessageNumber::record:
            start.addSample(message.timestamp);
            break;
        case FitMessageNumber::event:
            // Other events may come long before the start, when the watch finds its sensors.
            if (fitTimerChange(message) == FitTimerChange::Start)
                start.begin(message.timestamp);
            break;
        // A length or a session is stamped with its end, which counts only where its start is missing: some
        // devices write the session first, and its end would pass for the start.
        case FitMessageNumber::length:
            start.addSample(message.time(FitLength::startTime));
            start.begin(message.timestamp);
            break;
        case FitMessageNumber::session:
            start.begin(message.time(FitSession::startTime));
            start.begin(message.timestamp);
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
    if (!isDecoded || start.time() == noFitTime)
        return false;
    dateTime = localFitStart(start.time(), localOffset, startNamedBy(reader.path(), start.time()));
    return true;
}

std::optional<FitDeviceIdentity> garminDeviceinfo(std::string_view path)
{
    // Reads only the beginning, as devices are slow: the first message tells which device it is.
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
