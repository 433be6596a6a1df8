#pragma once

class PKWorkoutDocument;

// Whether its record on the service lacks something of a linked workout: samples, a note or a value. Without
// the record at hand: what both sides last agreed on stands in its place.
bool hasServiceNews(const PKWorkoutDocument&);
