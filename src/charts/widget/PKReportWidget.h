#pragma once

#include "charts/report/PKReport.h"
#include "widgets/entries/PKTextEditWidget.h"

// Tables to read and to copy, in the colours of a chart. Long lines scroll.
class PKReportWidget : public PKTextEditWidget {
public:
    explicit PKReportWidget(PKCustomWidget* parent);

    void setReport(const PKReport&, float fontPercent);
    void clear();
    void refresh() override;
};
