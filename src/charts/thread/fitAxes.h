#pragma once

class PKFacetContent;
class PKXAxisGraphContent;

// These give the automatic ends of axes the extents of their plots.

void fitXAxis(PKXAxisGraphContent&); // without any data its minimum ends up above its maximum
void fitYAxes(PKFacetContent&);
