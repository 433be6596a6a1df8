#pragma once

#include "charts/definitions/seriesUnits.h"

class PKDataSeriesConfig;
class PKGraphConfig;

// Gives a series the units of each new expression. Units that came with an expression go with it. What the
// user has chosen instead stays until an expression brings units of another kind than those:
//
//     np (W)          then if              no units
//     np, as "bpm"    then if              bpm
//     np, as "bpm"    then tss             TSS
//     sftp (W)        then 200             W: a plain number may be in any units
//     tss (dates)     then sum(tss)        dates: one value may stand on any x axis
//
// A chart's file does not tell who chose the units. They are the user's where its expression answers others.
// While an expression answers none, as a mistyped one does, this remembers.
class UnitsFollower {
public:
    // Begins with a series as it is stored, and what its expression answers.
    UnitsFollower(const PKGraphConfig&, const PKDataSeriesConfig&, const SeriesUnits& answered);

    void follow(PKDataSeriesConfig&, const SeriesUnits& answered);
    // Leaves the series without units until the next expression that has no error.
    void takeAway(PKDataSeriesConfig&);

private:
    void giveBack(PKDataSeriesConfig&);

    SeriesUnits _brought; // the last answer for each axis
    SeriesUnits _takenAway;
};
