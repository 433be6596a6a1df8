#pragma once

#include <memory>

class PKAthleteDocument;
class PKDateRange;
class PKDocumentBase;
class PKRangeItemBase;
class PKWorkoutDocument;

// A range of the user's own, with the next free name and with its metrics. The caller saves the document.
// Null when the document does not take it.
std::shared_ptr<PKRangeItemBase> addUserRange(PKAthleteDocument&, const PKDateRange&);
std::shared_ptr<PKRangeItemBase> addUserRange(PKWorkoutDocument&, double start, double length);
// Of what is marked in a chart; also null when nothing is.
std::shared_ptr<PKRangeItemBase> addSelectionAsRange(PKDocumentBase&);
