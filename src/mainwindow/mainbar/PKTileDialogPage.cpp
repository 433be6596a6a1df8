/*
 * Builds, fills and stores the form for one tile's limits and, where it has one, its constant. The
 * layout is made as text from the tile's settings, and showStored fills the fields when the page
 * opens. When an edit ends, the action map leads to a handler that parses the text, brings the
 * number within its bounds, stores it if it changed and shows the stored values again. The page
 * keeps references to the settings and the athlete, so both must outlive it.
 */
#include "mainwindow/mainbar/PKTileDialogPage.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "core/units/parseEntry.h"
#include "mainwindow/mainbar/tileSettings.h"

namespace {
// The index is the template argument of onLimitCompleted, and the action map relies on it too. The
// names must equal those that tileLayout puts together, such as "warn" and "low".
constexpr std::pair<std::string_view, double PKAlertLimits::*> limitFields[] = {
    { "alertlow", &PKAlertLimits::alertLow },
    { "alerthigh", &PKAlertLimits::alertHigh },
    { "warnlow", &PKAlertLimits::warningLow },
    { "warnhigh", &PKAlertLimits::warningHigh },
};

// Rows are 1.5 apart from y 1. With a constant the limits stand at 2.5 and 4 and the button at
// 6.5; without one they stand at 1 and 2.5 and the button at 5.
std::string tileLayout(const TileSettings& tile)
{
    constexpr std::string_view label = "PKStaticTextFieldWidget";
    constexpr std::string_view field = "PKTextFieldWidget";
    constexpr float rowDistance = 1.5f;
    std::string layout;
    float y = 1;
    if (tile.constant) {
        layout += layoutRow("contantlabel", label, { 2, y, 15, 1 }, "right", tile.constantCaption);
        layout += layoutRow("constant", field, { 18, y, 5, 1 }, "left");
        y += rowDistance;
    }
    const auto addLimits = [&](const std::string& level, std::string_view caption) {
        layout += layoutRow(level + "label1", label, { 2, y, 15, 1 }, "right", caption);
        layout += layoutRow(level + "low", field, { 18, y, 5, 1 });
        layout += layoutRow(level + "label2", label, { 23, y, 12, 1 }, "right", "or more than");
        layout += layoutRow(level + "high", field, { 36, y, 5, 1 });
        y += rowDistance;
    };
    addLimits("alert", "Alert if less than");
    addLimits("warn", "Warn if less than");
    return layout + layoutRow("cancel", "PKButtonWidget", { 18, y + 1, 10, 1.5f }, {}, "Close");
}
} // namespace

PKTileDialogPage::PKTileDialogPage(
    PKCustomWidget* parent, const TileSettings& tile, PKAthleteDocument& athlete)
    : PKDialogPageBase(parent, tileLayout(tile))
    , _tile(tile)
    , _athlete(athlete)
{
}

void PKTileDialogPage::showStored(std::string_view)
{
    const auto show = [&](std::string_view field, double value) {
        // A limit that is not set shows as an empty field, not as the number that marks it.
        refillText(field, isMissingValue(value) ? std::string() : formatString("%f", value));
    };
    const PKAthleteFields fields = _athlete.fields();
    // The pointer to the constant is null for some tiles and must not be followed then. Those have
    // no such field either.
    if (_tile.constant)
        show("constant", fields.*_tile.constant);
    for (const auto& [field, limit] : limitFields)
        show(field, fields.*_tile.limits.*limit);
}

std::optional<double> PKTileDialogPage::typedNumber(std::string_view field) const
{
    const std::string text = textForName(field);
    // An emptied field counts as 0. Text that gives no number, or the missing value, answers
    // nothing, and the handlers then store nothing.
    const auto number = text.empty() ? 0 : parseEntry(unitlessUnits(), text);
    return number == missingValue ? std::nullopt : number;
}

void PKTileDialogPage::onConstantCompleted(std::string_view)
{
    if (const auto typed = typedNumber("constant")) {
        const PKAthleteFields before = _athlete.fields();
        const double days = acceptedConstant(_tile, before, *typed);
        // An unchanged constant starts no update of the document.
        if (!nearlyEqual(days, before.*_tile.constant)) {
            _athlete.editFields([&](PKAthleteFields& fields) { fields.*_tile.constant = days; });
            _athlete.startUpdateDocument();
        }
    }
    showStored();
}

template <size_t field> void PKTileDialogPage::onLimitCompleted(std::string_view)
{
    const auto limit = limitFields[field].second;
    if (const auto typed = typedNumber(limitFields[field].first)) {
        const PKAlertLimits before = _athlete.fields().*_tile.limits;
        const double value = acceptedLimit(_tile, before, limit, *typed);
        // A limit not yet set is stored even if the accepted value is 0, since the missing marker
        // is no number to compare with. Setting one limit leaves the others as they are.
        if (isMissingValue(before.*limit) || !nearlyEqual(value, before.*limit)) {
            _athlete.editFields([&](PKAthleteFields& fields) { fields.*_tile.limits.*limit = value; });
            saveChanged(_athlete);
            // The main bar listens for this notice and colours its tiles anew.
            PKApp::current()->broadcastNotification(Notice::tilesChanged, nullptr);
        }
    }
    // Runs after a refused entry too, so the field returns to what is stored. An entry out of
    // bounds is replaced by the accepted number.
    showStored();
}

const PKActionMap& PKTileDialogPage::actionMap() const
{
    using Page = PKTileDialogPage;
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&Page::showStored> },
        { "constant", Action::completed, actionHandler<&Page::onConstantCompleted> },
        { limitFields[0].first, Action::completed, actionHandler<&Page::onLimitCompleted<0>> },
        { limitFields[1].first, Action::completed, actionHandler<&Page::onLimitCompleted<1>> },
        { limitFields[2].first, Action::completed, actionHandler<&Page::onLimitCompleted<2>> },
        { limitFields[3].first, Action::completed, actionHandler<&Page::onLimitCompleted<3>> },
    };
    // Built at the first call and shared by all pages, as the entries depend on no tile. It links
    // to the base class's map.
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}
