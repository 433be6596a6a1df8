#include "panels/details/PKDetailsPage.h"

#include "athlete/library/PKHomeDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "panels/panelNotices.h"
#include "widgets/entries/isBeingEdited.h"
#include "widgets/entries/PKTokenFieldWidget.h"

#include <algorithm>

PKDetailsPage::PKDetailsPage(PKCustomWidget* frame, Look look)
    : PKDialogPageBase(frame)
    , _look(look)
{
}

const PKActionMap& PKDetailsPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKDetailsPage::onInitialUpdate> },
        { "", "rowschanged", actionHandler<&PKDetailsPage::onRowsChanged> },
        { "tags", "changed", actionHandler<&PKDetailsPage::sizeTagsToContent> },
        { "tags", "autocomplete", actionHandler<&PKDetailsPage::suggestTags> },
        { "zonespulldown", "changed", actionHandler<&PKDetailsPage::chooseLevelsScheme> },
        { "levels", "completed", actionHandler<&PKDetailsPage::showLevels> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

std::string PKDetailsPage::paneDocumentPath(const PKWidgetBase& widget)
{
    const PKChartPane* const pane = PKChartPane::of(widget);
    return pane && pane->document() ? pane->document()->path() : std::string();
}

void PKDetailsPage::setViewSetting(std::string_view group, std::string_view key, std::string_view value)
{
    if (PKHomeDocument* const home = PKApp::current()->homeDocument())
        home->viewSettings(group).setValueForKey(key, value);
}

void PKDetailsPage::parseLayout()
{
    _metricRows = buildMetricRows();
    _layoutText = layoutText();
    PKDialogPageBase::parseLayout();
}

template <class Operation> void PKDetailsPage::show(Operation operation)
{
    const bool wasShowing = std::exchange(_isShowing, true);
    operation();
    _isShowing = wasShowing;
}

void PKDetailsPage::onInitialUpdate(std::string_view)
{
    _unstored.clear();
    _heights.clear();
    _expanded.clear();
    _listedSchemesKey.clear();
    show([this] { prepareWidgets(); });
    refreshFromDocument();
    placeWidgets();
}

// Makes all widgets anew, and leaves the user in his field. The old one keeps the keys until the new one of
// that name takes them over, or they would go to a list.
void PKDetailsPage::rebuild()
{
    const auto alive = life().watch();
    commitPending(); // while the field belongs to the page
    if (!alive)
        return;
    const auto item = std::ranges::find_if(_items, [](const PKDialogItem& each) {
        return each.widget && each.widget->nativeWidget() && each.widget->nativeWidget()->hasFocus();
    });
    const std::unique_ptr<PKWidgetBase> left(item != _items.end() ? item->widget.get() : nullptr);
    if (left)
        removeChild(*left);
    create();
    if (const PKDialogItem* const entered = left ? findItem(left->name()) : nullptr)
        entered->widget->nativeWidget()->takeFocusFrom(*left->nativeWidget());
}

void PKDetailsPage::refreshFromDocument()
{
    // New widgets would end the user's edit in the middle of a word: the rows wait for him.
    if (buildMetricRows() != _metricRows && !isBeingEdited(*this))
        return rebuild();
    show([this] {
        showEntries();
        showDetails();
        showLevelsSchemes();
    });
}

void PKDetailsPage::onUpdate(int noticeFlags, const PKObject* hint)
{
    if (!PKApp::current()->isMainThread())
        return;
    PKDialogPageBase::onUpdate(noticeFlags, hint);
    if (!document())
        return;
    if (noticeFlags & Notice::unitsOrWeekChanged) // or what is typed beside "km" would be read as miles
        rebuild();
    else if (isChangeOfDocument(noticeFlags, hint, document())
        || (noticeFlags & Notice::sportsChanged && buildMetricRows() != _metricRows))
        refreshFromDocument();
}

bool PKDetailsPage::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    if (!document() || (_isShowing && action == "changed"))
        return false;
    if (!dynamic_cast<PKEntryWidget*>(childNamed(sender)))
        return dispatch(sender, action, argument);

    // Stores an entry once for each change: it also completes after a pause that has stored it, and at a
    // Return without an edit. Its text may then be rounded, or older than what a sync brought.
    const std::string entry(sender);
    const bool isCompleted = action == "completed";
    const bool mayHaveEnded = isCompleted || action == "tokenchanged";
    if (action == "changed")
        _unstored.insert(entry);
    const auto alive = life().watch();
    if (!isCompleted || _unstored.erase(entry))
        dispatch(entry, action, argument);
    if (alive && mayHaveEnded && !hasPendingEdit(entry))
        catchUp();
    return true;
}

bool PKDetailsPage::dispatch(std::string_view sender, std::string_view action, std::string_view argument)
{
    if (const auto group = _expanded.find(sender); group != _expanded.end() && action == "clicked") {
        setGroupExpanded(sender, !group->second);
        return true;
    }
    for (const PKAthleteMetric& metric : _metricRows) {
        if (handleMetricAction(metric, sender, action))
            return true;
    }
    return PKDialogPageBase::sendAction(sender, action, argument);
}

void PKDetailsPage::catchUp()
{
    show([this] { showEntries(); });
    // The rows are built later, as the edit may have ended because the page is about to go.
    if (buildMetricRows() != _metricRows)
        postAction(name(), "rowschanged", {});
}

void PKDetailsPage::showTags(const PKTagSet& tags)
{
    if (hasPendingEdit("tags"))
        return;
    refillTokens("tags", tags);
    _shownTags = tags;
    sizeTagsToContent();
}

// Takes only the user's changes: while a tag was half typed, the field missed those of others.
std::optional<PKTagSet> PKDetailsPage::takeEditedTags(const PKTagSet& stored)
{
    const PKTagSet typed = widgetNamed<PKTokenFieldWidget>("tags").tokens();
    const auto lacks = [](const PKTagSet& tags, const std::string& tag) {
        return std::ranges::find(tags, tag) == tags.end(); // in this spelling
    };
    PKTagSet tags = stored;
    for (const std::string& tag : _shownTags) {
        if (lacks(typed, tag))
            tags.erase(tag);
    }
    for (const std::string& tag : typed) {
        if (lacks(_shownTags, tag))
            tags.insert(tag);
    }
    _shownTags = typed;
    return tags != stored ? std::optional(tags) : std::nullopt;
}

void PKDetailsPage::suggestTags(std::string_view typed)
{
    PKTagSet tags = knownTags();
    std::erase_if(tags, [&](const std::string& tag) { return !startsWithNoCase(tag, typed); });
    widgetNamed<PKTokenFieldWidget>("tags").nativeWidget()->setCompletions(tags);
}

void PKDetailsPage::sizeTagsToContent(std::string_view)
{
    sizeToContent("tags", { 1, 6 });
}
