#include "charts/contents/PKAnnotationContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/seriesTypes.h"
#include "charts/contents/readableValue.h"
#include "charts/thread/fitAxes.h"
#include "charts/thread/PKChartThread.h"
#include "charts/thread/rangeAlignment.h"
#include "charts/thread/SharedNames.h"
#include "expression/PKExpressionParser.h"

namespace {

// The value that an annotation tells, and along which it may stand.
double annotatedValue(const PKVector& y, std::string_view position)
{
    if (y.count() == 1)
        return y.valueAt(0);
    if (position == "aboveleft" || position == "belowleft")
        return y.firstValid().valueAt(0);
    if (position == "aboveright" || position == "belowright")
        return y.lastValid().valueAt(0);
    return missingValue;
}

// A series that draws nothing is there for its annotation, and must not stretch an axis.
bool isDrawn(const PKDataSeriesConfig& series)
{
    const PKSeriesType* const type = findSeriesType(series.chartType);
    return type && (!type->hasLine || series.lineStyle != "none" || series.symbol != "none");
}

bool hasValue(const PKVector& values)
{
    return values.isText() || !values.firstValid().isMissing(0);
}

void appendToLabel(std::string& label, std::string_view text)
{
    label += label.empty() ? "" : " - ";
    label += text;
}

} // namespace

// The ordinary build: a plot for every series over every range, in facets, on axes that fit them.
class PKChartThread::ChartBuild {
public:
    ChartBuild(PKChartThread& thread, const SeriesList& series, const PKChartRanges& ranges)
        : _thread(thread)
        , _chart(thread._chart)
        , _graph(*thread._graphContent)
        , _series(series)
        , _ranges(ranges)
        , _alignment(thread.document())
    {
        std::erase_if(_series, [](const PKDataSeriesConfig* one) { return !one->isEnabled; });
    }
    void run();

private:
    struct Answer {
        SeriesValues values;
        SharedNames* names = nullptr; // below the x axis; null where x are no names
    };
    struct EmptyPlot {
        PKPlotContent* plot;
        const PKDataSeriesConfig* series;
        const PKRangeItemBase* range;
    };
    struct Note {
        PKPlotContent* plot;
        const PKDataSeriesConfig* series;
        const PKRangeItemBase* range;
        double value;
        std::string valueText;
    };

    void evaluateAll();
    void addRangeByRange();
    void addSeriesBySeries();
    void addPair(const PKDataSeriesConfig&, int rangeIndex);
    PKFacetContent& facetFor(const PKUnits& xUnits);
    PKXAxisGraphContent& xAxisFor(const PKUnits&, std::string_view rangeName, PKFacetContent&);
    void annotate(PKPlotContent&, const PKDataSeriesConfig&, const PKRangeItemBase&, const PKVector& y);
    void addAnnotations();
    void alignRanges(const PKXAxisGraphContent&);
    void plotAsFunctionOfX(const EmptyPlot&);

    PKChartThread& _thread;
    PKGraphConfig& _chart;
    PKGraphContent& _graph;
    SeriesList _series;
    const PKChartRanges& _ranges;
    RangeAlignment _alignment;
    std::map<std::pair<const PKDataSeriesConfig*, int>, Answer> _answers; // by series and range
    std::map<std::pair<std::string, int>, SharedNames> _names; // by the units and the range of their axis
    PKFacetContent* _facet = nullptr; // null: the next plot begins one
    std::string _facetXUnits;
    std::vector<EmptyPlot> _emptyPlots;
    std::vector<Note> _notes;
};

void PKChartThread::buildChart(const SeriesList& series, const PKChartRanges& ranges)
{
    ChartBuild(*this, series, ranges).run();
}

void PKChartThread::ChartBuild::run()
{
    _graph.setLayoutDirection(_chart.layoutDirection);
    evaluateAll();
    if (_chart.rangeMode == RangeMode::Facet && _chart.seriesLayout == SeriesLayout::Overlap)
        addRangeByRange();
    else
        addSeriesBySeries();
    if (_thread.shouldQuit())
        return;

    for (const auto& [key, axis] : _graph.xAxisMasters()) {
        alignRanges(*axis);
        fitXAxis(*axis);
    }
    for (const EmptyPlot& empty : _emptyPlots)
        plotAsFunctionOfX(empty);
    addAnnotations();
    for (PKFacetContent* facet : _graph.facets())
        fitYAxes(*facet, _chart, _thread.document());
    _graph.setFontRecursive(PKApp::current()->font(_chart.fontPercent(), false, false, false));
}

