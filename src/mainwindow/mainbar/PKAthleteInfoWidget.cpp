/*
 * Shows an athlete's name and a row of figures, coloured by the limits stored with the athlete.
 * showAthlete builds the texts on first use, fills them from the document and sets each tile's
 * state; refresh turns states and the pointer's position into colours, and layoutContent places
 * the texts and hides those that do not fit. The table of tile kinds and the list of tiles run in
 * parallel, joined by index. The tiles hold plain pointers into the root content, so clearTiles
 * drops them together with that root.
 */
#include "mainwindow/mainbar/PKAthleteInfoWidget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <algorithm>
#include <cmath>

namespace {
struct TileKind {
    std::string_view caption;
    std::string_view key; // of a metric, or of a dated value
    std::string_view unitsVariable;
    int precision = 0;
    bool beginsGroup = false;
    // Becomes the name of both texts of the tile. Left empty, the tile neither lights up nor posts
    // a click.
    std::string_view button = {};
    // Null for a tile without limits, which then stays Normal whatever its value.
    PKAlertLimits PKAthleteFields::*limits = nullptr;
};

// The order here is the order on the bar, and showAthlete finds the kind of a tile by its index.
constexpr TileKind tileKinds[] = {
    { "CTL", AthleteMetric::ctl, AthleteSeries::tl, 0, true, "ctlbutton", &PKAthleteFields::ctlLimits },
    { "ATL", AthleteMetric::atl, AthleteSeries::tl, 0, false, "atlbutton", &PKAthleteFields::atlLimits },
    { "TSB", AthleteMetric::tsb, AthleteSeries::tl, 0, false, "tsbbutton", &PKAthleteFields::tsbLimits },
    { "RAMP", AthleteMetric::ramp, AthleteSeries::ramp, -1, false, "rampbutton",
        &PKAthleteFields::rampLimits },
    { "PMAX", AthleteMetric::pmax, Channel::power, 0, true },
    { "FRC", AthleteMetric::frc, AthleteSeries::frc, -1 },
    { "mFTP", AthleteMetric::ftp, AthleteSetting::sftp },
    { "STAMINA", AthleteMetric::stamina, AthleteSeries::stamina },
    { "TTE", AthleteMetric::tte, AthleteSeries::tte },
    { "sFTP", AthleteSetting::sftp, AthleteSetting::sftp, 0, true },
};

constexpr float valuePercent = 140;
constexpr float captionPercent = 112;

PKContent& makeText(PKContent& parent, float percent, std::string_view name)
{
    auto& text = PKContent::make<PKContent>(parent);
    text.setName(name);
    text.setFont(PKApp::current()->font(percent, false, false, false));
    return text;
}

// Darkens the warning colour on a light bar, where bright yellow cannot be read. It still differs from the
// alert.
PKColor warningTextColor()
{
    constexpr float half = 0.5f;
    const PKColor warning = PKApp::current()->paletteColor(InterfaceColor::warning);
    const bool isBarLight = PKApp::current()->paletteColor(InterfaceColor::bar).value() > half;
    // On a light bar a warning of value 0.9 comes down to 0.5 at full saturation, while one of
    // value 0.4 keeps its 0.4.
    return isBarLight ? PKColor::fromHSV(warning.hue(), 1, std::min(warning.value(), half)) : warning;
}

// Answers where the text ends.
float placeText(PKContent& text, float left, float baseline)
{
    // Measures from the baseline up, so that fonts of different sizes line up: a baseline of 35
    // and an ascent of 25 put the top at 10.
    text.setFrame(PKRect({ left, baseline - text.font()->ascent() }, text.titleSize(unlimitedSize).size()));
    return text.frame().right();
}
} // namespace

TileState tileState(double value, const PKAlertLimits& limits)
{
    const auto isOutside = [value](double low, double high) {
        // A limit that is not set excludes nothing, so a tile may have a low limit without a high
        // one.
        return (!isMissingValue(low) && value < low) || (!isMissingValue(high) && value > high);
    };
    // Comes first, as the marker for a missing value would otherwise be compared with the limits
    // like a number.
    if (isMissingValue(value))
        return TileState::Normal;
    // The alert is tried before the warning, since a value may be outside both. With an alert
    // below 10 and a warning below 20, 5 is an alert, 15 a warning and 20 normal.
    if (isOutside(limits.alertLow, limits.alertHigh))
        return TileState::Alert;
    return isOutside(limits.warningLow, limits.warningHigh) ? TileState::Warning : TileState::Normal;
}

PKAthleteInfoWidget::PKAthleteInfoWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
{
    clearTiles();
}

void PKAthleteInfoWidget::clearTiles()
{
    // All pointers into the old content go before the root is replaced. The null name also makes
    // refresh and layoutContent pass over the empty bar, and the empty list makes the next
    // showAthlete build anew.
    _tiles.clear();
    _athleteName = nullptr;
    _highlighted = nullptr;
    setRootContent(std::make_unique<PKContent>());
    relayout();
}

