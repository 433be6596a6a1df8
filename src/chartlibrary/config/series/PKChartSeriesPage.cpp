/*
 * Shows one data series of a chart in the dialog's controls and writes edits back to the chart.
 * The initial update fills the controls from the stored series and creates the expression editor,
 * whose presence tells other methods that the page is ready. Edits go through commits that find
 * the series by name and report whether anything changed; a notice of a changed chart fills the
 * style and units controls again. The expression is checked and colored while it is typed, but
 * stored, with the units that follow from it, on completion.
 */
#include "chartlibrary/config/series/PKChartSeriesPage.h"

#include "chartlibrary/config/PKChartDialogDataSource.h"
#include "chartlibrary/config/series/expressionPresets.h"
#include "charts/contents/plots/seriesTypes.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKNotices.h"
#include "core/keys.h"
#include "core/units/unitsLabels.h"
#include "widgets/entries/PKColorPickerWidget.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKStaticWidget.h"

namespace {

// The spacer is never seen: it keeps a gap below the expression when the row of the error goes.
constexpr std::string_view seriesLayout
    = R"table(pagetitle, PKStaticTextFieldWidget, 0, 0, 70, 1, center, "Data Series Settings"
titlelabel, PKStaticTextFieldWidget, 0, 2, 12, 1, right|middle, "Name"
title, PKTextFieldWidget, 13, 2, 57, 1, limit(50)
charttypelabel, PKStaticTextFieldWidget, 0, 3.5, 12, 1, right|middle, "Chart Type"
charttype, PKSegmentedWidget, 13, 3.5, 57, 1, left, "%s"
linestylelabel, PKStaticTextFieldWidget, 0, 5, 12, 1, right|middle, "Line Style"
linestyle, PKSegmentedWidget, 13, 5, 57, 1, left, "none|None|solid|Solid|dot|Dot|dash|Dash"
lineweightlabel, PKStaticTextFieldWidget, 0, 6.5, 12, 1, right|middle, "Line Weight"
lineweight, PKSegmentedWidget, 13, 6.5, 57, 1, left, "thin|Thin|medium|Medium|thick|Thick"
symbolstylelabel, PKStaticTextFieldWidget, 0, 8, 12, 1, right|middle, "Symbol Style"
symbolstyle, PKSegmentedWidget, 13, 8, 57, 1, left, "none|None|circle|Circle|square|Square|triangle|Triangle"
symbolsizelabel, PKStaticTextFieldWidget, 0, 9.5, 12, 1, right|middle, "Symbol Size"
symbolsize, PKSegmentedWidget, 13, 9.5, 57, 1, left, "small|Small|medium|Medium|large|Large"
colorlabel, PKStaticTextFieldWidget, 0, 11, 12, 1, right|middle, "Color"
color, PKColorPickerWidget, 13, 11, 10, 1
exprlabel, PKStaticTextFieldWidget, 0, 12.5, 12, 1, left|middle, "Expression"
expr, PKTextEditWidget, 0, 13.5, 70, 1
exprerror, PKStaticTextFieldWidget, 0, 14.5, 70, 1, left|middle
spacer, PKStaticTextFieldWidget, 13, 15.5, 37, 0.5
unitsylabel, PKStaticTextFieldWidget, 0, 16, 12, 1, right|middle, "Y Axis Label"
unitsy, PKComboWidget, 13, 16, 24, 1
roundinglabel, PKStaticTextFieldWidget, 39, 16, 12, 1, right|middle, "Rounding"
rounding, PKPullDownWidget, 52, 16, 18, 1, , "-8|None|0|1.0|-1|0.1|-2|0.01|-3|0.001|-4|0.0001|-5|0.00001|-6|0.000001|-7|0.0000001"
unitsxlabel, PKStaticTextFieldWidget, 0, 17.5, 12, 1, right|middle, "X Axis Label"
unitsx, PKComboWidget, 13, 17.5, 24, 1
annotationlabel, PKStaticTextFieldWidget, 39, 17.5, 12, 1, right|middle, "Annotation"
annotation, PKPullDownWidget, 52, 17.5, 18, 1, , "none|None|topleft|Top Left|topright|Top Right|bottomleft|Bottom Left|bottomright|Bottom Right|aboveleft|Above Left|belowleft|Below Left|aboveright|Above Right|belowright|Below Right"
showinlegend, PKButtonWidget, 1, 19, 32, 1, check, "Include in legend"
)table";

