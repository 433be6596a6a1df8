#pragma once

#include "core/samples/PKDataFrame.h"

// What the rest of the program relies on: rows in the order of their time, channels as long as it, and steps
// that begin at 0.
void repairFrame(PKDataFrame&);
