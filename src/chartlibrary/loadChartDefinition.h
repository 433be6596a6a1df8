#pragma once

#include "core/documents/PKPanelConfig.h"

// Reads the bytes of a chart file without opening a document. Null, with the reason, when they are no chart.
// Nothing is read from the path, whose folder only tells the kind of an old file.
std::unique_ptr<PKPanelConfig> loadChartDefinition(
    std::string_view bytes, std::string_view path, std::string& error);
