#pragma once

#include "core/documents/PKRangeItemBase.h"
#include "core/text/numbers.h"

#include <map>
#include <optional>

class PKThread;
class PKWorkoutDocument;

struct PKMinMaxAvg {
    double minimum = missingValue;
    double maximum = missingValue;
    double average = missingValue;
};

// A lap, an interval, a peak or a selection of a workout, in seconds of its elapsed time. Handed out as
// shared_ptr, and safe from any thread: charts that hold the document shared bring a range up to date.
class PKWorkoutRangeItem : public PKRangeItemBase {
public:
    enum class Kind { Device = 0, User = 1 }; // computed ranges count as the device's

    PKWorkoutRangeItem() = default;
    PKWorkoutRangeItem(
        std::string_view displayName, std::string_view identifier, Kind, double start, double length);
    PKWorkoutRangeItem(const PKWorkoutRangeItem&);

    std::unique_ptr<PKRangeItemBase> clone() const override;
    double start() const override;
    double length() const override;
    double end() const; // missing when either is
    std::string_view unitsKey() const override;
    std::string sortKey() const override;
    void setStart(double) override; // rewrites the from and to texts as time literals
    void setLength(double) override;
    bool hasTag(std::string_view) const override; // the tag itself or its display name, ignoring case
    Kind kind() const { return _kind; }

    // The boundaries as the user writes them, evaluated on the whole workout.
    std::string fromText() const;
    std::string toText() const;
    void setFromText(std::string_view);
    void setToText(std::string_view);
    bool evaluateFromText(const PKWorkoutDocument&);
    bool evaluateToText(const PKWorkoutDocument&);
    // Evaluates both texts, for updates, which hold no lock. A text that needs the athlete's other workouts
    // has no value before.
    void evaluateTexts(const PKWorkoutDocument&, PKThread*);

    // True when the range is valid and something was computed anew since the last call.
    bool updateMetrics(const PKWorkoutDocument&);
    double metricValue(std::string_view metric) const override;
    void setMetricValue(std::string_view metric, double);
    PKMinMaxAvg channelSummary(std::string_view channel) const;
    void clip(double longest); // to what is left of the recording; the texts stay
    void dropStamp(); // the samples changed: everything is to be worked out again

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    // One end of the range: what the user wrote, and what that says, until the text or the samples change.
    struct Boundary {
        std::string text;
        std::optional<double> value;
    };
    double evaluate(Boundary PKWorkoutRangeItem::*, const PKWorkoutDocument&, bool holdsNoLock = false,
        PKThread* = nullptr);
    void setText(Boundary PKWorkoutRangeItem::*, std::string_view);
    // The caller holds the mutex.
    void setExtent(double start, double length);
    void forgetValues();

    Kind _kind = Kind::User;
    double _start = missingValue;
    double _length = missingValue;
    Boundary _from;
    Boundary _to;
    unsigned _boundaryVersion = 0; // changes with the texts, and with the samples behind them
    std::map<std::string, double, std::less<>> _metrics;
    std::string _stamp;
};

// "\tdevice" is "Laps", "\tbestpower" "Peak Power"; a user's tag is its own name.
std::string workoutRangeTagDisplayName(std::string_view tag);

// Load and intensity of a range under given thresholds. A set override is the training stress itself.
double rangeNormalizedPower(const PKWorkoutRangeItem&, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride);
double rangeNormalizedGradedPace(const PKWorkoutRangeItem&, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride);
double rangeIntensityFactor(const PKWorkoutRangeItem&, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride);
double rangeTrainingStressScore(const PKWorkoutRangeItem&, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride);
