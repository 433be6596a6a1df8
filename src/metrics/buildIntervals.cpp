/*
 * Finds the stretches of sustained work in a series. The samples are cut at the edges, each
 * stretch is classed as work or rest by its mean, and neighbours of the same kind merge, so that
 * work and rest alternate. Short rests are then joined with the work around them until nothing
 * changes, and long enough work is returned. Rests stay in the list to the end, because each run
 * starts where the previous one ended.
 */
#include "metrics/intervals.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

namespace {
using Levels = PKTrainingLevelCalculatorBase;

// Exclusive: a run of exactly this length is left out.
constexpr double shortestInterval = 450;

// Levels taken together: "Sweetspot" and "FTP" are Threshold, all above them is Anaerobic.
enum IntensityClass { Recovery, Endurance, Tempo, Threshold, Anaerobic };

IntensityClass intensityClass(double power, const Levels& levels)
{
    constexpr IntensityClass classes[] = { Recovery, Endurance, Tempo, Threshold, Threshold };
    const PKTrainingLevel* level = levels.findLevel(power);
    // Levels are stored highest first, so this counts from the lowest. Of seven levels, index 6
    // gives 0 (Recovery) and index 2 gives 4 (Threshold). Higher ones, and powers in no level,
    // become Anaerobic.
    const size_t number = level ? size_t(&levels.levels().back() - level) : std::size(classes);
    return number < std::size(classes) ? classes[number] : Anaerobic;
}

bool isWork(double power, const Levels& levels)
{
    return intensityClass(power, levels) >= Threshold;
}

// Neighbouring stretches of work, or of rest, taken together.
struct Run {
    double average;
    double duration;
    double end;
    bool isWork;

    void add(const Run& next)
    {
        // Weighted by duration, so it must precede the change of duration: 300 over 240 seconds
        // and 100 over 60 make 260. The other run has to follow directly.
        average = (average * duration + next.average * next.duration) / (duration + next.duration);
        duration += next.duration;
        end = next.end;
    }
};

double meanOf(std::span<const double> values)
{
    double sum = 0;
    double count = 0;
    for (double value : values) {
        if (!isMissingValue(value)) {
            sum += value;
            ++count;
        }
    }
    // Without any known value the mean is 0, as a missing number would spoil every average it is
    // joined into.
    return count ? sum / count : 0;
}

std::vector<Run> findRuns(std::span<const double> values, std::span<const double> positions, double origin,
    std::span<const double> edges, const Levels& levels)
{
    std::vector<Run> runs;
    size_t first = 0;
    double start = origin;
    auto cutBefore = [&](size_t next) {
        const double average = meanOf(values.subspan(first, next - first));
        // A stretch ends at its last sample and starts at the end of the one before, which leaves
        // no time uncounted between them.
        const double end = positions[next - 1];
        const Run stretch { average, end - start, end, isWork(average, levels) };
        if (!runs.empty() && runs.back().isWork == stretch.isWork)
            runs.back().add(stretch);
        else
            runs.push_back(stretch);
        first = next;
        start = end;
    };
    // A mark at i starts a new stretch with sample i. The first and last entries are not read as
    // marks.
    for (size_t i = 1; i + 1 < edges.size(); ++i)
        if (edges[i] != 0)
            cutBefore(i);
    // Closes the final stretch. With no mark in between nothing was cut, and the answer is empty.
    if (!runs.empty())
        cutBefore(edges.size() - 1);
    return runs;
}

bool isRecovery(const Run& rest, const Levels& levels)
{
    const IntensityClass intensity = intensityClass(rest.average, levels);
    // 45 seconds in Recovery separate two efforts, 45 seconds in Endurance do not.
    return (intensity < Tempo && rest.duration > 60) || (intensity == Recovery && rest.duration > 30);
}

// Joins rests too short to recover in with the work on both sides, unless the whole would be no work any
// more. Answers whether it joined any, which may let longer runs join.
bool joinAcrossShortRests(std::vector<Run>& runs, const Levels& levels)
{
    const size_t count = runs.size();
    for (size_t i = 1; i + 1 < runs.size();) {
        Run joined = runs[i - 1];
        joined.add(runs[i]);
        joined.add(runs[i + 1]);
        // Where runs[i] is rest, both neighbours are work, since the kinds alternate. The test
        // uses the average of all three, so a deep dip can keep two efforts apart.
        if (runs[i].isWork || isRecovery(runs[i], levels) || !isWork(joined.average, levels)) {
            ++i;
            continue;
        }
        // The index stays, so the longer run is tried against the next rest at once. Removing two
        // runs keeps the alternation.
        runs[i - 1] = joined;
        runs.erase(runs.begin() + ptrdiff_t(i), runs.begin() + ptrdiff_t(i) + 2);
    }
    return runs.size() < count;
}
} // namespace

std::vector<PKWorkInterval> buildIntervals(std::span<const double> values, std::span<const double> positions,
    double origin, std::span<const double> edges, const PKTrainingLevelCalculatorBase& levels)
{
    std::vector<Run> runs = findRuns(values, positions, origin, edges, levels);
    // Ends because every repeated round has removed at least two runs.
    while (joinAcrossShortRests(runs, levels)) { }

    std::vector<PKWorkInterval> intervals;
    double start = origin;
    for (const Run& run : runs) {
        if (run.isWork && run.duration > shortestInterval)
            intervals.push_back({ start, run.end, run.average });
        // Moves on past rests and short work too, or the next interval would start too early.
        start = run.end;
    }
    return intervals;
}
