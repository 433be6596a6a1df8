/*
 * Holds named texts in a map whose key comparison is chosen at construction and travels inside the
 * map, so lookups and inserts use the same one.
 */
#pragma once

#include "core/objects/PKObject.h"

#include <map>

// Decides both the order of the pairs and which keys count as equal.
enum class KeyComparison { Bytes = 0, Characters = 1, IgnoreCase = 2 };

// Named texts: the settings of documents, panels and windows. A key keeps its first spelling.
class PKStringPairs : public PKObject {
public:
    // The transparent mark lets find take a string_view without first building a std::string.
    struct KeyOrder {
        using is_transparent = void;
        KeyComparison comparison;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    using Pairs = std::map<std::string, std::string, KeyOrder>;

    explicit PKStringPairs(KeyComparison comparison = KeyComparison::IgnoreCase)
        : _pairs(KeyOrder { comparison })
    {
    }

    const Pairs& pairs() const { return _pairs; }
    Pairs::const_iterator find(std::string_view key) const { return _pairs.find(key); }
    std::string valueForKey(std::string_view key) const; // empty when there is none
    bool findValueForKey(std::string_view key, std::string& value) const;
    void setValueForKey(std::string_view key, std::string_view value);

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    Pairs _pairs;
};
