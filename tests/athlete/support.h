#pragma once

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "metrics/PKPowerDuration.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

// All that a rider with a threshold of 245 W can give within two hours, the hardest first: the best stretch
// of every length begins at the start.
inline std::vector<double> everythingOfARider(double scale = 1)
{
    PKPowerDuration rider;
    rider.frc = 18746;
    rider.tau1 = 16;
    rider.ftp = 245;
    rider.tau2 = 25;
    rider.dmax = 2571;
    rider.s = -28.63;
    std::vector<double> powers;
    double work = 0;
    for (int seconds = 1; seconds <= 7200; ++seconds) {
        powers.push_back(std::round(seconds * rider.modelPower(seconds) * scale - work));
        work += powers.back();
    }
    return powers;
}

// Ann, with workouts of her own.
struct AthleteTest : testing::Test {
    // A power for each second.
    PKWorkoutDocument* addRide(
        const PKDateTime& start, std::string& handle, const std::vector<double>& powers)
    {
        auto* workout = athlete->newWorkoutDocument(start);
        workout->setSportType(Sport::roadBike);
        const auto seconds = uint32_t(powers.size());
        std::vector<double> time(seconds);
        std::iota(time.begin(), time.end(), 1);
        auto frame = std::make_unique<PKDataFrame>();
        frame->createVector(Channel::elapsedtime, seconds, seconds)->setValues(time);
        frame->createVector(Channel::power, seconds, seconds)->setValues(powers);
        EXPECT_TRUE(workout->addDataFrame(std::move(frame)));
        workout->fastUpdateDocument();
        EXPECT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
        return workout;
    }
    // An hour at one power.
    PKWorkoutDocument* addRide(const PKDateTime& start, std::string& handle, double power = 250)
    {
        return addRide(start, handle, std::vector<double>(3600, power));
    }
    void closeRide(const PKDateTime& start, const std::vector<double>& powers)
    {
        std::string handle;
        addRide(start, handle, powers)->closeDocument(handle);
    }
    void closeRide(const PKDateTime& start, double power = 250)
    {
        closeRide(start, std::vector<double>(3600, power));
    }

    // The caches of expressions stay open with her and count for nobody.
    size_t users() const
    {
        return size_t(std::ranges::count_if(
            athlete->handles(), [](const auto& open) { return open.second.file != "expressionCaches"; }));
    }
    // No update and no save runs any more; only the test has the athlete open.
    bool isQuiet() const
    {
        PKSharedLock lock("test", PKApp::current()->documentMutex());
        return users() == 1 && !athlete->isModified();
    }

    TestLibrary library;
    PKAthleteDocument* athlete = library.addAthlete("Ann", "");
};
