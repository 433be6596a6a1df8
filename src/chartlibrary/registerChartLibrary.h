#pragma once

// Registers the thread that others make by name, and the dialogs that they open through hooks.
void registerChartLibrary();
