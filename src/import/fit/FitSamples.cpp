/*
 * Collects FIT records as rows of typed columns and turns them into one data frame. Definitions
 * and rider states are announced first, because createColumns settles from them which columns
 * exist. Then appendRow adds a row for fillLastRow to fill, and appendPause adds one that holds
 * only time and distance. makeFrame comes last: it moves texts out of the columns, picks one
 * column for each channel and fills gaps in the distance. Targets are cached by a definition's
 * address, so definitions must stay in place meanwhile.
 */
#include "import/fit/FitSamples.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/text/isAmong.h"
#include "core/units/conversions.h"
#include "import/fit/fitChannels.h"
#include "import/formats/fillWorkout.h"
#include "workout/rows.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// How many columns a file may get: an app can name a new field in every message, and the cells of a long
// recording fill the memory.
constexpr size_t mostColumns = 1000;
constexpr size_t fewestColumns = 12;
constexpr size_t mostCells = 20'000'000; // a week of seconds with thirty columns

double perThousand(double value)
{
    return value / 1000;
}
double fraction(double percent)
{
    return std::clamp(percent, 0.0, 100.0) / 100;
}
// Refuses what fraction would clamp: 103 percent becomes missing here, but 1 there.
double saturation(double percent)
{
    return percent >= 0 && percent <= 100 ? percent / 100 : missingValue;
}
// 2^31 semicircles are 180 degrees, so 2^30 gives 90.
double degrees(double semicircles)
{
    return std::round(semicircles) * (180 / 0x1p31);
}

std::string repairedText(std::string_view bytes)
{
    return PKApp::current()->textFromLegacyBytes(bytes);
}

uint32_t eventData(const FitMessage& event)
{
    return event.number(FitEvent::data, event.number<uint32_t>(FitEvent::data16, noFitTime));
}

double gear(const FitMessage& event, uint8_t field, unsigned byteOfData)
{
    constexpr double gearsEnd = 128;
    double value = event.value(field);
    // Shifts by whole bytes, then masks. In data of 0x32021105, byte 3 is 0x32, a front gear of 50
    // teeth, and byte 1 is 0x11, a rear gear of 17. Zero and anything from 128 up count as
    // missing.
    if (std::isnan(value))
        value = eventData(event) >> 8 * byteOfData & 0xFF;
    return value > 0 && value < gearsEnd ? value : missingValue;
}

} // namespace

void FitRiderState::update(const FitMessage& event)
{
    constexpr double frontGearChange = 42, rearGearChange = 43, positionChange = 44, marker = 3;
    if (event.definition->message != FitMessageNumber::event || event.value(FitEvent::eventType) != marker)
        return;
    const double kind = event.value(FitEvent::event);
    if (kind == frontGearChange || kind == rearGearChange) {
        // Events without fields for the gears hold them in the four bytes of their data: rear number, rear
        // teeth, front number, front teeth.
        const double front = gear(event, FitEvent::frontGear, 3), rear = gear(event, FitEvent::rearGear, 1);
        // An event may tell one gear only; the other keeps its last known value.
        frontGear = isMissingValue(front) ? frontGear : front;
        rearGear = isMissingValue(rear) ? rearGear : rear;
    } else if (kind == positionChange) {
        // Data other than 0 and 1 leave the position as it was.
        if (const uint32_t value = eventData(event); value <= 1)
            position = value;
    }
}

// Columns

void FitSamples::announce(const FitDefinition& definition)
{
    // A definition counts once, however many messages use it; it is recognised by its address.
    if (!_announced.insert(&definition).second)
        return;
    for (const FitField& field : definition.fields)
        if (field.profile && field.count())
            _fields.emplace(field.profile->name, field.type == FitType::Text);
    // Lets in one name more than mostColumns. That bounds the memory, yet createColumns still sees
    // that there are too many and logs it.
    for (const FitField& field : definition.developerFields)
        if (field.description && field.count() && _developerFields.size() <= mostColumns)
            _developerFields.emplace(repairedText(field.description->name), field.type == FitType::Text);
}

void FitSamples::announce(const FitRiderState& rider)
{
    // These values come from events, not from record fields, so without this no column might exist
    // for them.
    for (const auto& [value, field] : { std::pair(rider.frontGear, "front_gear"),
             std::pair(rider.rearGear, "rear_gear"), std::pair(rider.position, "rider_position") })
        if (!isMissingValue(value))
            _fields.emplace(field, false);
}

FitSamples::Column* FitSamples::findColumn(std::string_view name)
{
    const auto found = std::ranges::find(_columns, name, &Column::name);
    return found == _columns.end() ? nullptr : &*found;
}

