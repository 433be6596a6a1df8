/*
 * Pairs two values into one frame with y1 and y2, as for a chart of power over cadence. The cases
 * are tried in a fixed order: units only, an empty side, a single value to repeat, two series with
 * their own x, and finally plain row by row pairing. Series with their own x are joined on the x
 * that they have in common, after a check that the units agree. A separate check compares these
 * units in advance and stores the message instead of failing at once.
 */
#include "core/text/text.h"
#include "expression/PKExpressionParser.h"

namespace {
// What merging reads of a value. A merged value can be merged again: its "y1" stands for "y".
struct Side {
    // Holds pointers into the frame, which must therefore outlive it. A channel that the frame
    // lacks is null.
    explicit Side(const PKDataFrame& value)
        : y(value.findVector("y") ? value.findVector("y") : value.findVector("y1"))
        , unitsy(value.findVector("unitsy"))
        , x(value.findVector("x"))
        , unitsx(value.findVector("unitsx"))
        , link(value.findVector("link"))
        , alternateX(value.findVector("x'"))
    {
    }

    uint32_t count() const { return y ? y->count() : 0; }
    // A series with one sample has an x and so is not repeated like a constant.
    bool isSingle() const { return count() == 1 && (!x || x->isEmpty()); }
    // The x must match y row for row and have exactly one unit; otherwise it cannot serve to align
    // the rows.
    bool hasOwnX() const { return x && x->count() == count() && unitsx && unitsx->count() == 1; }

    const PKVector* y;
    const PKVector* unitsy;
    const PKVector* x;
    const PKVector* unitsx;
    const PKVector* link;
    const PKVector* alternateX;
};

constexpr std::string_view mismatchedUnits = "Mismatched units \"%s\" and \"%s\" while merging.";

PKVector repeated(const PKVector& vector, uint32_t count)
{
    if (vector.isText())
        return PKVector::makeFilledText(count, vector.isEmpty() ? std::string() : vector.textAt(0));
    const double value = vector.valueAt(0);
    PKVector result = PKVector::makeFilled(count, value);
    // Without this, looking back from the first element would not find the constant.
    result.setPreviousValue(value);
    return result;
}

// Equal numbers, element by element; series of one workout share their time.
bool haveSameX(const PKVector& a, const PKVector& b)
{
    return a.count() == b.count() && a.isText() == b.isText() && a.equals(b);
}

// The rows of two ascending channels that have the same x.
std::vector<std::pair<uint32_t, uint32_t>> commonRows(const PKVector& a, const PKVector& b)
{
    std::vector<std::pair<uint32_t, uint32_t>> rows;
    // Text and numbers have no x in common, so there are no rows.
    if (a.isText() != b.isText())
        return rows;
    const auto join = [&](const auto& left, const auto& right, auto compare) {
        // Walks both channels in step and advances the side with the smaller x, which is why both
        // must ascend. For {1, 2, 4} and {2, 4, 5} it finds the pairs (1, 0) and (2, 1). On a
        // match both sides advance, so repeated x pair up one to one.
        for (uint32_t i = 0, j = 0; i < left.size() && j < right.size();) {
            const int order = compare(left[i], right[j]);
            if (!order)
                rows.emplace_back(i, j);
            i += order <= 0;
            j += order >= 0;
        }
    };
    // Texts are compared without regard to case, so they have to be sorted that way too.
    if (a.isText())
        join(a.texts(), b.texts(),
            [](const std::string& s, const std::string& t) { return compareNoCase(s, t); });
    else
        join(a.values(), b.values(), [](double s, double t) {
            return nearlyEqual(s, t) ? 0 : s < t ? -1 : 1;
        });
    return rows;
}

// The chosen rows; the one before the first is their previous value.
template <class RowOf> PKVector selectRows(const PKVector& source, size_t count, RowOf rowOf)
{
    if (source.isText()) {
        const auto texts = source.texts();
        std::vector<std::string> selected(count);
        for (size_t i = 0; i < count; ++i)
            selected[i] = texts[rowOf(i)];
        return PKVector(std::move(selected));
    }
    const auto values = source.values();
    std::vector<double> selected(count);
    for (size_t i = 0; i < count; ++i)
        selected[i] = values[rowOf(i)];
    // If the first chosen row is 3, its previous value is element 2 of the source, even if that
    // row was not chosen. Row 0 takes the previous value of the source itself, and an empty choice
    // has a missing one.
    const uint32_t first = count ? rowOf(0) : 0;
    const double previous = first ? values[first - 1] : source.previousValue();
    return PKVector(std::move(selected), count ? previous : missingValue);
}
} // namespace

