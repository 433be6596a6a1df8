#pragma once

class PKWidgetBase;
class PKWorkoutDocument;

// These two ask where to save, and before they replace a file, and tell the user what fails. The caller holds
// the workout open; the parent may be gone afterwards.
void saveWorkoutAs(PKWidgetBase& parent, PKWorkoutDocument&);
void saveOriginalAs(PKWidgetBase& parent, const PKWorkoutDocument&); // the file as the device wrote it

bool hasOriginalFile(const PKWorkoutDocument&);
