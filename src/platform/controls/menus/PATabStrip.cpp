/*
 * Lays tabs out in one row, scrolls them by whole tabs when they do not fit, and handles
 * selecting, dragging and painting. Each tab keeps its broken lines and its width, which layOut
 * must compute again when label or font changes. _first is the tab at the left edge, and every
 * position is derived from it; scroll() alone moves it within its limits. A press sets _pressed, a
 * drag adds _gap, and the release uses up both. The callbacks selected, reordered and
 * menuRequested are called without a test, so they must be set before the strip is used.
 */
#include "platform/controls/menus/PATabStrip.h"

#include "platform/controls/menus/PATabLabel.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {
constexpr int spacing = 6; // on both sides of a tab
constexpr int scrollArrowWidth = 18;
constexpr QColor dropColor(22, 125, 246);

PAImage arrowIn(const QColor& color)
{
    PAImage arrow;
    arrow.loadNamedImage("PullDown", PKColor(color.redF(), color.greenF(), color.blueF(), 1));
    return arrow;
}

void drawArrow(QPainter& painter, const PAImage& arrow, const QRect& place)
{
    // Asks for as many pixels as the device has, so the arrow stays sharp: a place of 32 by 16 at
    // a ratio of 2 asks for 64 by 32.
    painter.drawImage(place, arrow.pixels(place.size() * painter.device()->devicePixelRatioF()));
}
} // namespace

PATabStrip::PATabStrip(QWidget* parent)
    : QWidget(parent)
{
    // Without it Qt sends moves only while a button is down, and no tab would become hot.
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
    // Qt then does not clear the background, so paintEvent has to fill the whole widget.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setColors({});
}

void PATabStrip::setColors(const Colors& colors)
{
    const Colors before = std::exchange(_colors, colors);
    // Arrows are made anew only when their colour changes. The constructor's call finds both empty
    // and so creates them, before arrowSize() needs their proportions.
    if (_arrow.isEmpty() || before.text != colors.text)
        _arrow = arrowIn(colors.text);
    if (_selectedArrow.isEmpty() || before.selectedText != colors.selectedText)
        _selectedArrow = arrowIn(colors.selectedText);
    update();
}

// As high as the text
QSize PATabStrip::arrowSize() const
{
    const int height = fontMetrics().height();
    return { int(_arrow.width() * float(height) / std::max(_arrow.height(), 1.f)), height };
}

void PATabStrip::layOut(Tab& tab) const
{
    const QFontMetrics metrics = fontMetrics();
    tab.lines = breakTabLabel(toQString(tab.label), metrics);
    // The arrow's place is counted in although only the hot tab shows it, so tabs do not change
    // width under the mouse. An arrow of 16, text of 60 and an "MMM" of 30 give 16 + 12 + 60 + 30
    // = 118.
    tab.width = arrowSize().width() + 2 * spacing;
    int text = 0;
    for (const QString& line : tab.lines)
        text = std::max(text, metrics.horizontalAdvance(line));
    if (text > 0)
        tab.width += text + metrics.horizontalAdvance("MMM");
}

void PATabStrip::addTab(std::string_view key, std::string_view label)
{
    layOut(_tabs.emplace_back(Tab { std::string(key), std::string(label), {}, 0 }));
    keepSelectedInSight();
}

void PATabStrip::removeAllTabs()
{
    _tabs.clear();
    // Clearing _pressed and _gap too ends a drag that is under way, whose indexes would point at
    // tabs that are gone. No selection is reported.
    _current = _hot = _pressed = _gap = -1;
    _first = 0;
    update();
}

void PATabStrip::setLabel(int index, std::string_view label)
{
    _tabs[index].label = label;
    layOut(_tabs[index]);
    keepSelectedInSight();
}

void PATabStrip::select(int index)
{
    // Comes before the comparison, so that choosing the current tab again still scrolls it into
    // sight. The index must be valid.
    showTab(index);
    if (std::exchange(_current, index) != index)
        selected();
}

void PATabStrip::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() != QEvent::FontChange)
        return;
    for (Tab& tab : _tabs)
        layOut(tab);
    keepSelectedInSight();
}

void PATabStrip::resizeEvent(QResizeEvent*)
{
    keepSelectedInSight();
}

bool PATabStrip::overflows() const
{
    return std::accumulate(_tabs.begin(), _tabs.end(), 0, [](int width, const Tab& tab) {
        return width + tab.width;
    }) > width();
}

