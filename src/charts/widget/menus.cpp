/*
 * Builds the popup menus of a chart and opens them. showItemPopup() reads the kind of a pressed
 * item from its name and chooses the menu for a range, a series or an axis, while
 * showContextMenu() serves a place in the chart. The helpers collect entries in a MenuBuilder, and
 * showMenu() passes them to a PKPopupMenu. The key of an entry names its command, down to the
 * channel or the link that it concerns.
 */
#include "charts/widget/PKGraphWidget.h"

#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKSelectableGraphContent.h"
#include "charts/contents/plots/seriesTypes.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/widget/ChartItem.h"
#include "charts/widget/chartViewSettings.h"
#include "charts/widget/FacetCursor.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/channelTables.h"
#include "widgets/menus/PKPopupMenu.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {
constexpr std::string_view rangeMenuName = "rangepopup_graph";
constexpr float shortestPan = 2; // pixels; less is a click

// Entries in sections, with a line between those that have any.
class MenuBuilder {
public:
    // The reference answered is good only until the next add(), which may move the entries in
    // memory.
    PKMenuItem& add(std::string_view key, std::string_view title, int flags = 0)
    {
        // The first entry of a section brings the line, so a section that stays empty leaves none,
        // and neither does one at the top. exchange() clears the mark in either case.
        if (std::exchange(_isNewSection, false) && !items.empty())
            items.emplace_back();
        return items.emplace_back(PKMenuItem { std::string(key), std::string(title), flags, {} });
    }
    void beginSection() { _isNewSection = true; }

    std::vector<PKMenuItem> items;

private:
    bool _isNewSection = false;
};

int checkedIf(bool condition)
{
    return condition ? PKMenuItem::checked : 0;
}

void addZoomBack(MenuBuilder& menu, const PKZoomHistory& history)
{
    // Depends on the base and not on the zoomed levels: with a base, both entries are enabled even
    // before the first zoom.
    const int flags = history.isEmpty() ? PKMenuItem::disabled : 0;
    menu.add("zoomprev", "Zoom Previous", flags);
    menu.add("zoomall", "Zoom Fit All", flags);
}

void addSampleCommands(MenuBuilder& menu, const PKWorkoutDocument& workout)
{
    constexpr std::pair<std::string_view, std::string_view> commands[]
        = { { "cutrange_", "Cut" }, { "copyrange_", "Copy" }, { "clearrange_", "Clear" } };
    std::vector<std::string> channels = workout.channelNames();
    // Elapsed time and distance are not offered as channels of their own. A workout that has
    // nothing else gets no section.
    std::erase_if(channels, [](const std::string& name) {
        return name.empty() || name == Channel::elapsedtime || name == Channel::elapseddistance;
    });
    if (channels.empty())
        return;
    menu.beginSection();
    for (const auto& [prefix, title] : commands) {
        // The command itself has no key and only opens a list. Its entries join prefix and
        // channel, so "cutrange_" and a channel "power" give "cutrange_power".
        PKMenuItem& command = menu.add({}, title);
        command.addSubItem(std::string(prefix).append(RangeId::all), "All Channels");
        for (const std::string& channel : channels)
            command.addSubItem(std::string(prefix) + channel, channelDisplayName(channel));
    }
}

std::vector<PKMenuItem> rangeMenu(const PKRangeItemBase& range, const PKGraphConfig& chart,
    const PKZoomHistory& history, const PKDocumentBase* document)
{
    MenuBuilder menu;
    const auto isUsersTag = [](const std::string& tag) { return compareNoCase(tag, RangeTag::user) == 0; };
    // The transient range can be saved but not edited. Others can be edited if they have the
    // user's tag, in capital or small letters.
    if (range.name() == RangeId::transient)
        menu.add("saverange", "Save Selection");
    else if (std::ranges::any_of(range.tags(), isUsersTag))
        menu.add("editrange", "Edit " + range.displayName());
    // In other modes showChart() sets an empty base, so there would be no level to go back to.
    if (!chart.isStacked && chart.rangeMode == RangeMode::Highlight) {
        menu.add("zoomrange", "Zoom " + range.displayName());
        addZoomBack(menu, history);
    }
    // The cast also gives null when there is no document, and the menu then ends without commands
    // for samples.
    if (const auto* workout = dynamic_cast<const PKWorkoutDocument*>(document))
        addSampleCommands(menu, *workout);
    return menu.items;
}

