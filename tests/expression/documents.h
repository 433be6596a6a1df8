/*
 * Gives expression tests a small world to run in: an athlete with two rides, a single ride, an
 * open home document and parsers for nested ranges. OpenHome and TestSubParsers change state of
 * the whole program in their constructors and take it back in their destructors, so a test keeps
 * them as locals for as long as it evaluates.
 */
#pragma once

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "expression/support.h"
#include "support/ExpressionDocuments.h"

// A season of 117 days, from its first ride to its last.
class SeasonAthlete : public ExpressionAthlete {
public:
    SeasonAthlete()
    {
        settings = { { "sftp", 250 }, { "thr", 160 }, { "mhr", 180 }, { "tpace", 4 }, { "weight", 70 } };
        workouts.resize(2);
        workouts[0].start = PKDateTime(2018, 1, 1, 10, 0, 0);
        workouts[1].start = PKDateTime(2018, 4, 27, 10, 0, 0);
        // 31 + 28 + 31 + 27 days make 117, with the first and the last day both counted.
        ranges["all"] = makeRange(firstWorkoutDate().dayNumber(), 117);
    }
};

// The last ride.
class SeasonWorkout : public ExpressionWorkout {
public:
    explicit SeasonWorkout(double length = 100)
    {
        start = PKDateTime(2018, 4, 27, 10, 0, 0);
        ranges["all"] = makeRange(0, length);
    }
};

// Stands for the open home document as long as it lives.
class OpenHome : public PKHomeDocumentBase {
public:
    OpenHome() { PKApp::current()->setHomeDocument(this, "test"); }
    // Leaves the app no pointer to a dead object. With two of these alive, the end of either would
    // take the home document away from both.
    ~OpenHome() override { PKApp::current()->setHomeDocument(nullptr, {}); }

    std::string importFolder() override { return {}; }
    std::string chartLibraryFolder(std::string_view) override { return {}; }
    void addKnownDevice(const PKDevice&) override { }
    std::string findAthleteByDevice(std::string_view, std::string_view, std::string_view) const override
    {
        return {};
    }
    size_t athleteCount() const override { return 2; }
    std::vector<std::string> athleteNames() const override { return { "Ann Smith", "Bo" }; }
    int weekStart() const override { return 1; }
    std::string anonymousId() const override { return {}; }
    void setRunRecordValue(std::string_view, std::string_view) override { }
    void setChartTags(std::string_view, std::string_view, const PKTagSet&) override { }
    bool loadDocument(PKReader&, std::string_view, std::string&) override { return false; }
    bool writeDocument(PKWriter&) override { return false; }
};

// Parsers inside athleterange and workoutrange know the same series, cut to their range.
class TestSubParsers {
public:
    explicit TestSubParsers(const SeriesParser& outer)
    {
        // Holds outer by reference and copies its series at the time of the call. So outer must
        // outlive this object, and series given to it later are known as well.
        const auto make = [&outer](PKThread* thread) {
            auto parser = std::make_unique<SeriesParser>(thread);
            parser->series = outer.series;
            return parser;
        };
        expressionHooks() = { make, make };
    }
    ~TestSubParsers() { expressionHooks() = {}; }
};
