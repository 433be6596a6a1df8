#pragma once

#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <cstdint>

class PKPowerDuration;

// Power levels from the power-duration model of the last 90 days. Around the threshold they are shares of it;
// higher ones begin where the athlete's reserve takes over.
class PKVantrelOptimizedPowerLevels : public PKTrainingLevelCalculatorBase {
public:
    static constexpr uint32_t daysOfBestEfforts = 90;
    using PKTrainingLevelCalculatorBase::PKTrainingLevelCalculatorBase;

    void buildLevels(PKAthleteDocumentBase&, const PKDate&, PKThread* = nullptr) override;

private:
    void divideModel(const PKPowerDuration&);
};