void FitSamples::createColumns(uint32_t expectedRows)
{
    // With 604,800 rows, 20,000,000 / 604,800 allows 33 columns. 10,000 rows would allow 2000,
    // which is cut to 1000, and 5 million rows only 4, which is raised to 12.
    const size_t most = std::clamp(mostCells / std::max<size_t>(expectedRows, 1), fewestColumns, mostColumns);
    size_t ignored = 0;
    // Pointers to columns are kept in _developerColumns, _elapsedDistance and the targets, so
    // _columns must not move its elements once they are handed out.
    const auto add = [&](std::string_view name, bool holdsText) -> Column* {
        if (_columns.size() >= most) {
            ++ignored;
            return nullptr;
        }
        // Channels that the program computes with hold numbers, even where an app writes texts.
        const bool isText
            = storageForChannel(name).kind == ElementKind::Text || (holdsText && name.starts_with('@'));
        return &_columns.emplace_back(Column { std::string(name), isText, {}, {} });
    };

    // Has to be the first column: appendRow writes the time into the front one.
    add(Channel::elapsedtime, false);
    for (const auto& [name, holdsText] : _fields) {
        // "accumulated_power" is a sum of what "power" says, and "speed_1s" is never stored.
        if (name == "accumulated_power" || name == "speed_1s")
            continue;
        // Several fields can stand for one channel; they then share its column.
        for (const std::string& channel : channelNamesForFitField(name))
            if (!findColumn(channel))
                add(channel, holdsText);
    }
    // Apps' columns follow the device's own. Where both fill one channel, makeFrame chooses.
    for (const auto& [name, holdsText] : _developerFields)
        if (Column* column = add(channelNameForDeveloperField(name), holdsText))
            _developerColumns[name] = column;
    if (ignored)
        PKApp::current()->log("[FIT] %u fields are left out: the file has too many.", unsigned(ignored));
    _elapsedDistance = findColumn(Channel::elapseddistance);
    for (Column& column : _columns)
        if (column.isText)
            column.texts.reserve(expectedRows);
        else
            column.values.reserve(expectedRows);
}

const std::vector<FitSamples::Target>& FitSamples::targetsOf(const FitDefinition& definition)
{
    struct FieldRule {
        uint8_t field;
        Rule rule;
        double (*convert)(double) = nullptr;
    };
    static constexpr FieldRule rules[] = {
        { FitRecord::latitude, Rule::Number, degrees },
        { FitRecord::longitude, Rule::Number, degrees },
        { FitRecord::leftPco, Rule::Number, perThousand },
        { FitRecord::rightPco, Rule::Number, perThousand },
        { FitRecord::verticalOscillation, Rule::Number, perThousand },
        { FitRecord::stanceTime, Rule::Number, perThousand },
        { FitRecord::saturatedHemoglobin, Rule::Number, saturation },
        { FitRecord::leftSmoothness, Rule::Number, fraction },
        { FitRecord::rightSmoothness, Rule::Number, fraction },
        { FitRecord::smoothness, Rule::Number, fraction },
        { FitRecord::leftEffectiveness, Rule::Number, fraction },
        { FitRecord::rightEffectiveness, Rule::Number, fraction },
        { FitRecord::stanceTimePercent, Rule::Number, fraction },
        { FitRecord::balance, Rule::Balance },
        { FitRecord::compressedSpeedDistance, Rule::CompressedSpeedDistance },
        { FitRecord::distance, Rule::Distance },
        { FitRecord::cadence, Rule::Cadence },
        { FitRecord::fractionalCadence, Rule::Cadence },
        { FitRecord::speed, Rule::Speed },
        { FitRecord::enhancedSpeed, Rule::Speed },
    };

    // Worked out at the first record of a definition and then reused for the others, even when the
    // list is empty.
    const auto [place, isNew] = _targets.try_emplace(&definition);
    std::vector<Target>& targets = place->second;
    if (!isNew)
        return targets;

    const auto add = [&](Target target) {
        if (!target.column)
            return;
        // A text column overrides any rule by field number, so neither a conversion nor a counter
        // applies to it.
        if (target.column->isText)
            target.rule = Rule::Text;
        targets.push_back(target);
    };
    for (const FitField& field : definition.fields) {
        if (!field.profile || !field.count() || field.number == fitTimestamp
            || field.number == FitRecord::time128)
            continue;
        const auto channels = channelNamesForFitField(field.profile->name);
        // A field with two channels fills a second column. If the first column was left out, add
        // drops the whole target, the second column included.
        Target target { &field, Rule::Number, nullptr, findColumn(channels.front()),
            channels.size() > 1 ? findColumn(channels.back()) : nullptr };
        if (const auto rule = std::ranges::find(rules, field.number, &FieldRule::field);
            rule != std::end(rules)) {
            target.rule = rule->rule;
            target.convert = rule->convert;
        }
        add(target);
    }
    // Of two fields that say the same, the more exact one is filled last, and wins where it has a value.
    std::ranges::stable_partition(targets, [](const Target& target) {
        const uint8_t field = target.field->number;
        return field != FitRecord::cadence256 && field != FitRecord::enhancedSpeed
            && field != FitRecord::enhancedAltitude;
    });
    // Apps number their own fields, so these numbers are not looked up in the rules. They are
    // added after the partition, which would misread them too.
    for (const FitField& field : definition.developerFields) {
        if (!field.description || (field.count() != 1 && field.type != FitType::Text))
            continue;
        // Must be repaired in the same way as in announce, or the name would not be found.
        const std::string name = repairedText(field.description->name);
        const auto column = _developerColumns.find(name);
        if (column != _developerColumns.end())
            add({ &field, Rule::Number, name == "Ground Time" ? perThousand : nullptr, column->second });
    }
    return targets;
}

