/*
 * Lays out the page of a workout's details, fills it from the document and ties the widgets'
 * actions to the methods that store their entries. The layout is a text table, to which each
 * metric for the workout's sport adds a row. showEntries() fills in the workout's fields, while
 * showDetails() sees to the sport, the channels, the hints and which groups are open. Both spare
 * what the user is editing: a pending edit keeps the value remembered from before it, and its
 * group is neither opened nor closed.
 */
#include "panels/workoutpage/PKWorkoutSettingsPage.h"

#include "athlete/library/PKHomeDocument.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKStaticWidget.h"

namespace {
// A group comes after its widgets, so that it lies below them and leaves them their clicks.
constexpr std::string_view workoutLayout = std::string_view(R"(
sporttype,      PKButtonWidget,          5,    1,     12,  4,   nostandard
sporttypetext,  PKStaticTextFieldWidget, 1,    5.3,   20,  1,   center|middle
datelabel,      PKStaticTextFieldWidget, 18,   1,     14,  1,   right|middle,  "Date and Time"
date,           PKDateTimeWidget,        34,   1,     27,  1,   date|time
titlelabel,     PKStaticTextFieldWidget, 18,   2.5,   14,  1,   right|middle,  "Title"
title,          PKTextFieldWidget,       34,   2.5,   73,  1,   limit(100)
codelabel,      PKStaticTextFieldWidget, 18,   4,     14,  1,   right|middle,  "Workout Code"
code,           PKTextFieldWidget,       34,   4,     73,  1,   limit(100)
tagslabel,      PKStaticTextFieldWidget, 21,   5.5,   11,  1,   right|middle,  "Tags"
tags,           PKTokenFieldWidget,      34,   5.5,   73,  1
channelslabel,  PKStaticTextFieldWidget, 18,   7,     14,  1,   right|middle,  "Channels"
channels,       PKTokenFieldWidget,      34,   7,     73,  1
tsslabel,       PKStaticTextFieldWidget, 1,    11,    9,   1,   right|middle,  "TSS"
durationlabel,  PKStaticTextFieldWidget, 1,    12.5,  9,   1,   right|middle,  "Duration"
distancelabel,  PKStaticTextFieldWidget, 1,    14,    9,   1,   right|middle,  "Distance"
worklabel,      PKStaticTextFieldWidget, 1,    15.5,  9,   1,   right|middle,  "Work"
plannedlabel,   PKStaticTextFieldWidget, 11,   9.6,   9.5, 1,   left|middle,   "Planned"
ptss,           PKTextFieldWidget,       11,   11,    9.5, 1,   nonnegative
pduration,      PKTextFieldWidget,       11,   12.5,  9.5, 1,   time
pdistance,      PKTextFieldWidget,       11,   14,    9.5, 1,   nonnegative
pwork,          PKTextFieldWidget,       11,   15.5,  9.5, 1,   nonnegative
completedlabel, PKStaticTextFieldWidget, 21.5, 9.6,   11,  1,   left|middle,   "Completed"
ctss,           PKTextFieldWidget,       21.5, 11,    9.5, 1,   nonnegative
cduration,      PKTextFieldWidget,       21.5, 12.5,  9.5, 1,   time
cdistance,      PKTextFieldWidget,       21.5, 14,    9.5, 1,   nonnegative
cwork,          PKTextFieldWidget,       21.5, 15.5,  9.5, 1,   nonnegative
tssunits,       PKStaticTextFieldWidget, 32,   11,    7,   1
durationunits,  PKStaticTextFieldWidget, 32,   12.5,  7,   1
distanceunits,  PKStaticTextFieldWidget, 32,   14,    7,   1
workunits,      PKStaticTextFieldWidget, 32,   15.5,  7,   1
desc,           PKTextEditWidget,        41,   11,    66,  4
descgroup,      PKGroupBoxWidget,        41,   9.8,   66,  5.5, left|middle,   "Description"
notes,          PKTextEditWidget,        41,   17,    66,  4
notesgroup,     PKGroupBoxWidget,        41,   15.8,  66,  5.5, left|middle,   "Post-Workout Notes"
zoneslabel,     PKStaticTextFieldWidget, 41,   21.75, 15,  1,   "",            "Training Levels"
zonespulldown,  PKPullDownWidget,        57,   21.75, 50,  1.5
zones,          PKTextEditWidget,        41,   23.25, 66,  10,  disable
metricslabel,   PKStaticTextFieldWidget, 21.5, 17.6,  11,  1,   left|middle,   "Metrics"
)")
                                               .substr(1);
// The metrics start below their heading, which stands at 17.6, and keep the spacing of the totals
// above: three of them lie at 19, 20.5 and 22.
constexpr float firstValueRow = 19;
constexpr float rowsPerValue = 1.5f;
// Descriptions and notes start with 4 lines in the table and then follow their text within these
// bounds, which the constructor also passes on for the levels.
constexpr int fewestTextLines = 3;
constexpr int mostTextLines = 16;
} // namespace

