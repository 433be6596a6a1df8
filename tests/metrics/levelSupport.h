/*
 * Supplies an athlete and a workout for tests of code that derives training levels. The athlete
 * installs a hook that makes parsers, and these answer with the power curve of her model, whatever
 * expression they are asked for. What was asked is recorded in the athlete, so a test can inspect
 * it afterwards. The workout hangs itself under the athlete as a child document and needs her
 * alive until it is gone.
 */
#pragma once

#include "core/app/PKApp.h"
#include "expression/support.h"
#include "metrics/PKPowerDuration.h"
#include "support/ExpressionDocuments.h"

// An athlete whose settings are known and whose best efforts, over any months, are those of one model.
class LeveledAthlete : public ExpressionAthlete {
public:
    LeveledAthlete()
    {
        settings = { { "sftp", 250 }, { "thr", 160 }, { "mhr", 180 }, { "tpace", 4 } };
        model.frc = 18746;
        model.tau1 = 16;
        model.ftp = 245;
        model.tau2 = 25;
        model.dmax = 2571;
        model.s = -28.63;
        // The hook keeps a pointer to this object, and the destructor resets all hooks. Have one
        // such athlete at a time, and do not copy or move her, or the hook would point to the
        // wrong one or be gone.
        expressionHooks().makeAthleteParser = [this](PKThread*) { return std::make_unique<Parser>(*this); };
    }
    ~LeveledAthlete() override { expressionHooks() = {}; }

    const PKUnits& unitsForVariable(std::string_view variable) const override
    {
        return PKApp::current()->allUnits().defaultUnitsByVariable(isMetric).unitsForVariable(variable);
    }
    uint64_t levelsStamp(const PKDate&) const override { return stamp; }

    bool isMetric = true;
    // A test that changes the model or the longest effort also changes this number, which
    // levelsStamp reports for each date.
    uint64_t stamp = 1;
    PKPowerDuration model;
    // In seconds. It sets the length of the curve, and a small value stands for an athlete without
    // long efforts.
    int longestEffort = 7200;
    std::vector<std::string> evaluations; // text, first day and length of each

private:
    class Parser : public PKExpressionParser {
    public:
        explicit Parser(LeveledAthlete& athlete)
            : PKExpressionParser("date")
            , _athlete(athlete)
        {
        }
        // The text and the document have no influence on the result. The range is dereferenced, so
        // it must not be null.
        Value evaluate(std::string_view text, PKDocumentBase*, const PKRangeItemBase* range,
            const std::vector<std::string>& sports) override
        {
            // The fourth part of each entry is the number of sports.
            _athlete.evaluations.push_back(
                formatStringLocale("%s %.0f %.0f %u", text, range->start(), range->length(), sports.size()));
            std::vector<double> seconds;
            std::vector<double> powers;
            // One point for each whole second, starting at 1.
            for (int second = 1; second <= _athlete.longestEffort; ++second) {
                seconds.push_back(second);
                powers.push_back(_athlete.model.modelPower(second));
            }
            Value curve = makeValue(PKVector(std::move(powers)), UnitsKey::watts);
            curve->addVector("x", PKVector(std::move(seconds)));
            // This unit for the positions goes with a curve of best efforts, as opposed to a
            // recording over time.
            curve->addVector("unitsx", unitsVector(UnitsKey::hmsshort));
            return curve;
        }

    private:
        // The parser refers to the athlete and must not be used after her end.
        LeveledAthlete& _athlete;
    };
};

// Her workout of 27 April 2018.
class LeveledWorkout : public ExpressionWorkout {
public:
    explicit LeveledWorkout(PKDocumentBase& athlete)
    {
        start = PKDateTime(2018, 4, 27, 10, 30, 0);
        athlete.addChildDocument(*this);
    }
    // The parent must still exist at this point, so declare the athlete before the workout.
    ~LeveledWorkout() override { parentDocument()->removeChildDocument(*this); }
};
