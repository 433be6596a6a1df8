/*
 * Fills a workout document from a FIT file. The bytes are kept as the original and decoded into
 * FitData, from which the helpers derive the start, the totals and the device texts, and which
 * then goes to either the pool swim loader or the record loader. A failure returns false with its
 * reason in error, though the document may by then hold the original file, tags and devices.
 */
#include "core/app/makeAndModel.h"
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "import/fit/fitData.h"
#include "import/fit/fitFiles.h"
#include "import/fit/fitNames.h"
#include "import/fit/fitTimes.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// Records and pool lengths go to FitStart in file order, because it compares each time with the
// one before to notice a set clock.
PKDateTime startOf(const FitData& data, std::string_view path)
{
    FitStart start;
    for (const FitMessage& message : data.messages)
        if (message.definition->message == FitMessageNumber::record)
            start.addSample(message.timestamp);
        else if (message.definition->message == FitMessageNumber::length)
            start.addSample(message.time(FitLength::startTime));
    const uint32_t first = start.time();
    if (first == noFitTime) // without samples the session tells the start, or else the recording's name
        return data.sessionStartTime == noFitTime ? PKDateTime()
                                                  : dateTimeFromFitTime(data.sessionStartTime).toLocalTime();
    // A name without a date does not stop the import, so the result is dropped.
    PKDateTime named;
    (void)dateTimeFromDeviceFileName(path, named);
    return localFitStart(first, data.localTimeOffset, named);
}

// "hr_garmin_77": a sensor that took part, for finding workouts by it. Empty for other devices.
std::string sensorText(const FitMessage& info)
{
    const auto kind = [&]() -> std::string_view {
        switch (fitDeviceType(info)) {
        case 11:
            return "power";
        case 120:
            return "hr";
        case 121:
            return "speedcadence";
        case 122:
            return "cadence";
        case 123:
            return "speed";
        }
        return {};
    }();
    if (kind.empty()) // the head unit itself, its GPS, a light
        return {};
    std::string text(kind);
    const std::string_view maker = fitManufacturerName(info.number(FitDeviceInfo::manufacturer, noFitNumber));
    if (!maker.empty())
        text += '_' + toLowerCase(maker);
    // A serial number of 0 counts as none: a heart rate sensor with neither maker nor serial
    // number gives just "hr".
    if (const auto serialNumber = info.number<uint32_t>(FitDeviceInfo::serialNumber, 0))
        text += formatString("_%u", serialNumber);
    return text;
}

std::string loggerText(const FitData& data)
{
    std::string text = "logger";
    const std::string_view maker = fitManufacturerName(data.manufacturer);
    // Product numbers are looked up within their maker, so a product is named below only after a
    // known maker. With neither, serial number 77 gives "logger_77".
    const std::string_view product
        = data.product == noFitNumber ? std::string_view() : fitProductName(data.manufacturer, data.product);
    if (!maker.empty()) {
        text.append("_").append(maker);
        if (!product.empty())
            text.append("_").append(product);
    }
    if (data.serialNumber)
        text += formatString("_%u", data.serialNumber);
    return toLowerCase(text);
}

// Only the session tells of a workout that was typed in at the watch, or done without a sensor.
PKWorkoutTotals totalsOf(const FitData& data)
{
    // A total of NaN also ends up as missingValue, since NaN > 0 is false.
    const auto told = [](double total) { return total > 0 ? total : missingValue; };
    PKWorkoutTotals totals;
    // With a timer time of 0 and an elapsed time of 1800, the duration is 1800.
    totals.duration = told(data.sessionTimerTime > 0 ? data.sessionTimerTime : data.sessionElapsedTime);
    totals.distance = told(data.sessionDistance);
    return totals;
}

} // namespace

bool PKWorkoutDocument::loadFIT(PKReader& reader, std::string& error)
{
    constexpr unsigned swimming = 5;
    // Checked before readAll, so that an oversized file is never read into memory and leaves the
    // document as it was.
    if (reader.size() > largestFitFile) {
        error = "The file is too large.";
        return false;
    }
    FitData data;
    reader.readAll(data.bytes);
    // Comes before decoding, so the document holds the bytes even if they can't be decoded.
    setOriginalFile("fit", data.bytes);
    bool isLoaded = false;
    if (!decodeFitFile(data, reader.path())) {
        error = data.decoder->error();
    } else if (data.isRoute && !data.firstSession) {
        // A route that also has a session passes this test and is loaded as a workout.
        error = "The file holds a route, no workout.";
    } else {
        setDeviceMakeAndModel(data.manufacturerName, data.productName);
        for (const std::string& tag : { makeAndModel(data.manufacturerName, data.productName),
                 makeAndModel(data.powerMeterMake, data.powerMeterModel) })
            if (!tag.empty())
                addTag(tag);
        setStartDateTime(startOf(data, reader.path()));

        // Not every watch says that the swim was in a pool. In open water it may write all of it as one
        // length, which says less than the records.
        const bool isPoolSwim = data.sport() == swimming && !data.isInOpenWater() && !data.sports.areMixed()
            && std::ranges::any_of(data.messages, [](const FitMessage& message) {
                   return message.definition->message == FitMessageNumber::length;
               });
        // Must precede the loader, or these totals would overwrite what it sets. A pool swim gets
        // its time and distance from the rows made of its laps and lengths.
        if (!isPoolSwim)
            setCompletedTotals(totalsOf(data)); // until records take their place
        isLoaded = isPoolSwim ? loadFITPoolSwim(*this, data, error) : loadFITRecords(*this, data, error);

        // Runs even when the loader failed; devices without a sensor text are passed over.
        for (const FitMessage& info : data.deviceInfos)
            if (const std::string text = sensorText(info); !text.empty())
                addDevice(text);
        addDevice(loggerText(data));
        if (isLoaded)
            addEntireWorkoutRange();
    }
    if (!isLoaded)
        PKApp::current()->log("[FIT2] Error converting %s.", reader.path());
    return isLoaded;
}
