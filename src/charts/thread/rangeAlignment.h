#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

class PKDocumentBase;
class PKRangeItemBase;
class PKUnits;
class PKVector;

// Moves ranges that share an axis to one start: the earliest of a workout's, the latest of an athlete's. Only
// time, distance and dates move, each in its own units; a power curve beside them stays where it is.
class RangeAlignment {
public:
    explicit RangeAlignment(const PKDocumentBase&);

    bool moves(const PKUnits& xUnits) const;
    void add(const PKUnits& xUnits, const PKRangeItemBase&, const PKVector& x);
    double offset(const PKUnits& xUnits, std::string_view rangeName) const; // 0 for what does not move

private:
    struct Days {
        std::string rangeName;
        double start, end;
    };
    // An athlete's ranges with many common days move as one: a day's fitness is the same in the last 30 days
    // and the last 90.
    using Season = std::vector<Days>;
    using Starts = std::map<std::string, double, std::less<>>; // by the range's name

    static bool holds(const Season&, std::string_view rangeName);
    void addDays(const Days&);
    double offsetOfSeason(const PKUnits& xUnits, std::string_view rangeName) const;

    std::string _documentKind;
    std::vector<Season> _seasons;
    std::map<std::string, Starts> _starts; // of a workout's ranges, by units key
};
