#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/OpenedDocument.h"
#include "defaultCharts/writeChartSets.h"
#include "season/madeUpSeason.h"
#include "widgets/contents/PKImage.h"

#include <QImage>

// Draws the default charts over the made-up season, which it adds to the open library.
class Previews {
public:
    explicit Previews(std::string pictureFolder);
    std::unique_ptr<PKImage> of(const ChartRow&, const ChartTable&) const;

private:
    std::string documentFor(const ChartRow&, const ChartTable&) const;
    QImage drawPicture(std::string_view name) const;

    std::string _pictureFolder;
    OpenedDocument<PKAthleteDocument> _athlete;
    MadeUpSeason _season;
};