// The controls whose choice is stored as it is
constexpr std::pair<std::string_view, std::string PKDataSeriesConfig::*> styleChoices[] = {
    { "charttype", &PKDataSeriesConfig::chartType },
    { "linestyle", &PKDataSeriesConfig::lineStyle },
    { "lineweight", &PKDataSeriesConfig::lineWeight },
    { "symbolstyle", &PKDataSeriesConfig::symbol },
    { "symbolsize", &PKDataSeriesConfig::symbolSize },
    { "annotation", &PKDataSeriesConfig::annotation },
};
// The expression's field grows with its text up to this height.
constexpr int mostExpressionLines = 10;

// Joins word and caption of each type in the form of the layout's other choices, such as
// "none|None|solid|Solid". The first type gets no separator before it.
std::string typeChoices()
{
    std::string choices;
    for (const PKSeriesType& type : seriesTypes())
        choices += formatString("%s%s|%s", choices.empty() ? "" : "|", type.word, type.caption);
    return choices;
}

// What a control shows of a series. A scattered one of an older chart is a line, whatever its file calls it.
std::string shownChoice(const PKDataSeriesConfig& series, std::string PKDataSeriesConfig::*member)
{
    const PKSeriesType* const type = findSeriesType(series.chartType);
    return type && member == &PKDataSeriesConfig::chartType ? std::string(type->word) : series.*member;
}

PKColor withAlpha(const PKColor& color, float alpha)
{
    return { color.red(), color.green(), color.blue(), alpha };
}

// An area keeps its transparency, for others to show through it. A line becomes solid.
float alphaInNewColor(const PKDataSeriesConfig& series)
{
    // An area with an alpha of 0.4 keeps 0.4, while a line with 0.4 gets 1. An area with 0 gets 1
    // as well, or its new color would stay invisible.
    return series.chartType == "area" && series.color.alpha() > 0 ? series.color.alpha() : 1;
}

const std::string& labelOfUnits(std::string_view key)
{
    return PKApp::current()->unitsByName(key).label();
}

// The name of the units, not their key: "watts per beat" has the key of watts.
const std::string& unitsWithLabel(std::string_view label)
{
    return PKApp::current()->allUnits().unitsForLabel(label).name();
}

} // namespace

PKChartSeriesPage::PKChartSeriesPage(PKCustomWidget* parent, ConfiguredChart& chart)
    : PKChartPage(parent, chart, formatString(seriesLayout, typeChoices()))
{
}

const PKActionMap& PKChartSeriesPage::actionMap() const
{
    // The controls of styleChoices have no entries here, since sendAction handles their changes
    // before it turns to this map.
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKChartSeriesPage::onInitialUpdate> },
        { "", "visible", actionHandler<&PKChartSeriesPage::showRows> },
        { "title", "completed", actionHandler<&PKChartSeriesPage::onTitleCompleted> },
        { "color", "changed", actionHandler<&PKChartSeriesPage::onColorChanged> },
        { "rounding", "changed", actionHandler<&PKChartSeriesPage::onRoundingChanged> },
        { "showinlegend", "clicked", actionHandler<&PKChartSeriesPage::onLegendClicked> },
        { "unitsx", "completed", actionHandler<&PKChartSeriesPage::onUnitsXCompleted> },
        { "unitsy", "completed", actionHandler<&PKChartSeriesPage::onUnitsYCompleted> },
        { "expr", "changed", actionHandler<&PKChartSeriesPage::onExpressionChanged> },
        { "expr", "caretmoved", actionHandler<&PKChartSeriesPage::onCaretMoved> },
        { "expr", "completed", actionHandler<&PKChartSeriesPage::onExpressionCompleted> },
        { "exprlabel", "clicked", actionHandler<&PKChartSeriesPage::onExpressionLabelClicked> },
        { "expressionmenu", "clicked", actionHandler<&PKChartSeriesPage::onMenuChoice> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

bool PKChartSeriesPage::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    // Without an editor the controls are still being filled, or the series was not found, so a
    // change goes on to the base class and is not stored as an edit. The rows can be updated
    // before the store because showRows reads the controls, not the series.
    for (const auto& [name, member] : styleChoices)
        if (sender == name && action == "changed" && _editor) {
            showRows();
            storeChoice(member, textForName(name));
            return true;
        }
    return PKChartPage::sendAction(sender, action, argument);
}

