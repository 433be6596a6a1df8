#pragma once

#include "widgets/PKButtonWidget.h"
#include "widgets/PKCustomWidget.h"

// Buttons in a row, one of which is chosen. Raises "changed" with the name of the new choice.
class PKSegmentedWidget : public PKCustomWidget {
public:
    explicit PKSegmentedWidget(PKCustomWidget* parent);

    void addSegment(std::string_view name, std::string_view title);
    void addImageSegment(std::string_view name, std::string_view imageName);
    void setSegmentEnabled(std::string_view name, bool);
    void setSegmentBadge(std::string_view name, std::string_view text);
    // False when there is no such segment: then none is chosen.
    bool selectSegment(std::string_view name);
    void layoutSegments(float height); // takes the width that the titles need

    std::string text() const override { return _selection; } // the name of the choice
    void setText(std::string_view name) override;
    void setEnabled(bool) override;
    bool isEnabled() const override { return _enabled; }
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void layoutContent() override;

private:
    std::vector<PKButtonWidget*> segments() const;
    void addSegment(PKButtonWidget&);

    std::string _selection;
    bool _enabled = true;
};
