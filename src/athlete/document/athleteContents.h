#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/PKDatedValues.h"

#include <atomic>
#include <chrono>
#include <mutex>
#include <set>

// What an athlete document holds, guarded by its update mutex.
struct PKAthleteDocument::Contents {
    PKAthleteFields fields;
    PKDatedValues datedValues;
    PKWorkoutList workouts;
    Ranges ranges;
    uint32_t nextRangeNumber = 13;
    std::shared_ptr<PKAthleteRangeItem> transientRange;
    Metrics metrics;
    PKDate metricsDay;
    std::map<std::string, std::vector<std::string>, std::less<>>
        chartLists; // by document kind and sport group
    std::string createdBuild;

    PKTagSet announcedSports;
    uint64_t rangesStamp = 0; // the content stamp that the ranges' metrics are of
    PKDate rangesDay;
    int rangesWeekStart = 0;

    // Guarded by the application's document mutex.
    struct KeptDocument {
        PKDocumentBase* document;
        std::string handle;
    };
    std::vector<KeptDocument> keptDocuments;
    std::set<std::string, std::less<>> closingHandles; // which no longer keep her open

    // Expressions that took so long for a single workout that they are no longer worked out at each save.
    class SlowExpressions {
    public:
        void add(const std::string& text)
        {
            const std::lock_guard lock(_mutex);
            _texts.insert(text);
        }
        bool contains(const std::string& text)
        {
            const std::lock_guard lock(_mutex);
            return _texts.contains(text);
        }

    private:
        std::mutex _mutex;
        std::set<std::string> _texts;
    } slowExpressions;

    std::atomic<std::chrono::steady_clock::time_point> updateWaitsUntil {}; // unset while none is held back

    // Counts the changes of workouts and dated values.
    std::atomic<uint64_t> stamp { 1 };

    // The load of these workouts under these constants. Under a mutex of its own, because charts ask for it
    // while they hold the document shared.
    struct Load {
        PKWorkouts workouts;
        PKDate today;
        double ctlConstant = 0;
        double atlConstant = 0;
        std::shared_ptr<const PKLoadTable> table;
    };
    std::mutex loadMutex;
    Load load;
};

// The ranges that every athlete begins with, such as the last 30 days. Their dates are worked out from their
// texts at the next update.
PKAthleteDocument::Ranges makeDefaultRanges();
