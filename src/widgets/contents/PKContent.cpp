/*
 * Builds, sizes and paints a tree of drawable nodes. Layout works from the leaves up, so that a
 * node can fit itself around children already sized; draw works from the root down and moves the
 * context's origin on the way. Fills, insets and text colours go through master(), so a change
 * made on a linked node lands on the node whose look it shows, while titles, fonts and state flags
 * are written to the node itself. The destructor undoes links and leaves the parent's list, and
 * deleteChildren relies on that.
 */
#include "widgets/contents/PKContent.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/contents/textExtent.h"
#include "widgets/interfaceColors.h"

#include <algorithm>
#include <utility>

namespace {
// Adds a part to an area. An empty area becomes the part alone, without the origin.
void joinArea(PKRect& area, const PKRect& part)
{
    // An area that is flat in one direction counts as empty too, so both sides must be positive.
    if (area.width > 0 && area.height > 0)
        area.unionWith(part);
    else
        area = part;
}

} // namespace

// Needs a current PKApp, whose standard font is the starting font.
PKContent::PKContent(PKContent* parent)
    : _font(PKApp::current()->standardFont())
{
    // Runs before the constructors of derived classes, so an addChild override in the parent sees
    // only the PKContent part of the child.
    if (parent)
        parent->addChild(*this);
}

PKContent::~PKContent()
{
    // Leaves the master's list first, while the master can still be asked for the size.
    setLinkedMaster(nullptr);
    // Each call takes the front entry out of the list, which ends the loop. The followers keep the
    // size they had, which is read from this content and so must happen while it still exists.
    while (!_linkedContents.empty())
        _linkedContents.front()->setLinkedMaster(nullptr);
    deleteChildren();
    // Virtual: a parent that keeps its own pointers to children can drop them here.
    if (_parent)
        _parent->removeChild(*this);
}

// Expects a child without a parent, as the list of a former parent is not touched. The child goes
// to the back, beneath its siblings.
void PKContent::addChild(PKContent& child)
{
    child._parent = this;
    _children.push_back(&child);
}

void PKContent::removeChild(PKContent& child)
{
    // Large trees are deleted from the end.
    const auto found = std::find(_children.rbegin(), _children.rend(), &child);
    if (found == _children.rend())
        return;
    // A reverse iterator's base() lies one element further on. With A, B, C and found at B,
    // found.base() is C, and only the base of the next one is B.
    _children.erase(std::next(found).base());
    child._parent = nullptr;
}

bool PKContent::moveChildToFront(PKContent& child)
{
    const auto found = std::ranges::find(_children, &child);
    if (found == _children.end())
        return false;
    // Moves the child and keeps the order of the others: A, B, C with C chosen becomes C, A, B.
    std::rotate(_children.begin(), found, found + 1);
    return true;
}

void PKContent::deleteChildren()
{
    // The child's destructor calls removeChild, which shortens the list; without that the loop
    // would delete the same child again. Going from the back suits the search there, which finds
    // the child at once.
    while (!_children.empty())
        delete _children.back();
}

bool PKContent::isAncestorOf(const PKContent& content) const
{
    for (const PKContent* parent = content._parent; parent; parent = parent->_parent) {
        if (parent == this)
            return true;
    }
    return false;
}

// Looks at all direct children before it descends, so a direct child wins over a deeper one of the
// same name. The content's own name is not tested.
PKContent* PKContent::descendantNamed(std::string_view name) const
{
    for (PKContent* child : _children) {
        if (child->name() == name)
            return child;
    }
    for (const PKContent* child : _children) {
        if (auto* found = child->descendantNamed(name))
            return found;
    }
    return nullptr;
}

PKContent& PKContent::master()
{
    return const_cast<PKContent&>(std::as_const(*this).master());
}

// Follows the links to their end, since a master may itself be linked. Links must not form a
// circle, or the loop would not end.
const PKContent& PKContent::master() const
{
    const PKContent* content = this;
    while (content->_master)
        content = content->_master;
    return *content;
}

void PKContent::setLinkedMaster(PKContent* master)
{
    if (_master) {
        // Must come before _master changes, because frame() takes the size from the master still
        // set.
        _frame = frame(); // it keeps the size it was shown with
        std::erase(_master->_linkedContents, this);
    }
    _master = master;
    if (_master)
        _master->_linkedContents.push_back(this);
}

PKRect PKContent::frame() const
{
    return PKRect(_frame.origin(), master()._frame.size());
}

void PKContent::setFrame(const PKRect& frame)
{
    _frame = _master ? PKRect(frame.origin(), master()._frame.size()) : frame;
}

