#pragma once

#include "core/objects/PKObject.h"
#include "core/text/numbers.h"

class PKThread;

// What a notice to the user interface is about; bits, because widgets test for several at once.
namespace Notice {
inline constexpr int unitsChanged = 0x8;
inline constexpr int rangesChanged = 0x4000;
inline constexpr int documentChanged = 0x8000; // with a PKStringObject: the document's path
inline constexpr int progress = 0x400000; // with a PKProgressHint
inline constexpr int tilesChanged = 0x1000000;
inline constexpr int sportsChanged = 0x20000000;
inline constexpr int message = 0x40000000;
} // namespace Notice

class PKStringObject : public PKObject {
public:
    explicit PKStringObject(std::string_view value)
        : value(value)
    {
    }
    std::string value;
};

// With the notices that a chart has a new title or file name: the chart's (old) file name and the new text.
class PKStringPair : public PKObject {
public:
    PKStringPair(std::string_view key, std::string_view value)
        : key(key)
        , value(value)
    {
    }
    std::string key;
    std::string value;
};

// One progress report. A task keeps one hint and posts copies of it; the name ties them to one status line.
class PKProgressHint : public PKObject {
public:
    PKProgressHint();

    std::string title;
    std::string message;
    std::string error; // not empty: the task failed
    double minimum = missingValue;
    double maximum = missingValue;
    double value = missingValue;
    float removalDelay = missingFloat; // seconds; below 1 at once, missing never
    const PKThread* reportingThread = nullptr; // compared only, never called
};
