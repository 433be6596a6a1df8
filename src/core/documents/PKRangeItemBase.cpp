/*
 * Keeps the display name, tags and identity number that all ranges share, reads and writes them as
 * record fields, and orders ranges by start and length. The public accessors hold the mutex just
 * long enough for a copy or a change, so callers work on copies of their own. The encode and
 * decode helpers take no lock themselves.
 */
#include "core/documents/PKRangeItemBase.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/text.h"
#include "core/text/textLists.h"

#include <utility>

PKRangeItemBase::PKRangeItemBase()
    : PKRangeItemBase({}, {})
{
}

PKRangeItemBase::PKRangeItemBase(std::string_view displayName, std::string_view identifier)
    : PKObject(identifier)
    , _displayName(displayName)
{
}

PKRangeItemBase::PKRangeItemBase(const PKRangeItemBase& other)
    : PKObject(other)
{
    // Only the source needs locking: nobody else knows the new object yet, and it has an unlocked
    // mutex of its own.
    std::lock_guard lock(other._mutex);
    _displayName = other._displayName;
    _tags = other._tags;
    _identityNumber = other._identityNumber;
}

bool PKRangeItemBase::hasTagNamed(
    std::string_view wanted, std::string (*displayNameOf)(std::string_view)) const
{
    // Walks the copy that tags() returns, so the mutex is free again while displayNameOf runs.
    for (const std::string& tag : tags())
        if (compareNoCase(tag, wanted) == 0 || compareNoCase(displayNameOf(tag), wanted) == 0)
            return true;
    return false;
}

void PKRangeItemBase::encodeNames(PKEncoder& encoder) const
{
    encoder.encodeString(Field::rangeId, name());
    encoder.encodeString(Field::rangeName, _displayName);
    encoder.encodeInt(Field::rangeIdentity, _identityNumber);
    encodeTexts(encoder, Field::rangeTags, _tags);
}

bool PKRangeItemBase::decodeNameField(const PKDecoder& field)
{
    switch (field.fieldNumber()) {
    case Field::rangeId:
        setName(field.valueSpan());
        return true;
    case Field::rangeName:
        _displayName = field.stringValue();
        return true;
    case Field::rangeIdentity:
        _identityNumber = field.intValue();
        return true;
    case Field::rangeTags:
        // Replaces the whole set, so a second tags field in a record would win over the first.
        _tags = decodeTexts<decltype(_tags)>(field.valueSpan());
        return true;
    }
    return false;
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
    // The set compares bytes: "Hill" and "hill" are both kept, though hasTagNamed takes them for
    // the same tag.
    _tags.emplace(tag);
}

static std::pair<double, double> extent(const PKRangeItemBase& range)
{
    // Pairs compare the length only when the starts are equal: (60, 30) comes before (60, 45), and
    // both before (90, 10).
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
