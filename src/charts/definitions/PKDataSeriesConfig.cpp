/*
 * Compares, writes and reads one series of a chart. Text members that only need copying go through
 * a table: encode walks it, and decode falls back on it for fields without a case of their own.
 * Decoding starts from the values that absent fields stand for, takes the fields as they come, and
 * ends with adjustments that need the whole record.
 */
#include "charts/definitions/PKDataSeriesConfig.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/storedMembers.h"
#include "core/graphics/colorConstants.h"
#include "core/keys.h"

#include <tuple>

namespace {

// In the order of the file
constexpr StoredMember<PKDataSeriesConfig, std::string> seriesLooks[] = {
    { Field::seriesTitle, &PKDataSeriesConfig::title },
    { Field::chartType, &PKDataSeriesConfig::chartType },
    { Field::lineStyle, &PKDataSeriesConfig::lineStyle },
    { Field::lineWeight, &PKDataSeriesConfig::lineWeight },
    { Field::symbol, &PKDataSeriesConfig::symbol },
    { Field::symbolSize, &PKDataSeriesConfig::symbolSize },
};

} // namespace

std::string PKDataSeriesConfig::unitsY() const
{
    return _unitsY.empty() ? std::string(UnitsKey::none) : _unitsY;
}

bool PKDataSeriesConfig::compareObjects(const PKObject& other) const
{
    // The tuple holds references, so no string is copied. A new member takes no part in the
    // comparison until it is listed here.
    const auto compared = [](const PKDataSeriesConfig& s) {
        return std::tie(s.title, s.chartType, s.lineStyle, s.lineWeight, s.symbol, s.symbolSize, s.colorsAxis,
            s.expression, s._unitsX, s._unitsY, s.rounding, s.extraText, s.smoothing, s.showsInLegend,
            s.annotation);
    };
    const auto* series = castForCompare<PKDataSeriesConfig>(other, "PKDataSeriesConfig");
    return series && compared(*this) == compared(*series) && objectsEqual(color, series->color);
}

void PKDataSeriesConfig::encode(PKEncoder& list) const
{
    PKEncoder& record = list.addObject(Field::series);
    record.encodeString(Field::itemName, name());
    for (const auto& [field, member] : seriesLooks)
        record.encodeString(field, this->*member);
    record.encodeBool(Field::colorAxis, colorsAxis);
    record.encodeString(Field::expression, expression);
    record.encodeString(Field::xUnits, _unitsX);
    record.encodeString(Field::yUnits, _unitsY);
    record.encodeInt(Field::rounding, rounding);
    record.encodeString(Field::extraText, extraText);
    record.encodeDouble(Field::smoothing, smoothing);
    record.encodeBool(Field::showInLegend, showsInLegend);
    record.encodeString(Field::annotation, annotation);
    color.encode(record.addObject(Field::color));
}

bool PKDataSeriesConfig::decode(std::string_view bytes)
{
    // A series that was in use before would otherwise keep its earlier values wherever the record
    // lacks a field.
    reset();
    bool roundsAsItsUnits = false;
    for (PKDecoder record(bytes); record.readNext();) {
        switch (record.fieldNumber()) {
        case Field::itemName:
            setName(record.valueSpan());
            break;
        case Field::chartType:
            // The same field holds a word or, in older files, a number; the wire type tells which.
            // With another wire type the default stays.
            if (record.wireType() == WireType::Text)
                chartType = record.valueSpan();
            else if (record.wireType() == WireType::Unsigned) {
                takeOlderChartType(record.unsignedValue());
                roundsAsItsUnits = true;
            }
            break;
        case Field::colorAxis:
            colorsAxis = record.boolValue();
            break;
        case Field::expression:
            expression = record.valueSpan();
            break;
        case Field::xUnits:
            _unitsX = record.valueSpan();
            break;
        case Field::yUnits:
            _unitsY = record.valueSpan();
            break;
        case Field::xUnitsCode:
            // Units can come as a key or as an older number. Both set the same member, so the
            // later field in the record wins.
            _unitsX = unitsKeyForLegacyId(record.intValue());
            break;
        case Field::yUnitsCode:
            _unitsY = unitsKeyForLegacyId(record.intValue());
            break;
        case Field::rounding:
            rounding = record.intValue();
            break;
        case Field::extraText:
            extraText = record.valueSpan();
            break;
        case Field::smoothing:
            smoothing = record.doubleValue();
            break;
        case Field::showInLegend:
            showsInLegend = record.boolValue();
            break;
        case Field::annotation:
            annotation = record.valueSpan();
            break;
        case Field::color:
            color.decode(record.valueSpan());
            break;
        default:
            decodeOne(record, *this, seriesLooks);
        }
    }
    // A stored empty text means the same as "none", but would compare as different from it.
    if (annotation.empty())
        annotation = "none";
    // Renames series of older files: a bar separates the parts of contents' names.
    if (constexpr std::string_view olderPrefix = "series|"; name().starts_with(olderPrefix))
        setName("series" + name().substr(olderPrefix.size()));
    // This waits for the end of the record because the y units may come after the chart type. The
    // precision of those units replaces any rounding that the record holds.
    if (roundsAsItsUnits)
        rounding = PKApp::current()->unitsByName(unitsY()).precision();
    return true;
}

// Sets the styles that such a code implies. They are overwritten at once, so style fields later in
// the record still win, and earlier ones are lost.
void PKDataSeriesConfig::takeOlderChartType(uint32_t code)
{
    constexpr std::string_view types[] = { "line", "bar", "scatter", "squareline" };
    // Code 1 gives "bar"; anything beyond 3 gives "line" instead of reading past the table.
    chartType = types[code < std::size(types) ? code : 0];
    // findSeriesType draws "scatter" as a line, so it is the style "none" that leaves just the
    // symbols.
    const bool isScatter = chartType == "scatter";
    lineStyle = isScatter ? "none" : "solid";
    symbol = isScatter ? "circle" : "none";
    symbolSize = "medium";
}

void PKDataSeriesConfig::reset()
{
    *this = PKDataSeriesConfig();
    // These values differ from those of a new series, which has no symbol and automatic precision.
    // Changing them changes how records that lack the fields are read.
    symbol = "circle";
    color = Colors::white;
    rounding = 0;
}
