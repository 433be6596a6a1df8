/*
 * Lets tests compute workout metrics without a file or a library. makeFrame() builds the recorded
 * channels in memory, and DatedAthlete stands in for the athlete whose dated values the metrics
 * ask for. A test fills the athlete's values by name and then adds its workouts.
 */
#pragma once

#include "core/keys.h"
#include "expression/PKAthleteDocumentBase.h"
#include "support/valuesOf.h"

#include <gtest/gtest.h>
#include <map>

// A frame with a row a second, from 1 on, and the given channels.
inline std::unique_ptr<PKDataFrame> makeFrame(
    const std::vector<std::pair<std::string_view, std::vector<double>>>& channels, double step = 1)
{
    auto frame = std::make_unique<PKDataFrame>();
    // The first channel sets the number of rows, so there must be at least one channel, and the
    // others should be as long.
    const uint32_t count = uint32_t(channels.front().second.size());
    std::vector<double> time(count);
    for (uint32_t row = 0; row < count; ++row)
        time[row] = (row + 1) * step;
    frame->createVector(Channel::elapsedtime, count, count)->setValues(time);
    for (const auto& [name, values] : channels)
        frame->createVector(name, count, count)->setValues(values);
    return frame;
}

// An athlete without a file whose values hold for every day.
class DatedAthlete : public PKAthleteDocumentBase {
public:
    std::map<std::string, double, std::less<>> values;

    PKPersonName personName() const override { return { "Ann", "Smith" }; }
    std::string gender() const override { return "female"; }
    double datedValue(std::string_view name, const PKDate&, bool) const override
    {
        // The map compares with std::less<>, so a string_view is looked up without making a
        // string. An unknown name gives missingValue, not 0.
        const auto found = values.find(name);
        return found == values.end() ? missingValue : found->second;
    }
    PKDate firstWorkoutDate() const override { return {}; }
    PKDate lastWorkoutDate() const override { return {}; }
    void visitWorkouts(
        const PKRangeItemBase*, const std::function<void(const PKListedWorkout&)>&) const override
    {
    }
    // The stamp stays 1 for each date, even after a test has changed values.
    uint64_t levelsStamp(const PKDate&) const override { return 1; }
    std::unique_ptr<PKRangeItemBase> makeRange(double, double) const override { return nullptr; }
    bool loadDocument(PKReader&, std::string_view, std::string&) override { return false; }
    bool writeDocument(PKWriter&) override { return false; }
};
