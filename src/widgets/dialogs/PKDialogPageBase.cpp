/*
 * Builds a page of widgets from its layout table, gives access to their values by name and looks
 * after the one edit that is under way. A change by the user reaches sendAction, which remembers
 * the entry and starts a timer; the edit is completed when that fires, when the page is hidden or
 * rebuilt, or when commitPending is called. Values set by the program go through fill, so that
 * they do not count as edits. Handlers may delete the page, so methods that run them watch life()
 * before they go on.
 */
#include "widgets/dialogs/PKDialogPageBase.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "widgets/contents/PKFont.h"
#include "widgets/dialogs/dialogWidgets.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>
#include <cmath>

namespace {
// One for the whole program: it completes the edit that was begun last.
constexpr std::string_view pauseTimer = "completetimer";
// Seconds from a change until the edit is completed without the user leaving the field.
constexpr float pauseSeconds = 2.5f;

// The width or height that the items take, with the same margin after them as before them.
float extentWithMargin(
    const std::vector<PKDialogItem>& items, float PKRect::*start, float PKRect::*length, float otherwise)
{
    if (items.empty())
        return otherwise;
    float first = items.front().place.*start;
    float last = first;
    for (const PKDialogItem& item : items) {
        first = std::min(first, item.place.*start);
        last = std::max(last, item.place.*start + item.place.*length);
    }
    // Items from 2 to 32 give 34: the 2 before the first is added again after the last. Items
    // without any extent give the fallback.
    return last > first ? last + first : otherwise;
}

} // namespace

PKDialogPageBase::PKDialogPageBase(PKCustomWidget* parent, std::string_view layoutText, int pageNumber)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _layoutText(layoutText)
    , _pageNumber(pageNumber)
{
    // Calls the base directly, as there is no edit yet that hiding would have to commit.
    PKCustomWidget::setVisible(false);
}

void PKDialogPageBase::create()
{
    const auto alive = life().watch();
    // The widgets are about to be deleted, and an open edit with them, so it is stored first.
    commitPending();
    if (!alive)
        return;
    parseLayout();
    buildWidgets();
    refresh();
    // Comes last, so that handlers find all widgets built and refreshed.
    raise("initialupdate");
}

void PKDialogPageBase::parseLayout()
{
    _items = parseLayoutTable(_layoutText);
}

void PKDialogPageBase::buildWidgets()
{
    // Until this is cleared again, sendAction turns away whatever the widgets report while they
    // are made and filled.
    _isBuilding = true;
    deleteChildren();
    const PKFont& font = *PKApp::current()->standardFont();
    _columnUnit = font.averageCharacterWidth();
    // A row is an even number of whole pixels: a line height of 16.4 gives 20.4 / 2 = 10.2,
    // rounded to 10, and so 20.
    _rowUnit = 2 * float(roundToUnsigned((font.lineHeight() + 4) / 2));
    setFrame({ 0, 0, std::round(_columnUnit * extentWithMargin(_items, &PKRect::x, &PKRect::width, 10)),
        std::round(_rowUnit * extentWithMargin(_items, &PKRect::y, &PKRect::height, 3)) });

    for (PKDialogItem& item : _items) {
        const PKRect& place = item.place;
        item.widget = makeDialogWidget(*this, item,
            { std::round(place.x * _columnUnit), std::round(place.y * _rowUnit),
                std::round(place.width * _columnUnit), std::round(place.height * _rowUnit) });
        // Keeps the frame that the widget really took, which may differ from the one asked for;
        // showRow measures later growth against it.
        if (item.widget)
            item.frame = item.widget->frame();
    }
    _isBuilding = false;
    relayout();
}

bool PKDialogPageBase::validate()
{
    // Each round of checks starts out valid, and setLabelValid turns the flag false for a label
    // that fails. An override has to reset it first, or an old failure would stay.
    return _valid = true;
}

const PKDialogItem* PKDialogPageBase::findItem(std::string_view name) const
{
    const auto found = std::ranges::find(_items, name, &PKDialogItem::name);
    return found != _items.end() ? &*found : nullptr;
}

std::string PKDialogPageBase::textForName(std::string_view name) const
{
    // A missing widget reads like an empty one, so callers can't tell the two apart by the text.
    const PKWidgetBase* const widget = childNamed(name);
    return widget ? trimmedText(widget->text()) : std::string();
}

// Fills a widget without beginning an edit: completing that would store the value as it is shown, rounded.
template <class Operation> void PKDialogPageBase::fill(const PKWidgetBase& widget, Operation operation)
{
    // The new value replaces what was typed, so an edit in this very widget must not be completed
    // later by the timer.
    if (_edited.get() == &widget)
        forgetEdit();
    const auto alive = life().watch();
    // A count and not a flag, since a handler that runs during one fill may fill another widget.
    // While it is above zero, changes start no edit.
    ++_fillDepth;
    operation();
    if (alive)
        --_fillDepth;
}

