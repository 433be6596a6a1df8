/*
 * Gives the expression code an athlete, workouts and ranges whose values a test sets directly in
 * public fields. ExpressionDocument supplies the lookup of ranges by identifier for both kinds of
 * document, and refuses to load or write. The athlete answers from its list of workouts and its
 * map of settings, and both documents make TestRange objects, in days for the athlete and in time
 * for a workout. Values that were not set come back as missingValue.
 */
#pragma once

#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"

#include <map>

// Documents and ranges as expressions see them, with no file behind them.

class TestRange : public PKRangeItemBase {
public:
    TestRange(double start, double length, std::string_view units = UnitsKey::hhmmss)
        : _start(start)
        , _length(length)
        , _units(units)
    {
    }
    std::unique_ptr<PKRangeItemBase> clone() const override { return std::make_unique<TestRange>(*this); }
    double start() const override { return _start; }
    double length() const override { return _length; }
    double metricValue(std::string_view metric) const override
    {
        // The map's std::less<> lets a string_view be looked up without building a string first.
        const auto found = metrics.find(metric);
        return found == metrics.end() ? missingValue : found->second;
    }
    std::string_view unitsKey() const override { return _units; }
    std::string sortKey() const override { return {}; }
    void setStart(double start) override { _start = start; }
    void setLength(double length) override { _length = length; }

    std::map<std::string, double, std::less<>> metrics;

private:
    double _start;
    double _length;
    std::string _units;
};

// A document without a file, that has the ranges it is given.
template <class Base> class ExpressionDocument : public Base {
public:
    std::map<std::string, std::shared_ptr<PKRangeItemBase>, std::less<>> ranges;

    // The caller shares ownership, so a range stays alive even if the test takes it out of the
    // map. An unknown identifier gives null.
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view identifier) const override
    {
        const auto found = ranges.find(identifier);
        return found == ranges.end() ? nullptr : found->second;
    }
    bool loadDocument(PKReader&, std::string_view, std::string&) override { return false; }
    bool writeDocument(PKWriter&) override { return false; }
};

class ExpressionAthlete : public ExpressionDocument<PKAthleteDocumentBase> {
public:
    struct Workout : PKListedWorkout {
        PKDateTime start;
        std::string sport = "Bike";
        std::string path;
        std::set<std::string, std::less<>> tags;

        PKDateTime startDateTime() const override { return start; }
        std::string sportType() const override { return sport; }
        std::string relativePath() const override { return path; }
        // An empty tag stands for no condition and matches any workout.
        bool hasTag(std::string_view tag) const override { return tag.empty() || tags.contains(tag); }
    };

    std::string athleteGender = "male";
    std::vector<Workout> workouts; // by start
    std::map<std::string, double, std::less<>> settings; // the same on every day

    std::string gender() const override { return athleteGender; }
    double datedValue(std::string_view variable, const PKDate&, bool) const override
    {
        const auto found = settings.find(variable);
        return found == settings.end() ? missingValue : found->second;
    }
    // Takes the front of the list without searching, as lastWorkoutDate takes the back, so both
    // depend on the workouts being in order. With no workouts both give a default PKDate.
    PKDate firstWorkoutDate() const override
    {
        return workouts.empty() ? PKDate() : workouts.front().start.date;
    }
    PKDate lastWorkoutDate() const override
    {
        return workouts.empty() ? PKDate() : workouts.back().start.date;
    }
    void visitWorkouts(
        const PKRangeItemBase* range, const std::function<void(const PKListedWorkout&)>& visit) const override
    {
        for (const Workout& workout : workouts) {
            const double day = workout.start.fractionalDayNumber();
            // The start belongs to the range and the end does not: from 100 with length 7, day
            // 100.0 and day 106.9 are visited, day 107.0 is not. A null range visits all workouts.
            if (!range || (day >= range->start() && day < range->start() + range->length()))
                visit(workout);
        }
    }
    // Stays the same when settings change, so a caller that compares stamps will not notice a
    // change made between two evaluations.
    uint64_t levelsStamp(const PKDate&) const override { return 1; }
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override
    {
        return std::make_unique<TestRange>(start, length, UnitsKey::date);
    }
};

class ExpressionWorkout : public ExpressionDocument<PKWorkoutDocumentBase> {
public:
    PKDateTime start;

    PKDateTime startDateTime() const override { return start; }
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override
    {
        return std::make_unique<TestRange>(start, length);
    }
};
