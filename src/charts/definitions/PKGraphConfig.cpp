/*
 * Stores and compares the settings of a chart, and finds or makes its axes and series. The chart's
 * record nests a list of series, a map of axes for each direction and the record of the base
 * class; reading clears the chart first and then goes by field number. Series get their names from
 * a counter that is stored with them, so a name is not given again after a removal or a reload.
 * Changing the units system rewrites the keys of the series but leaves the axes alone.
 */
#include "charts/definitions/PKGraphConfig.h"

#include "charts/definitions/seriesUnits.h"
#include "core/encoding/storedMembers.h"
#include "core/text/formatString.h"

#include <algorithm>

namespace {

template <class Axes> void encodeAxes(PKEncoder& map, const Axes& axes)
{
    for (const auto& [key, axis] : axes)
        axis.encode(addMapEntry(map, key));
}

template <class Axes> void decodeAxes(std::string_view bytes, Axes& axes)
{
    forEachMapEntry(bytes, [&](const std::string& key, std::string_view record) {
        // The decoding of an axis does not clear it first. Starting afresh lets a repeated key
        // replace the earlier record instead of mixing with it, and gives a y axis its minimum of
        // 0 when none is stored.
        axes[key] = {};
        axes[key].decode(record);
    });
}

template <class Axes> bool areAxesEqual(const Axes& first, const Axes& second)
{
    // Both maps are sorted by key, so walking them side by side pairs the same units, and an extra
    // key on either side makes them unequal.
    return std::ranges::equal(first, second,
        [](const auto& a, const auto& b) { return a.first == b.first && objectsEqual(a.second, b.second); });
}

} // namespace

bool PKGraphConfig::compareObjects(const PKObject& other) const
{
    const auto* chart = castForCompare<PKGraphConfig>(other, "PKGraphConfig");
    // The order of the series counts: the same ones in another order make a different chart.
    // Smoothing alone is compared with a tolerance here.
    return chart && PKPanelConfig::compareObjects(other) && seriesLayout == chart->seriesLayout
        && rangeMode == chart->rangeMode && isStacked == chart->isStacked
        && std::ranges::equal(series, chart->series, objectsEqual) && areAxesEqual(xAxes, chart->xAxes)
        && areAxesEqual(yAxes, chart->yAxes) && type == chart->type
        && nearlyEqual(smoothing, chart->smoothing) && layoutDirection == chart->layoutDirection
        && unitsSystem == chart->unitsSystem && fontStep == chart->fontStep;
}

void PKGraphConfig::encode(PKEncoder& encoder) const
{
    encoder.encodeInt(Field::seriesLayout, int32_t(seriesLayout));
    encoder.encodeInt(Field::rangeMode, int32_t(rangeMode));
    encoder.encodeBool(Field::workoutPanelFlag, isStacked);
    encoder.encodeVarint(Field::seriesCounter, _seriesCounter);
    encoder.encodeInt(Field::graphType, int32_t(type));
    encoder.encodeDouble(Field::smoothing, smoothing);
    encoder.encodeString(Field::layoutDirection, layoutDirection);
    encoder.encodeString(Field::fontStep, fontStep);
    encoder.encodeString(Field::unitsSystem, unitsSystem);
    encodeLinkedCharts(encoder);
    PKEncoder& list = encoder.addObject(Field::seriesList);
    for (const PKDataSeriesConfig& one : series)
        one.encode(list);
    encodeAxes(encoder.addObject(Field::xAxes), xAxes);
    encodeAxes(encoder.addObject(Field::yAxes), yAxes);
    PKPanelConfig::encode(encoder.addObject(Field::panelRecord));
}

bool PKGraphConfig::decode(std::string_view bytes)
{
    reset();
    bool succeeded = true;
    for (PKDecoder record(bytes); record.readNext();) {
        switch (record.fieldNumber()) {
        case Field::panelRecord:
            // Only the record of the base class decides the result; what the series and axes
            // return is not looked at.
            succeeded = PKPanelConfig::decode(record.valueSpan());
            break;
        case Field::seriesLayout:
            seriesLayout = SeriesLayout(record.intValue());
            break;
        case Field::rangeMode:
            rangeMode = RangeMode(record.intValue());
            break;
        case Field::workoutPanelFlag:
            // Only 1 means stacked; other numbers count as no.
            isStacked = record.intValue() == 1;
            break;
        case Field::seriesCounter:
            _seriesCounter = record.unsignedValue();
            break;
        case Field::graphType:
            type = GraphType(record.intValue());
            break;
        case Field::smoothing:
            smoothing = record.doubleValue();
            break;
        case Field::layoutDirection:
            layoutDirection = record.valueSpan();
            break;
        case Field::fontStep:
            fontStep = record.valueSpan();
            break;
        case Field::unitsSystem:
            unitsSystem = record.valueSpan();
            break;
        case Field::seriesList:
            // Each series is decoded in place at the end of the vector, which keeps the stored
            // order. Other fields in the list are passed over.
            for (PKDecoder list(record.valueSpan()); list.readNext();)
                if (list.fieldNumber() == Field::series)
                    series.emplace_back().decode(list.valueSpan());
            break;
        case Field::xAxes:
            decodeAxes(record.valueSpan(), xAxes);
            break;
        case Field::yAxes:
            decodeAxes(record.valueSpan(), yAxes);
            break;
        }
    }
    return succeeded;
}

