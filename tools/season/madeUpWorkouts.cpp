/*
 * Simulates an athlete from a list of laps and hands the samples to a workout document.
 * recordSeconds walks through the laps and keeps the time, while the lambda of a sport turns the
 * effort into the values of that second; a swim builds its rows itself, one for each length.
 * Recording collects a column per channel, and handTo passes them on after the last lap.
 * Randomness comes from one Chance per workout, so the order of the draws shapes the samples: one
 * draw more or less changes those that follow.
 */
#include "season/madeUpWorkouts.h"

#include "core/text/formatString.h"
#include "core/units/conversions.h"
#include "import/formats/fillWorkout.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <numbers>
#include <random>

namespace {

constexpr double fullCircle = 2 * std::numbers::pi;

// Draws the same numbers with every make of the standard library, whose distributions differ; its generator
// does not.
class Chance {
public:
    explicit Chance(unsigned seed)
        : _generator(seed)
    {
    }
    // Spreads evenly from -reach to +reach: a draw of 0 gives -reach, the generator's highest
    // gives +reach.
    double around(double reach) { return (double(_generator()) / std::mt19937::max() * 2 - 1) * reach; }

private:
    std::mt19937 _generator;
};

// Moves a value towards its goal, for one second.
double follow(double& value, double goal, double secondsOfLag)
{
    // Closes one part in secondsOfLag of the gap: from 100 towards 170 with a lag of 35, the next
    // value is 102. With a random goal every second, the value wanders slowly instead of jumping,
    // which is how surge and legs are made.
    return value += (goal - value) / secondsOfLag;
}

// Keeps the rate from one second to the next, so it needs one object per workout and one call a
// second.
class Heart {
public:
    double beat(double effort, unsigned second, Chance& chance)
    {
        // An effort of 1 aims at 165, and at 167.5 after an hour, as the heart drifts upwards. An
        // effort of 1.5 would aim at 211 and is held at 186.
        constexpr double resting = 72, atThreshold = 165, highest = 186, driftPerHour = 2.5;
        const double goal = resting + (atThreshold - resting) * effort + driftPerHour * second / 3600;
        // The noise looks large, but the lag divides it by 35: one draw moves the rate by less
        // than half a beat.
        return follow(_rate, std::min(goal, highest) + chance.around(16), 35);
    }

private:
    double _rate = 88;
};

// Long hills with short ones on them.
class Hills {
public:
    // Makes three draws, in the order in which the members are declared. Another order of members
    // would give other hills for the same seed.
    Hills(double height, double metresPerHill, Chance& chance)
        : _height(height * (1 + chance.around(0.3)))
        , _metresPerHill(metresPerHill * (1 + chance.around(0.3)))
        , _phase(chance.around(fullCircle))
    {
    }
    double elevation(double metres) const
    {
        // makeUpRide subtracts the same 420 to find how much colder it is up there; change both
        // together.
        constexpr double valley = 420;
        // The main hill rises by twice the height, since 1 - cos runs from 0 to 2: a height of 70
        // with 21 km per hill climbs 140 m over 10.5 km. The sines with uneven factors put shorter
        // hills on it, so no two climbs look alike.
        const double turn = fullCircle * metres / _metresPerHill;
        return valley
            + _height
            * (1 - std::cos(turn) + 0.3 * std::sin(2.7 * turn + _phase) + 0.05 * std::sin(9.1 * turn));
    }
    // The rise over the next metre, as a ratio: 0.05 is a climb of 5%.
    double grade(double metres) const { return elevation(metres + 1) - elevation(metres); }

private:
    double _height;
    double _metresPerHill;
    double _phase;
};

// Holds a workout as columns. Row n of every channel belongs to the same moment, so whoever adds
// to one channel has to add to all of them in each step.
class Recording {
public:
    void add(std::string_view channel, double value) { _channels[channel].push_back(value); }

