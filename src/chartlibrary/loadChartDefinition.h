#pragma once

#include "core/documents/PKPanelConfig.h"

// What the bytes of a chart file hold, without opening a document. Null, with the reason, when they are no
// chart. Nothing is read from the path: old files tell their kind by the folder that they lie in.
std::unique_ptr<PKPanelConfig> loadChartDefinition(
    std::string_view bytes, std::string_view path, std::string& error);