PKExpressionValue PKExpressionParser::mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right)
{
    const Side a(left);
    const Side b(right);
    auto merged = std::make_unique<PKDataFrame>();
    const auto add = [&](std::string_view name, const PKVector* vector) {
        merged->addVector(name, vector ? *vector : PKVector());
    };

    // The channels are announced without data. Here y1 and y2 depend on the units, not on y.
    if (_unitsOnly) {
        if (a.unitsy)
            merged->addEmptyVector("y1");
        if (b.unitsy)
            merged->addEmptyVector("y2");
        if (a.x || b.x)
            merged->addEmptyVector("x");
        return merged;
    }

    // This has to come before the single values, as repeating reads element 0. The empty side
    // becomes an empty channel, while x and the links come from the side with data. If both are
    // empty, so is x.
    if (!a.count() || !b.count()) {
        const Side& present = a.count() ? a : b;
        add("y1", a.count() ? a.y : nullptr);
        add("y2", b.count() ? b.y : nullptr);
        if (a.x || b.x)
            add("x", present.count() ? present.x : nullptr);
        if (present.count() && present.link && wantsLinks())
            add("link", present.link);
        return merged;
    }

    if (a.isSingle() || b.isSingle()) {
        const bool repeatsLeft = a.isSingle();
        const Side& single = repeatsLeft ? a : b;
        const Side& series = repeatsLeft ? b : a;
        // Each channel that may be repeated is checked before any is copied, the links only when
        // they are wanted.
        for (const PKVector* repeats : { single.y, single.alternateX, wantsLinks() ? single.link : nullptr })
            if (repeats && !allowsRepeating(*repeats, series.count()))
                return nullptr;
        // A constant of 250 beside 3600 samples becomes 3600 times 250, on the side where it was
        // written. If both are single, the left one is repeated once.
        merged->addVector(repeatsLeft ? "y1" : "y2", repeated(*single.y, series.count()));
        add(repeatsLeft ? "y2" : "y1", series.y);
        if (series.x)
            add("x", series.x);
        // Leaves out a channel that both have: neither says what the pair was made of.
        const auto carry = [&](std::string_view name, const PKVector* ofSingle, const PKVector* ofSeries) {
            if (ofSeries && !ofSingle)
                add(name, ofSeries);
            else if (ofSingle && !ofSeries)
                merged->addVector(name, repeated(*ofSingle, series.count()));
        };
        carry("x'", single.alternateX, series.alternateX);
        if (wantsLinks())
            carry("link", single.link, series.link);
        return merged;
    }

    if (a.hasOwnX() && b.hasOwnX()) {
        const std::string unitsA = a.unitsx->textAt(0);
        const std::string unitsB = b.unitsx->textAt(0);
        // Equal numbers in different units are different places, so joining on them would pair
        // unrelated rows.
        if (unitsA != unitsB)
            return fail(mismatchedUnits, unitsA, unitsB);
        // With the same x no rows need choosing: the channels are copied whole, and x does not
        // have to ascend.
        if (haveSameX(*a.x, *b.x)) {
            add("y1", a.y);
            add("y2", b.y);
            add("x", a.x);
            return merged;
        }
        // Rows whose x appears on one side alone are dropped, so the result may be shorter than
        // either series, or empty.
        const auto rows = commonRows(*a.x, *b.x);
        const auto rowOfA = [&](size_t i) { return rows[i].first; };
        const auto rowOfB = [&](size_t i) { return rows[i].second; };
        merged->addVector("y1", selectRows(*a.y, rows.size(), rowOfA));
        merged->addVector("y2", selectRows(*b.y, rows.size(), rowOfB));
        merged->addVector("x", selectRows(*a.x, rows.size(), rowOfA));
        return merged;
    }

    // Without a usable x on both sides, position is all that relates the rows, so the counts must
    // agree.
    if (a.count() != b.count())
        return fail("Mismatched count while merging.");
    add("y1", a.y);
    add("y2", b.y);
    // The left x wins if both have one.
    if (a.x || b.x)
        add("x", a.x ? a.x : b.x);
    // As with a single value, a channel that both sides have is left out, here and for the links.
    if (bool(a.alternateX) != bool(b.alternateX))
        add("x'", a.alternateX ? a.alternateX : b.alternateX);
    if (wantsLinks() && bool(a.link) != bool(b.link))
        add("link", a.link ? a.link : b.link);
    return merged;
}

void PKExpressionParser::foreseeMerging(const PKDataFrame& left, const PKDataFrame& right)
{
    const std::string unitsA = unitsText(left, "unitsx");
    const std::string unitsB = unitsText(right, "unitsx");
    // The first mismatch is kept and later ones do not replace it. A side without x units cannot
    // conflict.
    if (_mergingError.empty() && !unitsA.empty() && !unitsB.empty() && unitsA != unitsB)
        _mergingError = formatString(mismatchedUnits, unitsA, unitsB);
}
