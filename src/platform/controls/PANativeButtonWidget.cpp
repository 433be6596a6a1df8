/*
 * Draws a button and passes its mouse events on. PAButtonWindow receives the events from Qt and
 * hands them to its peer, PANativeButtonWidget, which holds text, images, colours and style. The
 * setters for these, except those for colours, ask for a repaint; paint() then derives the state
 * from the window and picks colour and image by it. A click takes the way of Qt's clicked signal,
 * so presses must reach the base class to count.
 */
#include "platform/controls/PANativeButtonWidget.h"

#include "core/app/PKApp.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionButton>
#include <QTimer>

#include <algorithm>
#include <cmath>

namespace {
const PKColor badgeColor(0.7549f, 0, 0, 1);
constexpr float badgeRadius = 6;
} // namespace

PAButtonWindow::PAButtonWindow(PANativeButtonWidget& peer, QWidget* parent)
    : QAbstractButton(parent)
    , _peer(peer)
{
    setAttribute(Qt::WA_Hover); // repaints when the mouse comes and goes
    setFocusPolicy(Qt::ClickFocus);
}

void PAButtonWindow::paintEvent(QPaintEvent* event)
{
    if (!_peer)
        return;
    QPainter painter(this);
    PADrawingContext context(painter, rectOf(rect()), rectOf(event->rect()));
    _peer->paint(context, painter);
}

void PAButtonWindow::enterEvent(QEnterEvent* event)
{
    QAbstractButton::enterEvent(event);
    if (_peer)
        _peer->owner()->mouseEnter(pointOf(event->position()));
}

void PAButtonWindow::leaveEvent(QEvent* event)
{
    QAbstractButton::leaveEvent(event);
    // A first press made before the mouse left does not belong to a double click made after it
    // came back.
    _isPressedBefore = false;
    if (_peer)
        _peer->owner()->mouseExit();
}

// Drops the focus: Qt would pass it to the next field, where an arrow key then edits a date.
void PAButtonWindow::hideEvent(QHideEvent* event)
{
    QAbstractButton::hideEvent(event);
    clearFocus();
}

// Ignores arrow keys: Qt would go to another field at the first, and change that field at the next.
void PAButtonWindow::keyPressEvent(QKeyEvent* event)
{
    constexpr int arrows[] = { Qt::Key_Left, Qt::Key_Up, Qt::Key_Right, Qt::Key_Down };
    if (std::ranges::count(arrows, event->key()) > 0)
        event->ignore();
    else
        QAbstractButton::keyPressEvent(event);
}

void PAButtonWindow::mouseMoveEvent(QMouseEvent* event)
{
    QAbstractButton::mouseMoveEvent(event);
    if (_peer && event->buttons() & Qt::LeftButton)
        _peer->owner()->mouseDrag(pointOf(event->position()));
}

void PAButtonWindow::mousePressEvent(QMouseEvent* event)
{
    // Set only by a press that arrives here. One that a menu has swallowed leaves it false, and
    // mouseDoubleClickEvent then takes the next press for a plain click.
    _isPressedBefore = true;
    QAbstractButton::mousePressEvent(event);
}

// Leaves the keyboard where the click has put it, as into the text of a new row: the second press of a double
// click would take it away, and end the edit.
void PAButtonWindow::mouseReleaseEvent(QMouseEvent* event)
{
    // The base class sends the click from here, and what that does may delete this button. No
    // member may be touched before this pointer was checked.
    const QPointer alive(this);
    QAbstractButton::mouseReleaseEvent(event);
    // A policy other than ClickFocus means that the pause below is already running, so a second
    // release starts no second timer.
    if (!alive || hasFocus() || focusPolicy() != Qt::ClickFocus)
        return;
    setFocusPolicy(Qt::NoFocus);
    // The focus policy returns once no double click can follow. With this as its context, the
    // timer is dropped if the button goes first.
    QTimer::singleShot(QApplication::doubleClickInterval(), this, [this] { setFocusPolicy(Qt::ClickFocus); });
}

