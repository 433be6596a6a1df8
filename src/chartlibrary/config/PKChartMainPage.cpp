/*
 * Keeps a list of the chart's parts in step with the pages shown beside it. The tag of the
 * selected row is the key throughout: it names the child page, chooses the type of page to make,
 * and finds the row again after a reload. Edits to the series go through commitGraphChange, whose
 * chartChanged notice comes back to onUpdate and reloads the list. Committing typed text or an
 * edit can destroy this page, so handlers take a life() watch first and test it before they touch
 * a member again. The list exists from the initial update on, and what can run earlier tests
 * _list.
 */
#include "chartlibrary/config/PKChartMainPage.h"

#include "chartlibrary/config/PKChartAxisPage.h"
#include "chartlibrary/config/PKChartDialogDataSource.h"
#include "chartlibrary/config/PKChartGeneralPage.h"
#include "chartlibrary/config/PKDescriptionPage.h"
#include "chartlibrary/config/PKLinkedChartsPage.h"
#include "chartlibrary/config/series/PKChartSeriesPage.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/definitions/seriesUnits.h"
#include "charts/widget/chartViewSettings.h"
#include "core/app/PKNotices.h"
#include "core/keys.h"
#include "widgets/contents/PKFont.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::string_view mainPageLayout = R"(objectlist, PKVirtualGridWidget, 2, 1, 23, 20
cancel, PKButtonWidget, 31, 21, 10, 1.5, , "Close"
)";
constexpr float captionCharacters = 20; // leaves room for a scroll bar
constexpr float fewestListLines = 10;

// Legends put "series|" before the name of a series.
std::string_view withoutLegendPrefix(std::string_view tag)
{
    constexpr std::string_view prefix = "series|";
    // "series|abc" becomes "abc", and a tag without the prefix passes unchanged. The result is a
    // view into the argument, which the constructor copies into _initialTag.
    return tag.starts_with(prefix) ? tag.substr(prefix.size()) : tag;
}

} // namespace

PKChartMainPage::PKChartMainPage(PKCustomWidget* parent, ConfiguredChart& chart, std::string_view initialTag)
    : PKChartPage(parent, chart, mainPageLayout)
    , _initialTag(withoutLegendPrefix(initialTag))
{
}

