#pragma once

#include "widgets/PKCustomWidget.h"

class PKExplorerWidget;
class PKStatusWidget;

// The explorer of documents, and the status lines, which take their room from its lower end.
class PKLeftWidget : public PKCustomWidget {
public:
    explicit PKLeftWidget(PKCustomWidget* parent);
    PKExplorerWidget& explorer() const { return _explorer; }
    std::vector<PKStatusWidget*> statusLines() const; // the oldest, which is the lowest, first
    void layoutContent() override;

private:
    PKExplorerWidget& _explorer;
};