// Two fast presses are two clicks, as for going back by several steps, unless the widget takes them for a
// double click. When the first only closed a menu, the second is the only click.
void PAButtonWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    // The base class treats a double click as another press, which gives the second click. It is
    // left out only when the owner has used the event.
    if (!_peer || !_isPressedBefore || !_peer->owner()->mouseDoubleClick(pointOf(event->position()), 0))
        QAbstractButton::mouseDoubleClickEvent(event);
}

PAButtonWindow* PANativeButtonWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAButtonWindow(*this, &parent);
    window->resize(10, 10);
    QObject::connect(window, &QAbstractButton::clicked, context(), [this] { sendClicked(); });
    _font = PKApp::current()->standardFont();
    return window;
}

void PANativeButtonWidget::update()
{
    if (control())
        control()->update();
}

void PANativeButtonWidget::applyTheme()
{
    // Images hold the colours they were loaded with, so a repaint alone would show the old ones.
    tintImages();
    update();
}

bool PANativeButtonWidget::tintImages()
{
    if (_imageName.empty())
        return false;
    // Loads the mask once for each state, in the text colour of that state. If one fails, all are
    // dropped together with the name, so that there is never an image for some states only.
    for (size_t state = 0; state < _images.size(); ++state) {
        if (!_images[state].loadNamedImage(_imageName, _colors[state])) {
            _images = {};
            _imageName.clear();
            return false;
        }
    }
    return true;
}

bool PANativeButtonWidget::setImage(std::string_view name)
{
    if (!control())
        return false;
    // Has to be read before the name is replaced, as it tells a first image from a later one.
    const bool hadImage = !_imageName.empty();
    _imageName = name;
    const bool loaded = tintImages();
    // An image set while there is no text makes the button a picture, and it stays one when a
    // title and then another image follow. With the title first, the image is loaded but the text
    // is drawn.
    _isPicture = loaded && (hadImage ? _isPicture : _text.empty());
    update();
    return loaded;
}

void PANativeButtonWidget::setImageSize(PKSize size)
{
    _imageSize = size;
    update();
}

void PANativeButtonWidget::setFont(const PKFont* font)
{
    _font = font;
    update();
}

void PANativeButtonWidget::setText(std::string_view text)
{
    _text = text;
    // Screen readers get the title even where a picture hides it.
    if (control())
        control()->setAccessibleName(toQString(text));
    update();
}

void PANativeButtonWidget::setButtonStyle(ButtonStyle style)
{
    _style = style;
    update();
}

void PANativeButtonWidget::setChecked(bool checked)
{
    _checked = checked;
    update();
}

void PANativeButtonWidget::setBadge(std::string_view badge)
{
    _badge = badge;
    update();
}

void PANativeButtonWidget::setBorderEdges(int edges)
{
    _borderEdges = edges;
    update();
}

PANativeButtonWidget::Color PANativeButtonWidget::state() const
{
    // The order decides: disabled comes before checked, and checked before hovered. A check box or
    // radio button held down does not look pressed, since that colour means checked there.
    if (!control()->isEnabled())
        return Disabled;
    const bool hasMark = _style == ButtonStyle::Check || _style == ButtonStyle::Radio;
    if (_checked || (!hasMark && control()->isDown()))
        return Pressed;
    return control()->underMouse() ? Hovered : Normal;
}

