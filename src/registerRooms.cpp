/*
 * Calls the registration functions of the program's parts one after another: first the four kinds
 * of document, then the expressions and device levels, and after them import, charts, panels, main
 * window, chart library and online. It keeps no state of its own and passes nothing between them.
 */
#include "registerRooms.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "athlete/PKCalculateLevelsThread.h"
#include "chartlibrary/registerChartLibrary.h"
#include "charts/registerCharts.h"
#include "import/registerImport.h"
#include "mainwindow/registerMainWindow.h"
#include "online/registerOnline.h"
#include "panels/registerPanels.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/PKWorkoutExpressionParser.h"

void registerRooms()
{
    registerSettingsDocumentKind();
    registerHomeDocumentKind();
    registerAthleteDocumentKind();
    registerWorkoutDocumentKind();
    registerWorkoutExpressions();
    registerAthleteExpressions();
    registerDeviceLevels();
    registerImport();
    registerCharts();
    registerPanels();
    registerMainWindow();
    registerChartLibrary();
    registerOnline();
}
