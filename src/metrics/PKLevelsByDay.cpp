#include "metrics/PKLevelsByDay.h"

#include "expression/PKAthleteDocumentBase.h"

// Here because only this room knows what the athlete keeps for it.
PKAthleteDocumentBase::PKAthleteDocumentBase()
    : _levelsByDay(std::make_unique<PKLevelsByDay>())
{
}

PKAthleteDocumentBase::~PKAthleteDocumentBase() = default;

PKLevelsByDay::Levels PKLevelsByDay::find(const PKDate& date, uint64_t contentStamp) const
{
    std::lock_guard lock(_mutex);
    const auto found = _levels.find(date.dayNumber());
    return contentStamp == _contentStamp && found != _levels.end() ? found->second : nullptr;
}

void PKLevelsByDay::keep(const PKDate& date, uint64_t contentStamp, Levels levels)
{
    std::lock_guard lock(_mutex);
    if (contentStamp != _contentStamp)
        _levels.clear();
    _contentStamp = contentStamp;
    _levels[date.dayNumber()] = std::move(levels);
}
