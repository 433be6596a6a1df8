#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include <gmock/gmock.h>

namespace {

// Every ten seconds a position, so many thousandths of a degree to the north.

std::string tcxFile(const std::vector<int>& norths, double total)
{
    std::string track;
    for (size_t row = 0; row < norths.size(); ++row)
        track += formatStringLocale(
            "<Trackpoint><Time>2021-10-31T00:50:%02uZ</Time><Position><LatitudeDegrees>%.3f"
            "</LatitudeDegrees><LongitudeDegrees>9</LongitudeDegrees></Position></Trackpoint>",
            unsigned(row) * 10, 50 + norths[row] / 1000.);
    return formatStringLocale("<TrainingCenterDatabase><Activities><Activity><Lap><DistanceMeters>%g"
                              "</DistanceMeters><Track>%s</Track></Lap></Activity></Activities>"
                              "</TrainingCenterDatabase>",
        total * 1000, track);
}

// As handhelds write it, which count no distance.
std::string fitFile(const std::vector<int>& norths, double total)
{
    constexpr double semicircles = 0x1p31 / 180; // a degree
    FitRecording walk;
    for (size_t row = 0; row < norths.size(); ++row)
        walk.record(double(row) * 10,
            { { FitRecord::latitude, Int32, std::round((50 + norths[row] / 1000.) * semicircles) },
                { FitRecord::longitude, Int32, std::round(9 * semicircles) },
                { FitRecord::distance, UInt32, 0 } });
    walk.add(FitMessageNumber::session,
        { { FitSession::startTime, UInt32, walk.start },
            { FitSession::totalDistance, UInt32, total * 100'000 } });
    return walk.finish();
}

} // namespace

TEST(Distances, LieBetweenPositionsWhereTheDeviceCountedNone)
{
    constexpr double step = 0.11119; // km, of a thousandth
    struct Case {
        const char* what;
        std::vector<int> norths;
        double total;
        std::vector<double> distances;
    };
    const Case cases[] = {
        { "no total", { 0, 1, 2 }, 0, { 0, step, 2 * step } },
        { "a total that is near", { 0, 1, 2 }, 0.25, { 0, 0.125, 0.25 } },
        { "the total of another way", { 0, 1, 2 }, 1, {} },
        { "a jump", { 0, 1, 101, 102 }, 0, { 0, step, step, 2 * step } },
    };
    for (const auto& [what, norths, total, distances] : cases)
        for (const auto& [type, bytes] :
            { std::pair("tcx", tcxFile(norths, total)), std::pair("fit", fitFile(norths, total)) })
            EXPECT_THAT(LoadedWorkout(bytes, type).channel(Channel::elapseddistance),
                testing::Pointwise(testing::DoubleNear(1e-4), distances))
                << type << " with " << what;
}
