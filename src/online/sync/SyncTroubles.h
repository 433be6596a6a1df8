#pragma once

#include "core/time/PKDateTime.h"

#include <set>
#include <string>

class CobaltMeadows;
class PKJsonMember;
class PKWorkoutCacheItem;
class PKWorkoutDocument;

// The title and the day by which a trouble names its workout, from what either side knows of it.
struct TroubledWorkout {
    TroubledWorkout(const PKJsonMember& record);
    TroubledWorkout(const PKWorkoutCacheItem&);
    TroubledWorkout(const PKWorkoutDocument&);

    std::string title;
    PKDate day;
};

// What one run could not do for single workouts. Some of that is left for the next run, which must look at
// the same days again; what was refused would be refused again.
class SyncTroubles {
public:
    explicit SyncTroubles(const CobaltMeadows&);

    void noteForGood(const TroubledWorkout&, const std::string& reason);
    // These two do nothing when the last request met an outage.
    void noteRefusal(const TroubledWorkout&, const std::string& error);
    void noteRefusalForGood(const TroubledWorkout&, const std::string& error);
    // Why the workout in hand is left, where no request is to blame.
    void leaveUnfinished(const std::string& reason) { _unfinished = reason; }
    // Call this after each step for a workout: an outage since the last step has left it unfinished, too.
    void noteIfLeft(const TroubledWorkout&);
    void passOverOutages(); // outages until now have left no workout unfinished
    void leaveDay(const PKDate& day) { _daysLeft.insert(day); }

    const std::set<PKDate>& daysLeft() const { return _daysLeft; }
    // Each tells the first workout, and how many more; empty when there is none.
    std::string forNextRun() const { return _forNextRun.text(); } // which meets them again
    std::string forGood() const { return _forGood.text(); } // which no later run may tell again

private:
    struct Workouts {
        void add(const TroubledWorkout&, const std::string& reason);
        std::string text() const;

        std::string first;
        std::set<std::string> names;
    };

    const CobaltMeadows& _client;
    unsigned _outagesSeen = 0;
    std::string _unfinished;
    std::set<PKDate> _daysLeft;
    Workouts _forNextRun;
    Workouts _forGood;
};
