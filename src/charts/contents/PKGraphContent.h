#pragma once

#include "widgets/contents/PKContent.h"

#include <map>

class PKFacetContent;
class PKUnits;
class PKXAxisGraphContent;
class PKYAxisGraphContent;

// The root of a chart: facets below or beside each other. The first facet that needs an axis holds its
// master, which is listed here; the others hold linked copies, and so share its range, scale and size.
class PKGraphContent : public PKContent {
public:
    using XAxisKey = std::pair<std::string, std::string>; // name of the units, name of the range
    using XAxisMasters = std::map<XAxisKey, PKXAxisGraphContent*>;
    using YAxisMasters = std::map<std::string, PKYAxisGraphContent*, std::less<>>;

    PKGraphContent();

    void setFacetHeight(float height) { _facetHeight = height; } // 0: they share the height
    void setLayoutDirection(std::string_view direction) { _horizontal = direction == "horizontal"; }
    std::vector<PKFacetContent*> facets() const;

    PKYAxisGraphContent& createYAxis(PKFacetContent&, const PKUnits&);
    PKYAxisGraphContent* masterYAxis(std::string_view unitsKey) const;
    const YAxisMasters& yAxisMasters() const { return _yAxisMasters; }
    PKXAxisGraphContent& createXAxis(PKFacetContent&, const PKUnits&, std::string_view rangeName);
    PKXAxisGraphContent* masterXAxis(std::string_view unitsKey, std::string_view rangeName) const;
    const XAxisMasters& xAxisMasters() const { return _xAxisMasters; }

    // Grows beyond its frame only where the facets need more. Without facets its children, a message for
    // instance, fill the frame; without any child it has no height.
    void layout() override;
    void refresh() override;

private:
    void layoutSideBySide(const PKRect&);
    void layoutBelowEachOther(const PKRect&);

    float _facetHeight = 0;
    bool _horizontal = false;
    YAxisMasters _yAxisMasters;
    XAxisMasters _xAxisMasters;
};
