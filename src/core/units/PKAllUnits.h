#pragma once

#include "core/units/PKUnitsByVariable.h"

#include <mutex>

// Owns every unit of measure. Look-ups never fail and what they answer lives as long as the table; any thread
// may ask, also for the custom units ("CUSTOM" + label) that are made on demand.
class PKAllUnits {
public:
    PKAllUnits();
    PKAllUnits(const PKAllUnits&) = delete;
    PKAllUnits& operator=(const PKAllUnits&) = delete;

    const PKUnits& unitsForKey(std::string_view key) const;
    const PKUnits& unitsForLabel(std::string_view label) const;
    // 0 English, 1 metric.
    const PKUnitsByVariable& defaultUnitsByVariable(unsigned system) const { return _defaults[system]; }
    size_t count() const;

private:
    mutable std::mutex _mutex;
    mutable std::map<std::string, std::unique_ptr<PKUnits>, std::less<>> _units;
    PKUnitsByVariable _defaults[2];
};
