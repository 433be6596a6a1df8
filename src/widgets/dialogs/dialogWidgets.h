#pragma once

#include "widgets/dialogs/PKDialogItem.h"
#include "widgets/PKCustomWidget.h"

class PKDialogPageBase;

// Makes the widget of a row of a layout table and puts it at the frame, in pixels. Null for a class that
// nobody knows.
PKWidgetBase* makeDialogWidget(PKDialogPageBase&, const PKDialogItem&, PKRect frame);

// Higher rooms add widgets of their own, like the athlete's chart. Their flags and captions are ignored.
using PKDialogWidgetMaker = PKWidgetBase& (*)(PKCustomWidget& page, std::string_view name);
void registerDialogWidget(std::string_view className, PKDialogWidgetMaker);
template <class Widget> void registerDialogWidget(std::string_view className)
{
    registerDialogWidget(className,
        [](PKCustomWidget& page, std::string_view name) -> PKWidgetBase& { return page.make<Widget>(name); });
}
