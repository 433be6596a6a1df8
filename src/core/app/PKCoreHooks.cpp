/*
 * Holds the one set of hooks that the whole program shares, built on the first call.
 */
#include "core/app/PKCoreHooks.h"

PKCoreHooks& coreHooks()
{
    static PKCoreHooks hooks;
    return hooks;
}
