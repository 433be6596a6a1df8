/*
 * Manages a widget's children and its tree of drawn contents, and carries layout, refreshes,
 * updates and mouse input to them. A layout first places this widget's content and children, then
 * lets visible container children lay out themselves; what is hidden keeps a mark and catches up
 * when it is shown. Mouse input finds the content under the pointer and remembers it as hovered or
 * pressed. Handlers may delete contents or whole widgets, so pointers kept across such calls are
 * checked again. The scrolling variant repeats the layout until its visible area settles.
 */
#include "widgets/PKCustomWidget.h"

#include "core/app/PKApp.h"
#include "core/documents/PKPanelConfig.h"
#include "widgets/PKBusyWidget.h"
#include "widgets/PKNativeWidgets.h"

#include <algorithm>

namespace {
// A press held this long is an action of its own.
constexpr std::string_view longClick = "longclick";
constexpr float longClickSeconds = 0.5f;
} // namespace

PKCustomWidget::PKCustomWidget(std::string_view peerClass, PKCustomWidget* parent)
    : PKWidgetBase(peerClass, parent)
{
}

PKCustomWidget::~PKCustomWidget()
{
    deletePeer();
    _busyOverlay.reset();
    // Done here because the lists of children belong to this class and are gone by the time the
    // base destructor runs.
    deleteChildren();
}

const PKActionMap& PKCustomWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "redraw", actionHandler<&PKCustomWidget::redraw> },
    };
    static const PKActionMap map { &PKWidgetBase::actionMap(), entries };
    return map;
}

void PKCustomWidget::redraw(std::string_view)
{
    repaint();
}

// Decides who owns the widget. One with a parent is in the list of children and is deleted through
// it; one without is held in _windowless.
void PKCustomWidget::adopt(std::unique_ptr<PKWidgetBase> widget)
{
    if (widget->parent())
        widget.release(); // among the children already
    else
        _windowless.push_back(std::move(widget));
}

void PKCustomWidget::addChild(PKWidgetBase& child)
{
    _children.push_back(&child);
}

void PKCustomWidget::removeChild(PKWidgetBase& child)
{
    std::erase(_children, &child);
}

void PKCustomWidget::deleteChild(PKWidgetBase& child)
{
    // The erase deletes a windowless widget and counts it. Only when it found none is the child
    // deleted directly, so neither kind is deleted twice.
    if (!std::erase_if(_windowless, [&](const auto& widget) { return widget.get() == &child; }))
        delete &child;
}

void PKCustomWidget::deleteChildren()
{
    while (!_children.empty()) {
        // Taken off the list before it is deleted, and the front is read anew each round, so the
        // list may change while a child goes.
        PKWidgetBase* const first = _children.front();
        _children.erase(_children.begin());
        first->deleteWithParent();
    }
    _windowless.clear();
}

PKWidgetBase* PKCustomWidget::childNamed(std::string_view name) const
{
    const auto found
        = std::ranges::find_if(_children, [&](const PKWidgetBase* child) { return child->name() == name; });
    return found != _children.end() ? *found : nullptr;
}

PKWidgetBase* PKCustomWidget::descendantNamed(std::string_view name) const
{
    // A direct child wins over a deeper one of the same name, even where that lies under an
    // earlier child. Below that, the first branch with a match wins.
    if (auto* child = childNamed(name))
        return child;
    for (const PKWidgetBase* child : _children) {
        if (auto* descendant = child->descendantNamed(name))
            return descendant;
    }
    return nullptr;
}

// Skips deleted children: one may delete its siblings, or this widget.
template <class Operation> void PKCustomWidget::forEachChild(Operation operation)
{
    // Walks a copy, as the operation may change the list. Children added meanwhile are not
    // visited.
    const std::vector<PKWeakPointer<PKWidgetBase>> children(_children.begin(), _children.end());
    for (const auto& child : children) {
        if (child)
            operation(*child.get());
    }
}

void PKCustomWidget::setRootContent(std::unique_ptr<PKContent> content)
{
    clearContent();
    _rootContent = std::move(content);
}

void PKCustomWidget::clearContent()
{
    _rootContent.reset();
}

