#pragma once

#include "widgets/contents/PKContent.h"

// What the user can point at in a chart and open a menu on: axes, legend items and labels.
class PKSelectableGraphContent : public PKContent {
public:
    void refresh() override;
    void updateColors() override;

protected:
    explicit PKSelectableGraphContent(PKContent* parent)
        : PKContent(parent)
    {
    }
    PKColor colorForState(const PKColor& atRest) const;
};
