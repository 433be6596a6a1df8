#pragma once

#include "core/time/PKDateTime.h"
#include "import/fit/codec/FitEncoder.h"

#include <cmath>

// The file of a ride with power around so many watts, and heart rate. A watch beside the power meter records
// only the latter.
inline std::string makeFitRide(PKDateTime start, uint32_t seconds, double watts, bool hasPower = true)
{
    using enum FitType;
    constexpr double firstDay = 32506; // 1989-12-31, where these files count from
    const double from = (start.fractionalDayNumber() - firstDay) * 86400;
    FitEncoder file;
    for (uint32_t t = 1; t <= seconds; ++t) {
        std::vector<FitStoredField> fields { { fitTimestamp, UInt32, std::round(from) + t },
            { FitRecord::heartRate, UInt8, std::floor(140 + 20 * std::sin(t / watts)) } };
        if (hasPower)
            fields.emplace_back(FitRecord::power, UInt16,
                std::floor(watts + 90 * std::sin(t / 240.) + std::fmod(t * 7.3, 11)));
        file.add(FitMessageNumber::record, fields);
    }
    return file.finish();
}
