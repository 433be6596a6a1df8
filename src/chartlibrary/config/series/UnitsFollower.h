#pragma once

#include "charts/definitions/seriesUnits.h"

#include <map>
#include <optional>

class PKDataSeriesConfig;
class PKDocumentBase;
class PKGraphConfig;

// Gives the series of a chart the units of each new expression. Units that came with an expression go with
// it. What the user has chosen instead stays until an expression brings units of another kind than those:
//
//     np (W)          then if              no units
//     np, as "bpm"    then if              bpm
//     np, as "bpm"    then tss             TSS
//
// A plain number has no units of its own, and one value, or a formula of x, no x axis. Unless the user has
// chosen some, they have those that all others share, and change with them:
//
//     250             beside power         W, and the x axis of power, whichever of them came first
//     250             in "Activity"        the units that it had: the others differ
//     250             in a table           no units: a column stands for itself
//     max(heartrate)  in a table           the x axis of the column beside it, to stay in its table
//
// A chart's file does not tell who chose the units. They are the user's where its expression, or the others,
// would give it different ones. While an expression answers none, as a mistyped one does, this remembers.
class UnitsFollower {
public:
    // Before each edit of the chart: looks at the series that it does not know yet.
    void meet(const PKGraphConfig&, PKDocumentBase* shown);
    // After each edit
    void joinOthers(PKGraphConfig&);

    // For the edit that changes the expression of a series, to one without an error or with one. The latter
    // leaves it without units meanwhile.
    void follow(const PKGraphConfig&, PKDataSeriesConfig&, const SeriesUnits& answered);
    void takeAway(PKDataSeriesConfig&);

private:
    using Axis = std::string SeriesUnits::*;
    struct Known {
        std::optional<SeriesUnits> answered; // by the latest expression that had no error
        SeriesUnits brought; // by the latest answer, or by the others
        SeriesUnits ofOthers; // the latest that all others shared
        SeriesUnits takenAway;

        bool fitsAny(Axis axis) const { return answered && ((*answered).*axis).empty(); }
        bool hasOwn(Axis axis) const { return answered && !((*answered).*axis).empty(); }
    };

    void giveBack(PKDataSeriesConfig&);
    void joinOthers(const PKGraphConfig&, PKDataSeriesConfig&, Axis);
    std::string unitsOfOthers(const PKGraphConfig&, const PKDataSeriesConfig&, Axis) const;

    std::map<std::string, Known, std::less<>> _known; // by the name of the series
};
