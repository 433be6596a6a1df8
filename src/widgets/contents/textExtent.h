#pragma once

#include "widgets/contents/PKDrawingContext.h"

// The space that a text takes, in whole pixels. Layouts ask for the same texts again and again, on chart
// threads as well: what was measured once is remembered.
PKSize textExtent(const PKFont*, TextWrap, PKSize maximum, std::string_view text);
