#pragma once

class PKFacetContent;

// Places annotations over the plots of a laid-out facet. Those of a corner stack; one along a level moves
// sideways until it touches no other.
void placeAnnotations(const PKFacetContent&);
