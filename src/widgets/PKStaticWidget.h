#pragma once

#include "widgets/contents/PKImageContent.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKCustomWidget.h"

// A label or a paragraph, perhaps with a picture. Clicks are reported with the modifiers that were held.
class PKStaticWidget : public PKCustomWidget {
public:
    explicit PKStaticWidget(PKCustomWidget* parent);

    std::string text() const override { return rootContent()->title(); }
    void setText(std::string_view) override;
    // What is not valid is shown in the colour of errors.
    void setValid(bool);
    bool isValid() const { return _valid; }
    // The colours last until the next refresh, the font stays.
    void setTextColor(const PKColor&);
    void setFillColor(const PKColor&);
    void setFont(const PKFont*);

    void setImageNamed(std::string_view name, const PKColor& tint);
    bool loadImage(std::string_view path);
    void cropImageToEllipse(PKSize);
    void sizeToContent();

    void refresh() override;
    void layoutContent() override;
    bool mouseDown(PKPoint, unsigned modifiers) override;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override;

protected:
    PKStaticWidget(std::string_view peerClass, PKCustomWidget* parent);
    virtual void applyStyle();
    void showStyle(int textColor, const PKColor& fill = { 0, 0, 0, 0 });

private:
    bool reportClick(std::string_view action, unsigned modifiers);
    PKImageContent& imageContent();

    bool _valid = true;
    PKWeakPointer<PKImageContent> _image;
};

// One line, which layout tables set in the font of headings. Disabling it changes only its colour, not its
// window.
class PKStaticTextFieldWidget : public PKStaticWidget {
public:
    explicit PKStaticTextFieldWidget(PKCustomWidget* parent);

    void setHighlightColorIndex(int index) { _highlightColor = index; }
    void setEnabled(bool) override;
    bool isEnabled() const override { return _enabled; }
    void highlightContent(PKContent&) override;
    void unhighlightContent(PKContent&) override;

protected:
    void applyStyle() override;

private:
    int _highlightColor = InterfaceColor::text;
    bool _enabled = true;
};