PKWorkoutSettingsPage::PKWorkoutSettingsPage(PKCustomWidget* frame)
    : PKDetailsPage(frame, { .arrowColumn = 1, .levels = { fewestTextLines, mostTextLines } })
    , _workout(paneDocumentPath(*this))
{
}

PKWorkoutSettingsPage::~PKWorkoutSettingsPage()
{
    // Runs while _workout is still open, as members are destroyed after this body. Without a
    // workout there are no notes to tidy.
    if (_workout)
        removeEmptyNotes();
}

const PKActionMap& PKWorkoutSettingsPage::actionMap() const
{
    using Page = PKWorkoutSettingsPage;
    // The names must match those in the layout table. For the two long texts, "changed" adjusts
    // the height while the user types, and "completed" stores the result. An action brings nothing
    // but a string, so the template argument tells storeTotal() which of the four totals is meant.
    static constexpr PKActionEntry entries[] = {
        { "sporttype", "clicked", actionHandler<&Page::showSportMenu> },
        { "sporttypepopup", "clicked", actionHandler<&Page::setSportFromMenu> },
        { "date", "completed", actionHandler<&Page::storeDate> },
        { "title", "completed", actionHandler<&Page::storeTitle> },
        { "code", "completed", actionHandler<&Page::storeCode> },
        { "tags", "tokenchanged", actionHandler<&Page::storeTags> },
        { "ptss", "completed", actionHandler<&Page::storePlanned<Total::Stress>> },
        { "pduration", "completed", actionHandler<&Page::storePlanned<Total::Duration>> },
        { "pdistance", "completed", actionHandler<&Page::storePlanned<Total::Distance>> },
        { "pwork", "completed", actionHandler<&Page::storePlanned<Total::Work>> },
        { "ctss", "completed", actionHandler<&Page::storeCompleted<Total::Stress>> },
        { "cduration", "completed", actionHandler<&Page::storeCompleted<Total::Duration>> },
        { "cdistance", "completed", actionHandler<&Page::storeCompleted<Total::Distance>> },
        { "cwork", "completed", actionHandler<&Page::storeCompleted<Total::Work>> },
        { "desc", "changed", actionHandler<&Page::sizeDescriptionToContent> },
        { "desc", "completed", actionHandler<&Page::storeDescription> },
        { "notes", "changed", actionHandler<&Page::sizeNotesToContent> },
        { "notes", "completed", actionHandler<&Page::storeNotes> },
    };
    static const PKActionMap map { &PKDetailsPage::actionMap(), entries };
    return map;
}

std::vector<PKAthleteMetric> PKWorkoutSettingsPage::buildMetricRows() const
{
    // The choice of metrics depends on the sport, and without a workout it is made for an empty
    // one.
    return workoutPageMetrics(_workout ? _workout->sportType() : std::string());
}