// Rows

void FitSamples::appendRow(double elapsedTime, bool repeatsValues)
{
    // Each column grows by one cell, so they stay equally long and back() is the current row
    // everywhere.
    for (Column& column : _columns)
        if (column.isText)
            column.texts.emplace_back();
        else
            column.values.push_back(missingValue);
    _columns.front().values.back() = elapsedTime;
    ++_rows;
    if (!repeatsValues || _rows < 2)
        return;
    // _rows already counts the new row, so the one before it is at _rows - 2. Time is not
    // repeated, and neither is distance: its gap is left for fillDistances.
    for (Column& column : _columns)
        if (column.isText)
            column.texts.back() = column.texts[_rows - 2];
        else if (&column != &_columns.front() && &column != _elapsedDistance)
            column.values.back() = column.values[_rows - 2];
}

void FitSamples::appendPause(double elapsedTime)
{
    appendRow(elapsedTime);
    // The distance reached so far, so that no way is made during the pause.
    if (_elapsedDistance)
        _elapsedDistance->values.back() = _distance;
}

// Answers how far she has come.
double FitSamples::countDistance(double metres)
{
    // The maximum keeps the distance from falling: after 5.2, a reading that comes to 5.1 answers
    // 5.2 again.
    return _distance = std::max(_distance, _counter.next(metres) - _leftOut);
}

double FitSamples::balanceOf(double stored) const
{
    const auto value = unsigned(std::lround(std::clamp(stored, 0.0, 255.0)));
    // The top bit is a flag and the lower seven are a percentage. A stored 180 is 128 + 52, which
    // gives 0.52 with _isRightLegBalance and 0.48 without.
    const unsigned share = value & 0x7F;
    if (share > 100 || (_isRightLegBalance && !value))
        return missingValue;
    return (_isRightLegBalance ? share : 100 - share) / 100.0;
}

void FitSamples::storeCompressed(const FitMessage& record, const Target& target)
{
    // Twelve bits of speed, twelve bits of a distance that starts again every 256 m.
    unsigned bytes[3];
    for (unsigned i = 0; i < std::size(bytes); ++i) {
        const double value = record.value(*target.field, i);
        // Written so that NaN fails as well. Returning before anything is stored leaves the
        // counters untouched.
        if (!(value >= 0 && value <= 0xFF))
            return;
        bytes[i] = unsigned(value);
    }
    // The bytes E8 43 01 give 3 * 256 + 232 = 1000, so 10 m/s or 36 km/h, and 4 + 1 * 16 = 20
    // sixteenths, so 1.25 m.
    target.column->values.back() = kilometresPerHour(((bytes[1] & 0x0F) * 256 + bytes[0]) / 100.0);
    const unsigned sixteenths = (bytes[1] >> 4) + bytes[2] * 16;
    // The mask undoes the wrap at 4096: from 4090 to 10 is 16 sixteenths, or 1 m. This holds while
    // less than 256 m lie between two records.
    _allSixteenths += (sixteenths - _lastSixteenths) & 0xFFF;
    _lastSixteenths = sixteenths;
    const double distance = countDistance(double(_allSixteenths) / 16);
    if (target.secondColumn)
        target.secondColumn->values.back() = distance;
}

