#pragma once

#include "core/units/PKUnits.h"

#include <functional>
#include <map>

// The unit of each variable. Understands sport words ("bikepower") and expression variables ("@power").
// The units belong to a PKAllUnits, which outlives the map.
class PKUnitsByVariable {
public:
    void setUnitsForVariable(std::string_view variable, const PKUnits&);
    const PKUnits& unitsForVariable(std::string_view name) const;
    void clear() { _units.clear(); }

private:
    std::map<std::string, const PKUnits*, std::less<>> _units;
};
