#pragma once

#include "core/app/PKFileAttributes.h"
#include "core/keys.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/document/PKWorkoutDocument.h"

#include <array>

// What an athlete document knows of a workout without opening it. Handed out as
// std::shared_ptr<const PKWorkoutCacheItem>: an update puts a new item in place, nobody changes one.
class PKWorkoutCacheItem final : public PKListedWorkout {
public:
    PKWorkoutCacheItem();

    std::string path; // relative to the athlete's folder, "2018/Ann_Smith_2018_04_27_10_30.zeq4"
    PKDateTime fileTime; // universal
    uint64_t fileSize = 0;
    uint32_t fileChecksum = 0;
    // The file's time when it got these bytes. Kept results go by it, and so outlive a copy of the library.
    PKDateTime contentTime;
    uint32_t rulesVersion = 0; // by which the metrics were measured
    PKWorkoutFields fields; // those that lists and expressions ask for
    std::string notes;
    bool isRead = false;
    bool hasWorkoutData = false; // false for a plan
    bool hasServiceNews = false; // its record on the online service lacks something
    std::string createdBuild;
    std::vector<std::string> channels;

    PKDateTime startDateTime() const override { return fields.start; }
    std::string sportType() const override { return fields.sport; }
    std::string relativePath() const override { return path; }
    bool hasTag(std::string_view) const override;
    std::string title() const;
    std::string complianceKey() const;

    // Metrics of the whole workout in stored units, one number for each of Metric::all. What its owner typed
    // wins over what was measured.
    double metricValue(std::string_view metric) const;
    PKVector metricVector(std::string_view metric) const; // empty for an unknown name
    void setMeasuredValue(std::string_view metric, double);
    // "if" and "tss" follow from the other metrics and the athlete's thresholds on that day, so that a new
    // threshold opens no workout.
    void updateLoad(const PKAthleteValues& onTheDay);

    void updateFromDocument(const PKWorkoutDocument&, const PKFileAttributes&);

    // Changes when the best efforts of a ride may have changed; 0 for workouts without any. The file's time
    // is left out: saving the intervals that follow from these efforts changes it.
    uint64_t effortsFingerprint() const { return _effortsFingerprint; }

    // Encodes the item once, as the athlete's file is rewritten after each change. What follows from her
    // settings is left out.
    void keepEncoded();
    const std::string& encoded() const { return *_encoded; }
    bool decode(std::string_view bytes);

private:
    void refreshEffortsFingerprint();

    std::array<double, std::size(Metric::all)> _metrics;
    uint64_t _effortsFingerprint = 0;
    std::shared_ptr<const std::string> _encoded;
};
