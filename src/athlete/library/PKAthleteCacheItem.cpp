/*
 * Fills, saves and restores the short record by which the library knows an athlete.
 * updateFromDocument copies it from her open document and works out the unread count and the
 * compliance; encode and decode carry it to and from a sequence of numbered fields. Plain members
 * go through tables that both directions share. The others are written and read one by one, so a
 * change to one of those has to be made in encode and in decode alike.
 */
#include "athlete/library/PKAthleteCacheItem.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/storedMembers.h"
#include "core/keys.h"

#include <algorithm>

namespace {

using Item = PKAthleteCacheItem;

// Each line ties a field number to a member. encode and decode walk the same tables, so a member
// added here is both written and read. There is one table for each type of value, as the type is
// part of the member pointer.
constexpr StoredMember<Item, std::string> texts[] = {
    { Field::lastName, &Item::lastName },
    { Field::firstName, &Item::firstName },
    { Field::serviceLoginName, &Item::serviceLoginName },
    { Field::complianceKey, &Item::complianceKey },
};
constexpr StoredMember<Item, double> numbers[] = {
    { Field::weight, &Item::weight },
    { Field::height, &Item::height },
    { Field::thresholdPower, &Item::thresholdPower },
};
constexpr StoredMember<Item, PKTagSet> textSets[] = {
    { Field::athleteTags, &Item::tags },
};
constexpr StoredMember<Item, PKDateTime> moments[] = {
    { Field::lastFullSync, &Item::lastFullSync },
    { Field::lastQuickSync, &Item::lastQuickSync },
    { Field::athleteFileTime, &Item::fileTime },
};
constexpr StoredMember<Item, PKDate> days[] = {
    { Field::birthDate, &Item::birthDate },
    { Field::athleteMetricsDay, &Item::metricsDay },
};

// The worst compliance among the workouts of the last seven days.
std::string worstCompliance(const PKWorkouts& workouts, const PKDate& today)
{
    // The order is the ranking: the position in this array says how bad a key is, so the entries
    // must not be sorted in any other way.
    constexpr std::string_view fromBestToWorst[] = { Setting::compliancenone, Setting::compliancegood,
        Setting::compliancewarn, Setting::compliancealert };
    // Without a workout in the week the answer stays at the first entry.
    const auto* worst = std::begin(fromBestToWorst);
    // Today is one of the seven days: on the 10th the week starts on the 4th.
    const PKDate weekStart = today - 6;
    for (const auto& workout : workouts) {
        const PKDate day = workout->fields.start.date;
        // Workouts dated after today are left out too. The pointers are compared by position:
        // good, alert, warn gives 1, 3 and then still 3, which is alert.
        if (day >= weekStart && day <= today)
            worst = std::max(worst, std::ranges::find(fromBestToWorst, workout->complianceKey()));
    }
    return std::string(*worst);
}

} // namespace

std::string PKAthleteCacheItem::athleteName() const
{
    return PKPersonName { firstName, lastName }.text();
}

std::string PKAthleteCacheItem::uniqueName() const
{
    // "Ann_Smith/Ann_Smith.zeq4athlete" has the parent folder "Ann_Smith", whose last part is the
    // name.
    const auto& app = *PKApp::current();
    return app.fileName(app.parentFolder(relativePath));
}

std::string PKAthleteCacheItem::path() const
{
    const auto& app = *PKApp::current();
    // The stored path is relative to the library's folder, so without an open library there is
    // nothing to join it to and the answer is empty.
    return relativePath.empty() || !app.homeBase() ? std::string()
                                                   : app.joinPath(app.homeBase()->folderPath(), relativePath);
}

PKDateTime PKAthleteCacheItem::lastSync() const
{
    return std::max(lastFullSync, lastQuickSync);
}

double PKAthleteCacheItem::metricValue(std::string_view metric) const
{
    // A metric that is not there gives missingValue, which callers can tell from a metric that is
    // really 0. The map's transparent comparison spares making a string for the search.
    const auto found = metrics.find(metric);
    return found == metrics.end() ? missingValue : found->second;
}

