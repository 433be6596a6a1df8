/*
 * Works out the menu for the selected ranges and opens it at the cursor. onRangePopup gathers the
 * selection, whether zooming applies and a workout's channels into a subject; rangeMenuItems turns
 * that into entries without touching a widget, one group of them per helper. An entry's key is its
 * command, followed by an underscore and a channel, or "all", where it acts on samples.
 */
#include "mainwindow/explorer/rangeMenu.h"

#include "core/channelTables.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {
using MenuItems = std::vector<PKMenuItem>;
using Channels = std::set<std::string>;

PKMenuItem menuItem(std::string_view key, std::string title)
{
    return { std::string(key), std::move(title), 0, {} };
}

MenuItems saveItems(const RangeMenuSubject& subject)
{
    if (std::ranges::count(subject.ranges, RangeId::transient, &RangeMenuSubject::Range::id) == 0)
        return {};
    return { menuItem("saverange", "Save \"Selection\"") };
}

MenuItems editItems(const RangeMenuSubject& subject)
{
    // A single range of another kind among those selected takes editing and deleting away. This
    // also holds for an empty selection, so front() below relies on rangeMenuItems having returned
    // early for that.
    if (!std::ranges::all_of(subject.ranges, [](const auto& range) { return range.id.starts_with("range"); }))
        return {};
    if (subject.ranges.size() > 1)
        return { menuItem("deleterange", formatString("Delete %u Ranges", subject.ranges.size())) };
    const std::string& name = subject.ranges.front().name;
    return { menuItem("editrange", formatString("Edit \"%s\"", name)),
        menuItem("deleterange", formatString("Delete \"%s\"", name)) };
}

MenuItems zoomItems(const RangeMenuSubject& subject)
{
    if (!subject.canZoom)
        return {};
    MenuItems items { menuItem("zoomprev", "Zoom Previous"), menuItem("zoomall", "Zoom Fit All") };
    if (subject.ranges.size() == 1)
        items.insert(items.begin(), menuItem("zoomrange", formatString("Zoom %s", subject.ranges[0].name)));
    return items;
}

void addChannels(PKMenuItem& menu, std::string_view command, const Channels& channels)
{
    // The set yields channels in the order of their internal names, not of the titles shown.
    // "cutrange" and a channel "speed" give the key "cutrange_speed".
    for (const std::string& channel : channels)
        menu.addSubItem(formatString("%s_%s", command, channel), channelDisplayName(channel));
}

MenuItems sampleItems(const std::string& rangeName, const Channels& channels)
{
    constexpr std::pair<std::string_view, std::string_view> commands[]
        = { { "cutrange", "Cut" }, { "copyrange", "Copy" }, { "clearrange", "Clear" } };
    MenuItems items;
    for (const auto& [command, verb] : commands) {
        // The key is empty because the commands are on the sub-items. The reference holds only
        // until the next emplace_back, so each menu is completed within its turn.
        PKMenuItem& menu = items.emplace_back(menuItem({}, formatString("%s \"%s\"", verb, rangeName)));
        menu.addSubItem(formatString("%s_all", command), "All Channels");
        // A single channel would only repeat "All Channels".
        if (channels.size() > 1) {
            menu.addSeparator();
            addChannels(menu, command, channels);
        }
    }
    return items;
}

MenuItems segmentItems(const std::string& rangeName, Channels channels)
{
    using namespace Channel;
    // Looked up before the loop below takes both channels out of this function's own copy.
    const bool hasTrack
        = channels.contains(std::string(latitude)) && channels.contains(std::string(longitude));
    for (const std::string_view ofPlace : { latitude, longitude, elevation, elevation3 })
        channels.erase(std::string(ofPlace));

    PKMenuItem snap = menuItem({}, formatString("Snap \"%s\"", rangeName));
    addChannels(snap, "snaprange", channels);
    PKMenuItem segment = menuItem({}, formatString("New Segment from \"%s\"", rangeName));
    addChannels(segment, "newsegment", channels);
    // Without both latitude and longitude the entry stays in view but cannot be chosen; snapping
    // does not depend on them.
    segment.flags = hasTrack ? 0 : PKMenuItem::disabled;
    return { snap, segment };
}

Channels editableChannels(const PKWorkoutDocument& workout)
{
    Channels channels;
    for (const std::string& name : workout.channelNames()) {
        if (!name.empty() && name != Channel::elapsedtime && name != Channel::elapseddistance)
            channels.insert(name);
    }
    return channels;
}
} // namespace

std::vector<PKMenuItem> rangeMenuItems(const RangeMenuSubject& subject)
{
    if (subject.ranges.empty())
        return {};
    std::vector<MenuItems> groups { saveItems(subject), editItems(subject), zoomItems(subject) };
    // An athlete's ranges have no channels, and the titles of these menus name one range, so
    // several selected leave both groups out.
    if (subject.channels && subject.ranges.size() == 1) {
        groups.push_back(sampleItems(subject.ranges[0].name, *subject.channels));
        groups.push_back(segmentItems(subject.ranges[0].name, *subject.channels));
    }
    MenuItems items;
    for (const MenuItems& group : groups) {
        // A default item parts two groups, and only where both have entries, so none leads, trails
        // or doubles. Two edit entries and three for zooming make six items; with no zooming, just
        // the two.
        if (!items.empty() && !group.empty())
            items.emplace_back();
        items.insert(items.end(), group.begin(), group.end());
    }
    return items;
}

void PKExplorerWidget::onRangePopup(std::string_view)
{
    RangeMenuSubject subject;
    for (const auto& item : selectedItems())
        subject.ranges.push_back({ item->key(), item->displayName() });
    subject.canZoom = rootWidget() && rootWidget()->isHighlightingRanges();
    // Left without a value for an athlete, which differs from a workout with an empty set: that
    // one still gets the channel groups.
    if (const auto* workout = dynamic_cast<const PKWorkoutDocument*>(document()))
        subject.channels = editableChannels(*workout);

    PKPopupMenu menu("rangepopup_rhe");
    for (PKMenuItem& item : rangeMenuItems(subject))
        menu.addItem(std::move(item));
    // Nothing opens when no range is selected, or when no group applies to those that are.
    if (!menu.items().empty())
        menu.popup(*this, PKApp::current()->cursorPosition(this));
}
