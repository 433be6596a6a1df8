/*
 * Passes the state of a button through to its native peer, which holds the text, picture and check
 * mark. The widget itself keeps only the choice of interface colours, and refresh() looks these up
 * in the palette and hands them to the peer. Where there is no peer, setters do nothing and
 * getters give an empty or false answer, or unlimitedSize.
 */
#include "widgets/PKButtonWidget.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/contents/textExtent.h"

#include <algorithm>

PKButtonWidget::PKButtonWidget(PKCustomWidget* parent)
    : PKWidgetBase("PANativeButtonWidget", parent)
{
    if (auto* peer = nativeWidget()) {
        peer->setFont(PKApp::current()->standardFont());
        peer->setBorderEdges(BorderEdge::all);
    }
    // Gives the new peer its default colours, which it would otherwise lack until the next
    // refresh.
    refresh();
}

std::string PKButtonWidget::text() const
{
    return nativeWidget() ? nativeWidget()->text() : std::string();
}

void PKButtonWidget::setText(std::string_view text)
{
    if (auto* peer = nativeWidget())
        peer->setText(text);
}

bool PKButtonWidget::isChecked() const
{
    return nativeWidget() && nativeWidget()->isChecked();
}

bool PKButtonWidget::setImage(std::string_view name)
{
    return nativeWidget() && nativeWidget()->setImage(name);
}

PKSize PKButtonWidget::imageSize() const
{
    return nativeWidget() ? nativeWidget()->imageSize() : unlimitedSize;
}

void PKButtonWidget::setColors(const PKButtonColors& colors)
{
    // Stores palette entries, not finished colours, so a later refresh() picks up a changed
    // palette.
    _colors = colors;
    refresh();
}

void PKButtonWidget::refresh()
{
    auto* peer = nativeWidget();
    if (!peer)
        return;
    const PKApp& app = *PKApp::current();
    peer->setTextColor(app.paletteColor(_colors.text));
    peer->setPressedTextColor(app.paletteColor(_colors.pressedText));
    peer->setDisabledTextColor(app.paletteColor(_colors.disabledText));
    peer->setHoverTextColor(app.paletteColor(_colors.hoverText));
    peer->setBackgroundColor(app.paletteColor(_colors.background));
    peer->setPressedBackgroundColor(app.paletteColor(_colors.pressedBackground));
    // Comes last, after the peer has all its new colours.
    peer->applyTheme();
}

// Counts a double click on a dialog's own buttons as one. The second would tell a dialog that waits for
// something to stop waiting, or pass by a page of the wizard.
bool PKButtonWidget::mouseDoubleClick(PKPoint, unsigned)
{
    static constexpr std::string_view ownButtons[] = { "close", "next", "previous" };
    return std::ranges::count(ownButtons, name()) > 0;
}

// Changes nothing without a peer, for a height of zero or less, or when no width can be found.
void PKButtonWidget::sizeToFit(float height)
{
    auto* peer = nativeWidget();
    if (!peer || height <= 0)
        return;

    const std::string title = text();
    const PKImage* image = peer->image();
    float width = 0;
    if (title.empty() && image && image->height() > 0) {
        // A picture without a set size keeps its proportions: 48 by 24 at a height of 20 gives a
        // width of 48 / 24 * 20 = 40. A set size supplies the width as it is.
        width = imageSize() == unlimitedSize ? image->width() / image->height() * height : imageSize().width;
    } else if (const PKFont* font = peer->font())
        width = textExtent(font, TextWrap::SingleLine, { missingFloat, height }, title).width
            + 2 * font->lineHeight();
    if (width > 0)
        setSize(PKRect(frame().origin(), { width, height }));
}
