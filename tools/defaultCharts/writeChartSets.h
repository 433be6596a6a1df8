#pragma once

#include "defaultCharts/ChartRow.h"

struct ChartTable {
    std::string_view documentKind;
    std::string_view folderName;
    std::vector<ChartRow> rows;
};

// Runs "writeDefaultCharts FOLDER [PICTURES]": writes both sets anew into the folder, with previews if
// the folder PICTURES is given.
int writeChartSets(int argc, char** argv, const std::vector<ChartTable>&);
