/*
 * Ties the controls for one series to the chart's stored definition. Actions arrive through
 * sendAction, which takes the style controls itself and leaves the rest to the action map;
 * handlers read their control and pass the change to one of the commit helpers.
 */
#pragma once

#include "chartlibrary/config/PKChartPage.h"
#include "chartlibrary/config/series/ExpressionEditor.h"
#include "chartlibrary/config/series/UnitsFollower.h"

// Edits the series that has the page's name.
class PKChartSeriesPage : public PKChartPage {
public:
    PKChartSeriesPage(PKCustomWidget* parent, ConfiguredChart&);

    const PKActionMap& actionMap() const override;
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    bool validate() override;
    void refresh() override;

private:
    bool isOfWorkout() const;
    bool isFixed() const;
    void listUnits(const PKGraphConfig&);
    void lockFixedSeries();
    void showStyles();
    void showUnits();
    void showExpressionError(const std::optional<ExpressionCheck>&);
    // The unused argument lets it serve as an action handler; its default is for direct calls.
    void showRows(std::string_view = {});

    // The edit returns whether it changed the series.
    void commitSeriesChange(const std::function<bool(PKDataSeriesConfig&)>&);
    template <class Value> void store(Value PKDataSeriesConfig::*, const Value&);
    void storeChoice(std::string PKDataSeriesConfig::*, const std::string& choice);

    void onInitialUpdate(std::string_view);
    void onTitleCompleted(std::string_view);
    void onColorChanged(std::string_view);
    void onRoundingChanged(std::string_view);
    void onLegendClicked(std::string_view);
    void onUnitsXCompleted(std::string_view);
    void onUnitsYCompleted(std::string_view);
    void onExpressionChanged(std::string_view);
    void onCaretMoved(std::string_view);
    void onExpressionCompleted(std::string_view);
    void onExpressionLabelClicked(std::string_view);
    void onMenuChoice(std::string_view key);

    // Holds a reference to the page's text edit, so it must not outlive that control. Stays empty
    // if the series is not found.
    std::optional<ExpressionEditor> _editor; // from the initial update on
};