bool PKChartSeriesPage::isOfWorkout() const
{
    return chart().document().documentType() == DocumentKind::workout;
}

bool PKChartSeriesPage::isFixed() const
{
    // The prefix of its name marks a fixed series. Its title, styles and color can still be
    // edited, but not its expression, units or annotation.
    return name().starts_with(ChartPart::fixedSeries);
}

bool PKChartSeriesPage::validate()
{
    // Assigns on purpose: the result is kept in _valid as well as returned.
    return _valid = !textForName("title").empty();
}

void PKChartSeriesPage::refresh()
{
    // Token colors depend on the appearance and the coloring setting, so they are set again here,
    // from the tokens of the last check.
    PKChartPage::refresh();
    if (_editor)
        _editor->color();
}

// Showing

void PKChartSeriesPage::onInitialUpdate(std::string_view)
{
    // If the series is not found, the page stays without an editor, and what tests for one does
    // nothing.
    const auto graph = chart().graph();
    const PKDataSeriesConfig* const series = graph ? graph->findSeries(name()) : nullptr;
    if (!series)
        return;
    refillText("title", series->title);
    // Has to come before the editor is created: sendAction then does not store the changes that
    // filling the controls may raise.
    showStyles();
    control<PKColorPickerWidget>("color").nativeWidget()->setColor(withAlpha(series->color, 1));
    setCheckedForName("showinlegend", series->showsInLegend);
    control("spacer").setVisible(false);
    listUnits(*graph);
    showUnits();

    _editor.emplace(control<PKTextEditWidget>("expr"), chart().shownDocument());
    refillText("expr", series->expression);
    // Called directly, so that colors, brackets and height fit the first text even if refilling
    // the control raises no change.
    onExpressionChanged({});
    const auto check = checkExpression(series->expression, chart().shownDocument());
    // Leaves before the label is highlighted as something to click and before an error could show
    // its row.
    if (isFixed())
        return lockFixedSeries();
    auto& label = control<PKStaticTextFieldWidget>("exprlabel");
    label.setHighlightColorIndex(InterfaceColor::hoverText);
    showExpressionError(check);
}

// Follows the legend's menu, which changes styles, too, and other series, whose units a plain number takes.
void PKChartSeriesPage::onUpdate(int noticeFlags, const PKObject* hint)
{
    PKChartPage::onUpdate(noticeFlags, hint);
    // Title, color, legend box and expression are not filled again here.
    if (noticeFlags & Notice::chartChanged && _editor) {
        showStyles();
        showUnits();
    }
}

void PKChartSeriesPage::showStyles()
{
    const auto* const graph = dynamic_cast<const PKGraphConfig*>(chart().document().configuration());
    const PKDataSeriesConfig* const stored = graph ? graph->findSeries(name()) : nullptr;
    if (!stored)
        return;
    const PKDataSeriesConfig series = *stored; // a copy, as filling a control may set off an edit
    for (const auto& [name, member] : styleChoices)
        setTextForName(name, shownChoice(series, member));
}

// Offers the known units and the labels that the user made up for this chart, as series of the same label
// share an axis.
void PKChartSeriesPage::listUnits(const PKGraphConfig& graph)
{
    // The set holds each label once, so units that several series share are listed once. The lists
    // are not cleared before items are added, so a second call would offer the labels twice.
    const std::vector<std::string_view> known = builtInUnitsLabels();
    PKTagSet labels(known.begin(), known.end());
    for (const PKDataSeriesConfig& series : graph.series)
        labels.insert({ labelOfUnits(series.unitsX()), labelOfUnits(series.unitsY()) });
    labels.erase("");
    for (const char* name : { "unitsy", "unitsx" })
        for (const std::string& label : labels)
            control<PKComboWidget>(name).nativeWidget()->addItem(label);
}