void PKCustomWidget::invalidateContent(const PKContent* content)
{
    if (!content || !nativeWidget())
        return;
    const PKRect area = content->displayRect();
    // The peer needs the area in the coordinates of the root content, while displayRect() is in
    // those of the content itself.
    if (area.width > 0 && area.height > 0)
        nativeWidget()->invalidate(content->convertRectToAncestor(_rootContent.get(), area));
}

void PKCustomWidget::relayout(bool force)
{
    // Set before the tests below, so that a layout refused for a hidden widget is still due when
    // layoutWhatWaits() comes by.
    _needsLayout = true;
    PKNativeWidgetBase* const peer = nativeWidget();
    // A call from within a running layout ends here, which prevents endless recursion. With force,
    // a hidden widget is laid out too.
    if (!peer || isInLayout() || !(force || isVisibleInTree()))
        return;

    ++_layoutDepth;
    // While this is set, a child that gets a new size merely marks itself in windowResized().
    _isPlacingChildren = true;
    peer->beginDeferredLayout(); // the children move together
    layoutPasses();
    peer->endDeferredLayout();
    _isPlacingChildren = false;
    // Must follow the reset of the flag: the children have their final sizes now and are laid out
    // once each.
    layoutChildren();
    repaint();
    --_layoutDepth;
    _needsLayout = false;
}

void PKCustomWidget::layoutPasses()
{
    _lastBounds = bounds();
    layoutContent();
}

void PKCustomWidget::layoutContent()
{
    if (!_rootContent)
        return;
    _rootContent->setFrame(bounds());
    _rootContent->layout();
}

void PKCustomWidget::layoutChildren()
{
    for (PKWidgetBase* child : _children) {
        auto* container = dynamic_cast<PKCustomWidget*>(child);
        if (container && container->isVisible())
            container->relayout();
    }
}

void PKCustomWidget::layoutForImage()
{
    if (_panelConfig)
        relayout();
}

void PKCustomWidget::setFrame(const PKRect& rect)
{
    // A mere move does not call for a new layout.
    if (!(rect.size() == frame().size()))
        _needsLayout = true;
    PKWidgetBase::setFrame(rect);
}

void PKCustomWidget::setVisible(bool visible)
{
    PKWidgetBase::setVisible(visible);
    if (visible)
        layoutWhatWaits();
}

// Lays out the widgets that had to wait while one of their ancestors was hidden.
void PKCustomWidget::layoutWhatWaits()
{
    if (_needsLayout)
        return relayout();
    for (PKWidgetBase* child : _children) {
        auto* container = dynamic_cast<PKCustomWidget*>(child);
        if (container && container->isVisible())
            container->layoutWhatWaits();
    }
}

void PKCustomWidget::refresh()
{
    PKWidgetBase::refresh();
    if (_busyOverlay)
        _busyOverlay->refresh();
    forEachChild([](PKWidgetBase& child) { child.refresh(); });
}

void PKCustomWidget::setBusy(bool busy)
{
    // Hover and press are dropped, so a click begun before the change has no content to act on
    // when the button is released.
    hover(nullptr);
    _pressedContent = nullptr;
    PKWidgetBase::setBusy(busy);
}

void PKCustomWidget::commitPending()
{
    forEachChild([](PKWidgetBase& child) { child.commitPending(); });
}

void PKCustomWidget::windowResized(PKSize)
{
    // A parent that places its children lays them out next. Doing it here as well would double the work at
    // every level of the tree.
    if (parent() && parent()->_isPlacingChildren)
        _needsLayout = true;
    else
        relayout();
    layoutBusyOverlay();
}

void PKCustomWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    // Notices from other threads are not passed on, as the children belong to the interface.
    if (PKApp::current()->isMainThread())
        forEachChild([&](PKWidgetBase& child) { child.onUpdate(noticeFlags, hint); });
}

void PKCustomWidget::paint(PKDrawingContext& context)
{
    drawContent(context);
}

void PKCustomWidget::paintBackground(PKDrawingContext& context)
{
    drawBackground(context);
}

void PKCustomWidget::drawContent(PKDrawingContext& context)
{
    if (_rootContent)
        _rootContent->draw(context);
}

