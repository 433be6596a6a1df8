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
// What fits any units joins the others, unless the user has chosen some:
//
//     250             beside power         W, as all others of its panel
//     250             in "Activity"        what it had: the others differ
//     max(heartrate)  in a table           the x axis of the column beside it, to stay in its table
//     sum(tss)        in a chart           the x axis that it had
//
// A chart's file does not tell who chose the units. They are the user's where its expression, or the others,
// would give it different ones. While an expression answers none, as a mistyped one does, this remembers.
class UnitsFollower {
public:
    // Looks at the series that it does not know yet, before they are changed.
    void meet(const PKGraphConfig&, PKDocumentBase* shown);

    void follow(PKGraphConfig&, PKDataSeriesConfig&, const SeriesUnits& answered);
    // Leaves the series without units until the next expression that has no error.
    void takeAway(PKDataSeriesConfig&);
    // After other series have changed or gone.
    void joinNumbers(PKGraphConfig&);

private:
    struct Known {
        std::optional<SeriesUnits> answered; // by the latest expression that had no error
        SeriesUnits brought; // by the latest answer, or by the others
        SeriesUnits takenAway;
    };

    void giveBack(PKDataSeriesConfig&);
    void joinOthers(const PKGraphConfig&, PKDataSeriesConfig&);
    // Where the series fits any units, those that suit the others; else empty.
    std::string unitsXOfOthers(const PKGraphConfig&, const PKDataSeriesConfig&) const;
    std::string unitsYOfOthers(const PKGraphConfig&, const PKDataSeriesConfig&) const;
    bool fitsAny(const PKDataSeriesConfig&, std::string SeriesUnits::*axis) const;
    bool hasOwn(const PKDataSeriesConfig&, std::string SeriesUnits::*axis) const;

    std::map<std::string, Known, std::less<>> _known; // by the name of the series
};
