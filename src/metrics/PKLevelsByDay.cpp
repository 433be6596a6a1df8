#include "metrics/PKLevelsByDay.h"

#include "expression/PKAthleteDocumentBase.h"

// Defined here, not in the expression room, because that room does not know PKLevelsByDay.
PKAthleteDocumentBase::PKAthleteDocumentBase()
    : _levelsByDay(std::make_unique<PKLevelsByDay>())
{
}

PKAthleteDocumentBase::~PKAthleteDocumentBase() = default;

PKLevelsByDay::Levels PKLevelsByDay::find(const PKDate& date, uint64_t stamp) const
{
    std::lock_guard lock(_mutex);
    const auto found = _days.find(date.dayNumber());
    return found != _days.end() && found->second.stamp == stamp ? found->second.levels : nullptr;
}

void PKLevelsByDay::keep(const PKDate& date, uint64_t stamp, Levels levels)
{
    std::lock_guard lock(_mutex);
    _days[date.dayNumber()] = { stamp, std::move(levels) };
}