void PKChartSeriesPage::lockFixedSeries()
{
    for (const PKSeriesType& type : seriesTypes())
        control<PKSegmentedWidget>("charttype").setSegmentEnabled(type.word, type.suitsChannels);
    // Each name stands for two controls, as "expr" does for itself and "exprlabel"; an entry added
    // here needs both in the layout.
    for (const std::string name : { "expr", "unitsy", "unitsx", "annotation" }) {
        control(name).setEnabled(false);
        control(name + "label").setEnabled(false);
    }
    showRow("exprerror", false);
}

void PKChartSeriesPage::showUnits()
{
    const auto graph = chart().graph();
    const PKDataSeriesConfig* const series = graph ? graph->findSeries(name()) : nullptr;
    if (!series)
        return;
    refillText("unitsy", labelOfUnits(series->unitsY()));
    refillText("unitsx", labelOfUnits(series->unitsX()));
    // The stored number is the key of a choice in the layout: -2 selects "0.01", and
    // onRoundingChanged turns the key "-2" back into -2.
    setTextForName("rounding", std::to_string(series->rounding));
}

void PKChartSeriesPage::showExpressionError(const std::optional<ExpressionCheck>& check)
{
    // A check without a result counts as no error. With no error the row is hidden, and the dialog
    // is fitted again to the rows that remain.
    const std::string error = check ? check->error : std::string();
    setTextForName("exprerror", error);
    control<PKStaticWidget>("exprerror").setValid(error.empty());
    showRow("exprerror", !error.empty());
    fitDialog();
}

void PKChartSeriesPage::showRows(std::string_view)
{
    // Rows follow the choices in the controls, which may not be stored yet. A report draws no
    // series, so it hides all the rows below. For a type with a line, the line style "none" hides
    // the weight but leaves the symbol style, as symbols can stand without a line.
    const auto* const graph = dynamic_cast<const PKGraphConfig*>(chart().document().configuration());
    const bool isDrawn = graph && graph->type != GraphType::Report;
    const PKSeriesType* const type = findSeriesType(textForName("charttype"));
    const bool hasLine = isDrawn && type && type->hasLine;
    showRow("charttype", isDrawn);
    showRow("linestyle", hasLine);
    showRow("lineweight", hasLine && textForName("linestyle") != "none");
    showRow("symbolstyle", hasLine);
    showRow("symbolsize", hasLine && textForName("symbolstyle") != "none");
    showRow("color", isDrawn);
    showRow("showinlegend", isDrawn);
    fitDialog();
}

// Storing

void PKChartSeriesPage::commitSeriesChange(const std::function<bool(PKDataSeriesConfig&)>& edit)
{
    // The series is looked up in the graph that the commit hands over, as one found earlier may
    // belong to another copy. The result is false when the series is gone or the edit changed
    // nothing.
    commitGraphChange([&](PKGraphConfig& graph) {
        PKDataSeriesConfig* const series = graph.findSeries(name());
        return series && edit(*series);
    });
}

template <class Value> void PKChartSeriesPage::store(Value PKDataSeriesConfig::*member, const Value& value)
{
    commitSeriesChange([&](PKDataSeriesConfig& series) { return storeIfNew(series.*member, value); });
}

// Leaves the file's own word where the control shows this choice already: filling it comes here, too.
void PKChartSeriesPage::storeChoice(std::string PKDataSeriesConfig::*member, const std::string& choice)
{
    commitSeriesChange([&](PKDataSeriesConfig& series) {
        if (choice == shownChoice(series, member))
            return false;
        series.*member = choice;
        return true;
    });
}

void PKChartSeriesPage::onTitleCompleted(std::string_view)
{
    const std::string title = textForName("title");
    setTextForName("pagetitle", seriesCaption(title));
    store(&PKDataSeriesConfig::title, title);
}

void PKChartSeriesPage::onColorChanged(std::string_view)
{
    // The picker was filled with a solid color, so its alpha says nothing about the series. The
    // alpha is worked out from the stored color, which must be read before it is replaced.
    const PKColor chosen = control<PKColorPickerWidget>("color").color();
    commitSeriesChange([&](PKDataSeriesConfig& series) {
        series.color = withAlpha(chosen, alphaInNewColor(series));
        return true;
    });
}

