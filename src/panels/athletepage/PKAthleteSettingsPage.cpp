/*
 * Builds the settings page of an athlete: fixed rows for her person, levels and devices, then a
 * group with a grid and a chart for each metric. buildMetricRows picks the metrics by the sports
 * she does, layoutText appends a block for each, prepareWidgets sets up the widgets, and
 * showDetails fills them from the document. The widgets of a metric are named by its key plus
 * "grid", "chart" or "group", so layout and preparation must use the same suffixes.
 */
#include "panels/athletepage/PKAthleteSettingsPage.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKNotices.h"
#include "widgets/PKGroupBoxWidget.h"

namespace {
// A group comes after its widgets, so that it lies below them and leaves them their clicks.
constexpr std::string_view athleteLayout = std::string_view(R"(
photo,         PKStaticWidget,           1,  1,    12, 4.5
firstlabel,    PKStaticTextFieldWidget, 16,  1,    12, 1,   right|middle, "First name"
first,         PKTextFieldWidget,       30,  1,    24, 1,   limit(100)
lastlabel,     PKStaticTextFieldWidget, 16,  2.5,  12, 1,   right|middle, "Last name"
last,          PKTextFieldWidget,       30,  2.5,  24, 1,   limit(100)
doblabel,      PKStaticTextFieldWidget, 56,  1,    12, 1,   right|middle, "Date of birth"
dob,           PKDateTimeWidget,        70,  1,    14, 1
genderlabel,   PKStaticTextFieldWidget, 56,  2.5,  12, 1,   right|middle, "Gender"
gender,        PKPullDownWidget,        70,  2.5,  14, 1,   "",           "male|Male|female|Female"
tagslabel,     PKStaticTextFieldWidget, 16,  4,    12, 1,   right|middle, "Tags"
tags,          PKTokenFieldWidget,      30,  4,    54, 1
qmlabel,       PKStaticTextFieldWidget,  4,  5.5,  24, 1,   right|middle, "CobaltMeadows Athlete"
qm,            PKTextFieldWidget,       30,  5.5,  39, 1,   disable
qmbutton,      PKButtonWidget,          70,  5.5,  14, 1,   "",           "Edit"
zonesgroup,    PKStaticTextFieldWidget,  4,  7,    24, 1,   right|middle, "Training Levels"
zonespulldown, PKPullDownWidget,        30,  7,    54, 1.5
zones,         PKTextEditWidget,         4,  8.5,  80, 10,  disable
devices,       PKGridWidget,             4, 20.75, 80, 5
devicesgroup,  PKGroupBoxWidget,         3, 19.25, 81, 6.5, right|middle, "Devices"
)")
                                               .substr(1);
// Half a row below the devices group, which ends at 19.25 + 6.5 = 25.75.
constexpr float firstHistoryRow = 26.25f;
// The 11.5 rows of a group and a gap of 0.5.
constexpr float rowsPerHistory = 12;
} // namespace

// The arrow of a group goes into column 3, right after the column of the value.
PKAthleteSettingsPage::PKAthleteSettingsPage(PKCustomWidget* frame)
    : PKDetailsPage(frame, { .arrowColumn = valueColumn + 1, .levels = { 1, 15 } })
    , _athlete(paneDocumentPath(*this))
{
}

const PKActionMap& PKAthleteSettingsPage::actionMap() const
{
    using Page = PKAthleteSettingsPage;
    static constexpr PKActionEntry entries[] = {
        { "first", "completed", actionHandler<&Page::storeFirstName> },
        { "last", "completed", actionHandler<&Page::storeLastName> },
        { "gender", "changed", actionHandler<&Page::storeGender> },
        { "dob", "completed", actionHandler<&Page::storeBirthDate> },
        { "tags", "tokenchanged", actionHandler<&Page::storeTags> },
        { "qmbutton", "clicked", actionHandler<&Page::linkServiceAthlete> },
        { "photo", "clicked", actionHandler<&Page::onPhotoClicked> },
        { "devices", "griddelete", actionHandler<&Page::onDeleteDevice> },
    };
    static const PKActionMap map { &PKDetailsPage::actionMap(), entries };
    return map;
}

std::vector<PKAthleteMetric> PKAthleteSettingsPage::buildMetricRows() const
{
    // Without an athlete no sport counts as in use, so the rows can be built even when no document
    // is open.
    const auto does
        = [this](std::string_view sport) { return _athlete && _athlete->isSportTypeInUse(sport); };
    // One sport of a pair is enough: mountain biking alone sets bike, and walking alone sets run.
    return athletePageMetrics({ .bike = does(Sport::roadBike) || does(Sport::mountainBike),
        .run = does(Sport::run) || does(Sport::walk),
        .swim = does(Sport::swim),
        .row = does(Sport::row) });
}

std::string PKAthleteSettingsPage::layoutText() const
{
    // The fixed rows end with a line break, so further rows can be appended as they are.
    std::string text(athleteLayout);
    float y = firstHistoryRow;
    // The groups start at 26.25, 38.25, 50.25 and so on. In each, grid and chart begin 1.5 rows
    // down, which leaves room for the title, and their 10 rows end level with the group at 11.5.
    for (const PKAthleteMetric& metric : metricRows()) {
        const std::string key(metric.key);
        text += layoutRow(key + "grid", "PKVirtualGridWidget", { 4, y + 1.5f, 28, 10 });
        text += layoutRow(key + "chart", "PKAthleteGraphWidget", { 32, y + 1.5f, 53, 10 });
        text += layoutRow(
            key + "group", "PKGroupBoxWidget", { 3, y, 81, 11.5f }, "right|middle", metric.label);
        y += rowsPerHistory;
    }
    return text;
}

void PKAthleteSettingsPage::prepareWidgets()
{
    // Empties the record of the photo last shown, so that it can't stand for one that the widget
    // has not been given since.
    _shownPhoto.reset();
    prepareDevices();
    prepareGroup("devicesgroup");
    for (const PKAthleteMetric& metric : metricRows()) {
        prepareGroup(std::string(metric.key) + "group");
        prepareMetricRow(metric);
    }
}

// The caption of a group ends where the labels do, and its value begins where the fields do.
void PKAthleteSettingsPage::prepareGroup(const std::string& name)
{
    auto& group = widgetNamed<PKGroupBoxWidget>(name);
    group.alignFirstColumnRight();
    group.setTitle(1, {});
    group.setTitle(valueColumn, {});
    // The group starts at 3, so 25 units take its caption to 28, where the label at 16 with a
    // width of 12 ends too. The 2 units of the next column reach 30, where the fields start.
    group.setColumnWidth(0, 25 * _columnUnit);
    group.setColumnWidth(1, 2 * _columnUnit);
    // A stored 0 closes the group and another number opens it. The key contains the athlete's
    // directory, so the state is kept for each athlete.
    setGroupExpanded(name, parseDouble(storedViewSetting(name, groupSettingKey())) != 0);
}

void PKAthleteSettingsPage::showDetails()
{
    // One copy serves the photo, the link and the devices, so they show the same state of the
    // document.
    const PKAthleteFields fields = _athlete->fields();
    showPhoto(fields.photoFileName);
    showServiceLink(fields);
    showDevices(fields.devices);
    for (const PKAthleteMetric& metric : metricRows())
        showMetricHistory(metric);
}

void PKAthleteSettingsPage::setVisible(bool visible)
{
    // Comes first, so that the page is already shown when the charts are told to build.
    PKDetailsPage::setVisible(visible);
    if (visible)
        onUpdate(Notice::sportOrDayChanged, nullptr); // the charts have built nothing while they were hidden
}