void PKGraphConfig::reset()
{
    // Assigning a blank chart clears the members without listing them, the series counter
    // included. The name goes into the blank one first and so comes through.
    PKGraphConfig blank;
    blank.setName(name());
    *this = blank;
}

std::unique_ptr<PKPanelConfig> PKGraphConfig::clone() const
{
    return std::make_unique<PKGraphConfig>(*this);
}

PKXAxisConfig& PKGraphConfig::xAxis(std::string_view unitsKey)
{
    // An existing axis is left untouched, so the scale is preset once and a later choice stays.
    // Adding other axes to the map does not invalidate the returned reference.
    const auto [axis, isNew] = xAxes.try_emplace(std::string(unitsKey));
    if (isNew && unitsKey == "HMSSHORT")
        axis->second.scaleType = ScaleType::Logarithmic;
    return axis->second;
}

PKYAxisConfig& PKGraphConfig::yAxis(std::string_view unitsKey)
{
    constexpr std::string_view paces[] = { "PACEKM", "PACEMI", "PACE100M", "PACE500M" };
    const auto [axis, isNew] = yAxes.try_emplace(std::string(unitsKey));
    // A pace is time per distance, so the smaller number is the faster one and the axis is turned
    // over. The count is 0 or 1 and converts to the flag.
    if (isNew)
        axis->second.isInverted = std::ranges::count(paces, unitsKey);
    return axis->second;
}

PKDataSeriesConfig& PKGraphConfig::addSeries()
{
    // Steps of this size around the circle of hues never come back to one that was used.
    constexpr double goldenRatio = 0.618033988749895;
    const uint32_t number = _seriesCounter++;
    PKDataSeriesConfig& added = series.emplace_back();
    added.setName(formatString("series%u", number));
    added.title = "Data Series";
    // The hue is the fraction of a multiple of the ratio: number 0 gives about 0.618, number 1
    // about 0.236, number 2 about 0.854. Saturation and brightness are the same for all series.
    added.color = PKColor::fromHSV(float(std::fmod((number + 1.0) * goldenRatio, 1)), 0.5f, 0.95f);
    return added;
}

PKDataSeriesConfig* PKGraphConfig::findSeries(std::string_view name)
{
    const int index = indexOfSeries(name);
    return index >= 0 ? &series[index] : nullptr;
}

const PKDataSeriesConfig* PKGraphConfig::findSeries(std::string_view name) const
{
    const int index = indexOfSeries(name);
    return index >= 0 ? &series[index] : nullptr;
}

int PKGraphConfig::indexOfSeries(std::string_view name) const
{
    // The first match wins should two series have the same name.
    const auto found = std::ranges::find(series, name, &PKDataSeriesConfig::name);
    return found != series.end() ? int(found - series.begin()) : -1;
}

bool PKGraphConfig::removeSeries(std::string_view name)
{
    const int index = indexOfSeries(name);
    // The series behind the removed one move down by one, so indexes taken earlier no longer fit.
    if (index >= 0)
        series.erase(series.begin() + index);
    return index >= 0;
}

float PKGraphConfig::fontPercent() const
{
    constexpr std::pair<std::string_view, float> steps[]
        = { { "-2", 60 }, { "-1", 80 }, { "+1", 120 }, { "+2", 140 } };
    for (const auto& [step, percent] : steps)
        if (fontStep == step)
            return percent;
    // The step "0" ends here, as does any text that is not in the table.
    return 100;
}

void PKGraphConfig::convertUnitsSystem(int system, PKDocumentBase* document)
{
    const bool toEnglish = system == 0;
    const std::string_view target = toEnglish ? "english" : "metric";
    // Other numbers change nothing, and neither does the system already in use, which spares
    // evaluating the expressions. A chart with no system recorded does go on.
    if ((system != 0 && system != 1) || unitsSystem == target)
        return;
    unitsSystem = target;
    const auto converted = toEnglish ? englishUnitsKey : metricUnitsKey;
    for (PKDataSeriesConfig& one : series) {
        const std::string x = converted(one.unitsX()), y = converted(one.unitsY());
        // Evaluating an expression is left out for a series whose keys are the same in both
        // systems.
        if (x == one.unitsX() && y == one.unitsY())
            continue;
        const SeriesUnits answered = evaluateSeriesUnits(one.expression, document);
        // The x and y keys are decided separately: one can change while the other stays because
        // the expression does not answer in the converted units.
        if (answered.x == x)
            one.setUnitsX(x);
        // An empty y key reads as "NONE". The second test keeps an unchanged key from being
        // written back, and with it that word from replacing the empty one.
        if (answered.y == y && y != one.unitsY())
            one.setUnitsY(y);
    }
}
