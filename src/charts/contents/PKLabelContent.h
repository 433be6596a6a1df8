#pragma once

#include "charts/contents/PKSelectableGraphContent.h"

// The name of a series or of a range. Whoever makes one gives it its name, title and look.
class PKLabelContent : public PKSelectableGraphContent {
public:
    explicit PKLabelContent(PKContent* parent)
        : PKSelectableGraphContent(parent)
    {
    }
};
