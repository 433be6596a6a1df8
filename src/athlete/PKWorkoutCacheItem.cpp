/*
 * Builds, stores and restores the summary of a workout that stands in for its document.
 * updateFromDocument() fills an item from an opened document, keepEncoded() fixes the bytes that
 * encoded() answers, and decode() restores an item from such bytes. Both directions walk the same
 * tables of fields, so a field added to a table is written and read alike. Neither filling nor
 * storing covers "if" and "tss": updateLoad() has to run afterwards to give them values.
 */
#include "athlete/PKWorkoutCacheItem.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/channelTables.h"
#include "core/documents/DocumentFile.h"
#include "core/encoding/compression.h"
#include "core/encoding/digest.h"
#include "workout/document/storedTotals.h"
#include "workout/rangeMetrics.h"
#include "workout/rows.h"

#include <algorithm>

namespace {

constexpr StoredMember<PKWorkoutFields, std::string> texts[] = {
    { Field::cachedTitle, &PKWorkoutFields::title },
    { Field::cachedSport, &PKWorkoutFields::sport },
    { Field::cachedSubsport, &PKWorkoutFields::subsport },
    { Field::cachedCode, &PKWorkoutFields::code },
};
constexpr StoredMember<PKWorkoutFields, int> integers[] = {
    { Field::cachedServiceWorkoutId, &PKWorkoutFields::serviceWorkoutId },
    { Field::cachedServiceAthleteId, &PKWorkoutFields::serviceAthleteId },
};
constexpr StoredMember<PKWorkoutFields, double> numbers[] = {
    { Field::cachedCrankLength, &PKWorkoutFields::crankLength },
};
constexpr StoredMember<PKWorkoutFields, PKTagSet> textSets[] = {
    { Field::cachedTags, &PKWorkoutFields::tags },
    { Field::cachedDevices, &PKWorkoutFields::devices },
};

// Leads from a metric to the number its owner may have typed: totals picks the planned or the
// completed totals, value the member within them.
struct TypedMetric {
    std::string_view metric;
    PKWorkoutTotals PKWorkoutFields::*totals;
    double PKWorkoutTotals::*value;
};
// Completed stress has no row, because updateLoad() hands it to computeLoad() instead.
constexpr TypedMetric typedMetrics[] = {
    { Metric::duration, &PKWorkoutFields::completed, &PKWorkoutTotals::duration },
    { Metric::distance, &PKWorkoutFields::completed, &PKWorkoutTotals::distance },
    { Metric::work, &PKWorkoutFields::completed, &PKWorkoutTotals::work },
    { Metric::plannedtss, &PKWorkoutFields::planned, &PKWorkoutTotals::stress },
    { Metric::plannedduration, &PKWorkoutFields::planned, &PKWorkoutTotals::duration },
    { Metric::planneddistance, &PKWorkoutFields::planned, &PKWorkoutTotals::distance },
    { Metric::plannedwork, &PKWorkoutFields::planned, &PKWorkoutTotals::work },
};

// The place of a metric in Metric::all, which is also its place in _metrics. An unknown name gives
// the size of the array, so callers compare the result with that before they use it.
size_t indexOf(std::string_view metric)
{
    return size_t(std::ranges::find(Metric::all, metric) - std::begin(Metric::all));
}

// These two depend on the athlete's thresholds, so measuring and storing both pass them over.
bool isLoad(std::string_view metric)
{
    return metric == Metric::if_ || metric == Metric::tss;
}

// Short texts only grow when they are compressed.
void encodeLongText(PKEncoder& encoder, uint32_t field, const std::string& text)
{
    constexpr size_t shortText = 200;
    std::string compressed;
    // A text of up to 200 bytes is stored as it is, and so is a longer one if compressing fails or
    // saves nothing. No flag tells which form was stored; decode() passes either one to
    // inflateIfGzipped().
    const bool isSmaller
        = text.size() > shortText && gzipString(text, compressed) && compressed.size() < text.size();
    encodeMember(encoder, field, isSmaller ? compressed : text);
}

} // namespace

