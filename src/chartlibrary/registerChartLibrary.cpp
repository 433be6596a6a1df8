/*
 * Makes the exchange thread's class known by name and fills two dialog hooks, so it has to run
 * before either is used.
 */
#include "chartlibrary/registerChartLibrary.h"

#include "chartlibrary/config/PKChartConfigDialog.h"
#include "chartlibrary/exchange/PKChartExchangeThread.h"
#include "chartlibrary/library/PKChartPickerDialog.h"
#include "core/objects/PKClassRegistry.h"
#include "widgets/dialogs/PKDialogHooks.h"

void registerChartLibrary()
{
    registerClass<PKChartExchangeThread>("PKChartExchangeThread");
    dialogHooks().runChartLibraryDialog = runChartLibraryDialog;
    dialogHooks().showChartConfigDialog = PKChartConfigDialog::show;
}
