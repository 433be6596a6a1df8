#include "chartlibrary/registerChartLibrary.h"

void registerChartLibrary() { }