PKWorkoutCacheItem::PKWorkoutCacheItem()
{
    // Without this the array would start with indeterminate numbers, which could pass for measured
    // ones.
    _metrics.fill(missingValue);
}

bool PKWorkoutCacheItem::hasTag(std::string_view tag) const
{
    // An empty tag filters nothing: each workout counts as having it.
    return tag.empty() || fields.tags.contains(tag);
}

std::string PKWorkoutCacheItem::title() const
{
    return workoutTitle(fields);
}

double PKWorkoutCacheItem::metricValue(std::string_view metric) const
{
    const size_t index = indexOf(metric);
    return index < _metrics.size() ? _metrics[index] : missingValue;
}

PKVector PKWorkoutCacheItem::metricVector(std::string_view metric) const
{
    const size_t index = indexOf(metric);
    // A known metric without a value still gives one element, which holds missingValue.
    return index < _metrics.size() ? PKVector::makeFilled(1, _metrics[index]) : PKVector();
}

void PKWorkoutCacheItem::setMeasuredValue(std::string_view metric, double value)
{
    if (const size_t index = indexOf(metric); index < _metrics.size())
        _metrics[index] = value;
}

void PKWorkoutCacheItem::updateLoad(const PKAthleteValues& onTheDay)
{
    fields.athleteValues = onTheDay;
    const PKThresholds thresholds { onTheDay.thresholdPower, onTheDay.thresholdPace,
        onTheDay.thresholdSwimPace };
    // The other metrics are read through the callback, so they have to be in place before this
    // call, and a later change to them needs another one.
    const PKLoad load = computeLoad([this](std::string_view metric) { return metricValue(metric); },
        fields.sport, thresholds, fields.completed.stress);
    _metrics[indexOf(Metric::if_)] = load.intensity;
    _metrics[indexOf(Metric::tss)] = load.stress;
}

std::string PKWorkoutCacheItem::complianceKey() const
{
    const auto key = [](std::string_view setting) { return std::string(setting); };
    const PKWorkoutTotals& planned = fields.planned;
    // The order is the precedence: the first plan above zero whose metric has a value decides
    // alone. A planned stress of 100 with a tss of 85 gives 0.85 and is good, however far the
    // duration is off.
    const std::pair<double, std::string_view> plans[] = { { planned.stress, Metric::tss },
        { planned.duration, Metric::duration }, { planned.distance, Metric::distance } };
    const auto isPlanned = [](const auto& plan) { return !isMissingValue(plan.first) && plan.first > 0; };
    if (std::ranges::none_of(plans, isPlanned))
        return key(Setting::compliancenone);
    // A plan without data is an alert only once its day has passed; today's can still be done.
    if (!hasWorkoutData)
        return key(fields.start.date < PKDate::today() ? Setting::compliancealert : Setting::compliancenone);
    for (const auto& plan : plans) {
        const double actual = metricValue(plan.second);
        if (!isPlanned(plan) || isMissingValue(actual))
            continue;
        // Too much counts like too little. With 60 planned, 72 is 1.2 and still good, 90 is 1.5
        // and a warning, and 95 is an alert.
        const double ratio = actual / plan.first;
        return key(ratio >= 0.8 && ratio <= 1.2 ? Setting::compliancegood
                : ratio >= 0.5 && ratio <= 1.5  ? Setting::compliancewarn
                                                : Setting::compliancealert);
    }
    return key(Setting::compliancenone); // done, and nothing to compare
}

