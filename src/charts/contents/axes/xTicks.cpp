/*
 * Chooses the marks of an x axis and the texts below them. XTickFinder picks a way by the kind of
 * axis: durations or powers of ten when it is logarithmic, a label for every category when they
 * are few, and otherwise multiples of a clock step. Except for the few categories, candidates are
 * made with add(), tested for touching labels, and replaced by sparser ones where needed. find()
 * then passes the result through keepWithinEdges(), which may move labels or take their text away
 * but leaves the marks. These tests compare neighbours, so ticks must stay ordered from left to
 * right.
 */
#include "charts/contents/axes/ticks.h"

#include "core/keys.h"
#include "core/text/roundToStep.h"
#include "core/units/PKUnits.h"
#include "widgets/contents/PKFont.h"

#include <utility>

namespace {

constexpr size_t mostCategoriesAllNamed = 12;
constexpr float spacePerLabel = 1.33f; // times its width

// Durations in seconds, from dense to sparse
constexpr double densestDurations[] = { 1, 1.25, 1.5, 1.75, 2, 2.5, 3, 3.5, 4, 5, 6, 7, 8, 9, 10, 12, 15, 18,
    20, 25, 30, 35, 40, 50, 60, 75, 90, 105, 120, 150, 180, 210, 240, 300, 360, 420, 480, 540, 600, 720, 900,
    1080, 1200, 1500, 1800, 2100, 2400, 3000, 3600, 4500, 5400, 6300, 7200, 9000, 10800, 12600, 14400, 18000,
    21600, 25200, 28800, 32400, 36000, 43200, 54000, 64800, 72000, 90000, 108000, 126000, 144000, 180000 };
constexpr double denseDurations[] = { 1, 1.5, 2, 3, 4, 6, 8, 10, 15, 20, 30, 40, 60, 90, 120, 180, 240, 360,
    480, 600, 900, 1200, 1800, 2400, 3600, 7200, 18000, 36000, 72000, 144000 };
constexpr double middleDurations[]
    = { 1, 2, 5, 10, 20, 40, 60, 120, 300, 600, 1200, 2400, 3600, 7200, 18000, 36000, 72000, 144000 };
constexpr double sparseDurations[] = { 1, 5, 20, 60, 300, 1200, 3600, 18000, 72000, 144000 };
constexpr double sparsestDurations[] = { 1, 60, 3600, 144000 };
// The order matters: onDurations() takes the first table whose ticks have room.
constexpr std::span<const double> durationTables[]
    = { densestDurations, denseDurations, middleDurations, sparseDurations, sparsestDurations };

using Ticks = std::vector<XTick>;

class XTickFinder {
public:
    // Keeps a reference to the shape, which must outlive the finder.
    explicit XTickFinder(const XAxisShape& axis)
        : _axis(axis)
        , _minimum(axis.scale.minimum)
        , _gap(std::round(axis.font.averageCharacterWidth() * 0.75f))
    {
    }

    std::optional<Ticks> find() const
    {
        std::optional<Ticks> ticks;
        // Few categories return at once, as onEveryCategory() fits its labels between the edges
        // itself. An empty optional from onSteps() is passed on and means that the axis has no
        // room for labels, unlike an empty list.
        if (_axis.scale.logarithmic)
            ticks = _axis.units.hasKey(UnitsKey::hmsshort) ? onDurations() : onPowersOfTen();
        else if (!_axis.categories.empty() && _axis.categories.size() <= mostCategoriesAllNamed)
            return onEveryCategory();
        else
            ticks = onSteps();
        if (ticks)
            keepWithinEdges(*ticks);
        return ticks;
    }

private:
    bool isShown(double value) const
    {
        // The tolerance keeps a tick at the very end of the range when its computed value is off
        // by a rounding error.
        return (value >= _minimum || nearlyEqual(value, _minimum))
            && (value <= _axis.maximum || nearlyEqual(value, _axis.maximum));
    }

    void add(Ticks& ticks, double value, std::string text, float widest = missingFloat) const
    {
        // The width is measured before the text is moved away. Values come in ascending order, so
        // on a reversed scale each goes to the front to keep the list running from left to right.
        const float mark = std::round(_axis.scale.toPixel(value));
        const float width = std::min(labelWidth(_axis.font, text), widest);
        ticks.insert(_axis.scale.reversed ? ticks.begin() : ticks.end(),
            { std::move(text), mark, std::round(mark - width / 2), width });
    }

    bool touch(const XTick& left, const XTick& right) const
    {
        // With a gap of 4, a label from 10 to 30 needs its neighbour to start at 34 or later.
        return left.left + left.width + _gap > right.left;
    }

    bool anyTouch(const Ticks& ticks) const
    {
        return std::ranges::adjacent_find(ticks, [this](auto& a, auto& b) { return touch(a, b); })
            != ticks.end();
    }

