#pragma once

#include "core/samples/PKDataFrame.h"
#include "core/time/PKDate.h"
#include "workout/document/PKWorkoutDocument.h"

#include <map>

// An athlete's settings over time, "sftp" for instance: each holds from its day on until the next one.
class PKDatedValues {
public:
    // The value of that day, else, unless it must be exact, the latest one before it, else missing.
    double valueOn(std::string_view key, const PKDate&, bool exact = false) const;
    PKAthleteValues valuesOn(const PKDate&) const;
    PKDataFrame steps(std::string_view key) const; // "date" and the setting, by date

    // These answer whether anything changed. A missing value is not stored.
    bool set(std::string_view key, const PKDate&, double value);
    bool remove(std::string_view key, const PKDate&);
    bool fillDefaults(); // for 1980-01-01, before which there are no workouts

    void encode(PKEncoder&) const;
    void decode(std::string_view bytes);

private:
    using Steps = std::map<uint32_t, double>; // by day number
    std::map<std::string, Steps, std::less<>> _settings;
};
