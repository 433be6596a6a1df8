/*
 * Cuts or pads the channels to the row count of the time before it sorts, and leaves a frame
 * without time as it is.
 */
#include "workout/repairFrames.h"

#include "core/keys.h"

void repairFrame(PKDataFrame& frame)
{
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    if (!time)
        return;
    const uint32_t count = time->count();
    for (const auto& [name, channel] : frame.channels()) {
        if (channel.count() == count)
            continue;
        // A channel gets longer by copying it, as vectors that share its elements must not see the new rows.
        PKVector& vector = *frame.findVector(name);
        if (vector.count() > count) {
            // The end of the slice is inclusive, so 5 rows are 0 to 4. Without rows, count - 1
            // would wrap around.
            vector = count ? vector.slice(0, count - 1) : PKVector();
            continue;
        }
        while (vector.isText() && vector.count() < count)
            vector.appendText(missingText);
        if (vector.count() < count)
            vector.insertValues(missingValue, vector.count(), count - vector.count());
    }
    frame.sortAscending(Channel::elapsedtime);
    // rowDurations gives the first row no length when the previous time is missing; from 0, a
    // first time of 5 lasts 5 seconds.
    for (const auto channel : { Channel::elapsedtime, Channel::elapseddistance })
        if (PKVector* positions = frame.findVector(channel);
            positions && isMissingValue(positions->previousValue()))
            positions->setPreviousValue(0);
}