// Leaves isRead as it was, and touches neither the fingerprint nor the encoded bytes;
// keepEncoded() brings both up to date.
void PKWorkoutCacheItem::updateFromDocument(
    const PKWorkoutDocument& workout, const PKFileAttributes& attributes)
{
    path = workout.relativePath();
    contentTime = fileTime = attributes.modified;
    fileSize = attributes.size;
    fileChecksum = DocumentFile::claimedChecksum(attributes.path);
    rulesVersion = metricRulesVersion;
    fields = workout.fields();
    // The item goes without the snapshot. The question about service news below is put to the
    // document itself, so it does not miss it.
    fields.serviceSnapshot = {};
    notes.clear();
    for (const PKWorkoutNote& note : workout.notes())
        notes += (notes.empty() ? "" : "\n\n") + note.text();
    createdBuild = workout.createdBuild();
    channels = workout.channelNames();

    const auto& hasNews = coreHooks().hasServiceNews;
    // The hook may be unset, and is asked only for a workout that has a service id.
    hasServiceNews = fields.serviceWorkoutId != 0 && hasNews && hasNews(workout);

    const bool hasSamples = !isMissingValue(workout.recordedLength());
    hasWorkoutData = !workout.isPlan();
    const auto range = workout.entireRange();
    // Each slot is written, so nothing of an earlier update remains. Without a range all of them
    // become missing.
    for (size_t index = 0; index < _metrics.size(); ++index)
        _metrics[index]
            = range && !isLoad(Metric::all[index]) ? range->metricValue(Metric::all[index]) : missingValue;
    // Has to follow the measuring, as a typed number overwrites the measured one: 3600 measured
    // and 3500 typed leaves 3500. Where nothing was typed, the measurement stays.
    for (const auto& [metric, totals, value] : typedMetrics)
        if (const double typed = fields.*totals.*value; !isMissingValue(typed))
            setMeasuredValue(metric, typed);
    // Without a recorded length this metric takes the completed duration, whatever the range gave,
    // and becomes missing if that duration is.
    if (!hasSamples)
        setMeasuredValue(Metric::tssduration, fields.completed.duration);
}

