/*
 * Checks the distances that an import works out from positions when the device gives none. The
 * first test writes the same walk as TCX and as FIT, from a list of steps to the north and a
 * total, and expects the same channel of kilometres from both. The second records a run with a
 * pause, in which the runner moves but should not be credited with the way.
 */
#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include <gmock/gmock.h>

namespace {

// Every ten seconds a position, so many thousandths of a degree to the north.
constexpr int noSatellite = -50'000; // a device that has none may write 0 degrees

// Together with a latitude of 50 - 50 = 0 this gives the point 0/0 that stands for a missing
// position.
double longitudeAt(int north)
{
    return north == noSatellite ? 0 : 9;
}

// Takes the total in kilometres. The time has room for seconds only, so six rows, up to second 50,
// are the most that give valid times.
std::string tcxFile(const std::vector<int>& norths, double total)
{
    std::string track;
    for (size_t row = 0; row < norths.size(); ++row)
        track += formatStringLocale(
            "<Trackpoint><Time>2021-10-31T00:50:%02uZ</Time><Position><LatitudeDegrees>%.3f"
            "</LatitudeDegrees><LongitudeDegrees>%g</LongitudeDegrees></Position></Trackpoint>",
            unsigned(row) * 10, 50 + norths[row] / 1000., longitudeAt(norths[row]));
    return formatStringLocale("<TrainingCenterDatabase><Activities><Activity><Lap><DistanceMeters>%g"
                              "</DistanceMeters><Track>%s</Track></Lap></Activity></Activities>"
                              "</TrainingCenterDatabase>",
        total * 1000, track);
}

// A signed 32-bit number spans the full circle, so a thousandth of a degree is about 11930 units
// and rounding to whole ones costs about a centimetre at most.
constexpr double semicircles = 0x1p31 / 180; // a degree

// As handhelds write it, which count no distance.
std::string fitFile(const std::vector<int>& norths, double total)
{
    FitRecording walk;
    for (size_t row = 0; row < norths.size(); ++row)
        walk.record(double(row) * 10,
            { { FitRecord::latitude, Int32, std::round((50 + norths[row] / 1000.) * semicircles) },
                { FitRecord::longitude, Int32, std::round(longitudeAt(norths[row]) * semicircles) },
                { FitRecord::distance, UInt32, 0 } });
    // The total goes from kilometres to centimetres here, but to metres in TCX: 0.25 becomes 25000
    // or 250.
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
    // The positions of the first three cases add up to 0.222 km. A total of 0.25 is near enough to
    // stretch them, to 0.125 a step; a total of 1 is not, and leaves the channel empty. The jump
    // of 100 thousandths, 11 km in ten seconds, adds nothing, while the steps around it count. In
    // the tunnel the missing point lies halfway between its neighbours, at 2 of 3 steps.
    const Case cases[] = {
        { "no total", { 0, 1, 2 }, 0, { 0, step, 2 * step } },
        { "a total that is near", { 0, 1, 2 }, 0.25, { 0, 0.125, 0.25 } },
        { "the total of another way", { 0, 1, 2 }, 1, {} },
        { "a jump", { 0, 1, 101, 102 }, 0, { 0, step, step, 2 * step } },
        { "a tunnel", { 0, 1, noSatellite, 3 }, 0, { 0, step, 2 * step, 3 * step } },
    };
    for (const auto& [what, norths, total, distances] : cases)
        for (const auto& [type, bytes] :
            { std::pair("tcx", tcxFile(norths, total)), std::pair("fit", fitFile(norths, total)) })
            EXPECT_THAT(LoadedWorkout(bytes, type).channel(Channel::elapseddistance),
                testing::Pointwise(testing::DoubleNear(1e-4), distances))
                << type << " with " << what;
}

TEST(Distances, AWalkToTheFountainIsNoSprint)
{
    // The last record before the pause is at 300 m, the next one 61 seconds later at 333 m. Only 3
    // of these 33 metres may count: 200 steps of 3 m make 0.6 km, and the tolerance of one metre
    // leaves no room for the other 30.
    constexpr double pace = 3, fountain = 30, degree = 111'195; // m
    constexpr int stop = 100, end = 200;
    FitRecording run;
    for (int second = 0; second <= end; ++second) {
        const bool isAfterPause = second > stop;
        const double metres = pace * second + (isAfterPause ? fountain : 0);
        // The run starts at latitude 0, but longitude 9 keeps that from being the 0/0 of a missing
        // position.
        run.record(second + (isAfterPause ? 60 : 0),
            { { FitRecord::latitude, Int32, std::round(metres / degree * semicircles) },
                { FitRecord::longitude, Int32, std::round(9 * semicircles) } });
    }
    const auto distances = LoadedWorkout(run.finish(), "fit").channel(Channel::elapseddistance);
    ASSERT_FALSE(distances.empty());
    EXPECT_NEAR(distances.back(), pace * end / 1000, 0.001);
}
