#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

class PKChartGridWidget;

// The page of the dialog "Chart Library": the charts of one kind, from My Charts or from the local copy of
// the cloud library. A double click ends the dialog with "checkout".
class PKChartPickerDialog : public PKDialogPageBase {
public:
    PKChartPickerDialog(PKCustomWidget* dialog, std::string_view documentKind, std::string_view source);

    const std::string& chosenChartPath() const { return _chosenPath; }
    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;

private:
    void onInitialUpdate(std::string_view);
    void onSearchChanged(std::string_view);
    void onSourceChanged(std::string_view source);
    void onChartDoubleClicked(std::string_view);
    void onDeleteChart(std::string_view);
    void onChartMenu(std::string_view);
    void onChartExchange(std::string_view);
    void onSortChosen(std::string_view key);

    void makeGrid();
    void updateCharts(const std::string& pathToSelect); // the first row when that chart is not listed
    void showNewChartCount();
    bool showsCloud() const;
    std::string sortKey() const;

    PKChartGridWidget* _grid = nullptr; // from the initial update on
    std::string _documentKind;
    std::string _chosenPath;
    std::string _source;
};

// Answers "checkout", with the chart's path, when the user has chosen one. An empty source is My Charts.
std::string runChartLibraryDialog(
    PKWidgetBase* parent, std::string_view documentKind, std::string_view source, std::string& chosenPath);
