/*
 * Makes the widget for a row of a layout table and places it. makeDialogWidget splits the flags,
 * looks the class name up in the fixed table and then among the registered makers, and sets the
 * frame last. That order matters, because the functions of the fixed table share a Row and may
 * change its frame or ask for an exact size while they fill the widget. A flag that a function
 * does not look for has no effect.
 */
#include "widgets/dialogs/dialogWidgets.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/entries/PKColorPickerWidget.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/entries/PKSliderWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/PKGroupBoxWidget.h"
#include "widgets/PKImageWidget.h"
#include "widgets/PKProgressWidget.h"
#include "widgets/PKSplitButtonWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>

namespace {
// A row of a layout table, whose widget may choose its own size.
struct Row {
    // Page and item are only referred to, so a Row must not outlive the call of makeDialogWidget
    // that made it.
    PKDialogPageBase& page;
    const PKDialogItem& item;
    PKRect frame;
    std::vector<std::string> flags;
    // When set, the widget is placed with setSize instead of setFrame.
    bool isExact = false; // no standard height

    template <class Widget> Widget& make() { return page.make<Widget>(item.name); }
    bool has(std::string_view flag) const { return std::ranges::find(flags, flag) != flags.end(); }
    const std::string& caption() const { return item.caption; }
    std::vector<std::string> captions() const { return splitString(item.caption, '|'); }
};

template <class Widget> PKWidgetBase& makePlain(Row& row)
{
    return row.make<Widget>();
}

template <class Operation> void forEachPair(const std::vector<std::string>& texts, Operation operation)
{
    // A last text without a partner is dropped: "a|A|b" gives only the pair a, A. Comparing i + 1
    // instead of size() - 1 keeps an empty list from wrapping around to a huge count.
    for (size_t i = 0; i + 1 < texts.size(); i += 2)
        operation(texts[i], texts[i + 1]);
}

// Gives a button the background of its dialog.
void matchFrame(const Row& row, PKButtonWidget& button)
{
    // On a page whose parent is no dialog frame, the button keeps the colours it has.
    if (const auto* frame = dynamic_cast<PKDialogFrameBase*>(row.page.parent())) {
        PKButtonColors colors;
        colors.background = frame->backgroundColorIndex();
        button.setColors(colors);
    }
}

// Shows the caption, or the picture that it names.
void showCaption(Row& row, PKButtonWidget& button)
{
    // A picture that cannot be set falls through, and its name is shown as text. A picture that
    // can be set leaves the height of the row as the table gives it.
    if (row.caption().empty() || (row.has("image") && button.setImage(row.caption())))
        return;
    button.setText(row.caption());
    if (!row.isExact)
        row.frame.height = 0; // the standard one
}

// Shrinks a long sentence that does not fit beside its mark.
void fitCaption(const Row& row, PKButtonWidget& button)
{
    // Measures with the present font, then at 90 percent; 80 percent is the last step and is not
    // measured again, so a very long caption may still be too wide. The size set here is only for
    // measuring, since makeDialogWidget sets the final frame.
    for (const float percent : { 90.0f, 80.0f }) {
        button.sizeToFit(PKApp::current()->standardControlHeight());
        if (!button.nativeWidget() || button.frame().width <= row.frame.width)
            return;
        button.nativeWidget()->setFont(PKApp::current()->font(percent, false, false, false));
    }
}

PKWidgetBase& makeButton(Row& row)
{
    auto& button = row.make<PKButtonWidget>();
    matchFrame(row, button);
    // Has to come before showCaption, which drops the height of the row unless this is set.
    row.isExact = row.has("nostandard");
    if (auto* peer = button.nativeWidget()) {
        // With several of these flags the last in this list wins, whatever their order in the row.
        for (const auto& [flag, style] : { std::pair("toggle", ButtonStyle::Toggle),
                 std::pair("check", ButtonStyle::Check), std::pair("radio", ButtonStyle::Radio) }) {
            if (row.has(flag))
                peer->setButtonStyle(style);
        }
    }
    showCaption(row, button);
    // The caption must be set by now, as its width is what gets measured.
    if (row.has("check") || row.has("radio"))
        fitCaption(row, button);
    return button;
}

PKWidgetBase& makeSplitButton(Row& row)
{
    auto& button = row.make<PKSplitButtonWidget>();
    if (const auto* frame = dynamic_cast<PKDialogFrameBase*>(row.page.parent()))
        button.setFillColorIndex(frame->backgroundColorIndex());
    matchFrame(row, button.primary());
    matchFrame(row, button.secondary());
    // Only the primary half gets the caption. isExact is still false here, so a caption shown as
    // text takes the standard height.
    showCaption(row, button.primary());
    button.relayout();
    return button;
}

PKWidgetBase& makeSegments(Row& row)
{
    auto& segments = row.make<PKSegmentedWidget>();
    // Without captions the row keeps its full frame, and segments added later share out that
    // width.
    if (row.caption().empty())
        return segments;
    // The caption "day|Day|week|Week" makes the segments day and week with the titles Day and
    // Week.
    forEachPair(row.captions(),
        [&](const std::string& name, const std::string& title) { segments.addSegment(name, title); });
    segments.layoutSegments(PKApp::current()->standardControlHeight());
    const PKSize size = segments.frame().size();
    // Segments 120 wide in a row of 200 leave 80: centred they move by 40, to the right by 80. If
    // they are wider than the row this is negative, and with "right" they stick out on the left.
    const float spare = row.frame.width - size.width;
    if (row.has("center"))
        row.frame.x += spare / 2;
    if (row.has("right"))
        row.frame.x += spare;
    // The frame shrinks to the natural size of the segments, so that their own layout has no spare
    // width to spread among them.
    row.frame = PKRect(row.frame.origin(), size);
    return segments;
}

PKWidgetBase& makePullDown(Row& row)
{
    auto& pullDown = row.make<PKPullDownWidget>();
    // Texts come in pairs of value and label: "kg|Kilograms|lb|Pounds" makes two items.
    forEachPair(row.captions(),
        [&](const std::string& value, const std::string& label) { pullDown.addItem(value, label); });
    return pullDown;
}

PKWidgetBase& makeCombo(Row& row)
{
    auto& combo = row.make<PKComboWidget>();
    // Unlike in a pull-down, each text is an entry by itself: "Red|Blue" makes two.
    for (const std::string& text : row.captions()) {
        if (combo.nativeWidget())
            combo.nativeWidget()->addItem(text);
    }
    return combo;
}

void showText(const Row& row, PKStaticWidget& label)
{
    PKContent& content = *label.rootContent();
    // Holds unless a flag says otherwise. The flags are applied in the order of the row, so the
    // last one for a direction wins.
    content.setVerticalAlignment(VerticalAlignment::Middle);
    for (const std::string& flag : row.flags) {
        if (flag == "left")
            content.setHorizontalAlignment(HorizontalAlignment::Left);
        else if (flag == "center")
            content.setHorizontalAlignment(HorizontalAlignment::Center);
        else if (flag == "right")
            content.setHorizontalAlignment(HorizontalAlignment::Right);
        else if (flag == "top")
            content.setVerticalAlignment(VerticalAlignment::Top);
        else if (flag == "middle")
            content.setVerticalAlignment(VerticalAlignment::Middle);
        else if (flag == "bottom")
            content.setVerticalAlignment(VerticalAlignment::Bottom);
    }
    label.setText(row.caption());
}

PKWidgetBase& makeStatic(Row& row)
{
    auto& label = row.make<PKStaticWidget>();
    showText(row, label);
    return label;
}

// Shrinks a long text: aligned to the right, it would lose its beginning.
void fitCaption(const Row& row, PKStaticTextFieldWidget& label)
{
    // The first measure is of the heading font set by makeStaticField. A text too wide in it
    // changes to the application's font at 100 percent, then 90, then 80, which is kept even if
    // the text still does not fit.
    for (const float percent : { 100.0f, 90.0f, 80.0f }) {
        if (label.rootContent()->titleSize(unlimitedSize).width <= row.frame.width)
            return;
        label.setFont(PKApp::current()->font(percent, false, false, false));
    }
}

PKWidgetBase& makeStaticField(Row& row)
{
    auto& label = row.make<PKStaticTextFieldWidget>();
    label.setFont(PKApp::current()->headingFont("h1"));
    label.rootContent()->setTextWrap(TextWrap::SingleLine);
    showText(row, label);
    fitCaption(row, label);
    return label;
}

PKWidgetBase& makeGroupBox(Row& row)
{
    auto& box = row.make<PKGroupBoxWidget>();
    if (!row.caption().empty())
        box.setTitle(0, row.caption());
    return box;
}

PKWidgetBase& makeDateTime(Row& row)
{
    auto& picker = row.make<PKDateTimeWidget>();
    // Both flags together give 1 | 2 = 3, date and time. With neither, the picker stays in the
    // mode it was made with.
    const int mode
        = (row.has("date") ? PKDateTimeWidget::date : 0) | (row.has("time") ? PKDateTimeWidget::time : 0);
    if (mode)
        picker.setMode(mode);
    // A date that is part of the program is written 1945-06-17, which every language reads alike.
    PKDateTime initial;
    // "1945-06-17" is read as "1945-06-17T00:00:00". A caption that does not parse this way goes
    // to the application's parseDate, and an empty one leaves the default moment.
    if (!row.caption().empty() && !initial.parseISO8601(row.caption() + "T00:00:00", false))
        initial.date = PKApp::current()->parseDate(row.caption());
    picker.setDateTime(initial);
    return picker;
}

void limitText(const Row& row, PKTextFieldWidget& field)
{
    constexpr std::string_view limit = "limit(";
    field.setEnabled(!row.has("disable"));
    for (const std::string& flag : row.flags) {
        // For "limit(40)" atoi starts at "40)" and stops at the bracket, giving 40.
        if (field.nativeWidget() && flag.starts_with(limit))
            field.nativeWidget()->setLengthLimit(std::atoi(flag.c_str() + limit.size()));
    }
}

PKWidgetBase& makeTextField(Row& row)
{
    constexpr std::pair<std::string_view, InputFilter> filters[] = { { "whole", InputFilter::Whole },
        { "integer", InputFilter::Integer }, { "nonnegative", InputFilter::NonNegative },
        { "real", InputFilter::Real }, { "time", InputFilter::Time }, { "filename", InputFilter::FileName } };

    auto& field = row.make<PKTextFieldWidget>();
    limitText(row, field);
    // Filters are tried in the order of the table above, not of the row, so of two flags the later
    // one in the table is set last.
    for (const auto& [flag, filter] : filters) {
        if (field.nativeWidget() && row.has(flag))
            field.nativeWidget()->setInputFilter(filter);
    }
    return field;
}

PKWidgetBase& makeSecureText(Row& row)
{
    auto& field = row.make<PKSecureTextWidget>();
    limitText(row, field);
    return field;
}

PKWidgetBase& makeTextEdit(Row& row)
{
    auto& edit = row.make<PKTextEditWidget>();
    // Here "disable" makes the text read-only, whereas limitText disables a field altogether.
    if (row.has("disable"))
        edit.makeReadOnly();
    return edit;
}

// Class names must match exactly. Those with makePlain ignore their flags and caption.
constexpr std::pair<std::string_view, PKWidgetBase& (*)(Row&)> makers[] = {
    { "PKButtonWidget", makeButton },
    { "PKSegmentedWidget", makeSegments },
    { "PKSplitButtonWidget", makeSplitButton },
    { "PKPullDownWidget", makePullDown },
    { "PKComboWidget", makeCombo },
    { "PKStaticTextFieldWidget", makeStaticField },
    { "PKStaticWidget", makeStatic },
    { "PKGroupBoxWidget", makeGroupBox },
    { "PKDateTimeWidget", makeDateTime },
    { "PKProgressWidget", makePlain<PKProgressWidget> },
    { "PKTextFieldWidget", makeTextField },
    { "PKSecureTextWidget", makeSecureText },
    { "PKTokenFieldWidget", makePlain<PKTokenFieldWidget> },
    { "PKTextEditWidget", makeTextEdit },
    { "PKColorPickerWidget", makePlain<PKColorPickerWidget> },
    { "PKVirtualGridWidget", makePlain<PKVirtualGridWidget> },
    { "PKGridWidget", makePlain<PKGridWidget> },
    { "PKImageWidget", makePlain<PKImageWidget> },
    { "PKSliderWidget", makePlain<PKSliderWidget> },
};

std::map<std::string, PKDialogWidgetMaker, std::less<>>& higherMakers()
{
    // Made at the first call, so a registration that runs while globals are still being
    // initialised finds the map ready.
    static std::map<std::string, PKDialogWidgetMaker, std::less<>> makers;
    return makers;
}
} // namespace

void registerDialogWidget(std::string_view className, PKDialogWidgetMaker make)
{
    // The first registration of a name stays and later ones are ignored. A name in the fixed table
    // cannot be replaced, as that table is searched first.
    higherMakers().emplace(className, make);
}

PKWidgetBase* makeDialogWidget(PKDialogPageBase& page, const PKDialogItem& item, PKRect frame)
{
    Row row { page, item, frame, splitString(item.flags, '|') };
    PKWidgetBase* widget = nullptr;
    const auto* const maker
        = std::ranges::find(makers, item.className, [](const auto& entry) { return entry.first; });
    if (maker != std::end(makers))
        widget = &maker->second(row);
    else if (const auto higher = higherMakers().find(item.className); higher != higherMakers().end())
        widget = &higher->second(page, item.name);
    else
        return nullptr;

    if (row.isExact)
        widget->setSize(row.frame);
    else
        widget->setFrame(row.frame);
    return widget;
}
