#pragma once

#include "core/PKApp.h"
#include "core/PKHomeDocumentBase.h"
#include "core/PKRangeItemBase.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "expression/support.h"

// The smallest documents that expressions can be evaluated for: in memory, with fixed contents.

class TestRange : public PKRangeItemBase {
public:
    TestRange(double start, double length, std::string_view unitsKey)
        : _start(start)
        , _length(length)
        , _unitsKey(unitsKey)
    {
    }
    std::unique_ptr<PKRangeItemBase> clone() const override { return std::make_unique<TestRange>(*this); }
    double start() const override { return _start; }
    double length() const override { return _length; }
    double metricValue(std::string_view) const override { return missingValue; }
    std::string_view unitsKey() const override { return _unitsKey; }
    std::string sortKey() const override { return {}; }
    void setStart(double start) override { _start = start; }
    void setLength(double length) override { _length = length; }

private:
    double _start;
    double _length;
    std::string_view _unitsKey;
};

template <class Base> class InMemory : public Base {
public:
    bool loadDocument(PKReader&, std::string_view, std::string&) override { return false; }
    bool writeDocument(PKWriter&) override { return false; }
};

class TestWorkout : public InMemory<PKWorkoutDocumentBase> {
public:
    explicit TestWorkout(double length = 100)
        : _length(length)
    {
    }
    PKDateTime startDateTime() const override { return { 2018, 4, 27, 10, 0, 0 }; }
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override
    {
        return std::make_unique<TestRange>(start, length, "HHMMSS");
    }
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view id) const override
    {
        return id == "all" ? makeRange(0, _length) : nullptr;
    }

private:
    double _length;
};

class TestAthlete : public InMemory<PKAthleteDocumentBase> {
public:
    struct Workout : PKListedWorkout {
        PKDateTime start { 2018, 4, 27, 10, 0, 0 };
        PKDateTime startDateTime() const override { return start; }
        std::string sportType() const override { return "Road Bike"; }
        std::string relativePath() const override { return "2018/ride.zeq4"; }
        bool hasTag(std::string_view tag) const override { return tag.empty() || tag == "race"; }
    };

    std::string gender() const override { return "male"; }
    double datedValue(std::string_view variable, const PKDate&, bool) const override
    {
        const std::pair<std::string_view, double> values[]
            = { { "sftp", 250 }, { "thr", 160 }, { "mhr", 180 }, { "tpace", 4 }, { "weight", 70 } };
        for (const auto& [name, value] : values)
            if (name == variable)
                return value;
        return missingValue;
    }
    PKDate firstWorkoutDate() const override { return { 2018, 1, 1 }; }
    PKDate lastWorkoutDate() const override { return { 2018, 4, 27 }; }
    void visitWorkouts(
        const PKRangeItemBase*, const std::function<void(const PKListedWorkout&)>& visit) const override
    {
        visit(Workout());
    }
    uint64_t contentStamp() const override { return 1; }
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override
    {
        return std::make_unique<TestRange>(start, length, "DATE");
    }
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view id) const override
    {
        return id == "all" ? makeRange(firstWorkoutDate().dayNumber(), 117) : nullptr;
    }
};

// Stands for the open home document as long as it lives.
class TestHome : public InMemory<PKHomeDocumentBase> {
public:
    TestHome() { PKApp::current()->setHomeDocument(this, "test"); }
    ~TestHome() override { PKApp::current()->setHomeDocument(nullptr, {}); }

    void resetUnitsByVariable() override { }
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
};

// Parsers inside athleterange and workoutrange know the same series, cut to their range.
class TestSubParsers {
public:
    explicit TestSubParsers(const SeriesParser& outer)
    {
        const auto make = [&outer](PKThread* thread) {
            auto parser = std::make_unique<SeriesParser>(thread);
            parser->series = outer.series;
            return parser;
        };
        expressionHooks() = { make, make };
    }
    ~TestSubParsers() { expressionHooks() = {}; }
};
