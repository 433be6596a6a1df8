#pragma once

#include "widgets/contents/PKContent.h"

// The tint behind the plots that marks a range.
class PKChartHighlightContent : public PKContent {
public:
    explicit PKChartHighlightContent(PKContent* parent);

    void refresh() override;
};
