#pragma once

#include "mainwindow/lists/PKExplorerListItem.h"
#include "workout/document/PKWorkoutDocument.h"

// A range's figures as they are now. Which of them its card shows depends on the sport.
class PKWorkoutRangeListItem : public PKExplorerListItem {
public:
    // The totals that the workout's owner has typed are those of the whole workout.
    PKWorkoutRangeListItem(const PKWorkoutRangeItem&, std::string_view sport, const PKAthleteValues&,
        const PKWorkoutTotals& typed);

    std::string displayName() const override { return _displayName; }
    void fillCard(RowCard&) const override;
    int heightClass() const override;

private:
    using Texts = std::vector<std::string>;
    std::string headline() const;
    Texts figures() const;
    Texts distanceTexts() const;
    std::vector<Texts> summaries() const; // averages above maxima
    enum class StrokeRate { WithUnits, Bare };
    std::vector<Texts> rowingSummaries(StrokeRate) const;
    double averagePace() const;
    double bestPace() const;

    std::string _displayName;
    std::string_view _sportGroup;
    bool _isPlan;
    bool _isSpeedPeak;
    double _duration;
    double _distanceDuration; // in which the distance was covered
    double _distance;
    double _normalizedPower = missingValue;
    double _normalizedGradedPace = missingValue;
    PKMinMaxAvg _power;
    PKMinMaxAvg _heartRate;
    PKMinMaxAvg _cadence;
    PKMinMaxAvg _speed;
};
