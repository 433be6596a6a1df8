#pragma once

#include "widgets/grids/PKVirtualGridWidget.h"

class PKSensorDataSource;

// A grid in the colours of a view, without room for buttons.
class PKSensorDataGrid : public PKVirtualGridWidget {
public:
    using PKVirtualGridWidget::PKVirtualGridWidget;

    PKRect frame() const override { return PKWidgetBase::frame(); }
    void setFrame(const PKRect& frame) override { PKWidgetBase::setFrame(frame); }
    void refresh() override;
};

// The samples of the pane's workout as a table, whose selected row is the pane's cursor.
class PKSensorDataPanel : public PKCustomWidget {
public:
    explicit PKSensorDataPanel(PKCustomWidget* parent);
    ~PKSensorDataPanel() override;

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;
    void copyImage() override { copySelection(); }
    void copySelection() override { _grid.copySelection(); }

private:
    PKSensorDataSource& source() const;
    void rebuild();
    void makeColumns();
    void followCursor();
    void highlightSelectedRanges();
    void onSelectionChanged(std::string_view);

    PKSensorDataGrid& _grid;
    std::vector<std::string> _columns;
    bool _isRebuildPending = true;
    bool _isFollowingCursor = false;
};