std::string PKWorkoutSettingsPage::layoutText() const
{
    // The fixed table ends with a line break, so the metrics' rows can be added straight after it.
    std::string text(workoutLayout);
    float y = firstValueRow;
    for (const PKAthleteMetric& metric : metricRows()) {
        // The key names all three widgets of a row: a key "abc" gives "abclabel", "abc" and
        // "abcunits". The ending of the last is what prepareWidgets() looks for. The entry and its
        // units share the columns of the completed totals, at 21.5 and 32, and the label ends at
        // 20.5, just before them.
        const std::string key(metric.key);
        text += layoutRow(
            key + "label", "PKStaticTextFieldWidget", { 0.5f, y, 20, 1 }, "right|middle", metric.label);
        text += layoutRow(key, "PKTextFieldWidget", { 21.5f, y, 9.5f, 1 });
        text += layoutRow(key + "units", "PKStaticTextFieldWidget", { 32, y, 8, 1 });
        y += rowsPerValue;
    }
    return text;
}

void PKWorkoutSettingsPage::prepareWidgets()
{
    _shownNotes.clear();
    removeEmptyNotes();
    widgetNamed<PKButtonWidget>("sporttype").nativeWidget()->setBorderEdges(0);
    widgetNamed<PKTextEditWidget>("zones").nativeWidget()->setWrapLines(false);
    // No action stores the channels, so this entry is for reading only.
    widgetNamed<PKWidgetBase>("channels").setEnabled(false);
    for (const PKDialogItem& item : _items) {
        // Covers the units of the totals and of the metrics alike. A widget that is given a name
        // with this ending has to be a PKStaticWidget too.
        if (item.name.ends_with("units"))
            widgetNamed<PKStaticWidget>(item.name).setFont(PKApp::current()->font(90, false, false, false));
    }
}

void PKWorkoutSettingsPage::showEntries()
{
    // One copy serves all the entries, so that they agree with each other.
    const PKWorkoutFields fields = _workout->fields();
    showTitle(fields.title);
    refillText("code", fields.code);
    refillText("desc", fields.description);
    // During an edit the text from before it is kept. Taking the document's text now would make a
    // change from elsewhere look like the point where this edit began. The start time below
    // follows the same rule.
    if (!hasPendingEdit("desc"))
        _descriptionBefore = fields.description;
    // Comes after the refill, since the height follows the text.
    sizeDescriptionToContent();
    if (!hasPendingEdit("date"))
        _startBefore = fields.start;
    if (!_isDateRefused) // a refused date stays beside its red label
        refillDateTime("date", fields.start);
    showTags(fields.tags);
    showNotes();
    showTotals(fields);
    for (const PKAthleteMetric& metric : metricRows())
        showMetricRow(metric);
}

void PKWorkoutSettingsPage::showDetails()
{
    showSportType();
    // A refusal lasts until the user has left the entry. The entry then gets the document's date
    // back, which showEntries() has held off while the refusal stood.
    if (_isDateRefused && !hasPendingEdit("date")) {
        setDateRefused(false);
        refillDateTime("date", _workout->startDateTime());
    }
    const std::vector<std::string> channels = _workout->channelNames();
    setTokensForName("channels", { channels.begin(), channels.end() });
    // The tokens have to be in place before their height is measured; it stays between 1 and 10
    // lines.
    sizeToContent("channels", { 1, 10 });
    showTotalHints();
    // Another pane may have closed one of these groups, which is no reason to end an edit in this pane.
    for (const std::string edit : { "desc", "notes" }) {
        // Only a stored "0" closes a group; any other value leaves it open.
        if (!hasPendingEdit(edit))
            setGroupExpanded(edit + "group", storedViewSetting(edit + "group", groupSettingKey()) != "0");
    }
}

bool PKWorkoutSettingsPage::movesAllColumns(const PKDialogItem& item) const
{
    // Both lie above the totals on the left and the texts on the right, so when they grow, the two
    // columns have to move down together. The description and the notes grow within the right
    // column and leave the totals and metrics in place.
    return item.name == "tags" || item.name == "channels";
}

// The unused argument lets this serve as an action's handler, and its default in the header lets
// showEntries() call it without one.
void PKWorkoutSettingsPage::sizeDescriptionToContent(std::string_view)
{
    sizeToContent("desc", { fewestTextLines, mostTextLines });
}

void PKWorkoutSettingsPage::sizeNotesToContent(std::string_view)
{
    sizeToContent("notes", { fewestTextLines, mostTextLines });
}
