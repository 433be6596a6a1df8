/*
 * Works out one channel of a workout from others, on request by name. deriveChannel looks the name
 * up in a table of formulas, which computeFormula applies row by row, and otherwise tries a few
 * channels that need neighbouring rows or a plain copy. Whichever branch matches sets both the
 * frame that supplies the rows and the values, and the common end pairs these with that frame's
 * elapsed time. The result is empty when the name is unknown or a needed frame is not there.
 */
#include "workout/derivedChannels.h"

#include "core/channelTables.h"
#include "core/keys.h"
#include "core/samples/deltasOf.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/hiddenChannels.h"
#include "workout/rows.h"

#include <algorithm>
#include <functional>
#include <numbers>

namespace {

constexpr double gravity = 9.80665; // m/s²
constexpr double pi = std::numbers::pi;

// What a formula reads of one row, and of the rider.
struct Row {
    // The formulas take cadence per minute, speed in km/h and stance time in seconds.
    double power, balance, cadence, speed; // balance: the right leg's share
    double effectivenessLeft, effectivenessRight, smoothnessLeft, smoothnessRight;
    double stanceTime;
    double gradedSpeed;
    double crankMetres, weight, height;

    // Turns per minute times the circle of the pedal: 90 with cranks of 0.17 m give about 1.6 m/s.
    double pedalMetresPerSecond() const { return cadence * 2 * pi / 60 * crankMetres; }
    // With 200 W and a balance of 0.52, the left leg has 96 W and the right 104 W.
    double left() const { return power * (1 - balance); }
    double right() const { return power * balance; }
    // The greatest force on the runner's leg, taken for a spring, in N.
    double peakForce() const
    {
        // Cadence counts one leg, so a step lasts half of 60 / cadence. At 90 that is 0.333 s, and
        // a stance of 0.25 s leaves 0.083 s in the air. A runner of 70 kg then gets a peak force
        // of about 1438 N.
        const double flightTime = 30 / cadence - stanceTime;
        return weight * gravity * pi / 2 * (flightTime / stanceTime + 1);
    }
    double legStiffness() const // kN/m
    {
        // The leg is estimated from the body height: 0.954 m for 1.80 m.
        const double legMetres = 0.53 * height;
        // Half the way covered during the stance, in metres, hence the division by 3.6: 12 km/h
        // and 0.25 s give 0.417 m. It must not exceed the leg length, or the root below has no
        // real value.
        const double halfStepMetres = speed / 3.6 * stanceTime / 2;
        const double squareTime = stanceTime * stanceTime;
        // Adds how far the hip sinks because the leg stands at an angle to how far the body sinks
        // under the force. In the example these are 0.096 m and 0.053 m, and 1.438 kN over their
        // sum makes about 9.6 kN/m.
        const double metresCompressed = legMetres
            - std::sqrt(legMetres * legMetres - halfStepMetres * halfStepMetres)
            + peakForce() * squareTime / (weight * pi * pi) - gravity * squareTime / 8;
        return peakForce() / 1000 / metresCompressed;
    }
};

// Ties a channel to the field of Row that takes its value, so that computeFormula can fill a row
// without knowing the formula.
struct Source {
    std::string_view channel;
    double Row::*value;
};
constexpr Source power { Channel::power, &Row::power };
constexpr Source cadence { Channel::cadence, &Row::cadence };
constexpr Source speed { Channel::speed, &Row::speed };
constexpr Source effectivenessLeft { Channel::effectivenessleft, &Row::effectivenessLeft };
constexpr Source effectivenessRight { Channel::effectivenessright, &Row::effectivenessRight };
constexpr Source smoothnessLeft { Channel::smoothnessleft, &Row::smoothnessLeft };
constexpr Source smoothnessRight { Channel::smoothnessright, &Row::smoothnessRight };
constexpr Source stanceTime { Channel::stancetime, &Row::stanceTime };
constexpr Source gradedSpeed { Channel::rollingGradedPace, &Row::gradedSpeed };

// How a channel follows from others. It has the rows of the first, and a value where all have one.
struct Formula {
    // The first source decides the rows, so the order matters. A formula may read only the fields
    // of its listed sources, besides balance, crank length, weight and height, which
    // computeFormula fills in anyway; the others stay zero.
    std::string_view channel;
    std::vector<Source> sources;
    double (*compute)(const Row&);
};
// Dividing by effectiveness gives the gross power of a leg, and the gpa channels keep just the
// excess: 100 W at 0.8 are 125 W gross and 25 W excess. Watts divided by the pedal's metres per
// second are newtons.
const Formula formulas[] = {
    { Channel::cpv, { cadence }, [](const Row& row) { return row.pedalMetresPerSecond() * 3.6; } },
    { Channel::aepf, { power, cadence },
        [](const Row& row) { return row.power / row.pedalMetresPerSecond(); } },
    { Channel::gprleft, { power, effectivenessLeft },
        [](const Row& row) { return row.left() / row.effectivenessLeft; } },
    { Channel::gprright, { power, effectivenessRight },
        [](const Row& row) { return row.right() / row.effectivenessRight; } },
    { Channel::gpaleft, { power, effectivenessLeft },
        [](const Row& row) { return row.left() / row.effectivenessLeft - row.left(); } },
    { Channel::gparight, { power, effectivenessRight },
        [](const Row& row) { return row.right() / row.effectivenessRight - row.right(); } },
    { Channel::mepfleft, { power, smoothnessLeft, cadence },
        [](const Row& row) { return row.left() / row.smoothnessLeft / row.pedalMetresPerSecond(); } },
    { Channel::mepfright, { power, smoothnessRight, cadence },
        [](const Row& row) { return row.right() / row.smoothnessRight / row.pedalMetresPerSecond(); } },
    { Channel::kileft, { smoothnessLeft }, [](const Row& row) { return 1 / row.smoothnessLeft; } },
    { Channel::kiright, { smoothnessRight }, [](const Row& row) { return 1 / row.smoothnessRight; } },
    { Channel::rngp, { gradedSpeed }, [](const Row& row) { return 60 / row.gradedSpeed; } },
    { Channel::fmax, { stanceTime, cadence }, [](const Row& row) { return row.peakForce(); } },
    { Channel::kleg, { stanceTime, cadence, speed }, [](const Row& row) { return row.legStiffness(); } },
};

std::vector<double> computeFormula(const Formula& formula, const PKDataFrameList& frames,
    const PKDataFrame& rows, const PKWorkoutFields& workout, const PKAthleteValues& athlete)
{
    std::vector<std::vector<double>> values;
    // The frame must have elapsed time, which findRows in deriveChannel has checked. The count
    // then shrinks to the shortest source, so that the loop stays within every vector.
    size_t count = rows.findVector(Channel::elapsedtime)->count();
    for (const Source& source : formula.sources)
        count = std::min(count, values.emplace_back(valuesAtRows(frames, rows, source.channel)).size());
    auto balance = valuesAtRows(frames, rows, Channel::balance);
    balance.resize(count, missingValue);

    std::vector<double> result(count, missingValue);
    Row row {};
    row.crankMetres = workout.crankLength;
    row.weight = athlete.weight;
    row.height = athlete.height;
    for (size_t i = 0; i < count; ++i) {
        bool isComplete = true;
        for (size_t source = 0; source < values.size(); ++source) {
            row.*formula.sources[source].value = values[source][i];
            isComplete &= !isMissingValue(values[source][i]);
        }
        // Balance is no required source: without it both legs get half the power, and the row
        // still counts as complete.
        row.balance = isMissingValue(balance[i]) ? 0.5 : balance[i];
        if (isComplete)
            result[i] = formula.compute(row);
    }
    return result;
}

// The power that the same effort gives at sea level, as means of 30 s to the fourth power, like "_rapower4".
std::vector<double> correctedPower(const PKDataFrameList& frames, const PKDataFrame& rows)
{
    auto values = valuesAtRows(frames, rows, Channel::power);
    auto heights = valuesAtRows(frames, rows, Channel::smoothedElevation);
    heights.resize(values.size(), missingValue);
    for (size_t row = 0; row < values.size(); ++row) {
        // A row without a height is treated as sea level, where the factor is 100 / 99.9. At 2 km
        // the divisor falls to 91.62, and 200 W become about 218 W.
        const double kilometres = isMissingValue(heights[row]) ? 0 : heights[row] / 1000;
        if (!isMissingValue(values[row]))
            values[row] *= 100 / (99.9 - 1.9 * kilometres - 1.12 * kilometres * kilometres);
    }
    return fourthPower(trailingMean(rows, values));
}

} // namespace

