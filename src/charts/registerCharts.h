#pragma once

// Registers every kind of chart and panel that a file may hold, and the charts' widgets.
void registerCharts();
