#pragma once

#include "widgets/interfaceColors.h"
#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// Which interface colours a button takes.
struct PKButtonColors {
    int text = InterfaceColor::text;
    int pressedText = InterfaceColor::selectedText;
    int disabledText = InterfaceColor::disabledText;
    int hoverText = InterfaceColor::hoverText;
    int background = InterfaceColor::dialog;
    int pressedBackground = InterfaceColor::selection;
};

// Push, toggle, check and radio buttons, with a title or a picture.
class PKButtonWidget : public PKWidgetBase {
public:
    explicit PKButtonWidget(PKCustomWidget* parent);

    PKNativeButtonWidget* nativeWidget() const { return peerAs<PKNativeButtonWidget>(); }
    std::string text() const override;
    void setText(std::string_view) override;
    bool isChecked() const;
    bool setImage(std::string_view name);
    PKSize imageSize() const; // unlimitedSize when none was set
    void setColors(const PKButtonColors&);
    void refresh() override;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override; // true: counts as one click
    void sizeToFit(float height); // keeps the place

private:
    PKButtonColors _colors;
};
