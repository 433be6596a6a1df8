#pragma once

#include "core/documents/OpenedDocument.h"

class PKCustomWidget;
class PKWorkoutDocument;

// The workout that the pane around the panel shows, or nothing.
OpenedDocument<PKWorkoutDocument> openShownWorkout(const PKCustomWidget& panel);

// Whether a notice tells of a change to that document, or to the panel's definition. A notice that names none
// means all.
bool isChangeOfDocument(int noticeFlags, const PKObject* hint, const PKDocumentBase*);
bool isChangeOfDefinition(int noticeFlags, const PKObject* hint, const PKCustomWidget& panel);