    // A winding loop as long as the distance that was covered.
    void addTrack(Chance& chance)
    {
        constexpr double homeLatitude = 47.95, homeLongitude = 11.45, kilometresPerDegree = 111.2;
        // Needs the distance channel complete, with a total above zero, since the total is a
        // divisor below.
        const std::vector<double> distances = _channels[Channel::elapseddistance];
        // The radius of a circle with that length, made smaller by 1.3 because the bends lengthen
        // the way, and turned into degrees. 40 km give 0.044 degrees, about 4.9 km.
        const double degrees = distances.back() / fullCircle / 1.3 / kilometresPerDegree;
        const double bearing = chance.around(fullCircle), bends = chance.around(fullCircle);
        for (const double distance : distances) {
            // Share of the distance covered, as an angle, so that points lie closer together where
            // the athlete was slow. The bends below repeat a whole number of times in a full
            // circle, which closes the loop.
            const double turn = fullCircle * distance / distances.back();
            const double radius = 1 + 0.2 * std::sin(3 * turn) + 0.07 * std::sin(8 * turn + bends)
                + 0.02 * std::sin(23 * turn);
            // Taking off sin(bearing) moves the circle so that the track starts and ends near
            // home, instead of running around it.
            add(Channel::latitude,
                homeLatitude + degrees * (radius * std::sin(turn + bearing) - std::sin(bearing)));
            // A degree of longitude is shorter than one of latitude by the cosine of the latitude,
            // here 0.67; without the division the loop would be squeezed from east to west.
            add(Channel::longitude,
                homeLongitude
                    + degrees * (radius * std::cos(turn + bearing) - std::cos(bearing))
                        / std::cos(homeLatitude * fullCircle / 360));
        }
    }

    // Takes the time of the latest sample as the lap's end, so it has to follow the lap's last
    // sample.
    void endLap() { _lapEnds.push_back(_channels[Channel::elapsedtime].back()); }

    void handTo(PKWorkoutDocument& workout, std::string_view sport) const
    {
        auto frame = std::make_unique<PKDataFrame>();
        for (const auto& [channel, values] : _channels) {
            PKVector& vector
                = *frame->createVector(channel, uint32_t(values.size()), uint32_t(values.size()));
            // Time and distance are running totals whose first row already lies one step in, at
            // second 1 for a ride. The 0 set as their previous value gives that row something to
            // be measured from.
            vector.setValues(values);
            if (channel == Channel::elapsedtime || channel == Channel::elapseddistance)
                vector.setPreviousValue(0);
        }
        workout.setSportType(sport);
        addRecording(workout, std::move(frame));
        double start = 0;
        unsigned number = 0;
        // Turns ends into starts and lengths: ends at 900 and 1500 make a second lap that starts
        // at 900 and lasts 600 s. The last end is the length of the whole workout.
        for (const double end : _lapEnds) {
            addLap(workout, formatString("Lap %u", ++number), start, end - start, _lapEnds.back());
            start = end;
        }
    }

private:
    // The keys are views, so the channel names have to outlive the recording.
    std::map<std::string_view, std::vector<double>> _channels;
    std::vector<double> _lapEnds;
};

// Calls sample(second, effort) for every second of the laps.
template <class Sample> void recordSeconds(Recording& recording, const MadeUpLaps& laps, Sample sample)
{
    // Counts through the whole workout and not from lap to lap. The first sample is at second 1,
    // so a first lap of 900 s ends exactly at 900.
    unsigned second = 0;
    for (const MadeUpLap& lap : laps) {
        // An effort of 1.2 starts at 1.23 and fades to about 1.17, so its mean stays as planned. A
        // sprint of 3.3 reaches the limit of 0.45 and starts 22.5% higher. Efforts up to 1 stay
        // even.
        for (unsigned i = 0; i < lap.seconds; ++i) {
            // Nobody can keep a hard effort even: it starts above its mean and fades.
            const double fade = std::clamp((lap.effort - 1) / 4, 0., 0.45) * (0.5 - double(i) / lap.seconds);
            // Time is written here, so a sample function adds every channel but that one.
            recording.add(Channel::elapsedtime, ++second);
            sample(second, lap.effort * (1 + fade));
        }
        recording.endLap();
    }
}

double speedOneSecondLater(double metresPerSecond, double watts, double grade)
{
    constexpr double mass = 78, gravity = 9.81, rolling = 0.005, drag = 0.2;
    constexpr double slowest = 2.5, fastest = 17; // m/s
    // The push of the legs less weight, rolling and air. 250 W at 10 m/s on the flat give 25 - 3.8
    // - 20 = 1.2 N, which makes 78 kg faster by 0.015 m/s in a second.
    const double force = watts / metresPerSecond - mass * gravity * (grade + rolling)
        - drag * metresPerSecond * metresPerSecond;
    // The lower limit also keeps the next call from dividing by a speed of zero, as each result is
    // the next call's input.
    return std::clamp(metresPerSecond + force / mass, slowest, fastest);
}

} // namespace

