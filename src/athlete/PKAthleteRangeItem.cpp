/*
 * Keeps a span of dates whose ends can be given as texts, and the training totals of that span by
 * sport. Setting a new text only stores it and forgets the moment it stood for; evaluate finds the
 * moment again, and updateDates moves the span once both ends have one. New dates make the totals
 * stale until setMetricsBySport stores others. One mutex guards this state, and is released while
 * an expression runs, since that may open workouts.
 */
#include "athlete/PKAthleteRangeItem.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/keys.h"
#include "core/text/text.h"
#include "expression/PKExpressionParser.h"

namespace {

// Whether a text without units stands for a date, as "today - 6" does.
bool isRelative(std::string_view text)
{
    const std::string lower = toLowerCase(text);
    return lower.find("today") != lower.npos || lower.find("date") != lower.npos;
}

// As setText stores it. "2026-03-02 + 83" begins with a date, too, but has to be evaluated.
bool isPlainDate(std::string_view text)
{
    // Only looks at the characters, so an empty text or "2026" passes as well. The caller still
    // has to parse it.
    return text.find_first_not_of("0123456789-") == text.npos;
}

std::optional<PKDateTime> momentOf(const PKDataFrame& value, std::string_view text)
{
    // Refuses plain numbers: as a day, "2026" would lie in 1906. But a date less a number of days has no
    // units.
    const std::string units = unitsText(value);
    if (units != UnitsKey::date && !(units == UnitsKey::none && isRelative(text)))
        return {};
    const double day = singleNumber(value);
    // The first valid day is 1. The added 1 lets the hours of the last day through: lastDayNumber
    // + 0.5 is its noon.
    if (isMissingValue(day) || day < 1 || day >= lastDayNumber + 1.)
        return {};
    return PKDateTime(day);
}

// For parsers, which change nothing, but take a document that charts may edit.
PKAthleteDocument& editable(const PKAthleteDocument& athlete)
{
    return const_cast<PKAthleteDocument&>(athlete);
}

} // namespace

PKAthleteRangeItem::PKAthleteRangeItem(
    std::string_view displayName, std::string_view identifier, const PKDateRange& dates, bool isUser)
    : PKRangeItemBase(displayName, identifier)
    , _isUser(isUser)
    , _shown(isUser)
{
    adoptDates(dates);
}

PKAthleteRangeItem::PKAthleteRangeItem(const PKAthleteRangeItem& other)
    : PKRangeItemBase(other)
{
    // Only the other item needs the lock, as no other thread can know this one yet.
    std::lock_guard lock(other._mutex);
    copyDates(other);
}

std::unique_ptr<PKRangeItemBase> PKAthleteRangeItem::clone() const
{
    return std::make_unique<PKAthleteRangeItem>(*this);
}

void PKAthleteRangeItem::takeEdits(const PKAthleteRangeItem& version)
{
    // Locks both at once, so two items that take edits from each other in two threads cannot block
    // one another. An item must not be given to itself, as its mutex would be locked twice.
    std::scoped_lock lock(_mutex, version._mutex);
    _displayName = version._displayName;
    _tags = version._tags;
    copyDates(version);
}

// Dates

void PKAthleteRangeItem::copyDates(const PKAthleteRangeItem& other)
{
    _dates = other._dates;
    _isUser = other._isUser;
    _shown = other._shown;
    // The flag goes along with the metrics, so copied totals are as stale here as they were there.
    _stale = other._stale;
    _followsTexts = other._followsTexts;
    _from = other._from;
    _to = other._to;
    _metrics = other._metrics;
}

void PKAthleteRangeItem::adoptDates(const PKDateRange& dates)
{
    _dates = dates;
    // The texts have the day only, but the moments keep the time of day. As they are known
    // already, evaluate accepts these plain dates without parsing them, and the time is not lost.
    _from = { dates.start().date.isoString(), dates.start() };
    _to = { dates.end().date.isoString(), dates.end() };
    _followsTexts = false;
    _stale = true;
}

PKDateRange PKAthleteRangeItem::dateRange() const
{
    std::lock_guard lock(_mutex);
    return _dates;
}

void PKAthleteRangeItem::setDateRange(const PKDateRange& dates)
{
    std::lock_guard lock(_mutex);
    adoptDates(dates);
}

double PKAthleteRangeItem::start() const
{
    std::lock_guard lock(_mutex);
    return _dates.start().isSet() ? _dates.start().fractionalDayNumber() : missingValue;
}

double PKAthleteRangeItem::length() const
{
    std::lock_guard lock(_mutex);
    return _dates.start().isSet() ? _dates.length() : missingValue;
}

