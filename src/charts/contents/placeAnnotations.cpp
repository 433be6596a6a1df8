/*
 * Finds a free place for each annotation of a facet, in two passes that share the list of places
 * taken. Those in corners go first and stack up or down; those along a level then move sideways
 * around them and around each other. One that finds no place gets an empty frame. The facet must
 * be laid out before, because plot area and axes are read here.
 */
#include "charts/contents/placeAnnotations.h"

#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKAnnotationContent.h"
#include "charts/contents/PKFacetContent.h"
#include "widgets/contents/PKFont.h"

#include <optional>

namespace {
constexpr float distanceFromLevel = 2;
constexpr float linesBesideNotes = 5; // in a lower plot, notes would hide the curves

class AnnotationPlaces {
public:
    explicit AnnotationPlaces(const PKFacetContent& facet)
        : _facet(facet)
        , _gap(std::round(facet.font()->averageCharacterWidth()))
        , _area(facet.plotRect())
    {
        // Keeps annotations off the edges of the plots.
        _area.inflateCentered({ -_gap, -facet.font()->lineHeight() / 2 });
        _area = facet.pixelAlignedRect(_area);
    }

    std::optional<PKRect> inCorner(const PKAnnotationContent& annotation) const
    {
        // With lines of 16, a plot lower than 80 gets no notes in its corners.
        if (_facet.plotRect().height < linesBesideNotes * _facet.font()->lineHeight())
            return std::nullopt;
        const bool top = annotation.position().starts_with("top");
        PKRect place = atSide(annotation);
        place.y = top ? _area.y : _area.bottom() - place.height;
        // Moves in one direction only, past one taken place at a time, so it comes to an end. This
        // counts on rectangles that merely touch not intersecting.
        while (const PKRect* other = firstInTheWay(place))
            place.y = top ? other->bottom() : other->y - place.height;
        return place.y >= _area.y && place.bottom() <= _area.bottom() ? std::optional(place) : std::nullopt;
    }

    std::optional<PKRect> alongLevel(const PKAnnotationContent& annotation) const
    {
        const PKYAxisGraphContent* const axis = _facet.findYAxis(annotation.unitsKey());
        if (!axis || isMissingValue(annotation.value()))
            return std::nullopt;
        const PKRect& plots = _facet.plotRect();
        // The axis answers pixels from the top of the plots, while annotations are placed in the
        // facet.
        const float level = plots.y + std::round(axis->valueToPixel(annotation.value()));
        if (level < plots.y || level > plots.bottom())
            return std::nullopt;

        PKRect place = atSide(annotation);
        const float below = level + distanceFromLevel;
        // Above the highest levels is the legend, below the lowest are the labels of the x axis.
        const bool hasRoomAbove = level - distanceFromLevel - place.height >= plots.y - place.height / 2;
        // Lack of room below outweighs the wish. If the plots end at 300, a height of 16 goes
        // above any level beyond 282.
        const bool above = (annotation.position().starts_with("above") && hasRoomAbove)
            || below + place.height > plots.bottom();
        place.y = above ? level - distanceFromLevel - place.height : below;
        // Two gaps are more than the margin that firstInTheWay adds, so the same place is not met
        // again.
        while (const PKRect* other = firstInTheWay(place))
            place.x = isOnRight(annotation) ? other->x - 2 * _gap - place.width : other->right() + 2 * _gap;
        return place.x >= _area.x && place.right() <= _area.right() ? std::optional(place) : std::nullopt;
    }

    void take(PKAnnotationContent& annotation, const std::optional<PKRect>& place)
    {
        // The frame is set without a place, too, or the one from the last layout would remain.
        // Hidden annotations get a frame but keep no other away.
        annotation.setFrame(place.value_or(PKRect()));
        if (place && annotation.isVisible())
            _taken.push_back(*place);
    }

private:
    static bool isOnRight(const PKAnnotationContent& annotation)
    {
        return annotation.position().ends_with("right");
    }

    // Only x and size are final; the callers still set y.
    PKRect atSide(const PKAnnotationContent& annotation) const
    {
        PKSize size = annotation.titleSize(unlimitedSize).size();
        size.width = std::min(size.width, _area.width);
        return PKRect({ isOnRight(annotation) ? _area.right() - size.width : _area.x, 0 }, size);
    }

    // Widens its own copy of the place, so the caller's stays as it is. The pointer is good until
    // the next take, which may move the list.
    const PKRect* firstInTheWay(PKRect place) const
    {
        place.inflateCentered({ _gap, 0 });
        const auto found
            = std::ranges::find_if(_taken, [&](PKRect other) { return other.intersectWith(place); });
        return found == _taken.end() ? nullptr : &*found;
    }

    const PKFacetContent& _facet;
    const float _gap;
    PKRect _area;
    std::vector<PKRect> _taken;
};
} // namespace

void placeAnnotations(const PKFacetContent& facet)
{
    // Their order decides who is nearest to the corner or the edge: earlier ones are placed first.
    const auto annotations = childrenOfType<PKAnnotationContent>(facet);
    AnnotationPlaces places(facet);
    // This pass also empties the frames of those outside corners; the next one fills them again
    // for those along a level.
    for (PKAnnotationContent* annotation : annotations)
        places.take(*annotation, annotation->isInCorner() ? places.inCorner(*annotation) : std::nullopt);
    for (PKAnnotationContent* annotation : annotations) {
        if (annotation->isAlongLevel())
            places.take(*annotation, places.alongLevel(*annotation));
    }
}
