#include "platform/controls/PANativeCustomScrollWidget.h"

#include "platform/drawing/PADrawingContext.h"
#include "widgets/PKWidgetBase.h"

#include <QCoreApplication>
#include <QLineEdit>
#include <QPainter>
#include <QResizeEvent>
#include <QScrollBar>

#include <algorithm>
#include <cstdlib>

namespace {
constexpr int linesInPage = 8;
} // namespace

PAScrollWindow::PAScrollWindow(PANativeCustomScrollWidget& peer, QWidget* parent)
    : QAbstractScrollArea(parent)
    , _peer(peer)
    , _canvas(new PACustomWindow(peer, viewport()))
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    viewport()->setAutoFillBackground(false);
    _canvas->setGeometry(0, 0, 0, 0);
}

void PAScrollWindow::setCanvasSize(QSize size)
{
    _canvas->resize(size);
    const QSize before = viewport()->size();
    updateBars();
    if (viewport()->size() != before)
        tellSize();
}

void PAScrollWindow::updateLayout()
{
    if (isVisible())
        return;
    QResizeEvent resized(size(), size()); // a hidden window hears of its size only when shown
    QCoreApplication::sendEvent(this, &resized);
}

void PAScrollWindow::updateBars()
{
    if (_updating)
        return;
    _updating = true;
    const QSize most = maximumViewportSize();
    const QSize content = _canvas->size();
    const int barWidth = verticalScrollBar()->sizeHint().width();
    const int barHeight = horizontalScrollBar()->sizeHint().height();
    // A bar takes room, so the other may be needed as well.
    bool vertical = content.height() > most.height();
    const bool horizontal = content.width() > most.width() - (vertical ? barWidth : 0);
    vertical |= content.height() > most.height() - (horizontal ? barHeight : 0);
    const auto update = [](QScrollBar& bar, int length, int shown) {
        bar.setPageStep(shown);
        bar.setSingleStep(std::max(shown / linesInPage, 1));
        bar.setRange(0, std::max(length - shown, 0));
    };
    update(*horizontalScrollBar(), content.width(), most.width() - (vertical ? barWidth : 0));
    update(*verticalScrollBar(), content.height(), most.height() - (horizontal ? barHeight : 0));
    // By itself the toolkit shows and hides the bars later, when the widget has been laid out already.
    QEvent layout(QEvent::LayoutRequest);
    QCoreApplication::sendEvent(this, &layout);
    _updating = false;
    scrollContentsBy(0, 0);
}

void PAScrollWindow::tellSize()
{
    if (_peer && _peer->owner())
        _peer->owner()->windowResized(_peer->size());
}

void PAScrollWindow::scrollContentsBy(int, int)
{
    _canvas->move(-horizontalScrollBar()->value(), -verticalScrollBar()->value());
}

void PAScrollWindow::resizeEvent(QResizeEvent*)
{
    if (_updating)
        return;
    updateBars();
    tellSize();
}

void PAScrollWindow::wheelEvent(QWheelEvent* event)
{
    const QPoint turned = event->angleDelta();
    const bool isSideways = std::abs(turned.x()) > std::abs(turned.y());
    // Alone, the horizontal bar follows the usual wheel, too.
    const bool vertical
        = verticalScrollBar()->maximum() > 0 && !(isSideways && horizontalScrollBar()->maximum() > 0);
    QScrollBar* const bar = vertical ? verticalScrollBar() : horizontalScrollBar();
    if (bar->maximum() == 0)
        return event->ignore();
    _scroller.scroll(*bar, isSideways && !vertical ? turned.x() : turned.y());
    event->accept();
}

void PAScrollWindow::scrollTo(const QRect& place)
{
    const auto show = [](QScrollBar& bar, int start, int length) {
        bar.setValue(std::min(std::max(bar.value(), start + length - bar.pageStep()), start));
    };
    show(*horizontalScrollBar(), place.x(), place.width());
    show(*verticalScrollBar(), place.y(), place.height());
}

// Scrolls from the left edge no further than it takes to see where the entry begins.
void PAScrollWindow::scrollToEntry(QRect entry)
{
    horizontalScrollBar()->setValue(0);
    entry.setWidth(std::min(entry.width(), horizontalScrollBar()->pageStep() / 2));
    scrollTo(entry);
}

template <class Operation> static void forEachPageAround(const QWidget& entry, Operation operation)
{
    for (QWidget* around = entry.parentWidget(); around; around = around->parentWidget()) {
        if (auto* const page = dynamic_cast<PAScrollWindow*>(around))
            operation(*page);
    }
}

void scrollIntoView(const QWidget& entry, const QRect& part)
{
    forEachPageAround(entry, [&](PAScrollWindow& page) {
        page.scrollTo({ entry.mapTo(page.canvas(), part.topLeft()), part.size() });
    });
}

void scrollToEntry(const QWidget& entry)
{
    forEachPageAround(entry, [&](PAScrollWindow& page) {
        page.scrollToEntry({ entry.mapTo(page.canvas(), QPoint()), entry.size() });
    });
}

void followCaret(QLineEdit& field)
{
    QObject::connect(&field, &QLineEdit::cursorPositionChanged, &field, [&field] {
        if (!field.hasFocus())
            return;
        // A text that is longer than its field scrolls only when it is painted.
        QPoint caret = field.inputMethodQuery(Qt::ImCursorRectangle).toRect().center();
        caret.setX(std::clamp(caret.x(), 0, field.width()));
        scrollIntoView(field, { caret, QSize(1, 1) });
    });
}

void PAScrollWindow::paintEvent(QPaintEvent* event)
{
    if (!_peer || !_peer->owner())
        return;
    QPainter painter(viewport());
    PADrawingContext context(painter, rectOf(viewport()->rect()), rectOf(event->rect()));
    _peer->owner()->paintBackground(context);
}

bool PAScrollWindow::viewportEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        return true; // beside the canvas there is nothing to click, nor in the widget behind
    default:
        return QAbstractScrollArea::viewportEvent(event);
    }
}

void PANativeCustomScrollWidget::setFrame(const PKRect& frame)
{
    PANativeCustomWidget::setFrame(frame);
    if (area())
        area()->updateLayout();
}

PKSize PANativeCustomScrollWidget::size() const
{
    return area() ? rectOf(area()->viewport()->rect()).size() : PKSize();
}

PKSize PANativeCustomScrollWidget::contentSize() const
{
    return canvas() ? rectOf(canvas()->rect()).size() : PKSize();
}

void PANativeCustomScrollWidget::setContentSize(PKSize size)
{
    const QSize pixels = windowRect(PKRect({}, size)).size();
    if (area() && pixels != canvas()->size())
        area()->setCanvasSize(pixels);
}

PKPoint PANativeCustomScrollWidget::scrollOffset() const
{
    if (!area())
        return {};
    return { float(area()->horizontalScrollBar()->value()), float(area()->verticalScrollBar()->value()) };
}

void PANativeCustomScrollWidget::setScrollOffset(PKPoint offset)
{
    if (!area())
        return;
    area()->horizontalScrollBar()->setValue(roundToInt(offset.x));
    area()->verticalScrollBar()->setValue(roundToInt(offset.y));
}
