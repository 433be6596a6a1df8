#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/PKExprCacheDocument.h"

#include <atomic>
#include <map>

// What one expression over samples gives for each of an athlete's workouts. It is worked out once, by opening
// the workout, and then kept in a cache on the disk until the workout's file changes.
class SampledResults {
public:
    SampledResults(PKAthleteDocument&, std::string_view expression);
    ~SampledResults();
    SampledResults(const SampledResults&) = delete;
    SampledResults& operator=(const SampledResults&) = delete;

    // A frame for each workout, empty where the expression has no answer. False when the thread was asked to
    // quit, or with a text when there is no answer for any of them.
    [[nodiscard]] bool evaluate(
        const PKWorkouts::Items&, PKThread*, std::vector<PackedFrame>& results, std::string& error);
    // Evaluates the expression for an open workout and keeps the result, in place of an older one. Answers
    // why there is none.
    std::string keep(PKWorkoutDocument&, const PKWorkoutCacheItem&, PKThread*, PackedFrame* result = nullptr);
    void forget(const PKWorkoutCacheItem&); // its result is worked out when somebody asks
    // Whether a result was forgotten because a setting or another workout changed during its evaluation.
    bool isOvertaken() const { return _isOvertaken; }
    // Changes with all that a workout's result follows from.
    uint64_t fingerprint(const PKWorkoutCacheItem&) const;

private:
    std::string outsideValues(const PKWorkoutCacheItem&) const;
    bool isCurrent(const PKExprCacheItem*, const PKWorkoutCacheItem&) const;
    bool isInputUnchanged(const PKWorkoutCacheItem&);

    PKAthleteDocument& _athlete;
    std::string _expression;
    std::string _handle;
    PKExprCacheDocument* _cache;
    // What results follow from beside their workouts, as it was before any evaluation
    int32_t _unitSystem;
    bool _dependsOnSettings;
    std::string _outsideValues; // nearly always empty
    std::atomic<uint64_t> _contentStamp; // of the athlete, when _stampOfAll was last right
    std::optional<uint64_t> _stampOfAll;
    std::optional<PKWorkouts> _workoutsBehindLevels;
    std::atomic<bool> _isOvertaken = false;
};

// The best of each duration or distance over several curves, and which element of which curve it is.
struct BestEffort {
    double value;
    size_t curve;
    uint32_t element;
};
struct EffortCurve {
    std::vector<double> spans; // ascending
    std::vector<double> values;
};
using BestEfforts = std::map<double, BestEffort>;
EffortCurve readCurve(const PackedFrame& result);
void addEfforts(BestEfforts&, const EffortCurve&, size_t curve);

// The "link" of an element. Results keep only its numbers: the text is long and otherwise the same.
std::string resultLink(const PKWorkoutCacheItem&, const PKDataFrame& result, uint32_t element);