void PKAthleteRangeItem::setStart(double start)
{
    std::lock_guard lock(_mutex);
    PKDateRange dates;
    dates.setStartAndLength(PKDateTime(start), _dates.length());
    // Moves the span and keeps its length. Both texts become plain dates, so an expression such as
    // "today - 6" is given up.
    adoptDates(dates);
}

void PKAthleteRangeItem::setLength(double length)
{
    std::lock_guard lock(_mutex);
    PKDateRange dates;
    dates.setStartAndLength(_dates.start(), length);
    adoptDates(dates);
}

bool PKAthleteRangeItem::contains(const PKDateTime& moment) const
{
    std::lock_guard lock(_mutex);
    return _dates.containsToMinute(moment);
}

// Texts

std::string PKAthleteRangeItem::fromText() const
{
    std::lock_guard lock(_mutex);
    return _from.text;
}

std::string PKAthleteRangeItem::toText() const
{
    std::lock_guard lock(_mutex);
    return _to.text;
}

void PKAthleteRangeItem::setText(Boundary PKAthleteRangeItem::*boundary, std::string_view text)
{
    // A date in the user's notation is stored as 2018-04-27; anything else, as "today - 6", stays
    // as written but for the blanks around it. Parsing comes before the lock, so the application
    // is not called under it.
    const PKDate date = PKApp::current()->parseDate(text);
    std::string wanted = date.isSet() ? date.isoString() : std::string(text);
    trimText(wanted);
    std::lock_guard lock(_mutex);
    // The same text again keeps its moment, and nothing has to be evaluated anew.
    if ((this->*boundary).text != wanted)
        this->*boundary = { std::move(wanted), {} };
}

void PKAthleteRangeItem::setFromText(std::string_view text)
{
    setText(&PKAthleteRangeItem::_from, text);
}

void PKAthleteRangeItem::setToText(std::string_view text)
{
    setText(&PKAthleteRangeItem::_to, text);
}

bool PKAthleteRangeItem::evaluate(
    Boundary PKAthleteRangeItem::*member, const PKAthleteDocument& athlete, Workouts workouts)
{
    std::unique_lock lock(_mutex);
    // Works on a copy, so that the mutex is free while the expression runs and the range can be
    // read or changed meanwhile.
    const Boundary known = this->*member;
    lock.unlock();

    std::optional<PKDateTime> moment;
    if (PKDate date; isPlainDate(known.text) && date.setFromText(known.text)) {
        // A plain date means the same day for good, so a known moment stands. Other texts are
        // evaluated each time, as "today" moves on.
        if (known.moment)
            return true;
        moment.emplace(date, PKTime());
    } else if (workouts == Workouts::MayOpen) {
        if (const auto value = editable(athlete).evaluateExpression(nullptr, nullptr, {}, known.text))
            moment = momentOf(*value, known.text);
    } else {
        PKExpressionParser parser(Attribute::date);
        const auto value = parser.evaluate(known.text, &editable(athlete), nullptr);
        // This parser knows no workouts. What a text says of those was evaluated before, or will be by the
        // next update.
        if (!value || parser.hasFailed())
            return known.moment.has_value();
        moment = momentOf(*value, known.text);
    }

    lock.lock();
    Boundary& boundary = this->*member;
    // If another thread has set a new text meanwhile, this result belongs to the old one and is
    // dropped. An equal moment raises no flag either: "today" evaluated twice on one day changes
    // nothing.
    if (boundary.text == known.text && boundary.moment != moment) {
        boundary.moment = moment;
        _followsTexts = true;
    }
    return moment.has_value();
}

bool PKAthleteRangeItem::evaluateFromText(const PKAthleteDocument& athlete)
{
    return evaluate(&PKAthleteRangeItem::_from, athlete, Workouts::MayOpen);
}

bool PKAthleteRangeItem::evaluateToText(const PKAthleteDocument& athlete)
{
    return evaluate(&PKAthleteRangeItem::_to, athlete, Workouts::MayOpen);
}

bool PKAthleteRangeItem::updateDates(const PKAthleteDocument& athlete)
{
    // If either end cannot be evaluated, the span stays as it is, and _followsTexts stays raised
    // for a later call.
    if (!evaluate(&PKAthleteRangeItem::_from, athlete, Workouts::StayClosed)
        || !evaluate(&PKAthleteRangeItem::_to, athlete, Workouts::StayClosed))
        return false;
    std::lock_guard lock(_mutex);
    // A moment can be missing here when a text was changed after its evaluation. The flag may be
    // lowered even so, since evaluating the new text raises it again.
    if (!std::exchange(_followsTexts, false) || !_from.moment || !_to.moment)
        return false;
    PKDateRange dates;
    dates.setRange(*_from.moment, *_to.moment);
    // Other texts can give the same span, as when "today" replaces today's date; the metrics then
    // stay valid.
    if (dates == _dates)
        return false;
    _dates = dates;
    _stale = true;
    return true;
}

