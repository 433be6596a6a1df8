#pragma once

#include "core/graphics/PKRect.h"

#include <map>
#include <string>

class PKDocumentBase;
class PKGraphConfig;
class PKGraphContent;

// What x axes show, by the name of their units: minimum and maximum.
using PKZoomLevel = std::map<std::string, std::pair<double, double>, std::less<>>;

// What the x axes show now. Of a tree that was just built, this is the level that shows everything.
PKZoomLevel currentZoomLevel(const PKGraphContent&);

// Lays a chart out within the bounds; afterwards its frame says how much it took. The document, which may be
// null, knows the ranges that the plots are named after. The zoom level counts in the range mode "highlight"
// only. Needs no widget, and runs on the thread that has the tree.
void layoutGraphContent(PKGraphContent&, const PKGraphConfig&, const PKRect& bounds,
    const PKDocumentBase* ranges, const PKZoomLevel& = {});
