#pragma once

#include <memory>

class PKAthleteDocument;
class PKDateRange;
class PKDocumentBase;
class PKRangeItemBase;
class PKWorkoutDocument;

// Adds a range of the user's own, with the next free name and its metrics. The caller saves the document.
// Null when the document does not take it.
std::shared_ptr<PKRangeItemBase> addUserRange(PKAthleteDocument&, const PKDateRange&);
std::shared_ptr<PKRangeItemBase> addUserRange(PKWorkoutDocument&, double start, double length);
// The same for what is marked in a chart; also null when nothing is.
std::shared_ptr<PKRangeItemBase> addSelectionAsRange(PKDocumentBase&);
