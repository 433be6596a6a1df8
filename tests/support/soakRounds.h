#pragma once

#include <QtGlobal>

// How often a test repeats what it tries: as often as ZEQ_SOAK says, else its usual number of times.
inline int soakRounds(int usual)
{
    const int wanted = qEnvironmentVariableIntValue("ZEQ_SOAK");
    return wanted > 0 ? wanted : usual;
}