void PKDialogPageBase::setTextForName(std::string_view name, std::string_view text)
{
    PKWidgetBase* const widget = childNamed(name);
    // An equal text is not set again, which spares the handlers a change that is none.
    if (widget && widget->text() != text)
        fill(*widget, [&] { widget->setText(text); });
}

bool PKDialogPageBase::isCheckedForName(std::string_view name) const
{
    const auto* const button = child<PKButtonWidget>(name);
    return button && button->isChecked();
}

void PKDialogPageBase::setTokensForName(std::string_view name, const PKTagSet& tokens)
{
    const auto* const field = child<PKTokenFieldWidget>(name);
    if (field && field->nativeWidget())
        fill(*field, [&] { field->nativeWidget()->setTokens(tokens); });
}

PKDateTime PKDialogPageBase::dateTimeForName(std::string_view name) const
{
    if (const auto* const picker = child<PKDateTimeWidget>(name))
        return picker->dateTime();
    // Without a date widget, a text field of that name is read as an ISO 8601 date; without
    // either, the moment stays as it was constructed.
    PKDateTime moment;
    if (const auto* const field = child<PKTextFieldWidget>(name))
        moment.parseISO8601(field->text(), true);
    return moment;
}

void PKDialogPageBase::setDateTimeForName(std::string_view name, const PKDateTime& moment)
{
    if (auto* const picker = child<PKDateTimeWidget>(name))
        fill(*picker, [&] { picker->setDateTime(moment); });
}

void PKDialogPageBase::refillText(std::string_view name, std::string_view text)
{
    // The text is brought into the form that the entry would give back, or the comparison below
    // would find a difference each time.
    std::string plain = withoutEscapes(std::string(text));
    replaceAll(plain, "\r\n", "\n"); // as entries write them
    // Never overwrites what the user is typing. Blanks at the ends don't count as a difference, as
    // textForName trims them too.
    if (!hasPendingEdit(name) && textForName(name) != trimmedText(plain))
        setTextForName(name, plain);
}

void PKDialogPageBase::refillTokens(std::string_view name, const PKTagSet& tokens)
{
    if (!hasPendingEdit(name))
        setTokensForName(name, tokens);
}

void PKDialogPageBase::refillDateTime(std::string_view name, const PKDateTime& moment)
{
    if (!hasPendingEdit(name))
        setDateTimeForName(name, moment);
}

bool PKDialogPageBase::hasPendingEdit(std::string_view name) const
{
    const auto* const entry = child<PKEntryWidget>(name);
    return entry && entry->hasPendingEdit();
}

void PKDialogPageBase::setLabelValid(std::string_view name, bool valid)
{
    auto* const label = child<PKStaticWidget>(name);
    if (!label)
        return;
    label->setValid(valid);
    if (!valid)
        _valid = false;
}

void PKDialogPageBase::showRow(std::string_view name, bool show)
{
    const PKDialogItem* const row = findItem(name);
    const PKWidgetBase* const widget = row ? row->widget.get() : nullptr;
    // A row that is already in the wanted state must not move its neighbours a second time.
    if (!widget || widget->isVisible() == show)
        return;

    // What lies below moves by the distance to the next row and the widget's growth.
    const float top = row->place.y;
    // Looks for the nearest row that starts at or below the end of this one. Below the last row
    // there is none, and nothing is moved.
    float next = missingFloat;
    for (const PKDialogItem& item : _items) {
        if (item.place.y >= top + row->place.height)
            next = std::min(next, item.place.y);
    }
    float shift = 0;
    // With 20 pixels a row, a row at 4 and the next at 5.5 are 30 apart. If the widget has grown
    // from 20 to 50 since it was built, what lies below moves by 60.
    if (next != missingFloat)
        shift = _rowUnit * (next - top) + widget->frame().height - row->frame.height;

    // Hiding the widget with the keyboard focus may set off anything.
    const auto alive = life().watch();
    // Works on a copy and looks up each widget by name, because a handler may build the page anew
    // in the middle of the loop.
    const std::vector<PKDialogItem> items = _items;
    for (const PKDialogItem& item : items) {
        PKWidgetBase* const other = childNamed(item.name);
        if (!other)
            continue;
        // Everything that starts at the same height belongs to the row, such as a label and its
        // entry.
        if (nearlyEqual(item.place.y, top)) {
            other->setVisible(show);
            if (!alive)
                return;
        } else if (shift != 0 && item.place.y > top) {
            PKRect frame = other->frame();
            frame.y += show ? shift : -shift;
            other->setFrame(frame);
        }
    }
    fitHeight();
}

