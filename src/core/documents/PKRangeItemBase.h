#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>
#include <mutex>
#include <set>

class PKDecoder;

// A named stretch of a document: an interval of a workout in seconds, a time span of an athlete in days. The
// object's name is the identifier by which the document finds it.
class PKRangeItemBase : public PKObject {
public:
    PKRangeItemBase();
    PKRangeItemBase(std::string_view displayName, std::string_view identifier);

    virtual std::unique_ptr<PKRangeItemBase> clone() const = 0;
    virtual double start() const = 0; // missing when unset, like the length
    virtual double length() const = 0;
    virtual double metricValue(std::string_view metric) const = 0; // missing when it has none
    virtual std::string_view unitsKey() const = 0; // "HHMMSS" or "DATE"
    virtual std::string sortKey() const = 0;
    virtual void setStart(double) = 0;
    virtual void setLength(double) = 0;
    virtual bool hasTag(std::string_view) const { return false; }

    std::string displayName() const;
    virtual void setDisplayName(std::string_view);
    std::set<std::string, std::less<>> tags() const;
    void addTag(std::string_view);

protected:
    PKRangeItemBase(const PKRangeItemBase&);
    PKRangeItemBase& operator=(const PKRangeItemBase&) = delete;

    bool hasTagNamed(std::string_view wanted, std::string (*displayNameOf)(std::string_view tag)) const;
    // Identifier, name, identity and tags, as every file keeps them. The caller holds the mutex.
    void encodeNames(PKEncoder&) const;
    bool decodeNameField(const PKDecoder&); // false when the field is none of these

    // Charts and saves read a range while the user edits it. Guards everything but the identifier, and is
    // taken after all other locks but those of vectors.
    mutable std::mutex _mutex;
    std::string _displayName;
    std::set<std::string, std::less<>> _tags;
    // Older programs drew it by chance, and nobody asks for it. New ranges have none, so that two computers
    // that measure the same workout write the same file. Athletes' files keep theirs: another number there
    // would pass for an edit.
    int32_t _identityNumber = 0;
};

// For sorting by start, then by length: ascending and descending.
bool rangeStartsBefore(const PKRangeItemBase& a, const PKRangeItemBase& b);
bool rangeStartsAfter(const PKRangeItemBase& a, const PKRangeItemBase& b);
