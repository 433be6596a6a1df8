#pragma once

#include "core/documents/OpenedDocument.h"
#include "import/intake/sideFiles.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/workoutFileNames.h"

// A file of the folder "Import", opened as a workout.
class WaitingRecording : public OpenedDocument<PKWorkoutDocument> {
public:
    explicit WaitingRecording(const std::string& path)
        : OpenedDocument(path)
        , _path(path)
    {
    }
    // Closing the document must not write over the recording, nor make a file of what was refused.
    ~WaitingRecording()
    {
        if (*this)
            (*this)->setModified(false);
    }
    // Applies the side file, and the start in the recording's name where nothing else tells one.
    void applyWhatElseIsKnown() const
    {
        PKWorkoutDocument& workout = **this;
        applySideFile(_path, workout);
        std::string owner;
        PKDateTime start;
        if (!workout.startDateTime().isSet()
            && parseWorkoutFileName(PKApp::current()->fileName(_path), owner, start))
            workout.setStartDateTime(start);
    }
    PKDateTime firstStart() const { return firstStartOf(_path); }
    // For when a finished ZEQ4 workout was planned. Its name tells, but not where that lies so much later
    // that nobody does a plan so early: "+" makes a workout for the day after the latest one, which may be a
    // race of next month, and the file keeps that name. One that is only typed in, without planned numbers,
    // is hardly from a plan of next week, even if that has the same title.
    PKDateTime plannedStart() const
    {
        const PKWorkoutDocument& workout = **this;
        const bool mayBeFromPlan = workout.isRecording() || workout.plannedTotals() != PKWorkoutTotals();
        const uint32_t mostDaysEarly = mayBeFromPlan ? 14 : 3;
        const PKDateTime named = firstStart(), start = workout.startDateTime();
        return named.date.dayNumber() > start.date.dayNumber() + mostDaysEarly ? start : named;
    }
    // Whether it comes from somebody's library, with all that people have written on it and done with it.
    bool isZeq4File() const
    {
        return equalsIgnoreCase(PKApp::current()->fileExtension(_path), workoutExtension);
    }
    bool isFinishedZeq4File() const { return isZeq4File() && !(*this)->isPlan(); }

private:
    const std::string _path;
};