void PANativeButtonWidget::paint(PKDrawingContext& context, QPainter& painter) const
{
    const PKRect area = rectOf(control()->rect());
    const Color state = this->state();
    context.setFont(_font);
    context.setTextColor(_colors[state]);
    context.setStrokeColor(_colors[state]);
    context.setVerticalTextAlignment(VerticalAlignment::Middle);
    context.setTextWrap(TextWrap::Ellipsis);

    if (_style == ButtonStyle::Check || _style == ButtonStyle::Radio) {
        paintMark(context, painter, area);
    } else {
        // A choice that is grey still shows what holds.
        context.setFillColor(_colors[_checked || state == Pressed ? PressedBackground : Background]);
        context.fillRect(area);
        if (_isPicture) {
            // The image is taken by state, but its place comes from the normal one, so it does not
            // move when the state changes.
            const PKRect place = imageRect(area);
            context.drawImage(_images[state], place.x, place.y, place.width, place.height);
        } else {
            context.setHorizontalTextAlignment(HorizontalAlignment::Center);
            context.drawText(area, _text, 0);
        }
        // The line runs along the last pixel, hence the 1 less. Only the full set of edges draws a
        // border.
        if (_borderEdges == BorderEdge::all)
            context.strokeRect(0, 0, area.width - 1, area.height - 1);
    }
    // Comes last, so that the badge lies on top of picture, text and border.
    if (!_badge.empty())
        paintBadge(context, area);
}

PKRect PANativeButtonWidget::imageRect(const PKRect& area) const
{
    PKSize size = _imageSize;
    if (size == unlimitedSize) {
        const PKImage& image = _images[Normal];
        // The smaller scale fits the whole image in, and may enlarge it. An image of 32 by 32 in
        // an area of 40 by 20 is scaled by 0.625 to 20 by 20, and starts at x = 10.
        const float scale = std::min(area.width / image.width(), area.height / image.height());
        size = { image.width() * scale, image.height() * scale };
    }
    return { (area.width - size.width) / 2, (area.height - size.height) / 2, size.width, size.height };
}

void PANativeButtonWidget::paintMark(PKDrawingContext& context, QPainter& painter, const PKRect& area) const
{
    context.setFillColor(_colors[Background]);
    context.fillRect(area);

    const bool isRadio = _style == ButtonStyle::Radio;
    const QStyle& style = *control()->style();
    QStyleOptionButton mark;
    mark.initFrom(control());
    // initFrom() has set enabled, focus and hover from the window; whether the box is checked is
    // known only here.
    mark.state |= _checked ? QStyle::State_On : QStyle::State_Off;
    const int width
        = style.pixelMetric(isRadio ? QStyle::PM_ExclusiveIndicatorWidth : QStyle::PM_IndicatorWidth);
    const int height
        = style.pixelMetric(isRadio ? QStyle::PM_ExclusiveIndicatorHeight : QStyle::PM_IndicatorHeight);
    mark.rect = { 0, (int(area.height) - height) / 2, width, height };
    style.drawPrimitive(
        isRadio ? QStyle::PE_IndicatorRadioButton : QStyle::PE_IndicatorCheckBox, &mark, &painter, control());

    // Rounded up to whole pixels: an average width of 7 gives 7.7, so 8. Behind a mark of 16 the
    // title starts at 24, and loses as much of its width.
    const float gap = std::ceil(1.1f * platformFont(_font).averageCharacterWidth());
    context.setHorizontalTextAlignment(HorizontalAlignment::Left);
    PKRect title = area;
    title.x += float(width) + gap;
    title.setWidth(area.width - title.x);
    context.drawText(title, _text, 0);
}

void PANativeButtonWidget::paintBadge(PKDrawingContext& context, const PKRect& area) const
{
    context.setFont(PKApp::current()->font(90, false, false, false));
    context.setTextWrap(TextWrap::SingleLine);
    // Measures with the font and wrapping set just above, so these have to come first.
    const PKRect text = context.measureText(unlimitedSize, _badge);
    // Leaves one pixel free at the top and right, and 4 on each side of the text. In an area 100
    // wide, a text of 12 gives a badge of 20 from x = 79 to 99.
    const PKRect badge(area.width - 1 - text.width - 8, 1, text.width + 8, text.height);
    context.setFillColor(badgeColor);
    context.setStrokeColor(badgeColor);
    context.drawRoundRect(
        badge.x, badge.y, badge.width, badge.height, badgeRadius, badgeRadius, badgeRadius, badgeRadius);
    context.setTextColor(PKColor(1, 1, 1, 1));
    context.setHorizontalTextAlignment(HorizontalAlignment::Center);
    context.drawText(badge, _badge, 0);
}
