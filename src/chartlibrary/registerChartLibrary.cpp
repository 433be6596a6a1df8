#include "chartlibrary/registerChartLibrary.h"

#include "chartlibrary/config/PKChartConfigDialog.h"
#include "widgets/dialogs/PKDialogHooks.h"

void registerChartLibrary()
{
    dialogHooks().showAthleteChartConfigDialog = PKChartConfigDialog::show;
    dialogHooks().showWorkoutChartConfigDialog = PKChartConfigDialog::show;
}