bool PKCustomWidget::mouseDown(PKPoint point, unsigned modifiers)
{
    // The handler below may delete this widget. The watch lives on the stack and tells whether the
    // timer may still be given *this.
    const auto alive = life().watch();
    _pressedContent = _rootContent ? _rootContent->hitTest(point) : nullptr;
    if (_pressedContent)
        contentMouseDown(point, modifiers, *_pressedContent.get());
    if (alive)
        PKApp::current()->startTimer(longClick, *this, longClickSeconds, false);
    return false;
}

bool PKCustomWidget::mouseDoubleClick(PKPoint point, unsigned modifiers)
{
    _pressedContent = _rootContent ? _rootContent->hitTest(point) : nullptr;
    if (_pressedContent)
        contentDoubleClick(point, modifiers, *_pressedContent.get());
    return false;
}

bool PKCustomWidget::mouseUp(PKPoint, unsigned)
{
    // Otherwise a short press would also count as a long one.
    PKApp::current()->stopTimer(longClick, this);
    // Moved to a local before the call, since contentClicked() may delete this widget. The click
    // goes to the content that was pressed; where the button was released is not looked at.
    const auto pressed = std::exchange(_pressedContent, {});
    if (pressed)
        contentClicked(*pressed.get());
    return false;
}

bool PKCustomWidget::mouseEnter(PKPoint point)
{
    return mouseMove(point);
}

bool PKCustomWidget::mouseMove(PKPoint point)
{
    // During a layout the contents have no settled places to test against.
    if (_rootContent && !isInLayout())
        hover(_rootContent->hitTest(point));
    return false;
}

bool PKCustomWidget::mouseExit()
{
    hover(nullptr);
    return false;
}

void PKCustomWidget::hover(PKContent* content)
{
    if (content == hoverContent())
        return;
    // The new content is stored before the old one loses its highlight. Either may be gone by the
    // time it is used, hence the two checks.
    const auto left = std::exchange(_hoverContent, content);
    if (left)
        unhighlightContent(*left.get());
    if (_hoverContent)
        highlightContent(*_hoverContent.get());
}

void PKCustomWidget::highlightContent(PKContent& content)
{
    content.setHighlighted(true);
    invalidateContent(&content);
}

void PKCustomWidget::unhighlightContent(PKContent& content)
{
    content.setHighlighted(false);
    invalidateContent(&content);
}

void PKCustomWidget::setPanelConfig(const PKPanelConfig* config)
{
    // Keeps a copy of its own, so the caller's config need not live on. Null removes the present
    // one.
    _panelConfig = config ? config->clone() : nullptr;
}

PKCustomScrollingWidget::PKCustomScrollingWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomScrollWidget", parent)
{
}

void PKCustomScrollingWidget::setContentSize(PKSize size)
{
    if (nativeWidget())
        nativeWidget()->setContentSize(size);
}

PKSize PKCustomScrollingWidget::contentSize() const
{
    return nativeWidget() ? nativeWidget()->contentSize() : PKSize();
}

void PKCustomScrollingWidget::layoutPasses()
{
    // Starts from the whole frame, as if there were no scroll bars, so that visible bars lead to a
    // second pass.
    _lastBounds = PKRect({}, frame().size());
    layoutUntilSettled();
}

// Lays out again while that changes the bounds: another size of the canvas may show or hide the scroll bars.
// Where that never settles, three passes are enough.
void PKCustomScrollingWidget::layoutUntilSettled()
{
    for (int pass = 0; pass < 3; ++pass) {
        layoutContent();
        // With an unscrolled frame 300 wide and a bar of 15, the first pass compares 300 with 285
        // and goes on; the second compares 285 with 285 and stops.
        const PKRect before = std::exchange(_lastBounds, bounds());
        if (before == _lastBounds)
            break;
    }
}

void PKCustomScrollingWidget::drawBackground(PKDrawingContext& context)
{
    if (_backgroundColor.alpha() == 0)
        return;
    context.setFillColor(_backgroundColor);
    // Fills just the part that is being drawn, not the whole canvas.
    context.fillRect(context.clip);
}
