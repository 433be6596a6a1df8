#include "platform/controls/PANativeCustomWidget.h"

#include "core/text/numbers.h"
#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAImage.h"
#include "widgets/PKCustomWidget.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>

#include <cmath>
#include <utility>

namespace {
unsigned modifiersOf(const QInputEvent& event)
{
    return (event.modifiers() & Qt::ShiftModifier ? Modifier::shift : 0)
        | (event.modifiers() & Qt::ControlModifier ? Modifier::control : 0);
}
} // namespace

PACustomWindow::PACustomWindow(PANativeCustomWidget& peer, QWidget* parent, Qt::WindowFlags flags)
    : QWidget(parent, flags)
    , _peer(peer)
{
    setMouseTracking(true);
}

PKWidgetBase* PACustomWindow::owner() const
{
    return _peer ? _peer->owner() : nullptr;
}

void PACustomWindow::paintEvent(QPaintEvent* event)
{
    if (!owner())
        return;
    QPainter painter(this);
    PADrawingContext context(painter, rectOf(rect()), rectOf(event->rect()));
    owner()->paint(context);
}

void PACustomWindow::mousePressEvent(QMouseEvent* event)
{
    _pressedAt = _draggedTo = event->position().toPoint();
    _pressedByFinger = event->device()->type() == QInputDevice::DeviceType::TouchScreen;
    if (!owner())
        return;
    if (event->button() == Qt::LeftButton)
        owner()->mouseDown(pointOf(event->position()), modifiersOf(*event));
    else if (event->button() == Qt::RightButton)
        owner()->rightMouseDown(pointOf(event->position()), modifiersOf(*event));
}

void PACustomWindow::mouseReleaseEvent(QMouseEvent* event)
{
    if (!owner())
        return;
    if (event->button() == Qt::LeftButton)
        owner()->mouseUp(pointOf(event->position()), modifiersOf(*event));
    else if (event->button() == Qt::RightButton)
        owner()->rightMouseUp(pointOf(event->position()), modifiersOf(*event));
}

void PACustomWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!owner())
        return;
    if (event->button() == Qt::LeftButton)
        owner()->mouseDoubleClick(pointOf(event->position()), modifiersOf(*event));
    else if (event->button() == Qt::RightButton)
        owner()->rightMouseDoubleClick(pointOf(event->position()), modifiersOf(*event));
}

void PACustomWindow::mouseMoveEvent(QMouseEvent* event)
{
    _draggedTo = event->position().toPoint();
    if (!(event->buttons() & (Qt::LeftButton | Qt::RightButton)))
        hover(event->position());
    else if (owner())
        owner()->mouseDrag(pointOf(event->position()));
}

void PACustomWindow::enterEvent(QEnterEvent* event)
{
    hover(event->position());
}

// Qt also reports a move when the mouse comes in.
void PACustomWindow::hover(const QPointF& position)
{
    const auto last = std::exchange(_hovered, position);
    if (!owner() || last == position)
        return;
    if (last)
        owner()->mouseMove(pointOf(position));
    else
        owner()->mouseEnter(pointOf(position));
}

void PACustomWindow::leaveEvent(QEvent*)
{
    _hovered.reset();
    update();
    if (owner())
        owner()->mouseExit();
}

// A held key counts once: Return would lead through all pages of a dialog.
void PACustomWindow::keyPressEvent(QKeyEvent* event)
{
    const std::string character = event->text().toStdString();
    if (character.empty() || event->isAutoRepeat() || !owner())
        return QWidget::keyPressEvent(event);
    event->setAccepted(owner()->keyDown(character)); // a refused key goes on to the dialog
    if (owner())
        owner()->keyUp(character);
}

// Scrolls to the next entry, also in another pane. An only entry is its own next one: the tabulator ends the
// edit there, too.
bool PACustomWindow::focusNextPrevChild(bool next)
{
    const bool moved = QWidget::focusNextPrevChild(next);
    const QWidget* const entry = window()->focusWidget();
    if (entry)
        scrollToEntry(*entry);
    // Qt also calls this when the entry was hidden or disabled, perhaps because its edit is cancelled.
    if (moved || !owner() || !entry || !entry->isVisible() || !entry->isEnabled())
        return moved;
    owner()->commitPending();
    return true;
}