void PKChartSeriesPage::onRoundingChanged(std::string_view)
{
    store(&PKDataSeriesConfig::rounding, int32_t(parseDouble(textForName("rounding"))));
}

void PKChartSeriesPage::onLegendClicked(std::string_view)
{
    store(&PKDataSeriesConfig::showsInLegend, isCheckedForName("showinlegend"));
}

void PKChartSeriesPage::onUnitsXCompleted(std::string_view)
{
    const std::string label = textForName("unitsx");
    commitSeriesChange([&](PKDataSeriesConfig& series) {
        // Compares labels, as the control shows no keys. Leaving the field unchanged thus keeps
        // the stored units, even where a search by label would find other units with the same one.
        if (label == labelOfUnits(series.unitsX()))
            return false;
        series.setUnitsX(unitsWithLabel(label));
        return true;
    });
}

void PKChartSeriesPage::onUnitsYCompleted(std::string_view)
{
    const std::string label = textForName("unitsy");
    commitSeriesChange([&](PKDataSeriesConfig& series) {
        // Unlike UnitsFollower, which gives new y units their own precision, this sets no
        // rounding: the choice in that control is left to the user.
        if (label == labelOfUnits(series.unitsY()))
            return false;
        series.setUnitsY(unitsWithLabel(label));
        return true;
    });
}

// The expression

void PKChartSeriesPage::onExpressionChanged(std::string_view)
{
    // Runs while the user types and stores nothing. A half-typed expression would otherwise reach
    // the chart and, in that of a workout, take the units away.
    if (!_editor)
        return;
    _editor->textChanged();
    fitHeightToContent("expr", mostExpressionLines);
}

void PKChartSeriesPage::onCaretMoved(std::string_view)
{
    // The text is the same, so the bracket pairs of the last check still hold and no new check is
    // needed.
    if (_editor)
        _editor->markBrackets();
}

void PKChartSeriesPage::onExpressionCompleted(std::string_view)
{
    const std::string expression = textForName("expr");
    // The error is shown even if the expression turns out to be unchanged, and an expression with
    // an error is stored like any other.
    const auto check = checkExpression(expression, chart().shownDocument());
    showExpressionError(check);
    commitGraphChange([&](PKGraphConfig& graph) {
        PKDataSeriesConfig* const series = graph.findSeries(name());
        // The new expression has to be in the series before its units are settled: follow reads it
        // there, and forgets the answered units if it is empty.
        if (!series || !storeIfNew(series->expression, expression))
            return false;
        // There are three outcomes. Without an error, the units follow the answer. With an error
        // in a workout's chart, both units are taken away, and UnitsFollower keeps them to give
        // back at the next change of expression. With an error in another chart, or without a
        // result, the units stay as they are.
        if (check && check->error.empty())
            chart().units().follow(graph, *series, check->units);
        else if (check && isOfWorkout())
            chart().units().takeAway(*series);
        return true;
    });
}

void PKChartSeriesPage::onExpressionLabelClicked(std::string_view)
{
    if (isFixed())
        return;
    // The menu's name is the sender in actionMap, which is how a choice gets to onMenuChoice; the
    // two must match.
    PKPopupMenu menu("expressionmenu");
    for (PKMenuItem& item :
        isOfWorkout() ? workoutExpressionMenu() : athleteExpressionMenu(isSyntaxColoringOn()))
        menu.addItem(std::move(item));
    const PKRect label = control("exprlabel").frame();
    menu.popup(*this, { label.x, label.bottom() });
}

void PKChartSeriesPage::onMenuChoice(std::string_view key)
{
    // The toggle changes the setting alone. The refresh then applies the colors or removes them.
    if (key == syntaxColoringKey) {
        toggleSyntaxColoring();
        refresh();
    } else if (key.starts_with(presetKeyPrefix)) {
        // The text to insert is the part of the key after the prefix. The new text is checked and
        // the field's height fitted first; raising "completed" then stores the expression and its
        // units, just as when the user finishes typing. A key that fits neither case does nothing.
        auto& edit = control<PKTextEditWidget>("expr");
        edit.nativeWidget()->insertText(key.substr(presetKeyPrefix.size()));
        onExpressionChanged({});
        edit.raise("completed");
    }
}
