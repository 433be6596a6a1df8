#pragma once

#include "defaultCharts/ChartRow.h"

struct ChartTable {
    std::string_view documentKind;
    std::string_view folderName;
    std::vector<ChartRow> rows;
};

// The whole program but for its table: writeDefaultCharts FOLDER [PICTURES]. Writes both sets anew into the
// folder, with previews when it is told where the pictures lie.
int writeChartSets(int argc, char** argv, const std::vector<ChartTable>&);