const PKActionMap& PKChartMainPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKChartMainPage::onInitialUpdate> },
        { "objectlist", "changed", actionHandler<&PKChartMainPage::onSelectionChanged> },
        { "objectlist", "gridadd", actionHandler<&PKChartMainPage::onAddSeries> },
        { "objectlist", "griddelete", actionHandler<&PKChartMainPage::onDeleteSeries> },
        { "objectlist", "gridup", actionHandler<&PKChartMainPage::onMoveUp> },
        { "objectlist", "griddown", actionHandler<&PKChartMainPage::onMoveDown> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

void PKChartMainPage::onInitialUpdate(std::string_view)
{
    control("cancel").setVisible(false); // it is there for Escape and the close box
    _list = &control<PKVirtualGridWidget>("objectlist");
    _list->setHeaderVisible(false);
    _list->nativeWidget()->setMultipleSelection(false);
    _list->addColumn(PKChartDialogDataSource::captionColumn, ColumnKind::Text, "Object", captionCharacters);
    _list->setDataSource(std::make_unique<PKChartDialogDataSource>(chart()));
    // The rows have to be loaded before the initial tag can be looked up among them.
    reloadList();
    // A tag that is not in the list gives a negative row, which std::max turns into the first row.
    _list->selectRow(std::max(_list->dataSource()->rowForKey(_initialTag), 0), true);
}

std::string PKChartMainPage::selectedTag() const
{
    // Layout and validation ask for the selected page too, so the tag must be answerable while
    // there is no list yet.
    return _list ? _list->cellValue(_list->selectedRow(), tagColumn) : std::string();
}

// An axis is also found by its tag in the other system of units.
int PKChartMainPage::rowForTag(const std::string& tag) const
{
    int row = _list->dataSource()->rowForKey(tag);
    // An axis tag is the axis prefix followed by a units key, so only the part after the prefix is
    // converted. Both conversions are tried because the tag doesn't tell its system. A miss is
    // negative, so std::max keeps the hit: with -1 for the English key and 3 for the metric one,
    // the row is 3. A tag that was found directly skips the loop.
    for (const std::string_view axis : { ChartPart::xAxis, ChartPart::yAxis })
        if (row < 0 && tag.starts_with(axis))
            for (const auto convert : { englishUnitsKey, metricUnitsKey })
                row = std::max(row,
                    _list->dataSource()->rowForKey(std::string(axis) + convert(tag.substr(axis.size()))));
    return row;
}

// Selects the same tag again, so that its page stays.
void PKChartMainPage::reloadList()
{
    // The tag is read before the reload, as the row number may belong to another part afterwards.
    const std::string tag = selectedTag();
    // Selection notices are held while the rows are replaced, or passing selections could switch
    // the page and commit half-way through.
    _list->nativeWidget()->holdSelectionNotices(true);
    _list->dataSource()->reload();
    _list->reloadData();
    _list->selectRow(rowForTag(tag), false);
    _list->nativeWidget()->holdSelectionNotices(false);
    enableListButtons();
    // The tag differs when its part is gone or an axis was found under its other units. Then a
    // single notice is sent by hand, so that the page follows.
    if (selectedTag() != tag)
        _list->nativeWidget()->sendSelectionChanged();
}

void PKChartMainPage::enableListButtons()
{
    const auto* const graph = dynamic_cast<const PKGraphConfig*>(chart().document().configuration());
    const std::string tag = selectedTag();
    // An index of -1 stands both for a panel that is no graph and for a part that is no series.
    // The tests of index >= 0 come first below, as they guard the cast to size_t and the use of
    // graph. With three series, index 2 turns "griddown" off, since 3 < 3 is false. Series with
    // the fixedSeries prefix can be moved but not deleted.
    const int index = graph ? graph->indexOfSeries(tag) : -1;
    _list->enableGridButton("gridadd", graph);
    _list->enableGridButton("griddelete", index >= 0 && !tag.starts_with(ChartPart::fixedSeries));
    _list->enableGridButton("gridup", index > 0);
    _list->enableGridButton("griddown", index >= 0 && size_t(index) + 1 < graph->series.size());
}

PKChartPage* PKChartMainPage::pageForTag(std::string_view tag) const
{
    // The list and the close button are children too. The cast leaves them out, and answers null
    // when there is no child of that name.
    return dynamic_cast<PKChartPage*>(childNamed(tag));
}

// Makes the page under its tag as name, by which pageForTag finds it later. Series and axes are
// told by prefix, the other parts by the whole tag. What follows an axis prefix is handed on as
// the units key. A tag that fits none gives null, and the caller then shows no page.
PKChartPage* PKChartMainPage::createPageForTag(const std::string& tag)
{
    const auto after = [&](std::string_view prefix) { return tag.substr(prefix.size()); };
    if (tag.starts_with(ChartPart::series))
        return &make<PKChartSeriesPage>(tag, chart());
    if (tag.starts_with(ChartPart::xAxis))
        return &make<PKChartAxisPage>(tag, chart(), PKChartAxisPage::Axis::X, after(ChartPart::xAxis));
    if (tag.starts_with(ChartPart::yAxis))
        return &make<PKChartAxisPage>(tag, chart(), PKChartAxisPage::Axis::Y, after(ChartPart::yAxis));
    if (tag == ChartPart::linkedCharts)
        return &make<PKLinkedChartsPage>(tag, chart());
    if (tag == ChartPart::description)
        return &make<PKDescriptionPage>(tag, chart());
    if (tag == chart().document().configuration()->typeKey())
        return &make<PKChartGeneralPage>(tag, chart(), tag);
    return nullptr;
}

void PKChartMainPage::onSelectionChanged(std::string_view)
{
    // What was typed last may change the rows, so the selected one is asked for afterwards.
    const auto alive = life().watch();
    commitPending();
    if (!alive)
        return;
    const std::string tag = selectedTag();
    // Runs before the new page is looked up, so a tag without a page leaves the space beside the
    // list empty.
    for (PKWidgetBase* child : children())
        if (dynamic_cast<PKChartPage*>(child) && child->name() != tag)
            child->setVisible(false);
    enableListButtons();

    PKChartPage* page = pageForTag(tag);
    if (!page) {
        page = createPageForTag(tag);
        if (!page)
            return;
        // Only a new page is created; one that was merely hidden keeps its controls and their
        // state.
        page->create();
    }
    // Set at each selection, so that a page made earlier takes over a caption that has changed
    // since.
    page->setTextForName(
        "pagetitle", _list->cellValue(_list->selectedRow(), PKChartDialogDataSource::captionColumn));
    page->raise("visible");
    page->setVisible(true);
    // The page must be current and visible by now, because layoutContent measures the selected
    // page and sets this frame around it. fitDialog then carries the new size outwards.
    relayout(true);
    fitDialog();
}

// Pages are made anew after a change of units, as they show and store values in the units with which they
// were made.
void PKChartMainPage::renewPages()
{
    const auto alive = life().watch();
    commitPending();
    if (!alive)
        return;
    // A copy, because deleteChild takes pages out of the children while the loop runs.
    const std::vector<PKWidgetBase*> widgets = children();
    for (PKWidgetBase* const widget : widgets)
        if (auto* const page = dynamic_cast<PKChartPage*>(widget))
            deleteChild(*page);
    // Cleared after the old pages are gone and before the next one is made, so that the new page
    // doesn't start from the old units.
    chart().units() = {};
    reloadList();
    // Called directly, because reloadList sends no notice when the tag stays the same, and the
    // page of that tag has just been deleted.
    onSelectionChanged({});
}

// Adds a series and marks its name, as she types that next.
void PKChartMainPage::onAddSeries(std::string_view)
{
    const auto alive = life().watch();
    commitPending();
    if (!alive)
        return;
    std::string name;
    const bool isAdded = commitGraphChange([&](PKGraphConfig& graph) {
        // The new series shares the X units of the last one, or has none if it is the first. They
        // are copied before addSeries, so they hold whatever that does to the list.
        const std::string unitsX(graph.series.empty() ? UnitsKey::none : graph.series.back().unitsX());
        PKDataSeriesConfig& series = graph.addSeries();
        series.setUnitsX(unitsX);
        series.setUnitsY(UnitsKey::none);
        name = series.name();
        // An earlier chart of this name may have hidden a series of the same name.
        if (isSeriesHidden(graph.name(), name))
            toggleSeriesHidden(graph.name(), name);
        return true;
    });
    if (!alive || !isAdded)
        return;
    // The commit has announced the change, and onUpdate has reloaded the list, so the row of the
    // new series can be found.
    _list->selectRow(_list->dataSource()->rowForKey(name), false);
    dialogFrame()->nativeWidget()->focusFirstField();
}

void PKChartMainPage::onDeleteSeries(std::string_view name)
{
    const auto alive = life().watch();
    // Remembered before the edit, because the reload it causes no longer finds the deleted series.
    const int row = _list->selectedRow();
    if (!commitGraphChange([&](PKGraphConfig& graph) { return graph.removeSeries(name); }) || !alive)
        return;
    // A page left behind would be found by pageForTag for a later series of the same name.
    if (PKChartPage* const page = pageForTag(name))
        deleteChild(*page);
    // Selects the row that moved into the gap, or the new last one: after row 4 of five is
    // deleted, min(4, 3) gives 3.
    _list->selectRow(std::min(row, _list->shownRowCount() - 1), true);
}

void PKChartMainPage::moveSeries(std::string_view name, int step)
{
    commitGraphChange([&](PKGraphConfig& graph) {
        const int from = graph.indexOfSeries(name);
        const int to = from + step;
        // An unknown name needs its own test: from is -1, and a step of 1 would make to a valid 0.
        // Answering false at either end of the list keeps the chart from being stored unchanged.
        if (from < 0 || to < 0 || size_t(to) >= graph.series.size())
            return false;
        std::swap(graph.series[from], graph.series[to]);
        return true;
    });
}

void PKChartMainPage::onUpdate(int noticeFlags, const PKObject* hint)
{
    const auto alive = life().watch();
    PKChartPage::onUpdate(noticeFlags, hint);
    if (alive && _list && noticeFlags & Notice::unitsOrWeekChanged)
        renewPages();
    // Tested again because renewPages commits pending text, which may have ended this page.
    if (!alive || !_list || !(noticeFlags & (Notice::chartChanged | Notice::channelsChanged)))
        return;
    const auto* const key = dynamic_cast<const PKStringObject*>(hint);
    // A notice without a name, or with an empty one, may concern this chart as well. Only a notice
    // that names another file is passed over.
    if (!key || key->value.empty() || key->value == chart().document().fileName())
        reloadList();
}

void PKChartMainPage::layoutContent()
{
    if (PKChartPage* const page = selectedPage()) {
        const PKSize size = page->frame().size();
        const float line = PKApp::current()->standardFont()->lineHeight();
        PKRect list = _list->frame();
        // The list is as high as the page beside it, but keeps its ten lines next to a low page.
        list.setHeight(std::max(size.height, std::round(fewestListLines * line)));
        _list->setFrame(list);
        // The list's own offset serves as the margin on all sides. With x 10, a list width of 200
        // and a page width of 400, the page starts at 220 and this frame becomes 630 wide: 10
        // before, between and after.
        page->setFrame(PKRect({ 2 * list.x + list.width, list.y }, size));
        setFrame(
            PKRect(frame().origin(), { 3 * list.x + list.width + size.width, 2 * list.y + list.height }));
    }
    PKChartPage::layoutContent();
}

bool PKChartMainPage::validate()
{
    PKChartPage* const page = selectedPage();
    // Stores the answer in _valid as well as returning it. Only the page on show is asked, and
    // without one there is nothing to object to.
    return _valid = !page || page->validate();
}
