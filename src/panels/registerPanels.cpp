#include "panels/registerPanels.h"

#include "charts/definitions/panelKinds.h"
#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "panels/PKScrollingPanel.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

namespace {
template <class Page>
PKCustomWidget& makeDetailsPanel(PKCustomWidget& parent, const PKPanelConfig& definition)
{
    auto& panel = parent.make<PKScrollingPanel>("panel");
    panel.setPanelConfig(&definition);
    auto& frame = panel.make<PKViewDialog>("frame", definition.defaultName());
    frame.make<Page>("page");
    frame.prepare();
    return panel;
}
} // namespace

void registerPanels()
{
    registerPanel<PKDashboardConfig, PKDashboardPanel>();
    registerPanel<PKDashboard5Config, PKDashboard5Panel>();
    registerPanelCreator<PKAthleteSettingsPanelConfig>(makeDetailsPanel<PKAthleteSettingsPage>);
    registerPanelCreator<PKWorkoutSettingsPanelConfig>(makeDetailsPanel<PKWorkoutSettingsPage>);
}
