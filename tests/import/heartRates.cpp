/*
 * Checks that heart rates told now and then are held over the rows up to the next one, and that
 * rates told nearly each second are left as they are. HeartHistory makes up a workout from a seed,
 * writes it as FIT, TCX and PWX in one pass and adds up the true times in a TimeInLevels. The test
 * loads the three texts, fills a second TimeInLevels from their rows and compares the two.
 */
#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include <array>
#include <numeric>
#include <random>

namespace {

// For how long a heart beat at which rate.
struct TimeInLevels {
    std::array<double, 5> seconds {}; // from 90 bpm on, in steps of 20
    double beats = 0;

    void add(double rate, double duration)
    {
        // The made-up rates run from 91 to 189, which gives the levels 0 to 4: 189 becomes 99 / 20
        // = 4.95, so 4. From 190 on at() throws.
        seconds.at(size_t((rate - 90) / 20)) += duration;
        // The duration is in seconds: 120 bpm for 10 s are 20 beats, and average() turns them back
        // into 20 * 60 / 10 = 120.
        beats += rate * duration / 60;
    }
    double average() const { return beats * 60 / std::accumulate(seconds.begin(), seconds.end(), 0.); }
};

// A made-up workout in one to four stretches, as three programs write it. The watch takes a sample each
// second, and tells the heart rate in each, or every 4 to 10 s and the higher ones less often. At times it
// does not feel the strap.
struct HeartHistory {
    explicit HeartHistory(unsigned seed);

    bool isEachSecond;
    int gaps = 0; // pauses and lost contacts, and both ends
    int told = 0; // heart rates
    TimeInLevels truth; // while the strap is felt
    std::string fit, tcx, pwx;
};

HeartHistory::HeartHistory(unsigned seed)
{
    constexpr int startTimer = 0, stopTimer = 4, swimming = 5, openWater = 18;
    std::mt19937 random(seed);
    // Both ends are included. Each call takes a number from the generator, so one call more or
    // less changes what follows for the same seed.
    const auto between
        = [&](int least, int most) { return least + int(random() % unsigned(most - least + 1)); };
    isEachSecond = between(0, 2) == 0;
    const bool isSwim = between(0, 3) == 0;

    FitRecording recording;
    std::string track, samples;
    int now = 0, ridden = 0;
    for (int stretches = between(1, 4); stretches > 0; --stretches, now += between(8, between(14, 900))) {
        recording.timer(now, startTimer);
        // The contact may be lost later than the stretch ends; then the strap is felt throughout
        // and no gap is added for it.
        const int end = now + between(300, 900), lost = now + between(0, 1500),
                  found = lost + between(30, 200);
        gaps += 1 + (lost < end);
        int nextTold = now + 1;
        // The first sample comes a second after the start and the last one at the end. The test
        // that ends the loop still counts up, so from 0 to 300 the samples are 1 to 300 and the
        // timer stops at 301.
        while (now++ < end) {
            // One wave takes about 500 s. It follows the seconds ridden rather than the clock, so
            // a pause does not move it on.
            const double rate = std::round(140 + 49 * std::sin((ridden++ + double(seed)) / 80));
            const bool isFelt = now < lost || now >= found;
            if (isFelt)
                truth.add(rate, 1);
            const bool isTold = isFelt && now >= nextTold && !(isEachSecond && between(0, 9) == 0);
            std::vector<FitStoredField> fields { { FitRecord::power, UInt16, 200 } };
            std::string inTrack, inSample;
            if (isTold) {
                ++told;
                // High rates are told less often, so a plain mean of the told ones would come out
                // too low. Only holding each until the next one brings the average near the truth.
                nextTold = now + (isEachSecond ? 1 : rate < 140 ? 4 : 10);
                fields.push_back({ FitRecord::heartRate, UInt8, rate });
                inTrack = formatString("<HeartRateBpm><Value>%g</Value></HeartRateBpm>", rate);
                inSample = formatString("<hr>%g</hr>", rate);
            }
            recording.record(now, fields);
            track += formatString("<Trackpoint><Time>2021-10-31T%02d:%02d:%02dZ</Time>%s<Extensions><TPX>"
                                  "<Watts>200</Watts></TPX></Extensions></Trackpoint>",
                now / 3600, now / 60 % 60, now % 60, inTrack);
            samples += formatString(
                "<sample><timeoffset>%d</timeoffset>%s<pwr>200</pwr></sample>", now - 1, inSample);
        }
        recording.timer(now, stopTimer);
    }
    recording.add(FitMessageNumber::session,
        { { FitSession::startTime, UInt32, recording.start },
            { FitSession::totalTimerTime, UInt32, ridden * 1000. },
            { FitSession::sport, Enum, isSwim ? swimming : 2. },
            { FitSession::subSport, Enum, isSwim ? openWater : 0. } });
    fit = recording.finish();
    tcx = "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Lap "
          "StartTime=\"2021-10-31T00:00:00Z\">"
          "<Track>"
        + track + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>";
    pwx = "<pwx><workout><time>2021-10-31T00:00:00</time>" + samples + "</workout></pwx>";
}

} // namespace

TEST(HeartRates, HoldUntilTheNextOneWhereFewAreTold)
{
    for (unsigned seed = 0; seed < 30; ++seed) {
        const HeartHistory history(seed);
        for (const auto& [type, bytes] :
            { std::pair("fit", history.fit), { "tcx", history.tcx }, { "pwx", history.pwx } }) {
            const LoadedWorkout ride(bytes, type);
            const auto times = ride.channel(Channel::elapsedtime), rates = ride.channel(Channel::heartrate);
            const auto power = ride.channel(Channel::power);
            TimeInLevels measured;
            // Starting below zero, this ends as the number of rows that got a rate without being
            // told one.
            int filled = -history.told;
            for (size_t row = 0; row < rates.size(); ++row)
                if (!isMissingValue(rates[row])) {
                    ++filled;
                    EXPECT_FALSE(isMissingValue(power[row])) << "the row is a pause";
                    // A row stands for the time since the row before it, and the first one for the
                    // time since 0.
                    measured.add(rates[row], times[row] - (row ? times[row - 1] : 0));
                }
            const std::string what = formatString("%s with the seed %u", type, seed);
            if (history.isEachSecond) {
                EXPECT_EQ(filled, 0) << what;
                continue;
            }
            EXPECT_NEAR(measured.average(), history.truth.average(), 3) << what;
            // Each gap may shift 20 s per level: two stretches with one lost contact make three
            // gaps, so 60 s.
            for (size_t level = 0; level < measured.seconds.size(); ++level)
                EXPECT_NEAR(measured.seconds[level], history.truth.seconds[level], 20 * history.gaps)
                    << what << ", level " << level;
        }
    }
}
