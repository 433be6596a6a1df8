/*
 * Shows and stores the settings of one chart axis, picked by its units key. updateFields fills the
 * controls from a copy of the definition, while edits go through commitAxisChange, which refreshes
 * the page afterwards if it still exists. An automatic limit is stored as a missing value; its
 * field is then disabled and shows the extent of the drawn axis. Minimum and maximum share their
 * code through Limit, which names the config member and the controls of each.
 */
#include "chartlibrary/config/PKChartAxisPage.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/thread/fitAxes.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/app/PKNotices.h"
#include "core/keys.h"
#include "core/units/parseEntry.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/interfaceColors.h"

#include <algorithm>
#include <cmath>

namespace {

// Both axis layouts take these rows in at their %s. They fill the heights from 3.5 to 7.7, between
// the label box at 2 and the rows from 9.5 on. showLimit builds the control names from the field,
// as in maxscale, maxscalelabel and maxscaleunits, so these must keep their pattern.
constexpr std::string_view limitRows
    = R"(autoscalemax, PKButtonWidget, 1, 3.5, 32, 1, check, "Automatic Maximum"
maxscalelabel, PKStaticTextFieldWidget, 0, 4.7, 12, 1, right, "Maximum"
maxscale, PKTextFieldWidget, 13, 4.7, 14, 1, right
maxscaleunits, PKStaticTextFieldWidget, 28, 4.7, 20, 1, left, "units"
autoscalemin, PKButtonWidget, 1, 6.5, 32, 1, check, "Automatic Minimum"
minscalelabel, PKStaticTextFieldWidget, 0, 7.7, 12, 1, right, "Minimum"
minscale, PKTextFieldWidget, 13, 7.7, 14, 1, right
minscaleunits, PKStaticTextFieldWidget, 28, 7.7, 20, 1, left, "units"
)";

constexpr std::string_view xAxisLayout
    = R"(pagetitle, PKStaticTextFieldWidget, 0, 0, 50, 1, center, "X Axis Settings"
label, PKButtonWidget, 1, 2, 32, 1, check, "Show X axis label"
%slogscale, PKButtonWidget, 1, 9.5, 40, 1, check, "Logarithmic scale"
invert, PKButtonWidget, 1, 11, 40, 1, check, "Invert"
)";

constexpr std::string_view yAxisLayout
    = R"(pagetitle, PKStaticTextFieldWidget, 0, 0, 50, 1, center, "Y Axis Settings"
label, PKButtonWidget, 1, 2, 32, 1, check, "Show Y axis label"
%sgridlines, PKButtonWidget, 1, 9.5, 32, 1, check, "Always Show Grid Lines"
invert, PKButtonWidget, 1, 11, 32, 1, check, "Invert"
)";

// On the left the units of an axis, on the right those in which its limits are shown and typed: an
// axis in mmss takes hhmmss, one in week takes date. Units without an entry keep their own.
constexpr std::pair<std::string_view, std::string_view> limitUnitsKeys[] = {
    { UnitsKey::hmsshort, UnitsKey::hhmmss },
    { UnitsKey::hmslong, UnitsKey::hhmmss },
    { UnitsKey::mmss, UnitsKey::hhmmss },
    { UnitsKey::hhmm, UnitsKey::hhmmss },
    { UnitsKey::week, UnitsKey::date },
    { UnitsKey::month, UnitsKey::date },
    { UnitsKey::year, UnitsKey::date },
    { UnitsKey::days, UnitsKey::none },
    { UnitsKey::phenotype, UnitsKey::none },
};

std::string limitText(const PKUnits& units, double stored)
{
    if (isMissingValue(stored))
        return {};
    // Dates are rounded down to a whole number first, so 45000.7 shows as 45000 does.
    return units.formatDisplay(units.hasKey(UnitsKey::date) ? std::floor(stored) : stored);
}

} // namespace

const PKUnits& unitsForLimits(const PKUnits& ofAxis)
{
    for (const auto& [key, typedAs] : limitUnitsKeys)
        if (ofAxis.hasKey(key))
            return PKApp::current()->unitsByName(typedAs);
    return ofAxis;
}

PKChartAxisPage::PKChartAxisPage(
    PKCustomWidget* parent, ConfiguredChart& chart, Axis axis, std::string_view unitsKey)
    : PKChartPage(parent, chart, formatString(axis == Axis::X ? xAxisLayout : yAxisLayout, limitRows))
    , _axis(axis)
    , _unitsKey(unitsKey)
    , _limitUnits(unitsForLimits(PKApp::current()->unitsByName(unitsKey)))
    , _minimum { &PKAxisConfig::minimum, "autoscalemin", "minscale" }
    , _maximum { &PKAxisConfig::maximum, "autoscalemax", "maxscale" }
{
}

