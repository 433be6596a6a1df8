#pragma once

#include "core/fieldNumbers.h"
#include "core/PKApp.h"
#include "core/PKDecoder.h"
#include "core/PKWriter.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

// Ann, with workouts of her own.
struct AthleteTest : testing::Test {
    // An hour at one power, a row a second.
    PKWorkoutDocument* addRide(const PKDateTime& start, std::string& handle, double power = 250)
    {
        auto* workout = athlete->newWorkoutDocument(start);
        workout->setSportType(Sport::roadBike);
        constexpr uint32_t seconds = 3600;
        std::vector<double> time(seconds);
        std::iota(time.begin(), time.end(), 1);
        auto frame = std::make_unique<PKDataFrame>();
        frame->createVector(Channel::elapsedtime, seconds, seconds)->setValues(time);
        frame->createVector(Channel::power, seconds, seconds)->setValues(std::vector<double>(seconds, power));
        EXPECT_TRUE(workout->addDataFrame(std::move(frame)));
        workout->fastUpdateDocument();
        EXPECT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
        return workout;
    }
    void closeRide(const PKDateTime& start, double power = 250)
    {
        std::string handle;
        auto* workout = addRide(start, handle, power);
        workout->closeDocument(handle);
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
