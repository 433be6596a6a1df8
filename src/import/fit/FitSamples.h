#pragma once

#include "core/samples/PKDataFrame.h"
#include "import/fit/codec/FitDecoder.h"
#include "import/formats/fillWorkout.h"

#include <memory>
#include <set>

// The gears and the position of the rider, which events change between the records.
struct FitRiderState {
    double frontGear = missingValue;
    double rearGear = missingValue;
    double position = missingValue; // 0 seated, 1 standing

    void update(const FitMessage&);
};

// The rows that the records of a FIT file become. First every kind of record is announced, then rows are
// appended and filled. The columns of a definition's fields are looked up once.
class FitSamples {
public:
    void announce(const FitDefinition&);
    void announce(const FitRiderState&);
    void setRightLegBalance() { _isRightLegBalance = true; }
    void createColumns(uint32_t expectedRows);

    bool isEmpty() const { return !_rows; }
    // Appends a row that holds its time only, or also the values of the row before, until it is filled.
    void appendRow(double elapsedTime, bool repeatsValues = false);
    void appendPause(double elapsedTime); // the row that ends one: time and distance only
    void leaveOutWay(double metres) { _leftOut += metres / 1000; } // metres that were counted in a pause
    void fillLastRow(const FitMessage& record, const FitRiderState&);
    void moveLastRow(double elapsedTime) { _columns.front().values.back() = elapsedTime; }

    std::unique_ptr<PKDataFrame> makeFrame();

private:
    struct Column {
        std::string name;
        bool isText = false;
        std::vector<double> values;
        std::vector<std::string> texts;
    };
    enum class Rule { Number, Text, Balance, CompressedSpeedDistance, Distance, Cadence, Speed };
    struct Target {
        const FitField* field = nullptr;
        Rule rule = Rule::Number;
        double (*convert)(double) = nullptr;
        Column* column = nullptr;
        Column* secondColumn = nullptr; // some fields hold a start and an end
    };

    Column* findColumn(std::string_view name);
    const std::vector<Target>& targetsOf(const FitDefinition&);
    double balanceOf(double stored) const;
    void storeCompressed(const FitMessage&, const Target&);
    double countDistance(double metres);

    std::map<std::string, bool, std::less<>> _fields; // by profile name: whether it holds texts
    std::map<std::string, bool, std::less<>> _developerFields;
    std::set<const FitDefinition*> _announced;
    bool _isRightLegBalance = false;

    std::deque<Column> _columns;
    std::map<std::string, Column*, std::less<>> _developerColumns; // by the name of the field
    std::map<const FitDefinition*, std::vector<Target>> _targets;
    Column* _elapsedDistance = nullptr;

    size_t _rows = 0;
    DistanceCounter _counter;
    double _leftOut = 0, _distance = 0;
    unsigned _lastSixteenths = 0; // of a metre; the count wraps
    uint64_t _allSixteenths = 0;
};