const PKActionMap& PKChartAxisPage::actionMap() const
{
    // Serves both kinds of page, though a y page has no logscale box and an x page no gridlines
    // box.
    static constexpr PKActionEntry entries[] = {
        { "", "visible", actionHandler<&PKChartAxisPage::updateFields> },
        { "label", "clicked", actionHandler<&PKChartAxisPage::onLabelClicked> },
        { "gridlines", "clicked", actionHandler<&PKChartAxisPage::onGridLinesClicked> },
        { "logscale", "clicked", actionHandler<&PKChartAxisPage::onLogScaleClicked> },
        { "invert", "clicked", actionHandler<&PKChartAxisPage::onInvertClicked> },
        { "autoscalemax", "clicked", actionHandler<&PKChartAxisPage::onAutomaticMaximum> },
        { "autoscalemin", "clicked", actionHandler<&PKChartAxisPage::onAutomaticMinimum> },
        { "maxscale", "completed", actionHandler<&PKChartAxisPage::onMaximumCompleted> },
        { "minscale", "completed", actionHandler<&PKChartAxisPage::onMinimumCompleted> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

void PKChartAxisPage::onUpdate(int noticeFlags, const PKObject* hint)
{
    // Automatic limits show the extent of the drawn axis, which a new layout may have moved.
    if (noticeFlags & Notice::chartLaidOut && isVisible())
        updateFields();
    PKChartPage::onUpdate(noticeFlags, hint);
}

const PKAxisGraphContent* PKChartAxisPage::shownAxis() const
{
    // The widget may be gone by now or be no graph; the cast gives null for both.
    const auto* const widget = dynamic_cast<const PKGraphWidget*>(chart().widget());
    if (!widget)
        return nullptr;
    if (_axis == Axis::X)
        return widget->xAxisForUnits(_unitsKey);
    return widget->yAxisForUnits(_unitsKey);
}

// Tells the limits apart by address, so callers must pass _minimum or _maximum themselves, not a
// copy. Only a y axis that is on the screen can make a limit give way; for an x axis, or with no
// chart shown, the stored value stands.
double PKChartAxisPage::effectiveValue(const Limit& limit, double stored) const
{
    const auto* const shown = dynamic_cast<const PKYAxisGraphContent*>(shownAxis());
    const auto givesWay = &limit == &_maximum ? maximumGivesWay : minimumGivesWay;
    return shown && givesWay(stored, *shown) ? missingValue : stored;
}

// With the limits as the chart treats them, so that the fields show what one sees, and the next change stores
// it.
PKAxisConfig& PKChartAxisPage::axisOf(PKGraphConfig& graph) const
{
    if (_axis == Axis::X)
        return graph.xAxis(_unitsKey);
    PKAxisConfig& axis = graph.yAxis(_unitsKey);
    for (const Limit* limit : { &_minimum, &_maximum })
        axis.*limit->value = effectiveValue(*limit, axis.*limit->value);
    return axis;
}

double PKChartAxisPage::currentExtent(const Limit& limit) const
{
    const PKAxisGraphContent* const axis = shownAxis();
    if (!axis)
        return missingValue;
    // The drawn axis has its extent in display units, so its own units, not _limitUnits, turn it
    // back into a stored value.
    return axis->unitsOf().fromDisplay(&limit == &_maximum ? axis->maximum() : axis->minimum());
}

// Reads a copy, so that looking at an axis does not create it.
void PKChartAxisPage::updateFields(std::string_view)
{
    const auto graph = chart().graph();
    if (!graph)
        return;
    const PKAxisConfig& axis = axisOf(*graph);
    setCheckedForName("label", axis.showsLabel);
    setCheckedForName("invert", axis.isInverted);
    if (_axis == Axis::X)
        setCheckedForName("logscale", axis.scaleType == ScaleType::Logarithmic);
    else
        setCheckedForName("gridlines", axis.showsGridLines);
    showLimit(_maximum, axis.maximum);
    showLimit(_minimum, axis.minimum);
}

void PKChartAxisPage::showLimit(const Limit& limit, double stored)
{
    // A missing value alone does not make a limit automatic. While a number is awaited or typing
    // is pending, a refresh would otherwise tick the box again and disable the field under the
    // user's hands.
    const bool isAutomatic = isMissingValue(stored) && !limit.awaitsValue && !hasPendingEdit(limit.field);
    setCheckedForName(limit.checkBox, isAutomatic);
    // A limit that is not automatic shows what is stored, which gives an empty field while a value
    // is awaited.
    refillText(limit.field, limitText(_limitUnits, isAutomatic ? currentExtent(limit) : stored));
    setTextForName(limit.field + "units", _limitUnits.label());
    for (const char* suffix : { "label", "", "units" })
        control(limit.field + suffix).setEnabled(!isAutomatic);
    // A disabled text field looks like any other.
    control<PKTextFieldWidget>(limit.field)
        .nativeWidget()
        ->setTextColor(PKApp::current()->paletteColor(
            isAutomatic ? InterfaceColor::faintFieldText : InterfaceColor::fieldText));
}

void PKChartAxisPage::commitAxisChange(const std::function<bool(PKAxisConfig&)>& edit)
{
    // Committing sends notices that may end the dialog and delete this page, so the fields are
    // refilled only if it is still there.
    const auto alive = life().watch();
    commitGraphChange([&](PKGraphConfig& graph) { return edit(axisOf(graph)); });
    if (alive)
        updateFields();
}

void PKChartAxisPage::storeCheckBox(std::string_view name, bool PKAxisConfig::*member)
{
    commitAxisChange([&](PKAxisConfig& axis) { return storeIfNew(axis.*member, isCheckedForName(name)); });
}

void PKChartAxisPage::onLabelClicked(std::string_view)
{
    storeCheckBox("label", &PKAxisConfig::showsLabel);
}

void PKChartAxisPage::onGridLinesClicked(std::string_view)
{
    storeCheckBox("gridlines", &PKAxisConfig::showsGridLines);
}

void PKChartAxisPage::onInvertClicked(std::string_view)
{
    storeCheckBox("invert", &PKAxisConfig::isInverted);
}

void PKChartAxisPage::onLogScaleClicked(std::string_view)
{
    const ScaleType scale = isCheckedForName("logscale") ? ScaleType::Logarithmic : ScaleType::Linear;
    commitAxisChange([&](PKAxisConfig& axis) { return storeIfNew(axis.scaleType, scale); });
}

void PKChartAxisPage::toggleAutomatic(Limit& limit)
{
    // Read before commitPending, which can refresh the page and set the box anew.
    const bool isAutomatic = isCheckedForName(limit.checkBox);
    const auto alive = life().watch();
    commitPending(); // or what was typed would come back when the field is left
    if (!alive)
        return;
    // On unticking, the field still shows the automatic extent, and that becomes the fixed limit:
    // with 412 in the field, the limit stays at 412. Text that cannot be read gives a missing
    // value.
    const double shown = parseEntry(_limitUnits, textForName(limit.field)).value_or(missingValue);
    // A minimum of -0.3 W reads 0, which would tick the box again.
    const double value = isAutomatic ? missingValue : effectiveValue(limit, shown);
    // With nothing to store, the limit stays missing and would pass for automatic at the next
    // refresh. The flag keeps the box unticked and the field enabled until storeTyped accepts an
    // entry.
    limit.awaitsValue = !isAutomatic && isMissingValue(value);
    commitAxisChange([&](PKAxisConfig& axis) { return storeIfNew(axis.*limit.value, value); });
}

void PKChartAxisPage::storeTyped(Limit& limit, const Limit& other)
{
    const bool isMaximum = &limit == &_maximum;
    const std::optional<double> typed = parseEntry(_limitUnits, textForName(limit.field));
    // Unreadable text or a ticked box stores nothing, and the refresh puts the former text back. A
    // missing value is refused for the maximum only.
    if (!typed || isCheckedForName(limit.checkBox) || (isMaximum && isMissingValue(*typed)))
        return updateFields();

    limit.awaitsValue = false;
    commitAxisChange([&](PKAxisConfig& axis) {
        double bound = axis.*other.value;
        // An automatic limit bounds the other one, too: nothing is stored for it, but its field
        // shows the drawn extent, which is read instead.
        if (isMissingValue(bound))
            bound = parseEntry(_limitUnits, textForName(other.field)).value_or(missingValue);
        double value = *typed;
        // Keeps the limits from crossing. With a minimum of 100, a typed maximum of 80 becomes
        // 100; with a maximum of 250, a typed minimum of 300 becomes 250.
        if (!isMissingValue(bound))
            value = isMaximum ? std::max(value, bound) : std::min(value, bound);
        // A tiny difference, as from turning a number into text and back, must not count as an
        // edit.
        return !nearlyEqual(axis.*limit.value, value) && storeIfNew(axis.*limit.value, value);
    });
}