// A choice is stored as its title in small letters; its key is that word after the prefix.
void addStyleChoices(MenuBuilder& menu, const PKDataSeriesConfig& series)
{
    const struct {
        std::string_view title;
        std::string prefix;
        // Refers to the text in the series itself, which must outlive this table; the table ends
        // with the call.
        const std::string& chosen;
        std::vector<std::string_view> choices;
    } styles[] = {
        { "Line style", "linestyle", series.lineStyle, { "Solid", "Dot", "Dash", "None" } },
        { "Line weight", "lineweight", series.lineWeight, { "Thin", "Medium", "Thick" } },
        { "Symbol style", "symbolstyle", series.symbol, { "Circle", "Square", "Triangle", "None" } },
        { "Symbol size", "symbolsize", series.symbolSize, { "Small", "Medium", "Large" } },
    };
    menu.beginSection();
    for (const auto& style : styles) {
        PKMenuItem& item = menu.add({}, style.title);
        for (const std::string_view choice : style.choices) {
            // "Dash" gives the value "dash" and the key "linestyledash". A stored value with a
            // capital letter would match no choice.
            const std::string value = toLowerCase(choice);
            item.addSubItem(style.prefix + value, choice, checkedIf(value == style.chosen));
        }
    }
}

std::vector<PKMenuItem> seriesMenu(const ChartItem& item, const PKGraphConfig& chart)
{
    const PKDataSeriesConfig* const series = chart.findSeries(item.seriesName);
    // The empty list keeps showMenu() from opening anything.
    if (!series)
        return {};
    MenuBuilder menu;
    if (!item.rangeKey.empty()) {
        // Tracking goes by series and range together, so it picks a single plot. Hiding goes by
        // the series alone and so concerns all of its ranges.
        const bool isTracked = trackedPlot(chart.name()) == plotKey(item.seriesName, item.rangeKey);
        menu.add("trackitem", "Track with cursor", checkedIf(isTracked));
        menu.add("hideitem", "Hide", checkedIf(isSeriesHidden(chart.name(), item.seriesName)));
    }
    // Styles are offered for types that draw a line; a type that is not found gets none.
    if (const PKSeriesType* const type = findSeriesType(series->chartType); type && type->hasLine)
        addStyleChoices(menu, *series);
    menu.beginSection();
    menu.add("configure", "Configure " + series->title + "...");
    return menu.items;
}

std::vector<PKMenuItem> axisMenu(const ChartItem& item, const PKGraphConfig& chart)
{
    MenuBuilder menu;
    if (item.kind == ChartItem::Kind::YAxis) {
        const std::string& label = PKApp::current()->unitsByName(item.unitsKey).label();
        // An axis without an entry in the configuration counts as one whose grid lines are not
        // always shown.
        const auto axis = chart.yAxes.find(item.unitsKey);
        menu.add("showgridlines",
            label.empty() ? "Always Show Grid Lines" : "Always Show Grid Lines for " + label,
            checkedIf(axis != chart.yAxes.end() && axis->second.showsGridLines));
        menu.beginSection();
    }
    menu.add("configure", "Configure...");
    return menu.items;
}

// A link is a path, a name, a start and an end with tabs between, or "path:start:end".
void addLink(MenuBuilder& menu, const std::string& seriesTitle, std::string link)
{
    // Text in neither form is passed on as it is and serves as its own name.
    std::string name = link;
    // Tabs are tested before colons, so a path or a name may contain colons in this form.
    if (const auto fields = splitString(link, '\t'); fields.size() >= 2) {
        name = fields[1];
    } else if (const auto parts = splitString(link, ':'); parts.size() == 3) {
        // "rides/hill.abc:60:120" gets the name "hill" and becomes a link of four fields: the
        // path, the name, 60 and 120. A further colon in the path would make four parts, and the
        // text would stay whole.
        name = PKApp::current()->removeExtension(PKApp::current()->fileName(parts[0]));
        link = joinStrings("\t", { parts[0], name, parts[1], parts[2] });
    }
    menu.add("navigate\t" + link, seriesTitle + ": " + name);
}

