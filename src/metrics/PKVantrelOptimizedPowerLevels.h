#pragma once

#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <cstdint>

class PKPowerDuration;

// Power levels from the power-duration model of the last 90 days. The three highest begin at its power for
// durations that depend on how fast the athlete's reserve runs out, the others at shares of the threshold.
class PKVantrelOptimizedPowerLevels : public PKTrainingLevelCalculatorBase {
public:
    static constexpr uint32_t daysOfBestEfforts = 90;
    using PKTrainingLevelCalculatorBase::PKTrainingLevelCalculatorBase;

    void buildLevels(PKAthleteDocumentBase&, const PKDate&, PKThread* = nullptr) override;

private:
    void divideModel(const PKPowerDuration&);
};