int PATabStrip::room() const
{
    // The arrows take their place from the tabs: in a strip 300 wide, tabs of 340 in all leave
    // room for 300 - 36 = 264.
    return overflows() ? std::max(width() - 2 * scrollArrowWidth, 0) : width();
}

// The first tab when the last is at the right end
int PATabStrip::lastScroll() const
{
    int first = int(_tabs.size());
    for (int left = room(); first > 0 && left >= _tabs[first - 1].width; --first)
        left -= _tabs[first - 1].width;
    // With tabs of 100, 120 and 120 in a room of 264, the last two fit and the result is 1. A last
    // tab wider than the room would give a place behind the end, so the result stops at that tab;
    // with no tabs it is 0.
    return std::min(first, std::max(int(_tabs.size()) - 1, 0));
}

void PATabStrip::scroll(int first)
{
    _first = std::clamp(first, 0, lastScroll());
    update();
}

void PATabStrip::showTab(int index)
{
    // A tab left of the first one becomes the first. Otherwise widths are added up backwards from
    // the wanted tab, and the start moves right only as far as needed; a tab wider than the room
    // starts at the left edge.
    int first = std::min(_first, index);
    for (int width = 0, tab = index; tab >= first; --tab) {
        width += _tabs[tab].width;
        if (width > room())
            first = std::min(tab + 1, index);
    }
    scroll(first);
}

void PATabStrip::keepSelectedInSight()
{
    if (_current >= 0)
        showTab(_current);
    else
        scroll(_first);
}

QRect PATabStrip::tabRect(int index) const
{
    int x = 0;
    for (int tab = std::min(index, _first); tab < std::max(index, _first); ++tab)
        x += _tabs[tab].width;
    // Tabs scrolled out on the left get negative positions: with _first at 2 and widths of 100 and
    // 120 before it, tab 0 starts at -220.
    return { index < _first ? -x : x, 0, _tabs[index].width, height() };
}

QRect PATabStrip::arrowRect(const QRect& tab) const
{
    const int inset = fontMetrics().horizontalAdvance('M');
    const QSize size = arrowSize();
    return { QPoint(tab.right() - inset / 2 - size.width(), tab.top() + (tab.height() - size.height()) / 2),
        size };
}

int PATabStrip::tabAt(QPoint point) const
{
    // The part of a tab that would lie under the scroll arrows does not count as the tab.
    if (point.x() >= room() || !rect().contains(point))
        return -1;
    for (int tab = _first; tab < int(_tabs.size()); ++tab) {
        if (tabRect(tab).contains(point))
            return tab;
    }
    return -1;
}

int PATabStrip::gapAt(int x) const
{
    int gap = 0;
    // Counts the tabs whose centre has been passed, so the result runs from 0 to the number of
    // tabs. With unscrolled tabs 100 wide, x 160 is past the centres of the first two and gives
    // gap 2.
    while (gap < int(_tabs.size()) && x >= tabRect(gap).center().x())
        ++gap;
    return gap;
}

void PATabStrip::setHot(int index)
{
    if (std::exchange(_hot, index) != index)
        update();
}

void PATabStrip::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    _pressPoint = event->position().toPoint();
    _gap = -1;
    if (overflows() && _pressPoint.x() >= room())
        return scroll(_first + (_pressPoint.x() < room() + scrollArrowWidth ? -1 : 1));
    _pressed = tabAt(_pressPoint);
    if (_pressed < 0)
        return;
    // Looked up first: selecting a tab that is half in sight moves it.
    _isArrowPressed = _pressPoint.x() >= arrowRect(tabRect(_pressed)).left();
    select(_pressed);
}

void PATabStrip::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    if (!(event->buttons() & Qt::LeftButton)) {
        // Another window may have taken the release that ends a drag.
        _pressed = -1;
        if (std::exchange(_gap, -1) >= 0)
            update();
        setHot(tabAt(point));
        return;
    }
    // A small movement is still a click. Once a gap is set the distance no longer matters, so the
    // tab can be dragged back to where it started.
    if (_pressed < 0
        || (_gap < 0 && (point - _pressPoint).manhattanLength() < QApplication::startDragDistance()))
        return;
    if (point.x() < 0)
        scroll(_first - 1);
    else if (point.x() >= room())
        scroll(_first + 1);
    // Looked up after scrolling, which moves the tabs under the mouse.
    _gap = gapAt(point.x());
    update();
}

