#include "core/documents/PKRangeItemBase.h"

#include "core/app/PKApp.h"

#include <utility>

PKRangeItemBase::PKRangeItemBase()
    : PKRangeItemBase({}, {})
{
}

PKRangeItemBase::PKRangeItemBase(std::string_view displayName, std::string_view identifier)
    : PKObject(identifier)
    , _displayName(displayName)
    , _identityNumber(PKApp::current()->rand())
{
}

PKRangeItemBase::PKRangeItemBase(const PKRangeItemBase& other)
    : PKObject(other)
{
    std::lock_guard lock(other._mutex);
    _displayName = other._displayName;
    _tags = other._tags;
    _identityNumber = other._identityNumber;
}

std::string PKRangeItemBase::displayName() const
{
    std::lock_guard lock(_mutex);
    return _displayName;
}

void PKRangeItemBase::setDisplayName(std::string_view name)
{
    std::lock_guard lock(_mutex);
    _displayName = name;
}

std::set<std::string, std::less<>> PKRangeItemBase::tags() const
{
    std::lock_guard lock(_mutex);
    return _tags;
}

void PKRangeItemBase::addTag(std::string_view tag)
{
    std::lock_guard lock(_mutex);
    _tags.emplace(tag);
}

static std::pair<double, double> extent(const PKRangeItemBase& range)
{
    return { range.start(), range.length() };
}

bool rangeStartsBefore(const PKRangeItemBase& a, const PKRangeItemBase& b)
{
    return extent(a) < extent(b);
}

bool rangeStartsAfter(const PKRangeItemBase& a, const PKRangeItemBase& b)
{
    return extent(a) > extent(b);
}
