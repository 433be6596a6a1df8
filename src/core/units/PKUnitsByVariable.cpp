/*
 * Finds the units for a variable's name in ever looser steps: as written, then in lower case
 * without its sport word, then by the way it begins. A name that matches nothing still gets units,
 * so callers have no null to check for.
 */
#include "core/units/PKUnitsByVariable.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/keys.h"
#include "core/text/text.h"

void PKUnitsByVariable::setUnitsForVariable(std::string_view variable, const PKUnits& units)
{
    _units.insert_or_assign(std::string(variable), &units);
}

const PKUnits& PKUnitsByVariable::unitsForVariable(std::string_view name) const
{
    if (name.empty())
        return unitlessUnits();
    std::string_view rest = name;
    auto found = _units.find(rest);
    if (found == _units.end() && !cutSportPrefix(rest).empty())
        found = _units.find(toLowerCase(rest)); // "BikePower" is how charts write it
    // Takes the shortest variable that begins the name: "powerleft" is a power.
    for (size_t length = 1; found == _units.end() && length < rest.size(); ++length)
        found = _units.find(rest.substr(0, length));
    if (found != _units.end())
        return *found->second;

    // A lone "@" names no variable, so it gets the same answer as any unknown name.
    const bool isExpressionVariable = name.size() > 1 && name.front() == '@';
    return isExpressionVariable ? PKApp::current()->unitsByName(UnitsKey::none) : unitlessUnits();
}
