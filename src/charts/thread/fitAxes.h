#pragma once

class PKDocumentBase;
class PKFacetContent;
class PKXAxisGraphContent;
class PKYAxisGraphContent;

// These give the automatic ends of axes the extents of their plots.

void fitXAxis(PKXAxisGraphContent&); // without any data its minimum ends up above its maximum
void fitYAxes(PKFacetContent&, const PKDocumentBase&); // of a chart over that document

// Whether this minimum of the axis' definition is treated as automatic. A new y axis begins at 0, and nobody
// may have chosen that: a 0 gives way to values below it, and to the fastest pace, as all paces would lie
// flat far from it. Bars still stand on 0.
bool minimumGivesWay(double stored, const PKYAxisGraphContent&);
