#pragma once

#include "core/graphics/PKRect.h"
#include "widgets/PKWidgetBase.h"

#include <string>
#include <vector>

// Dialog pages are written as tables of text, one widget a line:
//     name, class, x, y, width, height, flags, caption
// Places are in characters across and rows down. Flags are words between bars. Texts with blanks, commas or
// quotes stand between quotes; a backslash or a second quote lets the next character stand for itself.
struct PKDialogItem {
    std::string name; // the widget's, and so the sender of its actions
    std::string className;
    PKRect place;
    std::string flags;
    std::string caption;

    PKWeakPointer<PKWidgetBase> widget; // null for a class that nobody knows
    PKRect frame; // in pixels, as the page was built
};

std::vector<PKDialogItem> parseLayoutTable(std::string_view text);
// One line of a layout table, with its line end. What comes from data goes through here: names may hold
// quotes, and the user's language may write numbers with a comma.
std::string layoutRow(std::string_view name, std::string_view className, const PKRect& place,
    std::string_view flags = {}, std::string_view caption = {});

// Splits one line of simple comma-separated values by the same rules, but only double quotes count.
std::vector<std::string> splitQuotedFields(std::string_view line);
