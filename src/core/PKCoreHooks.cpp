/*
 * Holds the one set of hooks, built on first use.
 */
#include "core/PKCoreHooks.h"

PKCoreHooks& coreHooks()
{
    static PKCoreHooks hooks;
    return hooks;
}
