#pragma once

#include "core/samples/PKDataFrame.h"

// Mends what the rest of the program relies on: rows ordered by time, channels of equal length, and time and
// distance that begin at 0.
void repairFrame(PKDataFrame&);
