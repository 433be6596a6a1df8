#pragma once

class PKWidgetBase;

// Whether the user is typing in the widget, or in anything that it holds.
bool isBeingEdited(const PKWidgetBase&);
