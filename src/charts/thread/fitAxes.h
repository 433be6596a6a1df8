#pragma once

class PKDocumentBase;
class PKFacetContent;
class PKGraphConfig;
class PKXAxisGraphContent;
class PKYAxisGraphContent;

// These give the automatic ends of axes the extents of their plots.

void fitXAxis(PKXAxisGraphContent&); // without any data its minimum ends up above its maximum
void fitYAxes(PKFacetContent&, const PKGraphConfig&, const PKDocumentBase&); // of a chart over that document

// Whether this limit of the axis' definition is treated as automatic, as nobody may have chosen it. A new y
// axis begins at 0: that gives way to values below it, and to the fastest pace, as all paces would lie flat
// far from it. Bars still stand on 0. New layouts end the pace of a run at an hour for a kilometre, where it
// would lie flat, too.
bool minimumGivesWay(double stored, const PKYAxisGraphContent&);
bool maximumGivesWay(double stored, const PKYAxisGraphContent&);
