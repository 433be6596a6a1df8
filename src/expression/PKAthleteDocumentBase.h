#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/text/numbers.h"
#include "core/text/text.h"
#include "core/time/PKDateTime.h"

#include <functional>

class PKLevelsByDay;

// One workout of an athlete's list, as expressions see it.
class PKListedWorkout {
public:
    virtual ~PKListedWorkout() = default;
    virtual PKDateTime startDateTime() const = 0;
    virtual std::string sportType() const = 0;
    virtual std::string relativePath() const = 0;
    virtual bool hasTag(std::string_view tag) const = 0; // true for an empty tag
};

struct PKPersonName {
    std::string first;
    std::string last;
    // The online service may have blanks at the edges of either.
    std::string text() const { return trimmedText(trimmedText(first) + ' ' + trimmedText(last)); }
};

// What workouts and their expressions ask of an athlete. PKAthleteDocument, in the athlete room, implements
// it. Every operation locks for itself and answers copies.
class PKAthleteDocumentBase : public PKDocumentBase {
public:
    PKAthleteDocumentBase(); // in the metrics room, which knows PKLevelsByDay
    ~PKAthleteDocumentBase() override;

    virtual PKPersonName personName() const { return {}; }
    // Who writes the notes on her workouts here: the user of the online account that sees her, else herself.
    virtual PKPersonName noteAuthor() const { return personName(); }
    virtual std::string gender() const = 0; // "male" or "female"
    virtual PKDate birthDate() const { return {}; }
    // "ctlconstant", "atlconstant" or "rampconstant", in days.
    virtual double loadConstant(std::string_view /*name*/) const { return missingValue; }
    // "ctl", "atl", "tsb", "ramprate" or "stamina" on that day.
    virtual double dailyValue(std::string_view /*name*/, const PKDate&) const { return missingValue; }
    // The value of that day, else the latest one before it, else missing.
    virtual double datedValue(std::string_view variable, const PKDate&, bool exact = false) const = 0;
    virtual PKDate firstWorkoutDate() const = 0;
    virtual PKDate lastWorkoutDate() const = 0;
    // In the order of their start. A null range holds every workout.
    virtual void visitWorkouts(
        const PKRangeItemBase*, const std::function<void(const PKListedWorkout&)>&) const = 0;
    // Changes whenever the best efforts behind the model-based levels of that day may have changed.
    virtual uint64_t levelsStamp(const PKDate&) const = 0;
    // A range of dates for an evaluation: the first moment as a fractional day number, the length in days.
    virtual std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const = 0;

    // What the training levels have worked out already; deleted with the athlete.
    PKLevelsByDay& levelsByDay() const { return *_levelsByDay; }

private:
    std::unique_ptr<PKLevelsByDay> _levelsByDay;
};

// The document itself or the one it belongs to; null when neither is an athlete.
PKAthleteDocumentBase* athleteOf(PKDocumentBase*);
