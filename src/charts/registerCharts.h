#pragma once

// Every kind of chart and panel that a file may hold, and the widgets of the charts among them.
void registerCharts();
