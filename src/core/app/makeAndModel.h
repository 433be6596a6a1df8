#pragma once

#include "core/app/PKDevice.h"

// "Garmin EDGE520", or the make alone: the newest models have no name yet.
inline std::string makeAndModel(const PKDevice& device)
{
    return device.model.empty() ? device.manufacturer : device.manufacturer + ' ' + device.model;
}