void addLinks(
    MenuBuilder& menu, const PKFacetContent& facet, const PKChartCursor& cursor, const PKGraphConfig& chart)
{
    for (const PKPlotContent* plot : facet.plots()) {
        const PKVector& links = plot->samples()->link;
        const PKDataSeriesConfig* const series = chart.findSeries(plot->seriesName());
        // A link is found by the index of its sample, so the links must be text and as many as the
        // x values. Otherwise an index could lead to the wrong link or past the end.
        if (!series || !links.isText() || links.count() != plot->samples()->x.count())
            continue;
        const uint32_t index = indexAtCursor(*plot, cursor);
        if (index == noIndex || links.isMissing(index))
            continue;
        // One sample may hold several links, one on each line, and each becomes an entry.
        for (std::string& link : splitString(links.textAt(index), '\n'))
            addLink(menu, series->title, std::move(link));
    }
}
} // namespace

void PKGraphWidget::showItemPopup(const PKSelectableGraphContent& content, PKPoint point)
{
    const ChartItem item(content.name());
    switch (item.kind) {
    case ChartItem::Kind::RangeLabel:
        // The range comes from the press and not from the name of the label. Without one no menu
        // opens.
        if (const auto range = pressedRange()) {
            // The menu hangs from the lower left corner of the label, whose frame must first be
            // converted to the coordinates of the root.
            const PKRect label = content.convertRectToAncestor(rootContent(), content.frame());
            showMenu(rangeMenuName, rangeMenu(*range, *chart(), _zoomHistory, document()),
                { label.x, label.bottom() });
        }
        break;
    case ChartItem::Kind::LegendEntry:
    case ChartItem::Kind::SeriesLabel:
        showMenu("seriespopup", seriesMenu(item, *chart()), point);
        break;
    case ChartItem::Kind::XAxis:
        // A press on this axis may also be a pan. From 100, a release at 101.5 still opens the
        // menu, and one at 102 does not.
        if (std::fabs(point.x - _mouseDownPoint.x) < shortestPan)
            showMenu("xaxispopup", axisMenu(item, *chart()), point);
        break;
    case ChartItem::Kind::YAxis:
        showMenu("yaxispopup", axisMenu(item, *chart()), point);
        break;
    case ChartItem::Kind::None:
        break;
    }
}

void PKGraphWidget::showContextMenu(PKPoint point)
{
    MenuBuilder menu;
    // Comes first, because the links below are looked up at the cursor that this stores in the
    // pane.
    setCursorFromPoint(point);
    if (pane().isCursorTracking() && hasDragSelection()) {
        // Tracking must be off before the notice goes out, as placeCursorLine() asks for it when
        // it chooses between dotted and plain lines.
        pane().setCursorTracking(false);
        transientSelectionChanged();
        pane().sendNotice(Notice::cursorChanged);
        menu.add("saverange", "Save Selection");
        // Saving is offered in any case, but zooming needs a transient range to take its name
        // from.
        if (const auto selection = document() ? document()->transientRange() : nullptr)
            menu.add("zoomrange", "Zoom " + selection->displayName());
    } else if (_cursor.facet && !isMissingValue(_cursor.x) && facetAt(point)) {
        // Without a value at this point the pane would still hold an earlier place, and the links
        // would be those of another sample. This is why _cursor.x is tested first.
        addLinks(menu, *_cursor.facet.get(), pane().cursor(), *chart());
    }
    if (chart()->rangeMode == RangeMode::Highlight) {
        menu.beginSection();
        menu.add("selectall", "Select All");
        menu.beginSection();
        addZoomBack(menu, _zoomHistory);
    }
    _anchor = {};
    showMenu(rangeMenuName, std::move(menu.items), point);
}

void PKGraphWidget::showMenu(std::string_view name, std::vector<PKMenuItem> items, PKPoint point)
{
    if (items.empty())
        return;
    // The view handles all menus but that of ranges, and does not hear a chart in a tile or on a page.
    const bool isUnheard = name != rangeMenuName && (_isTile || dialogFrame());
    PKPopupMenu menu(name);
    for (PKMenuItem& item : items) {
        // Adds to the flags, so that a check mark stays visible on a disabled entry.
        if (isUnheard)
            item.flags |= PKMenuItem::disabled;
        menu.addItem(std::move(item));
    }
    menu.popup(*this, point);
}