void FitSamples::fillLastRow(const FitMessage& record, const FitRiderState& rider)
{
    double cadence = 0; // the sum of its whole number and its fraction, which are two fields
    for (const Target& target : targetsOf(*record.definition)) {
        if (target.rule == Rule::Text) {
            const double number = record.value(*target.field);
            if (target.field->type == FitType::Text)
                target.column->texts.back() = repairedText(record.text(*target.field));
            else if (!std::isnan(number))
                target.column->texts.back() = formatString("%g", number);
            continue;
        }
        // Has to come before the code for a second value, which would take the second byte of this
        // field for one.
        if (target.rule == Rule::CompressedSpeedDistance) {
            storeCompressed(record, target);
            continue;
        }
        if (target.secondColumn)
            if (const double second = record.value(*target.field, 1); !std::isnan(second))
                target.secondColumn->values.back() = second;
        const double value = record.value(*target.field);
        // The cell keeps what it has: the value repeated by appendRow, that of a less exact field,
        // or missing.
        if (std::isnan(value))
            continue;
        double& cell = target.column->values.back();
        switch (target.rule) {
        case Rule::Number:
            if (const double stored = target.convert ? target.convert(value) : value;
                isMeasured(target.column->name, stored))
                cell = stored;
            break;
        case Rule::Balance:
            cell = balanceOf(value);
            break;
        case Rule::Distance:
            cell = countDistance(value);
            break;
        case Rule::Cadence:
            // A cadence of 87 and a fraction of 0.5 leave 87.5 in the cell, in whichever order
            // they come.
            cadence += value;
            cell = cadence;
            break;
        case Rule::Speed:
            cell = kilometresPerHour(value);
            break;
        case Rule::Text:
        case Rule::CompressedSpeedDistance:
            break;
        }
    }
    // Events tell of changes only, so the current state is written into each row that is filled.
    for (const auto& [value, channel] :
        { std::pair(rider.frontGear, Channel::frontgear), std::pair(rider.rearGear, Channel::reargear),
            std::pair(rider.position, Channel::riderposition) })
        if (!isMissingValue(value))
            if (Column* column = findColumn(channel))
                column->values.back() = value;
}

// Fills in the distances that records lack. The row that ends a pause has one already.
static void fillDistances(PKDataFrame& frame)
{
    PKVector* counted = frame.findVector(Channel::elapseddistance);
    if (!counted)
        return;
    auto distances = counted->values();
    auto metres = distances;
    auto hasValues = recordedRows(frame);
    for (size_t row = 0; row < metres.size(); ++row)
        if (!isMissingValue(metres[row])) {
            metres[row] *= 1000;
            hasValues[row] = true;
        }
    // Times and distances are those at the end of a row, so the start, at 0 s, gets its own entry.
    auto times = frame.findVector(Channel::elapsedtime)->values();
    times.insert(times.begin(), 0);
    hasValues.insert(hasValues.begin(), true);
    // The start's own distance is left for fillMetres. The extra entry keeps the three arrays
    // equally long and is removed afterwards, so that rows match again.
    metres.insert(metres.begin(), missingValue);
    constexpr double forever = std::numeric_limits<double>::infinity();
    fillMetres(times, hasValues, metres, { forever, 0 });
    metres.erase(metres.begin());
    double last = 0;
    for (size_t row = 0; row < distances.size(); ++row) {
        // Recorded distances stay exactly as they were. A gap that fillMetres could not close
        // takes the distance of the row before, or 0 at the beginning.
        if (isMissingValue(distances[row]))
            distances[row] = isMissingValue(metres[row]) ? last : metres[row] / 1000;
        last = distances[row];
    }
    counted->setValues(distances);
}

std::unique_ptr<PKDataFrame> FitSamples::makeFrame()
{
    // Left out where they never change: such a pedal measures nothing.
    constexpr std::string_view pedalChannels[] = { Channel::effectivenessleft, Channel::effectivenessright,
        Channel::balance, Channel::smoothnessleft, Channel::smoothnessright, Channel::smoothness };
    const auto isValid = [](double value) { return !isMissingValue(value); };
    // A column without any value is not flat, while one with a single value is.
    const auto isFlat = [&](const Column& column) {
        const auto first = std::ranges::find_if(column.values, isValid);
        return first != column.values.end() && std::all_of(first, column.values.end(), [&](double value) {
            return value == *first || isMissingValue(value);
        });
    };

    auto frame = std::make_unique<PKDataFrame>();
    for (Column& column : _columns) {
        if (isAmong(column.name, pedalChannels) && isFlat(column))
            continue;
        if (frame->findVector(column.name))
            continue; // the device's own sensor comes before an app's
        // An empty column gives way to another one of its channel: some devices write fields for sensors that
        // they do not have.
        const bool hasRival = std::ranges::count(_columns, column.name, &Column::name) > 1;
        if (hasRival && !column.isText && std::ranges::none_of(column.values, isValid))
            continue;
        if (column.isText) {
            // Moves the texts away, so the columns cannot give a second frame.
            frame->addVector(column.name, PKVector(std::move(column.texts)));
            continue;
        }
        const auto rows = uint32_t(column.values.size());
        PKVector& vector = *frame->createVector(column.name, rows, rows);
        vector.setValues(column.values);
        // Time and distance both begin at 0 before the first row, so the first interval has a
        // start.
        if (column.name == Channel::elapsedtime || column.name == Channel::elapseddistance)
            vector.setPreviousValue(0);
    }
    // Needs the finished frame, as it reads the time and distance vectors and asks recordedRows
    // about the frame.
    fillDistances(*frame);
    return frame;
}