void makeUpRide(PKWorkoutDocument& workout, const MadeUpLaps& laps, double thresholdWatts, unsigned seed)
{
    Chance chance(seed);
    const Hills hills(70, 21000, chance);
    const double air = 17 + chance.around(6);
    Heart heart;
    Recording recording;
    // The speed has to start above zero, because speedOneSecondLater divides by it.
    double metresPerSecond = 3, metres = 0, surge = 0, legs = 0;
    bool isCoasting = false;
    recordSeconds(recording, laps, [&](unsigned second, double effort) {
        const double grade = hills.grade(metres);
        // Who rides by feel pushes uphill and freewheels down.
        const bool isByFeel = effort < 0.85;
        follow(surge, chance.around(isByFeel ? 1.1 : 0.35), 25);
        // Two limits keep the rider from flickering between pedalling and coasting: coasting
        // starts below -3.8% and goes on until the slope is back at -3%. Hard laps have no
        // coasting, however steep the descent.
        isCoasting = isByFeel && grade + surge / 20 < (isCoasting ? -0.03 : -0.038);
        // By feel, a climb of 4% adds a fifth to the effort. The new effort feeds speed, power,
        // cadence and heart alike, so that they agree.
        effort = isCoasting ? 0 : effort * (1 + surge + (isByFeel ? 5 * grade : 0) + chance.around(0.04));
        metresPerSecond = speedOneSecondLater(metresPerSecond, effort * thresholdWatts, grade);
        metres += metresPerSecond;
        follow(legs, chance.around(30), 20);
        recording.add(Channel::power, effort * thresholdWatts);
        // The limit of 3 keeps the cadence of sprints within reason: about 118 on the flat,
        // against 92 at threshold. A climb of 4% takes off 10.
        recording.add(Channel::cadence, isCoasting ? 0 : 79 + 13 * std::min(effort, 3.) - 260 * grade + legs);
        recording.add(Channel::heartrate, heart.beat(effort, second, chance));
        recording.add(Channel::speed, kilometresPerHour(metresPerSecond));
        recording.add(Channel::elapseddistance, metres / 1000);
        recording.add(Channel::elevation, hills.elevation(metres));
        // Warms by 1.5 degrees an hour and cools by one for every 90 m above the valley.
        recording.add(Channel::temperature, air + second / 2400. - (hills.elevation(metres) - 420) / 90);
    });
    // Comes after the last lap, as it needs the whole distance, and before the recording is handed
    // over.
    recording.addTrack(chance);
    recording.handTo(workout, Sport::roadBike);
}

