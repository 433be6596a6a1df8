#pragma once

#include "core/samples/PKDataFrame.h"

// Mends what the rest of the program relies on: rows in the order of their time, channels of its length, and
// time and distance that begin at 0.
void repairFrame(PKDataFrame&);
