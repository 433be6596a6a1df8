/*
 * Holds a span as its start and a length in days, from which the end is computed. Whole days from
 * midnight lose their last second: two days from April 27 end on April 28 at 23:59:59. A negative
 * length is kept and marks an end before the start.
 */
#include "core/time/PKDateRange.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "core/text/numbers.h"

namespace {
constexpr double oneSecond = 0.000011574074074074073; // in days
// This and oneSecond add up to one day.
constexpr double toEndOfDay = 0.999988425925926;
} // namespace

double PKDateRange::setRange(const PKDateTime& start, const PKDateTime& end)
{
    _start = start;
    _length = daysBetween(end, start);
    // From 10:00 to 00:00 of the same date, -0.41667 + 0.99999 gives 0.58332 days, which ends at
    // 23:59:59.
    if (end.time == PKTime() && end.date >= start.date)
        _length += toEndOfDay;
    return _length;
}

int PKDateRange::setDates(const PKDate& first, const PKDate& last)
{
    const int days = int(last.dayNumber()) - int(first.dayNumber());
    _start = PKDateTime(first, PKTime());
    // The same date twice gives one day less a second; dates in the wrong order keep their whole
    // negative difference.
    _length = days >= 0 ? days + toEndOfDay : days;
    return days;
}

void PKDateRange::setStartAndLength(const PKDateTime& start, double days)
{
    _start = start;
    _length = days;
    // One day from 10:00, or a day and a half from midnight, keeps its full length.
    if (days > 0 && start.time == PKTime() && nearlyEqual(days, std::trunc(days)))
        _length -= oneSecond;
}

bool PKDateRange::containsToMinute(const PKDateTime& moment) const
{
    // Both ends belong to the range, so one that ends at 23:59:59 holds the whole minute 23:59.
    return _length >= 0 && moment.compareToMinute(_start) >= 0 && moment.compareToMinute(end()) <= 0;
}

void PKDateRange::encode(PKEncoder& encoder) const
{
    encoder.encodeDouble(Field::rangeStart, _start.fractionalDayNumber());
    encoder.encodeDouble(Field::rangeLength, _length);
}

bool PKDateRange::decode(std::string_view bytes)
{
    *this = PKDateRange();
    // The range was reset first, so a field that the record lacks keeps its default.
    PKDecoder decoder(bytes);
    while (decoder.readNext()) {
        // Whole days may have been written as integers.
        const double days
            = decoder.wireType() == WireType::Unsigned ? decoder.unsignedValue() : decoder.doubleValue();
        if (decoder.fieldNumber() == Field::rangeStart)
            _start.setFractionalDayNumber(days);
        else if (decoder.fieldNumber() == Field::rangeLength)
            _length = days;
    }
    return true;
}