// The rect starts in the coordinates of this content's parent and ends in those of the ancestor's
// parent, as the ancestor's own offset is added too. With a parent at x 10 inside an ancestor at x
// 100, x 3 becomes 113. If the ancestor is null or not above this content, the walk goes up to the
// root.
PKRect PKContent::convertRectToAncestor(const PKContent* ancestor, PKRect rect) const
{
    for (const PKContent* content = this; content != ancestor && content->_parent;) {
        content = content->_parent;
        rect.x += content->_frame.x;
        rect.y += content->_frame.y;
    }
    return rect;
}

PKRect PKContent::pixelAlignedRect(const PKRect& rect) const
{
    return { std::round(rect.x), std::round(rect.y), std::round(rect.width), std::round(rect.height) };
}

void PKContent::layout()
{
    if (_master)
        return;
    // Saved before a fitting content gives up its size below.
    _layoutRect = _frame;
    const bool fits = _sizingMode == SizingMode::FitToContent;
    // Children that look at their parent's size during layout find no limit instead of the size
    // from the last pass.
    if (fits)
        setFrame(PKRect(_frame.origin(), unlimitedSize));

    PKRect area;
    for (PKContent* child : _children) {
        child->layout();
        area.unionWith(child->frame());
    }
    if (!fits)
        return;
    const PKSize title = titleBox();
    PKRect fitted = _frame;
    // Children left of the origin widen the frame, but do not move it. A child from -4 to 30
    // beside a title 20 wide gives 30 + 4 = 34.
    fitted.setWidth(std::max(title.width, area.right()) - std::min(0.0f, area.x));
    fitted.setHeight(std::max(title.height, area.bottom()) - std::min(0.0f, area.y));
    setFrame(fitted);
}

PKSize PKContent::titleBox() const
{
    const PKSize text = measureText(unlimitedSize, _title).size();
    return { _insets.left + text.width + _insets.right, _insets.top + text.height + _insets.bottom };
}

PKRect PKContent::bounds() const
{
    if (_master)
        return _master->bounds();

    // Children report their bounds in this content's coordinates; the shift to the parent's comes
    // at the end.
    PKRect area;
    for (const PKContent* child : _children)
        joinArea(area, child->bounds());

    PKSize title = titleBox();
    // A short or empty title still counts as one line high, which gives table rows a height.
    title.height = std::max(title.height, _font->lineHeight());
    if (title.width > 0 && title.height > 0 && _titleAngle == 0) {
        // Negative when the title is larger than the frame; the title then sticks out on the side
        // away from its alignment. With 60 to spare, left, right and centre start at 0, 60 and 30.
        const PKSize spare { _frame.width - title.width, _frame.height - title.height };
        const float x = _horizontalAlignment == HorizontalAlignment::Left ? 0
            : _horizontalAlignment == HorizontalAlignment::Right          ? spare.width
                                                                          : spare.width / 2;
        const float y = _verticalAlignment == VerticalAlignment::Top ? 0
            : _verticalAlignment == VerticalAlignment::Bottom        ? spare.height
                                                                     : spare.height / 2;
        joinArea(area, PKRect({ x, y }, title));
    }
    area.x += _frame.x;
    area.y += _frame.y;
    return area;
}

void PKContent::draw(PKDrawingContext& context)
{
    const PKRect frame = this->frame();
    // Only a frame without both width and height is skipped; a flat one may still be a line.
    if (!isVisible() || (frame.width == 0 && frame.height == 0))
        return;

    const PKPoint origin = context.origin;
    if (_master) {
        const PKPoint shown = _master->frame().origin();
        // The master adds its own position when it draws, so that is taken off here. With this
        // content at x 50 and the master at 20, the origin moves by 30 and the master appears at
        // 50.
        context.origin = { origin.x + frame.x - shown.x, origin.y + frame.y - shown.y };
        _master->draw(context);
        context.origin = origin;
        return;
    }

    // The clip is in device coordinates, the frame is relative to the origin. A frame that misses
    // the clip takes its children with it, even those reaching beyond it.
    const PKPoint device { origin.x + frame.x, origin.y + frame.y };
    const PKRect& clip = context.clip;
    if (clip.right() <= device.x || device.x + frame.width <= clip.x || clip.bottom() <= device.y
        || device.y + frame.height <= clip.y)
        return;

    if (_fillColor.alpha() > 0) {
        if (_fillColor.compareObjects(_gradientEndColor))
            context.setFillColor(_fillColor);
        else
            context.setGradient(_fillColor, _gradientEndColor, _gradientAngle);
        context.fillRect(frame);
    }
    if (_strokeColor.alpha() > 0) {
        context.setStrokeColor(_strokeColor);
        context.strokeEdges(frame, _margins.left, _margins.top, _margins.right, _margins.bottom);
    }
    if (_textColor.alpha() > 0 && !_title.empty()) {
        context.setTextColor(_textColor);
        context.setHorizontalTextAlignment(_horizontalAlignment);
        context.setVerticalTextAlignment(_verticalAlignment);
        context.setFont(_font);
        context.setTextWrap(_textWrap);
        context.drawText(
            PKRect(frame.x + _insets.left, frame.y + _insets.top, frame.width - _insets.left - _insets.right,
                frame.height - _insets.top - _insets.bottom),
            _title, _titleAngle);
    }

    // Children are placed relative to this frame. The old origin is put back afterwards, because
    // the siblings share the context.
    context.origin = device;
    for (auto child = _children.rbegin(); child != _children.rend(); ++child)
        (*child)->draw(context);
    context.origin = origin;
}