void makeUpRun(
    PKWorkoutDocument& workout, const MadeUpLaps& laps, double thresholdMinutesPerKilometre, unsigned seed)
{
    Chance chance(seed);
    const Hills hills(14, 4500, chance);
    // From minutes per kilometre to metres per second: 4.45 min/km are 3.75 m/s.
    const double thresholdMetresPerSecond = 1000 / (thresholdMinutesPerKilometre * 60);
    const double air = 14 + chance.around(6);
    Heart heart;
    Recording recording;
    double metresPerSecond = 2.4, metres = 0, surge = 0;
    recordSeconds(recording, laps, [&](unsigned second, double effort) {
        follow(surge, chance.around(0.25), 25);
        // The runner takes some seconds to reach a new pace, and the speed just reached is also
        // the distance of this second. A climb of 5% slows her by a tenth.
        metres += follow(
            metresPerSecond, thresholdMetresPerSecond * effort * (1 + surge - 2 * hills.grade(metres)), 4);
        recording.add(Channel::speed, kilometresPerHour(metresPerSecond));
        // The effort is squared, so easy running costs clearly less: 0.8 counts as 0.64 for the
        // heart.
        recording.add(Channel::heartrate, heart.beat(effort * effort + surge, second, chance));
        // Steps of one leg, about 87 a minute at 3.75 m/s; the charts double them. With speed the
        // cadence rises, while ground contact and bounce go down.
        recording.add(Channel::cadence, 70 + 4.5 * metresPerSecond + chance.around(0.8));
        recording.add(Channel::stancetime, 0.36 - 0.032 * metresPerSecond + chance.around(0.005));
        recording.add(Channel::verticaloscillation, 0.102 - 0.004 * metresPerSecond + chance.around(0.003));
        recording.add(Channel::elapseddistance, metres / 1000);
        recording.add(Channel::elevation, hills.elevation(metres));
        recording.add(Channel::temperature, air + second / 2400.);
    });
    recording.addTrack(chance);
    recording.handTo(workout, Sport::run);
}

void makeUpSwim(
    PKWorkoutDocument& workout, const MadeUpLaps& laps, double thresholdMinutesPer100Metres, unsigned seed)
{
    constexpr double poolMetres = 25, restSeconds = 20;
    Chance chance(seed);
    Recording recording;
    double time = 0, metres = 0;
    // Adds one row and moves time and distance on, so both stand for the end of the row. The
    // seconds have to be above zero, as speed and cadence divide by them.
    const auto addRow = [&](double seconds, double swumMetres, double strokes) {
        recording.add(Channel::elapsedtime, time += seconds);
        recording.add(Channel::elapseddistance, (metres += swumMetres) / 1000);
        recording.add(Channel::speed, kilometresPerHour(swumMetres / seconds));
        recording.add(Channel::strokecount, strokes);
        recording.add(Channel::cadence, strokes / seconds * 60);
    };
    for (const MadeUpLap& lap : laps) {
        // At 1.75 min per 100 m and an effort of 1.04, a length takes 25.2 s. A lap of 200 s then
        // has 4 pairs of lengths, 200 m; laps last only about as long as asked, and have at least
        // two lengths.
        const double lengthSeconds = thresholdMinutesPer100Metres * 60 * poolMetres / 100 / lap.effort;
        // Every lap ends at the wall where it began.
        const long lengths = 2 * std::max(1L, std::lround(lap.seconds / lengthSeconds / 2));
        for (long i = 0; i < lengths; ++i)
            addRow(roundToThousandths(lengthSeconds * (1 + chance.around(0.012))), poolMetres,
                std::round(4 + 7 * lap.effort + chance.around(1)));
        // The rest is added before the lap ends and so belongs to it. It covers no distance and
        // has no strokes, so its speed and cadence are 0.
        addRow(restSeconds, 0, 0);
        recording.endLap();
    }
    recording.handTo(workout, Sport::swim);
}

void makeUpStrengthSession(PKWorkoutDocument& workout, const MadeUpLaps& laps, unsigned seed)
{
    constexpr unsigned setSeconds = 50, secondsFromSetToSet = 150;
    Chance chance(seed);
    Heart heart;
    Recording recording;
    recordSeconds(recording, laps, [&](unsigned second, double effort) {
        // Lifts for 50 s of every 150 s. At an effort of 0.7 the heart is drawn towards 137 in a
        // set and 94 between sets, and its lag rounds the steps into waves.
        const bool isLifting = second % secondsFromSetToSet < setSeconds;
        recording.add(Channel::heartrate, heart.beat(isLifting ? effort : effort / 3, second, chance));
    });
    recording.handTo(workout, Sport::strength);
}