// All names along an axis must be known before the first bar finds its place, or its stack, among them.
void PKChartThread::ChartBuild::evaluateAll()
{
    for (const PKDataSeriesConfig* series : _series) {
        const PKUnits& xUnits = PKApp::current()->unitsByName(series->unitsX());
        for (int rangeIndex = 0; rangeIndex < std::ssize(_ranges); ++rangeIndex) {
            if (_thread.shouldQuit())
                return;
            auto& [values, names] = _answers[{ series, rangeIndex }];
            values = _thread.evaluateSeries(*series, *_ranges[rangeIndex]);
            if (!values.x.isText() || values.x.isEmpty() || !isDrawn(*series))
                continue;
            // Ranges in panels of their own have axes of their own; all others share one.
            names = &_names[{ xUnits.name(), _chart.rangeMode == RangeMode::Facet ? rangeIndex : 0 }];
            names->add(values.x, xUnits);
        }
    }
}

void PKChartThread::ChartBuild::addRangeByRange()
{
    for (int rangeIndex = 0; rangeIndex < std::ssize(_ranges); ++rangeIndex) {
        _facet = nullptr;
        for (const PKDataSeriesConfig* series : _series)
            addPair(*series, rangeIndex);
    }
}

void PKChartThread::ChartBuild::addSeriesBySeries()
{
    for (const PKDataSeriesConfig* series : _series) {
        if (_chart.seriesLayout == SeriesLayout::Facet)
            _facet = nullptr;
        for (int rangeIndex = 0; rangeIndex < std::ssize(_ranges); ++rangeIndex) {
            if (_chart.rangeMode == RangeMode::Facet)
                _facet = nullptr;
            addPair(*series, rangeIndex);
        }
    }
}

void PKChartThread::ChartBuild::addPair(const PKDataSeriesConfig& series, int rangeIndex)
{
    if (_thread.shouldQuit())
        return;
    const PKApp& app = *PKApp::current();
    const PKRangeItemBase& range = *_ranges[rangeIndex];
    const auto answer = _answers.extract({ &series, rangeIndex }); // the plot keeps the samples from now on
    const auto& [values, names] = answer.mapped();
    const PKUnits& xUnits = app.unitsByName(series.unitsX());
    if (_chart.rangeMode == RangeMode::Overlap)
        _alignment.add(xUnits, range, values.x);

    PKFacetContent& facet = facetFor(xUnits);
    PKPlotContent* const plot = _thread.newPlot(facet, series, range,
        names ? names->samples(values.x, values.y, values.link) : values.samples(), rangeIndex);
    if (!plot)
        return;
    if (isDrawn(series)) {
        _thread.yAxisFor(app.unitsByName(series.unitsY()), series, facet).registerPlot(*plot);
        PKXAxisGraphContent& xAxis = xAxisFor(xUnits, range.name(), facet);
        xAxis.registerPlot(*plot);
        if (names)
            xAxis.setCategories(names->texts());
        // Formulas of x are filled in later, when stacked bars would find no place in their stack.
        if (values.isEmpty() && !findSeriesType(series.chartType)->isStacked)
            _emptyPlots.push_back({ plot, &series, &range });
    }
    // Omits annotations without a value: "Pmax" alone says nothing where there is no model. Without an
    // expression, only the title is meant.
    if (series.annotation != "none"
        && (series.expression.empty() || hasValue(values.x) || hasValue(values.y)))
        annotate(*plot, series, range, values.y);
}

PKFacetContent& PKChartThread::ChartBuild::facetFor(const PKUnits& xUnits)
{
    if (!_facet || (_facetXUnits != xUnits.name() && !_facet->children().empty()))
        _facet = &_thread.newFacet();
    _facetXUnits = xUnits.name();
    return *_facet;
}