    // Moves labels within the edges. Of two that touch, the moved one loses its text, or else the later one.
    void keepWithinEdges(Ticks& ticks) const
    {
        // The last tick that kept its text, against which the next one is tested.
        XTick* previous = nullptr;
        bool previousMoved = false;
        for (XTick& tick : ticks) {
            tick.width = std::min(tick.width, _axis.rightmost - _axis.leftmost);
            // Stores the limited position and hands back the centred one, which tells below
            // whether the label was moved.
            const float centred = std::exchange(
                tick.left, std::max(_axis.leftmost, std::min(tick.left, _axis.rightmost - tick.width)));
            // With the left edge at 0 and a gap of 4, a first label of width 30 moved from -8 to 0
            // touches one that starts at 25. The first loses its text, and the second becomes the
            // one to compare with.
            if (previous && touch(*previous, tick)) {
                (previousMoved ? *previous : tick).text.clear();
                if (!previousMoved)
                    continue;
            }
            previous = &tick;
            previousMoved = tick.left != centred;
        }
    }

    // Uses two rows where names need twice the room: cut short, "Zone 1" and "Zone 2" would read the same.
    Ticks onEveryCategory() const
    {
        // The room of one category, at most the whole axis when a single one is spread wider than
        // that.
        float slot = float(std::min<double>(_axis.scale.pixelsPerUnit, _axis.width));
        Ticks ticks;
        for (size_t index = 0; index < _axis.categories.size(); ++index) {
            if (isShown(double(index)))
                add(ticks, double(index), _axis.categories[index]);
        }
        // With slots of 50 and a gap of 4, a name of 60 does not fit into 46. Every second shown
        // tick then goes into the lower row, and names may take 96. The count is of shown ticks,
        // not of categories, so the rows alternate also when the first categories are out of
        // range.
        if (ticks.size() > 1 && std::ranges::max(ticks, {}, &XTick::width).width > slot - _gap) {
            slot *= 2;
            for (size_t index = 1; index < ticks.size(); index += 2)
                ticks[index].isLowered = true;
        }
        for (XTick& tick : ticks) {
            // Rounding inwards keeps the gap between neighbours in a row. Near an edge the slot is
            // cut, possibly to nothing, hence the lower limit of 0 for the width.
            const float from = std::max(_axis.leftmost, std::ceil(tick.mark - (slot - _gap) / 2));
            const float to = std::min(_axis.rightmost, std::floor(tick.mark + (slot - _gap) / 2));
            tick.width = std::max(0.0f, std::min(tick.width, to - from));
            tick.left = std::max(from, std::min(tick.left, to - tick.width));
        }
        return ticks;
    }

    // Measures a date without its time of day, as ticks stand on whole numbers.
    float typicalLabelWidth() const
    {
        if (_axis.categories.empty())
            return labelWidth(_axis.font, _axis.units.format(std::floor(_axis.maximum)));
        float widest = 0;
        for (const std::string& name : _axis.categories)
            widest = std::max(widest, labelWidth(_axis.font, name));
        // A long name counts for at most a quarter of the axis, so that it cannot thin out all the
        // labels. onMultiples() cuts the names to this width.
        return std::min(widest, std::floor(_axis.width / 4));
    }

    Ticks onMultiples(double step, float typicalWidth, int precision = ownPrecision) const
    {
        Ticks ticks;
        // The range can reach beyond the categories, so a value is checked before it serves as an
        // index.
        for (const double value : multiplesBetween(_minimum, _axis.maximum, step)) {
            if (_axis.categories.empty())
                add(ticks, value, tickText(_axis.units, value, precision));
            else if (value >= 0 && value < double(_axis.categories.size()))
                add(ticks, value, _axis.categories[size_t(value)], typicalWidth);
        }
        return ticks;
    }

    // Expects a pointer into clockSteps and goes down at most three places, stopping at the first:
    // from 10 it tries 5, 2 and 1. The first step that leaves two labels with text wins.
    Ticks onCloserMultiples(const double* step, float typicalWidth) const
    {
        constexpr int mostStepsDown = 3;
        Ticks sparsest = onMultiples(*step, typicalWidth);
        for (int down = 1; down <= mostStepsDown && step - std::begin(clockSteps) >= down; ++down) {
            Ticks ticks = onMultiples(*(step - down), typicalWidth);
            // Tried on a set that is thrown away. find() does this again for the returned ticks,
            // and in a second pass labels already moved would count as centred.
            keepWithinEdges(ticks);
            if (std::ranges::count_if(ticks, [](const XTick& tick) { return !tick.text.empty(); }) >= 2)
                return onMultiples(*(step - down), typicalWidth);
            if (sparsest.empty())
                sparsest = onMultiples(*(step - down), typicalWidth);
        }
        // Fractions are the last resort, and are used when they give more ticks than the whole
        // steps did.
        const Ticks fractions = sparsest.size() < 2 ? onFractions(typicalWidth) : Ticks();
        return fractions.size() > sparsest.size() ? fractions : sparsest;
    }

