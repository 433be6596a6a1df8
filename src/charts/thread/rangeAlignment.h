#pragma once

#include <map>
#include <string>
#include <string_view>

class PKDocumentBase;
class PKRangeItemBase;
class PKUnits;
class PKVector;

// Moves ranges that share an axis to one start: the earliest of a workout's, the latest of an athlete's. Only
// time, distance and dates move, each in its own units; a power curve beside them stays where it is. An
// athlete's ranges of much the same days stay too: on each, the last 30 and the last 90 have one fitness.
class RangeAlignment {
public:
    explicit RangeAlignment(const PKDocumentBase&);

    bool moves(const PKUnits& xUnits) const; // unless the ranges are of the same days
    void add(const PKUnits& xUnits, const PKRangeItemBase&, const PKVector& x);
    double offset(const PKUnits& xUnits, std::string_view rangeName) const; // 0 for what does not move

private:
    using Starts = std::map<std::string, double, std::less<>>; // by the range's name

    void addDays(const PKRangeItemBase&);

    std::string _documentKind;
    std::map<std::string, std::pair<double, double>> _days; // an athlete's, from the first to behind the last
    bool _isOfSameDays = false;
    std::map<std::string, Starts> _starts; // by units key
};