// Takes the point in the parent's coordinates and returns the deepest content under it, or null.
// The right and bottom edges still count as inside. Children are asked only within this frame, so
// a part that sticks out cannot be hit.
PKContent* PKContent::hitTest(PKPoint point)
{
    const PKRect frame = this->frame();
    if (point.x < frame.x || point.x > frame.right() || point.y < frame.y || point.y > frame.bottom())
        return nullptr;
    const PKPoint inside { point.x - frame.x, point.y - frame.y };
    for (PKContent* child : _children) {
        if (auto* hit = child->hitTest(inside))
            return hit;
    }
    return this;
}

void PKContent::refresh()
{
    for (PKContent* child : _children)
        child->refresh();
}

void PKContent::updateColors()
{
    const PKApp* const app = PKApp::current();
    PKContent& shown = master();
    // Selected outranks disabled, and disabled outranks highlighted. The flags are read from the
    // master, not from a linked content itself.
    const int textColor = shown._selected ? InterfaceColor::selectedText
        : !shown._enabled                 ? InterfaceColor::disabledText
        : shown._highlighted              ? InterfaceColor::hoverText
                                          : InterfaceColor::text;
    shown._textColor = app->paletteColor(textColor);
    // Without a selection the fill becomes transparent, which also wipes a fill or gradient set
    // earlier.
    shown.setFillColor(shown._selected ? app->paletteColor(InterfaceColor::selection) : PKColor(0, 0, 0, 0));
}

void PKContent::setInsets(const PKEdges& insets)
{
    master()._insets = insets;
}

void PKContent::setDefaultInsets()
{
    const PKFont* const font = PKApp::current()->standardFont();
    const float beside = std::round(font->averageCharacterWidth() / 2);
    const float above = std::round(font->lineHeight() * 0.15f);
    const PKEdges& border = margins();
    // Insets count from the outer edge, so the border width is included. A character width of 7, a
    // line height of 16 and borders of 1 give 4 + 1 beside and 2 + 1 above. Written directly, not
    // through setInsets, so an override that passes insets on to children is not run.
    master()._insets
        = { border.left + beside, border.top + above, border.right + beside, border.bottom + above };
}

void PKContent::setFillColor(const PKColor& color, bool recursive)
{
    PKContent& shown = master();
    shown._fillColor = color;
    // Equal start and end colours are what makes draw choose a plain fill over a gradient.
    shown._gradientEndColor = color;
    if (recursive) {
        for (PKContent* child : shown._children)
            child->setFillColor(color, true);
    }
}

void PKContent::setFillGradient(const PKColor& start, const PKColor& end, float angle)
{
    PKContent& shown = master();
    shown._fillColor = start;
    shown._gradientEndColor = end;
    shown._gradientAngle = angle;
}

void PKContent::setTextColor(const PKColor& color)
{
    master()._textColor = color;
}

void PKContent::setTextColorRecursive(const PKColor& color)
{
    PKContent& shown = master();
    shown.setTextColor(color);
    for (PKContent* child : shown._children)
        child->setTextColorRecursive(color);
}

void PKContent::setFontRecursive(const PKFont* font)
{
    PKContent& shown = master();
    shown.setFont(font);
    for (PKContent* child : shown._children)
        child->setFontRecursive(font);
}

std::string PKContent::title() const
{
    return master()._title;
}

// Written to this content even when it is linked; title() then goes on returning the master's
// until the link is dropped.
void PKContent::setTitle(std::string_view title, float angle)
{
    _title = title;
    _titleAngle = angle;
}

void PKContent::setFont(const PKFont* font)
{
    _font = font;
}

void PKContent::setHorizontalAlignment(HorizontalAlignment alignment)
{
    _horizontalAlignment = alignment;
}

PKRect PKContent::titleSize(PKSize maximum) const
{
    return measureText(maximum, title());
}

PKRect PKContent::measureText(PKSize maximum, std::string_view text) const
{
    // A linked content ignores the given text and measures its master's title with the master's
    // font and wrapping.
    if (_master)
        return _master->measureText(maximum, _master->title());
    return PKRect({}, textExtent(_font, _textWrap, maximum, text));
}
