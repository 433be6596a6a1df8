#pragma once

// Fills the hooks that import from devices and fetch linked charts.
void registerImportDialogs();
