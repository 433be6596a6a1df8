#pragma once

class PKFacetContent;

// Over the plots of a facet that is laid out. Those of a corner stack; one along a level moves sideways until
// it touches no other.
void placeAnnotations(const PKFacetContent&);
