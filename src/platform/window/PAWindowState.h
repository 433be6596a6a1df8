#pragma once

#include "core/objects/PKObject.h"

#include <optional>
#include <QRect>

// Where the main window was when the program ended. The settings keep it.
class PAWindowState : public PKObject {
public:
    PAWindowState() = default;
    PAWindowState(const QRect& normalPlace, bool isMaximized);

    // The place, moved and if need be cut to lie on the screens of today. Nothing when the text names none,
    // or there is no monitor.
    std::optional<QRect> placeOn(const QRect& screens) const;

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

    std::string placement; // "left,top,width,height" of the window when it is not maximised
    bool maximized = false;
};