PKXAxisGraphContent& PKChartThread::ChartBuild::xAxisFor(
    const PKUnits& units, std::string_view rangeName, PKFacetContent& facet)
{
    if (PKXAxisGraphContent* own = facet.xAxis())
        return *own;
    if (PKXAxisGraphContent* master = _graph.masterXAxis(units.name(), rangeName))
        return PKContent::make<PKXAxisGraphContent>(facet, *master);

    PKXAxisGraphContent& axis = _graph.createXAxis(facet, units, rangeName);
    const PKAxisConfig& definition = _chart.xAxis(units.name());
    axis.setLogarithmic(definition.scaleType == ScaleType::Logarithmic);
    setUpAxis(axis, definition);
    return axis;
}

void PKChartThread::ChartBuild::annotate(
    PKPlotContent& plot, const PKDataSeriesConfig& series, const PKRangeItemBase& range, const PKVector& y)
{
    const double value = annotatedValue(y, series.annotation);
    const PKUnits& units = PKApp::current()->unitsByName(series.unitsY());
    _notes.push_back({ &plot, &series, &range, value,
        isMissingValue(value)
            ? ""
            : units.formatWithLabel(readableValue(value, value, units, series.rounding), series.rounding) });
}

// Ranges of a facet share an annotation if all have the same value, such as an athlete's threshold.
void PKChartThread::ChartBuild::addAnnotations()
{
    const auto add = [](const Note& note, std::string_view rangeName) {
        std::string label = note.series->title;
        for (const std::string_view part : { rangeName, std::string_view(note.valueText) })
            if (!part.empty())
                appendToLabel(label, part);
        PKContent::make<PKAnnotationContent>(*note.plot->parent(), note.series->annotation, label,
            note.plot->color(), note.value, note.series->unitsY())
            .setVisible(note.plot->isVisible());
    };
    const size_t rangesInPlot = _chart.rangeMode == RangeMode::Facet ? 1 : _ranges.size();
    for (auto first = _notes.begin(), end = first; first != _notes.end(); first = end) {
        end = std::find_if(first, _notes.end(), [&](const Note& note) {
            return note.series != first->series || note.plot->parent() != first->plot->parent();
        });
        const bool isCommon = size_t(end - first) == rangesInPlot
            && std::all_of(first, end, [&](const Note& note) { return note.valueText == first->valueText; });
        if (isCommon)
            add(*first, {});
        else
            std::for_each(first, end, [&](const Note& note) { add(note, note.range->displayName()); });
    }
}

void PKChartThread::ChartBuild::alignRanges(const PKXAxisGraphContent& axis)
{
    for (PKPlotContent* plot : axis.plots())
        if (const double offset = _alignment.offset(axis.unitsOf(), plot->rangeName()); offset != 0)
            plot->setOffset({ offset, plot->offset().y });
}

// A formula of x has values only once the axis says which x there are. It stretches no axis that other series
// have filled: a hyperbola would leave no room for them. Nor is it moved with its range, as its x come from
// the axis.
void PKChartThread::ChartBuild::plotAsFunctionOfX(const EmptyPlot& empty)
{
    PKXAxisGraphContent& axis = *empty.plot->xAxis();
    const bool isAxisUnused = axis.minimum() > axis.maximum();
    if (isAxisUnused && axis.isLogarithmic())
        axis.setRange(1, 100);
    else if (isAxisUnused)
        axis.setRange(0, 10);

    const auto parser = _thread.createParser();
    parser->setXRange(axis.minimum(), axis.maximum());
    const auto result
        = parser->evaluate(empty.series->expression, &_thread.document(), empty.range, _thread._selection);
    const SeriesValues values(parser->hasFailed() ? nullptr : result.get());
    if (values.isEmpty()) // no formula, but a range without samples, which keeps its offset
        return;
    empty.plot->setOffset({});
    empty.plot->setSamples(values.samples());
    if (isAxisUnused)
        empty.plot->setOffset({});
    if (empty.series->annotation != "none" && hasValue(values.y))
        annotate(*empty.plot, *empty.series, *empty.range, values.y);
}
