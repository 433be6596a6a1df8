/*
 * Builds FIT files in memory with one record a second at constant speed, then a session that sums
 * them up. Rides and runs differ in sport, speed and whether there is power.
 */
#include "journey/recordings.h"

#include "import/fit/codec/FitEncoder.h"

#include <cmath>
#include <ctime>

namespace {

enum class RecordedSport { Running = 1, Cycling = 2 };

// Due north and slowly uphill, begun three hours earlier in the day than it is now.
std::string record(
    RecordedSport sport, int daysAgo, double metresPerSecond, const std::vector<Stretch>& stretches)
{
    using enum FitType;
    constexpr double firstFitSecond = 631065600, semicirclesPerMetre = 107.4;
    // One day ago means (24 + 3) * 3600 = 97200 s before now.
    const double start = double(std::time(nullptr)) - firstFitSecond - (daysAgo * 24 + 3) * 3600;
    FitEncoder file;
    double second = 0, end = 0;
    for (const auto [minutes, watts] : stretches) {
        // The second runs on from one stretch to the next, and only the end moves: two of 10
        // minutes fill 0 to 599 and 600 to 1199.
        for (end += minutes * 60; second < end; ++second) {
            // Counted at the end of the second, so the last of 1800 records at 10 m/s stands at
            // exactly 18000 m.
            const double metres = (second + 1) * metresPerSecond;
            std::vector<FitStoredField> fields { { fitTimestamp, UInt32, start + second },
                { FitRecord::latitude, Int32, std::round(5.6e8 + metres * semicirclesPerMetre) },
                { FitRecord::longitude, Int32, 1e8 },
                { FitRecord::altitude, UInt16, std::round((500 + 300 + metres / 200) * 5) },
                { FitRecord::distance, UInt32, std::round(metres * 100) },
                { FitRecord::speed, UInt16, std::round(metresPerSecond * 1000) },
                { FitRecord::heartRate, UInt8, 120 + watts / 10 }, { FitRecord::cadence, UInt8, 85 } };
            // Without watts the field is left out, so a run has no power at all, which is not the
            // same as a power of 0.
            if (watts > 0)
                fields.emplace_back(FitRecord::power, UInt16, watts);
            file.add(FitMessageNumber::record, fields);
        }
    }
    file.add(FitMessageNumber::session,
        { { fitTimestamp, UInt32, start + end }, { FitSession::startTime, UInt32, start },
            { FitSession::sport, Enum, double(sport) },
            { FitSession::totalElapsedTime, UInt32, end * 1000 } });
    return file.finish();
}

} // namespace

std::string recordRide(int daysAgo, const std::vector<Stretch>& stretches)
{
    return record(RecordedSport::Cycling, daysAgo, 10, stretches);
}

std::string recordRun(int daysAgo, unsigned minutes)
{
    // 1000 m in 300 s, so 20 minutes make 1200 / 300 = 4 km.
    return record(RecordedSport::Running, daysAgo, 1000. / 300, { { minutes, 0 } });
}