void PKDialogPageBase::setItemHeight(std::string_view name, float height)
{
    PKWidgetBase* const widget = childNamed(name);
    if (!widget)
        return;
    const PKRect before = widget->frame();
    PKRect frame = before;
    frame.setHeight(height);
    widget->setFrame(frame);
    // Measured after the change, as the widget may not take exactly the height asked for.
    const float growth = widget->frame().height - before.height;
    if (nearlyEqual(growth, 0))
        return;
    for (const PKDialogItem& item : _items) {
        PKWidgetBase* const other = childNamed(item.name);
        // Leaves out the widget itself and those beside it; only what starts at least a pixel
        // lower moves along.
        if (!other || other->frame().y < before.y + 1)
            continue;
        frame = other->frame();
        frame.y += growth;
        other->setFrame(frame);
    }
    fitHeight();
}

void PKDialogPageBase::fitHeight()
{
    float top = missingFloat;
    float bottom = 0;
    for (const PKDialogItem& item : _items) {
        if (const PKWidgetBase* const widget = childNamed(item.name)) {
            top = std::min(top, widget->frame().y);
            bottom = std::max(bottom, widget->frame().bottom());
        }
    }
    // The space above the first widget is repeated below the last: from 10 to 190 gives a height
    // of 200. Without widgets the height stays.
    if (top != missingFloat)
        setPageHeight(std::round(bottom + top));
}

void PKDialogPageBase::setPageHeight(float height)
{
    setFrame(PKRect(frame().origin(), { bounds().width, height }));
}

// The entry of that name on this page itself, not on a page inside it.
PKEntryWidget* PKDialogPageBase::entryNamed(std::string_view name) const
{
    auto* const entry = dynamic_cast<PKEntryWidget*>(descendantNamed(name));
    // The nearest page above the entry decides to which page it belongs.
    const PKCustomWidget* container = entry ? entry->parent() : nullptr;
    while (container && !dynamic_cast<const PKDialogPageBase*>(container))
        container = container->parent();
    return container == this ? entry : nullptr;
}

bool PKDialogPageBase::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    // A date from the layout table is no edit, and handlers expect a whole page.
    if (_isBuilding)
        return false;
    // Copies, because a handler may delete the widget whose name was passed in, and both are
    // compared again afterwards.
    const std::string ownSender(sender);
    const std::string ownAction(action);
    // Drops an edit that ends only because a cancelled dialog takes the keyboard focus along.
    if (dialogFrame() && dialogFrame()->isCancelled() && entryNamed(ownSender))
        return false;

    // Forgets the edit first: a handler may end the dialog, which would complete it again.
    const bool isOfEdited = _edited && _edited->name() == ownSender;
    if (isOfEdited && ownAction == "completed")
        forgetEdit();

    const auto alive = life().watch();
    const bool handled = PKCustomWidget::sendAction(ownSender, ownAction, argument);
    if (!alive)
        return handled;

    if (ownAction == "changed") {
        // Changes made by fill and those from pages inside this one start no edit here.
        PKEntryWidget* const entry = _fillDepth ? nullptr : entryNamed(ownSender);
        if (entry) {
            _edited = entry;
            // When the time is up, the timer's name comes back through sendAction as an action of
            // the entry, and the branch below completes the edit.
            PKApp::current()->startTimer(pauseTimer, *entry, pauseSeconds, false);
        }
    } else if (isOfEdited && ownAction == pauseTimer)
        completePending();
    return handled;
}

PKEntryWidget* PKDialogPageBase::forgetEdit()
{
    // Clears the member before the timer is stopped, and answers null when no edit is open.
    PKEntryWidget* const edited = std::exchange(_edited, {}).get();
    if (edited)
        PKApp::current()->stopTimer(pauseTimer, edited);
    return edited;
}

void PKDialogPageBase::completePending()
{
    // The edit is forgotten before the action is raised, so a handler that closes the dialog finds
    // nothing to complete again.
    if (PKEntryWidget* const edited = forgetEdit())
        edited->raise("completed");
}

void PKDialogPageBase::commitPending()
{
    const auto alive = life().watch();
    // If this already completes the remembered entry, sendAction forgets the edit and
    // completePending finds nothing left.
    PKCustomWidget::commitPending(); // what the fields know to be unfinished
    if (alive)
        completePending();
}

void PKDialogPageBase::setVisible(bool visible)
{
    const auto alive = life().watch();
    // Commits while the page is still visible, and only when it really goes from shown to hidden.
    if (!visible && isVisible())
        commitPending();
    if (alive)
        PKCustomWidget::setVisible(visible);
}
