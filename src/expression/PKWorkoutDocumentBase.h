#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/time/PKDateTime.h"

// What expressions ask of a workout. PKWorkoutDocument, in the workout room, implements it.
class PKWorkoutDocumentBase : public PKDocumentBase {
public:
    virtual PKDateTime startDateTime() const = 0;
    // A range for an evaluation, in seconds of elapsed time, with its metrics computed.
    virtual std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const = 0;
};
