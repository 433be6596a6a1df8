#pragma once

#include "chartlibrary/config/ConfiguredChart.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

// Edits a chart while it stays on the screen. Every edit counts at once, so there is nothing to cancel.
class PKChartConfigDialog : public PKModelessDialog {
public:
    // For charts of athletes and of workouts. The tag names the row to select first.
    static void show(PKWidgetBase* owner, PKWidgetBase* chartWidget, PKChartDocument*, std::string_view tag);

    PKChartConfigDialog(PKCustomWidget& owner, PKWidgetBase* chartWidget, const PKChartDocument&);
    ~PKChartConfigDialog() override;

    const PKActionMap& actionMap() const override;
    void endDialog(std::string_view result) override;

private:
    void onRenewPicture(std::string_view);

    ConfiguredChart _chart;
};
