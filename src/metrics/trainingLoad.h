#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The load on each calendar day from the first one on. Every day it moves towards the stress of that day, by
// 1 / constant of the difference. Earlier workouts count, too; days without any let it fade. The days of the
// workouts ascend.
std::vector<double> dailyTrainingLoad(std::span<const double> workoutDays, std::span<const double> stress,
    uint32_t firstDay, uint32_t dayCount, double constant);
