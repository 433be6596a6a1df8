/*
 * Moves and sizes the widgets of a page when a text needs another height or a group opens or
 * closes. sizeToContent and setGroupExpanded note the new state in _heights and _expanded and call
 * placeWidgets, which adds up the growth of the items and shifts what lies below them.
 * fitPageHeight then fits the page to the widgets that are visible.
 */
#include "core/app/PKApp.h"
#include "panels/details/PKDetailsPage.h"
#include "panels/PKScrollingPanel.h"
#include "widgets/contents/PKFont.h"
#include "widgets/PKGroupBoxWidget.h"

#include <algorithm>
#include <cmath>

// Every frame follows anew from the layout, the heights that texts need and the closed groups, so that no
// order of changes can leave a gap or an overlap.

namespace {
bool liesBelow(const PKRect& place, const PKRect& other, bool inAnyColumn)
{
    // Columns that only touch count as shared: 0 to 10 and 10 to 20 do.
    return place.y >= other.bottom()
        && (inAnyColumn || (place.x <= other.right() && other.x <= place.right()));
}

bool isGroup(const PKDialogItem& item)
{
    return item.className == "PKGroupBoxWidget";
}
} // namespace

void PKDetailsPage::sizeToContent(std::string_view name, Lines lines)
{
    auto& widget = widgetNamed<PKWidgetBase>(name);
    const float line = PKApp::current()->standardFont()->lineHeight();
    const float needed = widget.nativeWidget()->contentSize().height;
    // With 1 to 6 lines of 16 each, a content of 130 gives 96 and an empty one 16, unless the
    // standard control is higher.
    const float height = std::max(std::round(std::clamp(needed, lines.fewest * line, lines.most * line)),
        PKApp::current()->standardControlHeight());
    if (height == widget.frame().height)
        return;
    _heights[std::string(name)] = height;
    placeWidgets();
}

void PKDetailsPage::setGroupExpanded(std::string_view group, bool expanded)
{
    setViewSetting(group, groupSettingKey(), expanded ? "1" : "0");
    // The first call for a group enters its state and always goes on; later ones stop here if the
    // state stays the same.
    const auto [state, isNew] = _expanded.emplace(group, expanded);
    if (!isNew && std::exchange(state->second, expanded) == expanded)
        return;
    widgetNamed<PKGroupBoxWidget>(group).setImage(_look.arrowColumn, expanded ? "PullDown" : "Sideways");
    for (const PKDialogItem& item : _items) {
        const PKDialogItem* const around = groupAround(item);
        if (item.widget && around && around->name == group)
            item.widget->setVisible(expanded);
    }
    placeWidgets();
}

const PKDialogItem* PKDetailsPage::groupAround(const PKDialogItem& item) const
{
    // Compares the places of the layout, which placeWidgets leaves alone, so a group keeps its
    // members even while it is closed.
    const auto group = std::ranges::find_if(_items, [&](const PKDialogItem& other) {
        return &other != &item && isGroup(other) && PKRect(other.place).intersectWith(item.place);
    });
    return group != _items.end() ? &*group : nullptr;
}

// How much higher an item is than in the layout.
float PKDetailsPage::growthOf(const PKDialogItem& item) const
{
    if (!isGroup(item)) {
        const auto height = _heights.find(item.name);
        return height != _heights.end() ? height->second - item.frame.height : 0;
    }
    // A closed group keeps one row for its title: with a height of 200 and a row of 24 it grows by
    // -176.
    if (const auto state = _expanded.find(item.name); state != _expanded.end() && !state->second)
        return _rowUnit - item.frame.height;
    float growth = 0;
    for (const auto& [name, height] : _heights) {
        // Needs an item for each name in _heights; onInitialUpdate empties the map when the
        // widgets are new.
        const PKDialogItem& member = *findItem(name);
        if (groupAround(member) == &item)
            growth += height - member.frame.height;
    }
    return growth;
}

void PKDetailsPage::placeWidgets()
{
    std::vector<PKRect> frames;
    for (const PKDialogItem& item : _items)
        frames.push_back(item.frame);
    for (size_t i = 0; i < _items.size(); ++i) {
        const PKDialogItem& item = _items[i];
        const float growth = growthOf(item);
        frames[i].height += growth;
        // A member of a group shifts nothing itself, as its growth is already part of the group's.
        if (!item.widget || groupAround(item))
            continue;
        // A hidden item gives up the space above it, too.
        const float shift = item.widget->isVisible() ? growth : -item.frame.height - _rowUnit / 2;
        // Shifts add up: below an item that grew by 20 and a hidden one of height 40, with a row
        // of 10, a widget moves by 20 - 45 = -25.
        for (size_t other = 0; shift != 0 && other < _items.size(); ++other) {
            if (liesBelow(_items[other].place, item.place, movesAllColumns(item)))
                frames[other].y += shift;
        }
    }
    for (size_t i = 0; i < _items.size(); ++i) {
        PKWidgetBase* const widget = _items[i].widget.get();
        if (widget && !(widget->frame() == frames[i]))
            widget->setSize(frames[i]);
    }
    fitPageHeight();
}

void PKDetailsPage::fitPageHeight()
{
    float top = missingFloat;
    float bottom = 0;
    for (const PKDialogItem& item : _items) {
        if (item.widget && item.widget->isVisible()) {
            top = std::min(top, item.widget->frame().y);
            bottom = std::max(bottom, item.widget->frame().bottom());
        }
    }
    // Repeats the space above the first widget below the last: 12 and 300 give 312.
    setPageHeight(std::round(top + bottom));
    if (auto* const panel = dynamic_cast<PKScrollingPanel*>(parent()->parent()))
        panel->relayout();
}
