/*
 * Puts the device import page and the file download behind the core's hooks for later calls.
 */
#include "mainwindow/import/registerImportDialogs.h"

#include "core/app/PKCoreHooks.h"
#include "core/network/downloadFile.h"
#include "core/objects/PKThread.h"
#include "mainwindow/import/PKGarminPage.h"

void registerImportDialogs()
{
    coreHooks().runDeviceImportPage = PKGarminPage::run;
    coreHooks().downloadFile = downloadFile;
}
