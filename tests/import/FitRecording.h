/*
 * Builds FIT recordings in memory and reads workouts back from bytes. A test adds messages to a
 * FitRecording in the order they should have in the file, takes the bytes from finish() and passes
 * them to loadFit(). Times are given in seconds after start, and the methods turn them and the
 * lengths into the units that FIT stores. lapsOf() and wholeSeconds() help to compare the outcome.
 */
#pragma once

#include "core/encoding/PKReader.h"
#include "core/keys.h"
#include "import/fit/codec/FitEncoder.h"
#include "import/registerImport.h"
#include "support/valuesOf.h"

#include <gtest/gtest.h>

using enum FitType;

// FIT counts its seconds from 31 December 1989, 00:00 UTC.
inline constexpr uint32_t fitStart = 1'000'000'000; // 2021-09-08 01:46:40 UTC

// Messages of a recording, at seconds after its start.
class FitRecording : public FitEncoder {
public:
    void record(double second, std::vector<FitStoredField> fields,
        const std::vector<FitStoredField>& developerFields = {})
    {
        // The timestamp is added here, so callers must not pass one. The list is taken by value
        // for that reason.
        fields.emplace_back(fitTimestamp, UInt32, start + second);
        add(FitMessageNumber::record, fields, developerFields);
    }
    void heartRates(int from, int to)
    {
        // Both ends are included. The values run from 100 to 149 and start again, so second 60 has
        // 110.
        for (int second = from; second <= to; ++second)
            record(second, { { FitRecord::heartRate, UInt8, 100.0 + second % 50 } });
    }
    void timer(double second, int type) // 0 starts it, 4 stops it
    {
        event(second, 0, type, 0);
    }
    void event(double second, int kind, int type, uint32_t data)
    {
        add(FitMessageNumber::event,
            { { fitTimestamp, UInt32, start + second }, { FitEvent::event, Enum, double(kind) },
                { FitEvent::eventType, Enum, double(type) }, { FitEvent::data, UInt32, double(data) } });
    }
    void lap(double from, double length)
    {
        // FIT stores the length in ms and stamps a lap at its end: lap(60, 30) starts at 60, lasts
        // 30000 and is stamped 90.
        add(FitMessageNumber::lap,
            { { FitLap::startTime, UInt32, start + from },
                { FitLap::totalElapsedTime, UInt32, length * 1000 },
                { fitTimestamp, UInt32, start + from + length } });
    }
    void session(double length, int sport = 2, int subSport = 0)
    {
        // Sessions of one file all begin at start, also where a test adds several. The pool length
        // is in cm, so 2500 are 25 m, and it is written for other sports too.
        add(FitMessageNumber::session,
            { { FitSession::startTime, UInt32, start },
                { FitSession::totalElapsedTime, UInt32, length * 1000 },
                { FitSession::sport, Enum, double(sport) }, { FitSession::subSport, Enum, double(subSport) },
                { FitSession::poolLength, UInt16, 2500 } });
    }
    void fileId(int manufacturer, int product, uint32_t serialNumber)
    {
        // The type 4 marks the file as an activity.
        add(FitMessageNumber::fileId,
            { { FitFileId::type, Enum, 4 }, { FitFileId::manufacturer, UInt16, double(manufacturer) },
                { FitFileId::product, UInt16, double(product) },
                { FitFileId::serialNumber, UInt32z, double(serialNumber) } });
    }
    void activity(int localOffset)
    {
        // Readers get the time zone from the difference of the two: 7200 stands for two hours
        // ahead of UTC.
        add(FitMessageNumber::activity,
            { { fitTimestamp, UInt32, start },
                { FitActivity::localTimestamp, UInt32, start + localOffset } });
    }

    // A change moves just the messages that are added after it.
    double start = fitStart;
};

inline bool loadFit(PKWorkoutDocument& workout, std::string_view bytes, std::string_view name = "ride.fit")
{
    registerImport();
    PKMemoryReader reader(bytes, name);
    std::string error;
    // The type is left empty, so name must have the ending that fits the bytes, such as
    // "ride.csv". The text of an error is dropped.
    return workout.loadDocument(reader, {}, error);
}

struct NamedRange {
    std::string name;
    double start;
    double length;
    bool operator==(const NamedRange&) const = default;
};
// GoogleTest calls this by its name to show a range when a comparison fails.
inline void PrintTo(const NamedRange& range, std::ostream* out)
{
    *out << range.name << " at " << range.start << " for " << range.length;
}

inline std::vector<NamedRange> lapsOf(const PKWorkoutDocument& workout)
{
    std::vector<NamedRange> laps;
    // Ranges without the device tag are left out, and the others keep their order.
    for (const auto& range : workout.ranges())
        if (range->hasTag(RangeTag::device))
            laps.push_back({ range->displayName(), range->start(), range->length() });
    return laps;
}

// from, from + 1 ... to
inline std::vector<double> wholeSeconds(int from, int to)
{
    // Stays empty if to is less than from.
    std::vector<double> seconds;
    for (int second = from; second <= to; ++second)
        seconds.push_back(second);
    return seconds;
}