std::optional<PKDataFrame> deriveChannel(const PKWorkoutDocument& workout, std::string_view name)
{
    // Has to stay alive to the end of the function, since rows points to one of its frames.
    const PKDataFrameList frames = withSpeed(*workout.frames(), sportGroup(workout.sportType()));
    const PKDataFrame* rows = nullptr;
    std::vector<double> values;
    // Sets rows as well as returning it. A frame without elapsed time counts as not found, because
    // the steps after it use that vector unchecked.
    const auto findRows = [&](std::string_view channel) {
        rows = frames.findFrameWithChannel(channel);
        if (rows && !rows->findVector(Channel::elapsedtime))
            rows = nullptr;
        return rows;
    };

    const auto* formula = std::ranges::find(formulas, name, &Formula::channel);
    if (formula != std::end(formulas)) {
        if (findRows(formula->sources.front().channel))
            values
                = computeFormula(*formula, frames, *rows, workout.fields(), workout.currentAthleteValues());
    } else if (name == Channel::deltatime || name == Channel::deltadistance) {
        const auto source = name == Channel::deltatime ? Channel::elapsedtime : Channel::elapseddistance;
        if (findRows(source))
            values = deltasOf(*rows->findVector(source));
    } else if (name == Channel::speed) {
        if (findRows(name))
            values = rows->findVector(name)->values();
    } else if (name == Channel::ecpower) {
        if (findRows(Channel::power))
            values = correctedPower(frames, *rows);
    } else if (name == Channel::rgrade) {
        if (findRows(Channel::smoothedElevation))
            values = trailingGrade(frames, *rows);
    }
    // Also covers a frame without rows. This has to come before the next step, as rows may still
    // be null here.
    if (values.empty())
        return {};
    const PKVector& time = *rows->findVector(Channel::elapsedtime);
    PKDataFrame result;
    result.addVector(Channel::elapsedtime, time);
    // A formula can yield fewer values than there are times; the rest is filled up as missing so
    // that both vectors have the same length.
    values.resize(time.count(), missingValue);
    result.addVector(name, PKVector(std::move(values)));
    return result;
}
