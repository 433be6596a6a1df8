/*
 * Marks a range in the facets that show some of it, and fits the names of the marked ranges beside
 * each other. The constructor finds the visible part in each facet, lays a tint over that area and
 * sets a label on its top edge if the range has a display name. Tint and label are made inside the
 * facet, so the selection holds them weakly and its destructor deletes only those still alive.
 * fitRangeLabels looks at all labels of a facet together, so it has to run once they are all
 * there.
 */
#include "charts/widget/PKGraphSelection.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKChartHighlightContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKLabelContent.h"
#include "charts/widget/ChartItem.h"
#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <algorithm>

namespace {
class RangeLabel final : public PKLabelContent {
public:
    RangeLabel(PKContent* facet, const PKRangeItemBase& range, PKPoint bottomLeft)
        : PKLabelContent(facet)
    {
        // fitRangeLabels reads the range's key back out of this name through ChartItem.
        setName("range|" + range.name());
        setTitle(range.displayName());
        setTextWrap(TextWrap::Ellipsis);
        const float height = font()->lineHeight();
        // The label stands on the given point: with a y of 20 and a height of 14 it reaches from 6
        // to 20. Its width is rounded up so that a fraction of a pixel does not cost it the end of
        // its text.
        setFrame({ bottomLeft.x, bottomLeft.y - height, std::ceil(titleSize(unlimitedSize).width), height });
        updateColors();
    }

    void updateColors() override
    {
        setTextColor(colorForState(PKApp::current()->paletteColor(InterfaceColor::chartAxis)));
    }
};

// In the facet's coordinates; nothing where the facet shows none of the range.
std::optional<PKRect> areaOfRange(const PKFacetContent& facet, const PKRangeItemBase& range)
{
    const PKXAxisGraphContent* const axis = facet.xAxis();
    const PKRect& plots = facet.plotRect();
    if (!axis || !axis->unitsOf().hasKey(range.unitsKey()) || plots.width <= 0
        || isMissingValue(range.start()) || isMissingValue(range.length()))
        return std::nullopt;
    // A day's bar is centred on its day, so a range of one day from 10 covers 9.5 to 10.5.
    const double start = range.start() - (axis->hasBarsOfDays() ? 0.5 : 0);
    const double end = start + range.length();
    // Ordering the two ends first lets a negative length count as well.
    const double from = std::max(axis->minimum(), std::min(start, end));
    const double to = std::min(axis->maximum(), std::max(start, end));
    if (from >= to || nearlyEqual(from, to))
        return std::nullopt;
    // On an inverted axis the end lies left of the start, hence the minimum and the absolute width
    // below. Pixels 40 and 60 give a width of 19, and a range under a pixel still gets 1.
    const float first = std::round(axis->valueToPixel(from));
    const float last = std::round(axis->valueToPixel(to));
    // The last pixel stays free, or neighbouring laps would look like one.
    return PKRect(
        plots.x + std::min(first, last), plots.y, std::max(std::fabs(last - first) - 1, 1.0f), plots.height);
}

// Empties the frame if the width is under three average characters, or under the label's own width
// if that is less. With characters of 6, a label of 50 needs at least 18, and one of 12 needs 12.
void placeLabel(PKContent& label, float x, float width)
{
    // A narrower label would be its ellipsis alone.
    const float narrowest = std::min(label.frame().width, 3 * label.font()->averageCharacterWidth());
    label.setFrame(width < narrowest ? PKRect() : PKRect(x, label.frame().y, width, label.frame().height));
}
} // namespace

PKGraphSelection::PKGraphSelection(const PKRangeItemBase& range, const std::vector<PKFacetContent*>& facets)
    : _rangeKey(range.name())
{
    for (PKFacetContent* facet : facets) {
        const std::optional<PKRect> area = areaOfRange(*facet, range);
        if (!area)
            continue;
        auto& tint = PKContent::make<PKChartHighlightContent>(*facet);
        tint.setFrame(*area);
        _contents.emplace_back(&tint);
        if (!range.displayName().empty())
            _contents.emplace_back(&PKContent::make<RangeLabel>(*facet, range, area->origin()));
    }
}

PKGraphSelection::~PKGraphSelection()
{
    for (PKContent* content : contents())
        std::unique_ptr<PKContent> { content }.reset();
}

std::vector<PKContent*> PKGraphSelection::contents() const
{
    std::vector<PKContent*> alive;
    for (const auto& content : _contents) {
        if (content)
            alive.push_back(content.get());
    }
    return alive;
}

void fitRangeLabels(PKFacetContent& facet)
{
    std::vector<RangeLabel*> labels = childrenOfType<RangeLabel>(facet);
    if (labels.empty())
        return;
    const float gap = labels.front()->font()->averageCharacterWidth();
    const float edge = facet.frame().width;

    const auto transient = std::ranges::find(labels, RangeId::transient,
        [](const RangeLabel* label) { return ChartItem(label->name()).rangeKey; });
    if (transient != labels.end()) {
        RangeLabel* const kept = *transient;
        const float width = std::min(kept->frame().width, edge);
        // Moves left rather than being cut: in a facet 300 wide, a label of 80 at 250 goes to 220.
        placeLabel(*kept, std::min(kept->frame().x, edge - width), width);
        std::erase_if(labels, [&](RangeLabel* label) {
            const float x = label->frame().x;
            // With the kept label at 100, 50 wide, and a gap of 6, labels that begin from 100 to
            // just before 156 give way. They also leave the list, or the pass below would shorten
            // the kept one for them.
            const bool isCovered = label != kept && x >= kept->frame().x && x < kept->frame().right() + gap;
            if (isCovered)
                label->setFrame({});
            return isCovered;
        });
    }

    // Of labels that begin at the same x only the last can stay, since the others are left with
    // less than no width.
    std::ranges::stable_sort(labels, {}, [](const RangeLabel* label) { return label->frame().x; });
    float taken = 0;
    for (size_t i = 0; i < labels.size(); ++i) {
        const PKRect wanted = labels[i]->frame();
        const bool isLast = i + 1 == labels.size();
        // The last label may move left, but not into the one before. With an edge of 300 and a
        // label of 80 at 250, it goes to 220 if taken is 200; if taken is 240, it goes there and
        // shrinks to 60.
        const float x = isLast ? std::min(wanted.x, std::max(taken, edge - wanted.width)) : wanted.x;
        const float end = isLast ? edge : labels[i + 1]->frame().x - gap;
        placeLabel(*labels[i], x, std::min(wanted.width, end - x));
        // The maximum keeps an emptied label from setting the limit back.
        taken = std::max(taken, labels[i]->frame().right() + gap);
    }
}
