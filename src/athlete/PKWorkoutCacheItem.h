#pragma once

#include "core/PKDataFrame.h"
#include "core/PKFileAttributes.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/PKWorkoutDocument.h"

// What an athlete document knows of a workout without opening it. Handed out as
// std::shared_ptr<const PKWorkoutCacheItem>: an update puts a new item in place, nobody changes one.
class PKWorkoutCacheItem final : public PKListedWorkout {
public:
    std::string path; // relative to the athlete's folder, "2018/Ann_Smith_2018_04_27_10_30.zeq4"
    PKDateTime fileTime; // universal
    uint64_t fileSize = 0;
    PKWorkoutFields fields; // those that lists and expressions ask for
    std::string notes;
    bool isRead = false;
    bool hasWorkoutData = false;
    std::string createdBuild;
    std::vector<std::string> channels;
    // Metrics of the whole workout in stored units, one-element vectors by name. "if" and "tss" are computed
    // by the athlete from these and her dated thresholds, so that a new threshold opens no workout.
    PKDataFrame metrics;

    PKDateTime startDateTime() const override { return fields.start; }
    std::string sportType() const override { return fields.sport; }
    std::string relativePath() const override { return path; }
    bool hasTag(std::string_view) const override;
    std::string title() const;
    double metricValue(std::string_view metric) const;
    PKVector metricVector(std::string_view metric) const;
    std::string complianceKey() const;

    void updateFromDocument(const PKWorkoutDocument&, const PKFileAttributes&);
    void updateLoad(const PKAthleteValues& onTheDay);
    bool hasSameContents(const PKWorkoutCacheItem&) const;

    // The athlete file is rewritten after each change: an item that has not changed keeps its bytes.
    const std::string& encoded() const;
    bool decode(std::string_view bytes);

private:
    mutable std::string _encoded;
};