    // Ticks on fractions of a unit: a lap of one kilometre holds a single whole one. Where it is so short
    // that it may hold a single tenth, too, they have one decimal more than the unit.
    Ticks onFractions(float typicalWidth) const
    {
        const int precision = _axis.units.precision();
        // Precisions are exponents of ten, so only units with decimals, below 0, can show
        // fractions.
        if (!isPlainPrecision(precision) || precision >= 0)
            return {};
        // With a precision of -1, a range of 0.15 is short, and steps down to 0.01 are tried.
        const bool isShort = _axis.maximum - _minimum < 2 * std::pow(10.0, precision);
        // For 300 pixels and labels of 30 this is about 7.5. On a range of 0 to 1 the step 0.5
        // gives 3 ticks and 0.2 gives 6, but 0.1 gives 11, so 0.2 is kept if its labels do not
        // touch.
        const double most = _axis.width / typicalWidth / spacePerLabel;
        Ticks densest;
        for (int exponent = -1; exponent >= precision - isShort; --exponent) {
            for (const double digit : { 5, 2, 1 }) {
                Ticks ticks = onMultiples(
                    digit * std::pow(10.0, exponent), typicalWidth, std::min(exponent, precision));
                if (double(ticks.size()) > most || anyTouch(ticks))
                    return densest;
                densest = std::move(ticks);
            }
        }
        return densest;
    }

    std::optional<Ticks> onSteps() const
    {
        const float typicalWidth = typicalLabelWidth();
        if (2 * typicalWidth + spacePerLabel > std::max(_axis.width, _axis.rightmost - _axis.leftmost))
            return std::nullopt;
        // An axis of 400 pixels with labels of 50 fits 5. For a range of 0 to 60 the step 10
        // reaches 50, less than 61, so 15 is taken. Very narrow axes can give less than 1, which
        // the search raises to 1.
        const int fit = typicalWidth > 0 ? floorToInt(_axis.width / typicalWidth / spacePerLabel - 1) : 0;
        const auto* step = std::ranges::find_if(clockSteps,
            [&](double candidate) { return candidate * std::max(fit, 1) >= _axis.maximum - _minimum + 1; });
        if (step == std::end(clockSteps))
            return Ticks();
        // One label alone tells no scale, so on a narrow axis the marks stand closer, some without a label.
        if (onMultiples(*step, typicalWidth).size() < 2)
            return onCloserMultiples(step, typicalWidth);
        // The estimate used one typical label. Real ones may be wider, so steps grow until none
        // touch; if that leaves fewer than two ticks, closer marks are better.
        for (; step != std::end(clockSteps); ++step) {
            if (Ticks ticks = onMultiples(*step, typicalWidth); !anyTouch(ticks))
                return ticks.size() < 2 ? onCloserMultiples(step, typicalWidth) : ticks;
        }
        return Ticks();
    }

    // A tick shows the decimals that its value has: at the precision of whole seconds 1.5 would read 2.
    void addLogarithmic(Ticks& ticks, double value) const
    {
        if (isShown(value))
            add(ticks, value, _axis.units.format(value, automaticPrecision));
    }

    Ticks onPowersOfTen() const
    {
        // Needs a minimum above 0. Rounding down may start below the range: for 3 it starts at 1,
        // which addLogarithmic() leaves out.
        const int first = floorToInt(std::log10(_minimum));
        const int last = floorToInt(std::log10(_axis.maximum));
        // Skips ever more powers while labels touch. This ends, since a single tick has no
        // neighbour to touch.
        for (int stride = 1;; ++stride) {
            Ticks ticks;
            for (int exponent = first; exponent <= last; exponent += stride)
                addLogarithmic(ticks, std::pow(10.0, exponent));
            if (!anyTouch(ticks))
                return ticks;
        }
    }

    Ticks onDurations() const
    {
        const float leastDistance = labelWidth(_axis.font, "00m") * 1.1f;
        // Marks need a distance of their own, because short labels may fit where the marks are
        // already dense.
        const auto crowded = [=](const XTick& a, const XTick& b) { return b.mark - a.mark <= leastDistance; };
        Ticks ticks;
        for (const auto table : durationTables) {
            // The ticks outlive the loop, so if no table has room, those of the sparsest one are
            // returned.
            ticks.clear();
            for (const double seconds : table)
                addLogarithmic(ticks, seconds);
            if (!anyTouch(ticks) && std::ranges::adjacent_find(ticks, crowded) == ticks.end())
                break;
        }
        return ticks;
    }

    const XAxisShape& _axis;
    const double _minimum;
    const float _gap;
};

} // namespace

std::optional<std::vector<XTick>> xTicks(const XAxisShape& axis)
{
    return XTickFinder(axis).find();
}
