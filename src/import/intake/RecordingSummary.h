#pragma once

#include "core/text/numbers.h"

#include <string>
#include <string_view>

// What a file in the folder "Import" tells of its ride, found without an import.
struct RecordingSummary {
    explicit RecordingSummary(const std::string& path);
    bool isComplete() const { return hasPower && hasDistance; } // no other file tells more

    double length = missingValue; // s; missing without samples
    bool hasPower = false;
    bool hasDistance = false;
    bool hasNotes = false;
    bool isFit = false;
    bool isTcx = false;
};

// Of a ride that came as several files only the first one stays, as the others are duplicates of it. Whether
// a file should come before another one that may be of the same ride. The one with power does, then the one
// with a distance: indoors either may have only the pulse, a watch's FIT file as well as another program's
// copy. If neither has power, the FIT file comes before a TCX file of the same length: it has the lengths of
// a pool and the hour abroad. But notes stand only in the TCX file.
bool tellsMore(const RecordingSummary&, const RecordingSummary& other);

// Whether it is a TCX or PWX file.
bool isXmlRecording(std::string_view name);
