/*
 * Fills the registries in two steps: first the name of each kind of definition, then the widget
 * that shows each kind of chart. The workout charts share one widget and differ only in their
 * definitions.
 */
#include "charts/registerCharts.h"

#include "charts/definitions/panelKinds.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/widget/PKAthleteGraphWidget.h"
#include "charts/widget/PKWorkoutGraphWidget.h"
#include "widgets/dialogs/dialogWidgets.h"

void registerCharts()
{
    // Files know the definitions by these strings, so a string has to stay as it is even if its
    // class is renamed.
    registerPanelConfig<PKPanelConfig>("PKPanelConfig");
    registerPanelConfig<PKSensorDataPanelConfig>("PKSensorDataPanelConfig");
    registerPanelConfig<PKMapPanelConfig>("PKMapPanelConfig");
    registerPanelConfig<PKAthleteConsolePanelConfig>("PKAthleteConsolePanelConfig");
    registerPanelConfig<PKWorkoutConsolePanelConfig>("PKWorkoutConsolePanelConfig");
    registerPanelConfig<PKAthleteSettingsPanelConfig>("PKAthleteSettingsPanelConfig");
    registerPanelConfig<PKWorkoutSettingsPanelConfig>("PKWorkoutSettingsPanelConfig");
    registerPanelConfig<PKDocumentPanelConfig>("PKDocumentPanelConfig");
    registerPanelConfig<PKDashboardConfig>("PKDashboardConfig");
    registerPanelConfig<PKDashboard5Config>("PKDashboard5Config");
    registerPanelConfig<PKCalendar5Config>("PKCalendar5Config");
    registerPanelConfig<PKAthleteGraphConfig>("PKAthleteGraphConfig");
    registerPanelConfig<PKWorkoutGraphConfig>("PKWorkoutGraphConfig");
    // The common base of this and the next three kinds is left out, as its protected constructor
    // keeps it from being made by itself.
    registerPanelConfig<PKWorkoutStackedPanelConfig>("PKWorkoutStackedPanelConfig");
    // Answers the same typeKey() as the horizontal kind, so the class name is what tells the two
    // apart.
    registerPanelConfig<PKWorkoutActivityPanelConfig>("PKWorkoutActivityPanelConfig");
    registerPanelConfig<PKWorkoutHorizontalPanelConfig>("PKWorkoutHorizontalPanelConfig");
    registerPanelConfig<PKWorkoutLanesPanelConfig>("PKWorkoutLanesPanelConfig");

    registerPanel<PKAthleteGraphConfig, PKAthleteGraphWidget>();
    registerPanel<PKWorkoutGraphConfig, PKWorkoutGraphWidget>();
    registerPanel<PKWorkoutStackedPanelConfig, PKWorkoutGraphWidget>();
    registerPanel<PKWorkoutActivityPanelConfig, PKWorkoutGraphWidget>();
    registerPanel<PKWorkoutHorizontalPanelConfig, PKWorkoutGraphWidget>();
    registerPanel<PKWorkoutLanesPanelConfig, PKWorkoutGraphWidget>();
    registerDialogWidget<PKAthleteGraphWidget>("PKAthleteGraphWidget");
}
