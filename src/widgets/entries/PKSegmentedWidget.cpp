/*
 * Joins toggle buttons into one choice, whose name is kept in _selection. A click arrives in
 * sendAction and a new text in setText; both go through selectSegment, which brings the buttons
 * into line and raises "changed" for a new name. Sizes work in two directions: layoutSegments fits
 * the widget to its buttons, layoutContent fits the buttons to the widget.
 */
#include "widgets/entries/PKSegmentedWidget.h"

#include <algorithm>
#include <cmath>

PKSegmentedWidget::PKSegmentedWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeSegmentedWidget", parent)
{
}

std::vector<PKButtonWidget*> PKSegmentedWidget::segments() const
{
    std::vector<PKButtonWidget*> segments;
    for (PKWidgetBase* child : children()) {
        auto* button = dynamic_cast<PKButtonWidget*>(child);
        // Buttons without a native widget are left out, which is why callers use nativeWidget()
        // unchecked.
        if (button && button->nativeWidget())
            segments.push_back(button);
    }
    return segments;
}

void PKSegmentedWidget::addSegment(std::string_view name, std::string_view title)
{
    auto& segment = make<PKButtonWidget>(name);
    segment.setText(title);
    addSegment(segment);
}

void PKSegmentedWidget::addImageSegment(std::string_view name, std::string_view imageName)
{
    auto& segment = make<PKButtonWidget>(name);
    segment.setImage(imageName);
    addSegment(segment);
}

void PKSegmentedWidget::addSegment(PKButtonWidget& segment)
{
    if (auto* peer = segment.nativeWidget())
        peer->setButtonStyle(ButtonStyle::Toggle);
    // A segment added while the whole widget is disabled starts disabled too.
    segment.setEnabled(_enabled);
    segment.sizeToFit(frame().height);
    relayout();
}

void PKSegmentedWidget::setSegmentEnabled(std::string_view name, bool enabled)
{
    for (PKButtonWidget* segment : segments()) {
        if (segment->name() == name)
            segment->setEnabled(enabled);
    }
}

void PKSegmentedWidget::setSegmentBadge(std::string_view name, std::string_view text)
{
    for (PKButtonWidget* segment : segments()) {
        if (segment->name() == name)
            segment->nativeWidget()->setBadge(text);
    }
}

bool PKSegmentedWidget::selectSegment(std::string_view name)
{
    bool found = false;
    for (PKButtonWidget* segment : segments()) {
        const bool isChosen = segment->name() == name;
        // Compares with the button's own state, not with _selection, so a chosen button that got
        // unchecked is checked again without a "changed".
        if (segment->isChecked() != isChosen)
            segment->nativeWidget()->setChecked(isChosen);
        if (isChosen)
            segment->nativeWidget()->bringToFront(); // neighbours share a border
        found = found || isChosen;
    }
    // A name that no segment has still becomes the selection and raises "changed"; all buttons are
    // then unchecked and the answer is false.
    if (name != _selection) {
        _selection = name;
        raise("changed", _selection);
    }
    return found;
}

void PKSegmentedWidget::setText(std::string_view name)
{
    if (name != _selection)
        selectSegment(name);
}

void PKSegmentedWidget::setEnabled(bool enabled)
{
    _enabled = enabled;
    // Overrides what setSegmentEnabled did before, so call that one afterwards.
    for (PKWidgetBase* child : children())
        child->setEnabled(enabled);
}

bool PKSegmentedWidget::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    if (action == "clicked") {
        if (auto* segment = dynamic_cast<PKButtonWidget*>(descendantNamed(sender))) {
            selectSegment(std::string(segment->name()));
            return true;
        }
    }
    return PKCustomWidget::sendAction(sender, action, argument);
}

void PKSegmentedWidget::layoutSegments(float height)
{
    float right = 0;
    for (PKButtonWidget* segment : segments()) {
        segment->sizeToFit(height);
        const float width = segment->frame().width;
        // Neighbours overlap by one pixel: widths 50 and 60 start at 0 and 49 and end at 109. The
        // maximum keeps the first from starting at -1.
        const float left = std::max(right - 1, 0.0f);
        segment->setSize({ left, 0, width, height });
        right = left + width;
    }
    setFrame(PKRect(frame().origin(), { right, height }));
}

// Makes all segments equally wider or narrower to fill the widget, and hides those without room.
void PKSegmentedWidget::layoutContent()
{
    const std::vector<PKButtonWidget*> segments = this->segments();
    const float available = frame().width;
    if (segments.empty() || available <= 0)
        return;

    // Counts the overlaps as layoutSegments does: 1 + 49 + 59 = 109. In a width of 129 each of the
    // two segments gains 10.
    float natural = 1;
    for (PKButtonWidget* segment : segments) {
        segment->sizeToFit(frame().height);
        natural += segment->frame().width - 1;
    }
    const float extra = (available - natural) / float(segments.size());
    float left = 0;
    for (PKButtonWidget* segment : segments) {
        const float width = std::max(segment->frame().width + extra, 0.0f);
        // Widths 100 and 10 in 50 pixels give an extra of -29.5. The first becomes 70.5 wide, so
        // the second would start at 69.5, past the edge, and is hidden until there is room again.
        const bool fits = std::round(available) > std::round(left);
        if (fits)
            segment->setSize({ left, 0, width, _lastBounds.height });
        segment->setVisible(fits);
        left += std::max(width - 1, 0.0f);
    }
}
