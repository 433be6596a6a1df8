/*
 * Holds the program's single set of hooks, made on first use.
 */
#include "widgets/dialogs/PKDialogHooks.h"

PKDialogHooks& dialogHooks()
{
    static PKDialogHooks hooks;
    return hooks;
}