// Names and order

std::string_view PKAthleteRangeItem::unitsKey() const
{
    return UnitsKey::date;
}

// For a list that shows the latest end first, and of those the shortest.
std::string PKAthleteRangeItem::sortKey() const
{
    constexpr uint32_t mostDays = 999999;
    std::lock_guard lock(_mutex);
    // For an end on day 43217 and a length of 7 days the key is "043217999992". In descending
    // order the later end comes first, and for equal ends the shorter span, whose second half is
    // larger. The limit keeps the subtraction from wrapping below zero.
    return formatStringLocale("%06u%06u", _dates.end().date.dayNumber(),
        mostDays - std::min(mostDays, roundToUnsigned(_dates.length())));
}

bool PKAthleteRangeItem::hasTag(std::string_view wanted) const
{
    return hasTagNamed(wanted, rangeTagDisplayName);
}

std::string rangeTagDisplayName(std::string_view tag)
{
    return workoutRangeTagDisplayName(tag);
}

bool PKAthleteRangeItem::shown() const
{
    std::lock_guard lock(_mutex);
    return _shown;
}

void PKAthleteRangeItem::setShown(bool shown)
{
    std::lock_guard lock(_mutex);
    _shown = shown;
}

// Metrics

double PKAthleteRangeItem::metricValue(std::string_view metric) const
{
    constexpr std::pair<std::string_view, double PKAthleteRangeMetrics::*> sums[] = {
        { Metric::tss, &PKAthleteRangeMetrics::stress },
        { Metric::duration, &PKAthleteRangeMetrics::duration },
        { Metric::distance, &PKAthleteRangeMetrics::distance },
    };
    for (const auto& [name, sum] : sums)
        if (name == metric) {
            double total = 0;
            // metricsBySport locks the mutex itself, so it must not be held here. A range without
            // metrics gives 0, an unknown metric missingValue.
            for (const auto& [sport, metrics] : metricsBySport())
                total += metrics.*sum;
            return total;
        }
    return missingValue;
}

std::map<std::string, PKAthleteRangeMetrics> PKAthleteRangeItem::metricsBySport() const
{
    std::lock_guard lock(_mutex);
    return _metrics;
}

void PKAthleteRangeItem::setMetricsBySport(std::map<std::string, PKAthleteRangeMetrics> metrics)
{
    std::lock_guard lock(_mutex);
    _metrics = std::move(metrics);
    _stale = false;
}

bool PKAthleteRangeItem::isStale() const
{
    std::lock_guard lock(_mutex);
    return _stale;
}

void PKAthleteRangeItem::markStale()
{
    std::lock_guard lock(_mutex);
    _stale = true;
}

// The file

void PKAthleteRangeItem::encode(PKEncoder& encoder) const
{
    std::lock_guard lock(_mutex);
    encodeNames(encoder);
    // Stores the texts beside the dates, so that a range given as "today - 6" goes on moving after
    // it is loaded.
    encoder.encodeString(Field::rangeFromText, _from.text);
    encoder.encodeString(Field::rangeToText, _to.text);
    encoder.encodeBool(Field::rangeShown, _shown);
    encoder.encodeBool(Field::rangeIsUser, _isUser);
    _dates.encode(encoder);
}

bool PKAthleteRangeItem::decode(std::string_view bytes)
{
    std::lock_guard lock(_mutex);
    PKDateRange dates;
    dates.decode(bytes);
    // Comes before the fields are read, so that both ends have a text even if the file has none. A
    // text that differs, such as an expression, then replaces it and leaves the moment empty until
    // it is evaluated; the stored dates hold until then.
    adoptDates(dates);
    // A plain date stands for the moment that was stored beside it.
    const auto decodeText = [](Boundary& boundary, std::string text) {
        if (boundary.text != text)
            boundary = { std::move(text), {} };
    };
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        // The base class takes the fields of names first; numbers that neither knows are passed
        // over.
        if (decodeNameField(fields))
            continue;
        switch (fields.fieldNumber()) {
        case Field::rangeFromText:
            decodeText(_from, fields.stringValue());
            break;
        case Field::rangeToText:
            decodeText(_to, fields.stringValue());
            break;
        case Field::rangeShown:
            _shown = fields.boolValue();
            break;
        case Field::rangeIsUser:
            _isUser = fields.boolValue();
            break;
        }
    }
    // A range without a name counts as not decoded.
    return !name().empty();
}
