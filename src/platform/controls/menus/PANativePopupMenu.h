/*
 * Offers a popup menu that blocks until the user chooses or dismisses it.
 */
#pragma once

#include "widgets/PKNativeWidgets.h"

class PANativePopupMenu : public PKNativePopupMenu {
public:
    std::optional<std::string> popup(
        PKWidgetBase&, PKPoint position, bool rightAligned, const std::vector<PKMenuItem>& items) override;
};
