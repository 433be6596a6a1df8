#include "widgets/PKStaticWidget.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <cmath>

PKStaticWidget::PKStaticWidget(PKCustomWidget* parent)
    : PKStaticWidget("PANativeCustomWidget", parent)
{
}

PKStaticWidget::PKStaticWidget(std::string_view peerClass, PKCustomWidget* parent)
    : PKCustomWidget(peerClass, parent)
{
    setRootContent(std::make_unique<PKContent>());
    rootContent()->setTextWrap(TextWrap::Words);
    refresh();
}

void PKStaticWidget::setText(std::string_view text)
{
    if (text == rootContent()->title())
        return;
    rootContent()->setTitle(text);
    invalidateContent(rootContent());
}

void PKStaticWidget::setValid(bool valid)
{
    _valid = valid;
    refresh();
}

void PKStaticWidget::setTextColor(const PKColor& color)
{
    rootContent()->setTextColorRecursive(color);
    invalidateContent(rootContent());
}

void PKStaticWidget::setFillColor(const PKColor& color)
{
    rootContent()->setFillColor(color);
    invalidateContent(rootContent());
}

void PKStaticWidget::setFont(const PKFont* font)
{
    rootContent()->setFont(font);
    invalidateContent(rootContent());
}

PKImageContent& PKStaticWidget::imageContent()
{
    if (!_image)
        _image = &PKContent::make<PKImageContent>(*rootContent());
    return *_image.get();
}

void PKStaticWidget::setImageNamed(std::string_view name, const PKColor& tint)
{
    imageContent().loadNamedImage(name, tint);
    relayout();
}

bool PKStaticWidget::loadImage(std::string_view path)
{
    const bool isLoaded = imageContent().loadImageFile(path);
    relayout();
    return isLoaded;
}

void PKStaticWidget::cropImageToEllipse(PKSize size)
{
    if (!_image || !_image->image())
        return;
    if (auto cropped = _image->image()->ellipseCropped(size))
        _image->setImage(std::move(cropped));
    relayout();
}

void PKStaticWidget::sizeToContent()
{
    const PKFont* const font = PKApp::current()->standardFont();
    const PKSize content = rootContent()->frame().size();
    PKRect fitted(frame().origin(), {});
    fitted.setWidth(std::ceil(content.width + 2 * std::round(font->averageCharacterWidth() / 2)));
    fitted.setHeight(std::ceil(content.height + 2 * std::round(font->lineHeight() * 0.15f)));
    setFrame(fitted);
}

void PKStaticWidget::refresh()
{
    PKCustomWidget::refresh();
    applyStyle();
}

void PKStaticWidget::applyStyle()
{
    const PKContent& content = *rootContent();
    if (!_valid)
        showStyle(InterfaceColor::error);
    else if (!content.isEnabled())
        showStyle(InterfaceColor::disabledText);
    else if (content.isSelected())
        showStyle(InterfaceColor::selectedText, PKApp::current()->paletteColor(InterfaceColor::selection));
    else
        showStyle(content.isHighlighted() ? InterfaceColor::hoverText : InterfaceColor::text);
}

void PKStaticWidget::showStyle(int textColor, const PKColor& fill)
{
    rootContent()->setTextColor(PKApp::current()->paletteColor(textColor));
    rootContent()->setFillColor(fill);
}

// Centres the picture, as large as fits without changing its shape.
void PKStaticWidget::layoutContent()
{
    const PKRect area = bounds();
    if (_image && _image->image() && _image->image()->width() > 0 && _image->image()->height() > 0) {
        const PKSize natural { _image->image()->width(), _image->image()->height() };
        const float scale = std::min(area.width / natural.width, area.height / natural.height);
        const PKSize shown { natural.width * scale, natural.height * scale };
        _image->setFrame(PKRect({ (area.width - shown.width) / 2, (area.height - shown.height) / 2 }, shown));
    }
    PKCustomWidget::layoutContent();
}

bool PKStaticWidget::reportClick(std::string_view action, unsigned modifiers)
{
    if (isVisible())
        raise(action, std::to_string(modifiers));
    return true;
}

bool PKStaticWidget::mouseDown(PKPoint, unsigned modifiers)
{
    return reportClick("clicked", modifiers);
}

bool PKStaticWidget::mouseDoubleClick(PKPoint, unsigned modifiers)
{
    return reportClick("doubleclicked", modifiers);
}

PKStaticTextFieldWidget::PKStaticTextFieldWidget(PKCustomWidget* parent)
    : PKStaticWidget("PANativeStaticTextFieldWidget", parent)
{
}

void PKStaticTextFieldWidget::setEnabled(bool enabled)
{
    _enabled = enabled;
    refresh();
}

void PKStaticTextFieldWidget::highlightContent(PKContent& content)
{
    PKStaticWidget::highlightContent(content);
    refresh();
}

void PKStaticTextFieldWidget::unhighlightContent(PKContent& content)
{
    PKStaticWidget::unhighlightContent(content);
    refresh();
}

void PKStaticTextFieldWidget::applyStyle()
{
    if (!_enabled)
        showStyle(InterfaceColor::disabledLabel);
    else if (rootContent()->isHighlighted())
        showStyle(_highlightColor);
    else
        PKStaticWidget::applyStyle();
}
