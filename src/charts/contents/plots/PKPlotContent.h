#pragma once

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/legend/PKLegendItem.h"
#include "charts/contents/plots/PKPlotSamples.h"

#include <optional>

// Added to every value before it is placed: ranges that overlap start at one x.
struct PKPlotOffset {
    double x = 0;
    double y = 0;
};

inline double shifted(double value, double offset)
{
    return isMissingValue(value) ? value : value + offset;
}

// What every kind of plot is made from.
struct PKPlotSource {
    std::string seriesName;
    std::string rangeName;
    PKColor color;
    PKPlotSamples::Shared samples; // null: none
    PKPlotOffset offset = {};
};

// A place in a chart, in display values and without any offset. The keys are names of units.
struct PKPlotValue {
    double x = missingValue;
    std::string xUnitsKey;
    double y = missingValue;
    std::string yUnitsKey;
};

// One series over one range, named "plot|" series "|" range. It finds its pixels through the axes that it is
// registered with, and draws nothing without them. Searches answer noIndex when they find nothing.
class PKPlotContent : public PKContent {
public:
    PKPlotContent(PKContent* parent, PKPlotSource);

    const std::string& seriesName() const { return _source.seriesName; }
    const std::string& rangeName() const { return _source.rangeName; }
    const PKColor& color() const { return _source.color; }
    const PKPlotSamples::Shared& samples() const { return _source.samples; } // never null
    // The extents stay what they were until the offset is set.
    void setSamples(PKPlotSamples::Shared samples) { _source.samples = std::move(samples); }
    PKPlotOffset offset() const { return _source.offset; }
    void setOffset(PKPlotOffset);
    virtual bool hasData() const;
    virtual bool isFilled() const { return false; } // lines lie over it, whatever the order of the series

    PKXAxisGraphContent* xAxis() const { return _xAxis.get(); } // the masters
    PKYAxisGraphContent* yAxis() const { return _yAxis.get(); }
    PKLegendItem* legendItem() const { return _legendItem.get(); }

    // Extents with the offset; missing where there is no value.
    double minX() const { return _minX; }
    double maxX() const { return _maxX; }
    double minPositiveX() const;
    virtual double minY() const { return _minY; }
    virtual double maxY() const { return _maxY; }
    bool isUnsorted() const { return !samples()->x.ascending; }

    struct Nearest {
        uint32_t index = noIndex;
        double distance = missingValue; // in pixels when two-dimensional, else in units of x
    };
    Nearest nearestIndex(PKPoint, bool twoDimensional, uint32_t hint = noIndex) const;
    uint32_t indexForValues(const PKPlotValue&) const;
    uint32_t indexForX(double x, std::string_view xUnitsKey) const;
    virtual std::optional<PKPlotValue> valueAt(uint32_t index) const;
    PKPoint pointForIndex(uint32_t index) const; // a coordinate that it lacks is missing
    double yAt(uint32_t index) const; // on the axis: with the offset, and for a stacked bar its top

    PKRect bounds() const override { return frame(); }

protected:
    double xOffset() const
    {
        return samples()->x.isText ? 0 : _source.offset.x;
    } // categories stay where they are
    // These two need axes, and ascending numbers as x. A sample of a day, week, month or year stands for all
    // of it, and the first of a recording for the time since the sample before.
    virtual bool reaches(double x) const;
    virtual uint32_t sampleShownAt(double x) const; // the one whose value the plot shows there
    virtual bool hasLine() const { return false; } // which runs on through days without a sample
    bool countsPeriods() const; // the x axis is one of days, weeks, months or years
    double xAt(uint32_t index) const; // with the offset, or missing
    std::pair<uint32_t, uint32_t> shownIndexes() const; // needs the x axis
    // The part of the plot that has to be painted, in its own coordinates, with a margin around it.
    std::optional<PKRect> areaToPaint(const PKDrawingContext&, float margin) const;

private:
    friend class PKLegendGraphContent;
    friend class PKXAxisGraphContent;
    friend class PKYAxisGraphContent;

    bool hasNamedAxes() const;
    bool isSingleLevel() const { return samples()->x.isEmpty() && samples()->y.count() == 1; }
    Nearest nearestInPlane(PKPoint) const;
    Nearest nearestAlongX(PKPoint, uint32_t hint) const;

    PKPlotSource _source;
    double _minX = missingValue;
    double _maxX = missingValue;
    double _minY = missingValue;
    double _maxY = missingValue;
    PKWeakPointer<PKXAxisGraphContent> _xAxis;
    PKWeakPointer<PKYAxisGraphContent> _yAxis;
    PKWeakPointer<PKLegendItem> _legendItem;
};