bool PANativeCustomWidget::createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer)
{
    return dynamic_cast<PANativeCustomWidget*>(parentPeer) && PANativePeer::createWindow(owner, parentPeer);
}

QWidget* PANativeCustomWidget::makeWindow(QWidget& parent)
{
    return new PACustomWindow(*this, &parent);
}

QRect PANativeCustomWidget::windowRect(const PKRect& frame) const
{
    return { roundToInt(frame.x), roundToInt(frame.y), std::max(roundToInt(frame.width), 0),
        std::max(roundToInt(frame.height), 0) };
}

void PANativeCustomWidget::setFrame(const PKRect& frame)
{
    moveTo({ frame.x, frame.y, frame.width, controlHeight(heightRule(), frame.height) });
}

// Tells the widget its new size, unless it scrolls: then its window does so.
void PANativeCustomWidget::moveTo(const PKRect& frame)
{
    const PKSize before = size();
    place(frame);
    if (_owner && canvas() == control() && !(size() == before))
        _owner->windowResized(size());
}

void PANativeCustomWidget::invalidate(const PKRect& rect)
{
    if (!canvas())
        return;
    // At a scale with a fraction, what was drawn there may have reached into the next pixel.
    const double scale = canvas()->devicePixelRatioF();
    const int reach = scale == std::floor(scale) ? 0 : 1;
    canvas()->update(pixelRect(rect).adjusted(-reach, -reach, reach, reach));
}

void PANativeCustomWidget::updateNow()
{
    if (!canvas())
        return;
    QEvent request(QEvent::UpdateRequest); // paints what waits, where repaint would paint everything
    QCoreApplication::sendEvent(canvas()->window(), &request);
}

QRect PANativeCustomWidget::pictureArea(const PKRect& rect) const
{
    const QRect area = pixelRect(rect);
    return area.isEmpty() ? canvas()->rect() : area;
}

void PANativeCustomWidget::paintAncestors(PADrawingContext& context) const
{
    std::vector<PKCustomWidget*> ancestors;
    const PKWidgetBase* widget = _owner;
    while (widget->parent() && !windowOf(*widget)->isWindow()) {
        ancestors.push_back(widget->parent());
        widget = widget->parent();
    }
    const PKPoint origin = context.origin;
    for (auto ancestor = ancestors.rbegin(); ancestor != ancestors.rend(); ++ancestor) {
        const QPoint place = canvas()->mapTo(windowOf(**ancestor), QPoint());
        (*ancestor)->paintBackground(context); // all of the clip, wherever that is
        context.origin = { origin.x - float(place.x()), origin.y - float(place.y()) };
        (*ancestor)->paint(context);
        context.origin = origin;
    }
}

// Copies the widget as it looks on the screen, with what lies behind it and its children, also where it is
// scrolled away.
void PANativeCustomWidget::copyImageToClipboard(const PKRect& rect)
{
    if (!canvas())
        return;
    const QRect area = pictureArea(rect);
    const double scale = canvas()->devicePixelRatioF();
    QImage image(area.size() * scale, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.translate(-area.topLeft());
    PADrawingContext context(painter, rectOf(area), rectOf(area));
    paintAncestors(context);
    _owner->paintBackground(context);
    painter.resetTransform();
    canvas()->render(&painter, {}, area, QWidget::DrawChildren);
    painter.end();
    QGuiApplication::clipboard()->setImage(image);
}

std::unique_ptr<PKImage> PANativeCustomWidget::snapshotImage(const PKRect& rect)
{
    if (!canvas())
        return nullptr;
    const QRect area = pictureArea(rect);
    QImage image(area.size(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.translate(-area.topLeft());
    PADrawingContext context(painter, rectOf(area), rectOf(area));
    _owner->paintBackground(context);
    _owner->paint(context);
    // A dashboard or a page is next to nothing without its children.
    for (QWidget* child : canvas()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!child->isHidden() && !child->isWindow())
            child->render(&painter, child->pos(), {}, QWidget::DrawChildren);
    }
    painter.end();
    return std::make_unique<PAImage>(image);
}

bool PANativeBusyWidget::createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer)
{
    if (!PANativeCustomWidget::createWindow(owner, parentPeer))
        return false;
    control()->setParent(static_cast<PANativeCustomWidget*>(parentPeer)->visibleArea());
    control()->show();
    control()->raise();
    return true;
}
