#pragma once

#include "core/time/PKDate.h"

#include <string_view>
#include <vector>

// One of an athlete's settings over time, as the detail pages offer it.
struct PKAthleteMetric {
    std::string_view key;
    std::string_view label;
    double lowest; // in stored units
    double highest;
    bool hasLevels = true; // whether training levels divide it

    bool admits(double value) const { return lowest <= value && value <= highest; }
    bool operator==(const PKAthleteMetric&) const = default;
};

struct PKSportsDone {
    bool bike = false;
    bool run = false;
    bool swim = false;
    bool row = false;
};

// In the order shown.
std::vector<PKAthleteMetric> athletePageMetrics(PKSportsDone);
std::vector<PKAthleteMetric> workoutPageMetrics(std::string_view sport);

// Every setting has a value on this day, which holds until the first one that the user entered.
inline PKDate baseValueDay()
{
    return { 1980, 1, 1 };
}