void PKAthleteInfoWidget::makeTiles()
{
    PKContent& root = *rootContent();
    _athleteName = &makeText(root, valuePercent, {});
    _athleteName->setTextWrap(TextWrap::Ellipsis);
    for (const TileKind& kind : tileKinds) {
        Tile& tile = _tiles.emplace_back();
        // Value and caption carry the same name, so a press on either posts the same action.
        tile.value = &makeText(root, valuePercent, kind.button);
        tile.caption = &makeText(root, captionPercent, kind.button);
        tile.caption->setTitle(kind.caption);
        if (kind.beginsGroup)
            tile.separator = &PKContent::make<PKContent>(root);
    }
}

void PKAthleteInfoWidget::showAthlete(const PKAthleteDocument& athlete)
{
    // Later athletes reuse the tiles, and only titles and states change.
    if (_tiles.empty())
        makeTiles();
    _athleteName->setTitle(athlete.athleteName());
    const PKAthleteFields fields = athlete.fields();
    for (size_t index = 0; index < _tiles.size(); ++index) {
        const TileKind& kind = tileKinds[index];
        // The sFTP tile alone has a dated setting as its key and takes the value in force today.
        // The mFTP tile uses that setting just for its units.
        const double value = kind.key == AthleteSetting::sftp ? athlete.datedValue(kind.key, PKDate::today())
                                                              : athlete.metricValue(kind.key);
        _tiles[index].value->setTitle(isMissingValue(value)
                ? std::string(missingText)
                : athlete.unitsForVariable(kind.unitsVariable).format(value, kind.precision));
        _tiles[index].state = kind.limits ? tileState(value, fields.*kind.limits) : TileState::Normal;
    }
    // The new states need new colours, and the new titles have new widths, which move all that
    // follows them.
    refresh();
    relayout();
}

void PKAthleteInfoWidget::refresh()
{
    PKCustomWidget::refresh();
    const auto color = [](int index) { return PKApp::current()->paletteColor(index); };
    if (_athleteName)
        _athleteName->setTextColor(color(InterfaceColor::text));
    for (const Tile& tile : _tiles) {
        PKColor value = color(InterfaceColor::text);
        PKColor caption = color(InterfaceColor::disabledLabel);
        // The pointer wins over a warning or an alert. Both texts are compared, so the whole tile
        // lights up whichever of them is touched.
        if (_highlighted == tile.value || _highlighted == tile.caption)
            value = caption = color(InterfaceColor::hoverText);
        else if (tile.state != TileState::Normal)
            value = caption
                = tile.state == TileState::Alert ? color(InterfaceColor::alert) : warningTextColor();
        tile.value->setTextColor(value);
        tile.caption->setTextColor(caption);
        if (tile.separator)
            tile.separator->setFillColor(color(InterfaceColor::rule));
    }
}

void PKAthleteInfoWidget::layoutContent()
{
    PKCustomWidget::layoutContent();
    if (!_athleteName)
        return;
    const PKFont& font = *_athleteName->font();
    const float character = font.averageCharacterWidth();
    const PKRect bar = bounds();
    const PKSize name = _athleteName->titleSize(unlimitedSize).size();
    // Dividing by 2.2 instead of 2 lifts the text a little above the middle: a bar of 56 and a
    // text of 34 leave 22, so the top is at 10.
    const float baseline = std::round((bar.height - name.height) / 2.2f + font.ascent());
    _athleteName->setFrame({ 0, baseline - font.ascent(), std::min(name.width, bar.width), name.height });

    // Starts from the full width of the name, not the width cut to the bar. A name too long for
    // the bar therefore leaves no tile visible.
    float right = name.width;
    for (const Tile& tile : _tiles) {
        // With characters 10 wide, the gap is 20 before a group and 15 elsewhere. The separator
        // stands in the middle of the wider gap.
        const float gap = (tile.separator ? 2 : 1.5f) * character;
        if (tile.separator)
            tile.separator->setFrame({ std::round(right + gap / 2 - 0.5f),
                std::round((bar.height - font.lineHeight()) / 2), 1, font.lineHeight() });
        right = placeText(*tile.value, right + gap, baseline);
        right = placeText(*tile.caption, right + character / 8, baseline);
        // Hides a tile that does not fit: a cut number would read as another, and one without its caption as
        // nothing.
        for (PKContent* part : { tile.separator, tile.value, tile.caption }) {
            // The right edge moves on past hidden tiles too, so once one does not fit, those after
            // it are hidden as well.
            if (part)
                part->setVisible(right <= bar.width);
        }
    }
}

void PKAthleteInfoWidget::highlightContent(PKContent& content)
{
    // The athlete's name, the separators and the tiles without a button have no name and do not
    // light up.
    if (content.name().empty())
        return;
    _highlighted = &content;
    refresh();
}

void PKAthleteInfoWidget::unhighlightContent(PKContent&)
{
    _highlighted = nullptr;
    refresh();
}

// Posts the click, as a dialog must not open in the middle of a press.
void PKAthleteInfoWidget::contentMouseDown(PKPoint, unsigned, PKContent& content)
{
    if (!content.name().empty())
        postAction(content.name(), Action::clicked, {});
}