void PKWorkoutCacheItem::refreshEffortsFingerprint()
{
    _effortsFingerprint = 0;
    // Anything but a bike workout with a power channel keeps 0, which adds nothing to the sums in
    // PKWorkouts.
    if (sportGroup(fields.sport) != SportGroup::bike || !std::ranges::count(channels, Channel::power))
        return;
    std::string bytes;
    // The raw bytes of these four numbers are digested in this order, so adding or reordering
    // metrics would change the fingerprints of unchanged rides. None of them is a load metric, so
    // updateLoad() does not affect the result.
    for (const std::string_view metric :
        { Metric::np, Metric::work, Metric::duration, Metric::tssduration }) {
        const double value = metricValue(metric);
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    _effortsFingerprint = digestNumber(PKApp::current()->digest(bytes));
}

void PKWorkoutCacheItem::keepEncoded()
{
    // The metrics may have changed since the last call. The fingerprint itself is not written, as
    // decode() works it out again.
    refreshEffortsFingerprint();
    PKEncoder encoder(Field::value);
    encoder.encodeString(Field::path, PKApp::current()->toUniformPath(path));
    fileTime.encode(encoder.addObject(Field::fileTime));
    fields.start.encode(encoder.addObject(Field::startDateTime));
    // Files beyond 4 GB are no workouts.
    encoder.encodeVarint(Field::cachedFileSize, uint32_t(fileSize));
    encoder.encodeVarint(Field::cachedChecksum, fileChecksum);
    // Written only when it differs from the file's time; decode() fills it in from there when it
    // is absent.
    if (contentTime != fileTime)
        contentTime.encode(encoder.addObject(Field::cachedContentTime));
    encoder.encodeVarint(Field::cachedRulesVersion, rulesVersion);
    encodeAll(encoder, fields, texts);
    encodeAll(encoder, fields, integers);
    encodeAll(encoder, fields, numbers);
    encodeAll(encoder, fields, textSets);
    // Planned and completed totals share one table. The field number at the end keeps them apart,
    // and decode() has to pass the same one.
    encodeAll(encoder, fields.planned, storedTotals, Field::plannedTss);
    encodeAll(encoder, fields.completed, storedTotals, Field::cachedCompletedTss);
    encodeLongText(encoder, Field::cachedDescription, fields.description);
    encodeLongText(encoder, Field::cachedNotes, notes);
    encoder.encodeBool(Field::cachedRead, isRead);
    encoder.encodeBool(Field::cachedHasData, hasWorkoutData);
    encoder.encodeBool(Field::cachedHasServiceNews, hasServiceNews);
    encodeMember(encoder, Field::cachedCreatedBuild, createdBuild);
    encodeTexts(encoder, Field::cachedChannels, channels);
    PKEncoder& metrics = encoder.addObject(Field::cachedMetrics);
    // A name is written right before its number, and decode() relies on that order. Missing
    // metrics are left out and stay missing in a new item. The load metrics are left out because a
    // new threshold would make them stale.
    for (size_t index = 0; index < _metrics.size(); ++index)
        if (!isMissingValue(_metrics[index]) && !isLoad(Metric::all[index])) {
            metrics.encodeString(Field::key, Metric::all[index]);
            metrics.encodeDouble(Field::value, _metrics[index]);
        }
    // A snapshot that copies of the item share: later changes to the members do not reach it until
    // the next call. encoded() dereferences this pointer, so this method or decode() must have run
    // before it.
    _encoded = std::make_shared<const std::string>(encoder.payload());
}

bool PKWorkoutCacheItem::decode(std::string_view bytes)
{
    PKDecoder record(bytes);
    while (record.readNext()) {
        // decodeOne() answers whether it took the field. What no table knows goes on to the
        // switch, and a number unknown there too is skipped.
        if (decodeOne(record, fields, texts) || decodeOne(record, fields, integers)
            || decodeOne(record, fields, numbers) || decodeOne(record, fields, textSets)
            || decodeOne(record, fields.planned, storedTotals, Field::plannedTss)
            || decodeOne(record, fields.completed, storedTotals, Field::cachedCompletedTss))
            continue;
        switch (record.fieldNumber()) {
        case Field::path:
            path = PKApp::current()->fromUniformPath(record.valueSpan());
            break;
        case Field::fileTime:
            fileTime.decode(record.valueSpan());
            break;
        case Field::startDateTime:
            fields.start.decode(record.valueSpan());
            break;
        case Field::cachedFileSize:
            fileSize = record.unsignedValue();
            break;
        case Field::cachedChecksum:
            fileChecksum = record.unsignedValue();
            break;
        case Field::cachedContentTime:
            contentTime.decode(record.valueSpan());
            break;
        case Field::cachedRulesVersion:
            rulesVersion = record.unsignedValue();
            break;
        case Field::cachedDescription:
            fields.description = inflateIfGzipped(record.stringValue());
            break;
        case Field::cachedNotes:
            notes = inflateIfGzipped(record.stringValue());
            break;
        case Field::cachedRead:
            isRead = record.boolValue();
            break;
        case Field::cachedHasData:
            hasWorkoutData = record.boolValue();
            break;
        case Field::cachedHasServiceNews:
            hasServiceNews = record.boolValue();
            break;
        case Field::cachedCreatedBuild:
            createdBuild = record.stringValue();
            break;
        case Field::cachedChannels:
            channels = decodeTexts<std::vector<std::string>>(record.valueSpan());
            break;
        case Field::cachedMetrics: {
            // A view into the bytes being decoded, which outlast the loop. setMeasuredValue()
            // drops a name that Metric::all does not have.
            std::string_view metric;
            PKDecoder metrics(record.valueSpan());
            while (metrics.readNext())
                if (metrics.fieldNumber() == Field::key)
                    metric = metrics.valueSpan();
                else if (metrics.fieldNumber() == Field::value)
                    setMeasuredValue(metric, metrics.doubleValue());
            break;
        }
        }
    }
    if (!contentTime.isSet())
        contentTime = fileTime;
    // Has to wait for the end of the loop, as it needs the sport, the channels and the metrics
    // together.
    refreshEffortsFingerprint();
    // The bytes are kept as they came, so an unchanged item need not be encoded again, and fields
    // skipped above are kept in them.
    _encoded = std::make_shared<const std::string>(bytes);
    // On false the members read so far stay set, so the caller has to discard the item.
    return !path.empty() && !record.isDamaged();
}