void PATabStrip::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const int pressed = std::exchange(_pressed, -1);
    if (pressed < 0 || pressed >= int(_tabs.size()))
        return;
    if (const int gap = std::exchange(_gap, -1); gap >= 0) {
        update();
        // Taking the tab out moves those behind it one to the left. Tab 1 dropped in gap 4 lands
        // at 3, while gaps 1 and 2 both leave it where it was.
        const int place = gap > pressed ? gap - 1 : gap;
        if (place == pressed)
            return;
        const auto from = _tabs.begin() + pressed;
        // Moves one tab and keeps the order of the others: of A B C D, moving 0 to 2 gives B C A
        // D, and moving 3 to 1 gives A D B C.
        if (place > pressed)
            std::rotate(from, from + 1, _tabs.begin() + place + 1);
        else
            std::rotate(_tabs.begin() + place, from, from + 1);
        _current = place; // it was selected when it was pressed
        showTab(place);
        return reordered();
    }
    if (_isArrowPressed) {
        // Computed again here, because selecting the tab on the press may have scrolled it.
        const QRect tab = tabRect(pressed);
        menuRequested(pressed, { arrowRect(tab).left(), tab.center().y() });
    }
}

void PATabStrip::leaveEvent(QEvent*)
{
    setHot(-1);
}

void PATabStrip::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setLayoutDirection(textDirection);
    painter.fillRect(rect(), _colors.background);
    // Keeps the tabs and the drop mark from painting over the scroll arrows.
    painter.setClipRect(0, 0, room(), height());
    for (int tab = _first; tab < int(_tabs.size()) && tabRect(tab).left() < room(); ++tab)
        paintTab(painter, tab);
    if (_gap >= 0) {
        // The gap behind the last tab has no tab of its own. QRect::right() is the last pixel
        // inside, hence the 1 added.
        const int x = _gap < int(_tabs.size()) ? tabRect(_gap).left() : tabRect(_gap - 1).right() + 1;
        painter.fillRect(x - 1, 0, 2, height(), dropColor);
    }
    painter.setClipping(false);
    if (overflows())
        paintScrollArrows(painter);
}

void PATabStrip::paintTab(QPainter& painter, int index) const
{
    const Tab& tab = _tabs[index];
    const QRect area = tabRect(index);
    const bool isSelected = index == _current;
    const QFontMetrics metrics = fontMetrics();
    painter.fillRect(area, isSelected ? _colors.selectedBackground : _colors.background);

    const int inset = metrics.horizontalAdvance('M');
    // Centres the block of lines and then goes down to the first baseline. Two lines of 15 in a
    // height of 40 start at 5, and an ascent of 12 puts the baselines at 17 and 32.
    int y = area.top() + (area.height() - metrics.height() * int(tab.lines.size())) / 2 + metrics.ascent();
    painter.setPen(isSelected ? _colors.selectedText : _colors.text);
    for (const QString& line : tab.lines) {
        painter.drawText(area.left() + inset + inset / 2, y, line);
        y += metrics.height();
    }
    if (index == _hot)
        drawArrow(painter, isSelected ? _selectedArrow : _arrow, arrowRect(area));
    // In whole pixels of the device all separators are equally wide.
    const double scale = devicePixelRatioF();
    // At a scale of 1.5 the width is 1 / 1.5, one device pixel; at 2.5 it is 2 / 2.5, two of them.
    painter.fillRect(
        QRectF(area.right(), area.top(), std::max(std::floor(scale), 1.0) / scale, area.height()),
        _colors.separator);
}

void PATabStrip::paintScrollArrows(QPainter& painter) const
{
    const QSize size = arrowSize();
    // One image serves both sides, turned about its centre. The side that cannot scroll further is
    // drawn faint, matching the limits in scroll().
    for (const auto& [x, angle, canScroll] :
        { std::tuple(room(), 90, _first > 0), { room() + scrollArrowWidth, -90, _first < lastScroll() } }) {
        painter.save();
        painter.setOpacity(canScroll ? 1 : 0.35);
        painter.translate(x + scrollArrowWidth / 2, height() / 2);
        painter.rotate(angle);
        drawArrow(painter, _arrow, { { -size.width() / 2, -size.height() / 2 }, size });
        painter.restore();
    }
}