// Overwrites what comes from the document but leaves the visited flag as it was. The file time is
// the caller's, not read from the document.
void PKAthleteCacheItem::updateFromDocument(const PKAthleteDocument& athlete, const PKDateTime& time)
{
    // Asked once, so that the values and the compliance belong to the same day even when midnight
    // passes meanwhile.
    const PKDate today = PKDate::today();
    const PKAthleteFields fields = athlete.fields();
    const PKAthleteValues values = athlete.valuesOn(today);
    const PKWorkouts workouts = athlete.workouts();

    relativePath = athlete.relativePath();
    fileTime = time;
    firstName = fields.firstName;
    lastName = fields.lastName;
    birthDate = fields.birthDate;
    tags = fields.tags;
    sports = athlete.sportTypesInUse();
    // The loop below appends, so the old devices have to go first. Only what identifies a device
    // is taken over.
    devices.clear();
    for (const PKDevice& device : fields.devices)
        devices.emplace_back(device.manufacturer, device.model, device.serialNumber);
    serviceLoginName = fields.serviceLoginName;
    serviceAthleteId = fields.serviceAthleteId;
    lastFullSync = fields.lastFullSync;
    lastQuickSync = fields.lastQuickSync;
    metrics = athlete.metrics();
    metricsDay = athlete.metricsDay();
    weight = values.weight;
    height = values.height;
    thresholdPower = values.thresholdPower;
    // Counts over all of her workouts, while the compliance below looks at one week.
    unreadCount
        = uint32_t(std::ranges::count_if(workouts, [](const auto& workout) { return !workout->isRead; }));
    complianceKey = worstCompliance(workouts, today);
}

void PKAthleteCacheItem::encode(PKEncoder& encoder) const
{
    // Written in the uniform form of paths, which decode turns back into that of the platform.
    encoder.encodeString(Field::path, PKApp::current()->toUniformPath(relativePath));
    encodeAll(encoder, *this, texts);
    encodeAll(encoder, *this, numbers);
    encoder.encodeInt(Field::serviceAthleteId, serviceAthleteId);
    encoder.encodeVarint(Field::unreadCount, unreadCount);
    encoder.encodeBool(Field::visited, visited);
    encodeAll(encoder, *this, days);
    encodeAll(encoder, *this, moments);
    encodeAll(encoder, *this, textSets);
    encodeMember(encoder, Field::athleteMetrics, metrics);
    encodeTexts(encoder, Field::athleteSports, sports);
    // The devices form a list: one record that holds a nested record for each of them.
    auto& list = encoder.addObject(Field::athleteDevices);
    for (const PKDevice& device : devices)
        device.encode(list.addObject(Field::value));
}

// Starts from an empty item, so a field that the bytes lack has its default and nothing of an
// earlier content remains.
bool PKAthleteCacheItem::decode(std::string_view bytes)
{
    *this = {};
    PKDecoder record(bytes);
    while (record.readNext()) {
        // A field that one of the tables takes is done with. The others go on to the switch, which
        // passes over numbers it does not know.
        if (decodeOne(record, *this, texts) || decodeOne(record, *this, numbers)
            || decodeOne(record, *this, textSets) || decodeOne(record, *this, moments)
            || decodeOne(record, *this, days))
            continue;
        switch (record.fieldNumber()) {
        case Field::path:
            relativePath = PKApp::current()->fromUniformPath(record.valueSpan());
            break;
        case Field::serviceAthleteId:
            serviceAthleteId = record.intValue();
            break;
        case Field::unreadCount:
            unreadCount = record.unsignedValue();
            break;
        case Field::visited:
            visited = record.boolValue();
            break;
        case Field::athleteSports:
            sports = decodeTexts<std::vector<std::string>>(record.valueSpan());
            break;
        case Field::athleteDevices:
            // Appends to the list, which the reset at the start has emptied.
            forEachRecord(
                record.valueSpan(), [&](std::string_view device) { devices.emplace_back().decode(device); });
            break;
        case Field::athleteMetrics:
            decodeMember(record, metrics);
            break;
        }
    }
    // Known only after the loop has ended. Members read before the damage stay filled in, so the
    // caller has to look at the answer.
    return !record.isDamaged();
}
