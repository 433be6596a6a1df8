/*
 * Connects the entry widgets to their native peers: each constructor names a peer class, gives the
 * peer the standard font and calls refresh() for the colours. Getters ask the peer on each call
 * and answer with an empty value or 0 when there is none, while setters then leave the peer's part
 * out. Setters of a whole text or date compare first, so that the present value is not set again.
 * isBeingEdited() searches a tree of widgets for a pending edit.
 */
#include "core/app/PKApp.h"
#include "widgets/entries/isBeingEdited.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKCustomWidget.h"

#include <algorithm>

// The widgets that keep everything in their peers: what they answer without a peer, and its colours.

namespace {
// Looked up on each call, so the next refresh() shows a changed palette. The application must
// exist before any of these widgets is built.
PKColor interfaceColor(int index)
{
    return PKApp::current()->paletteColor(index);
}

template <class Peer> void setStandardFont(Peer* peer)
{
    if (peer)
        peer->setFont(PKApp::current()->standardFont());
}

template <class Peer> std::string textOf(const Peer* peer)
{
    return peer ? peer->text() : std::string();
}

// An equal text never reaches the peer, so setting it again cannot raise a change.
template <class Peer> void replaceText(Peer* peer, std::string_view text)
{
    if (peer && peer->text() != text)
        peer->setText(text);
}

template <class Peer> PKSize contentSizeOf(const Peer* peer)
{
    return peer ? peer->contentSize() : PKSize();
}
} // namespace

// One flag covers both colours: after setTextColor() alone, the background is no longer the
// palette's field colour but the initial _background of 1, 1, 1, 1.
template <class Peer> void PKListColors::showColors(Peer* peer)
{
    if (!peer)
        return;
    peer->setTextColor(_ofInterface ? interfaceColor(InterfaceColor::fieldText) : _text);
    peer->setBackgroundColor(_ofInterface ? interfaceColor(InterfaceColor::field) : _background);
    peer->applyTheme();
}

PKTextFieldWidget::PKTextFieldWidget(PKCustomWidget* parent)
    : PKTextFieldWidget("PANativeTextFieldWidget", parent)
{
}

PKTextFieldWidget::PKTextFieldWidget(std::string_view peerClass, PKCustomWidget* parent)
    : PKEntryWidget(peerClass, parent)
{
    setStandardFont(nativeWidget());
    // Inside a constructor this runs the refresh() of this class, even while a subclass is being
    // built. A subclass with its own refresh() has to call it in its own constructor.
    refresh();
}

std::string PKTextFieldWidget::text() const
{
    return textOf(nativeWidget());
}

void PKTextFieldWidget::setText(std::string_view text)
{
    replaceText(nativeWidget(), text);
}

void PKTextFieldWidget::refresh()
{
    PKEntryWidget::refresh();
    if (auto* peer = nativeWidget()) {
        peer->setBackgroundColor(interfaceColor(InterfaceColor::field));
        peer->setTextColor(interfaceColor(InterfaceColor::fieldText));
        peer->setPlaceholderColor(interfaceColor(InterfaceColor::faintFieldText));
    }
}

std::string withoutEscapes(std::string text)
{
    // Octal 33 is 27, the code of ESC. Only that character goes: ESC followed by "b1" leaves "b1"
    // as plain text.
    std::erase(text, '\33');
    return text;
}

PKTextEditWidget::PKTextEditWidget(PKCustomWidget* parent)
    : PKEntryWidget("PANativeTextEditWidget", parent)
{
    setStandardFont(nativeWidget());
    refresh();
}

std::string PKTextEditWidget::text() const
{
    return textOf(nativeWidget());
}

void PKTextEditWidget::setText(std::string_view markup)
{
    // text() comes without markup, so a string with markup counts as different and is set again
    // even when it is shown already.
    if (nativeWidget() && markup != text())
        nativeWidget()->setMarkup(markup);
}

void PKTextEditWidget::appendMarkup(std::string_view markup)
{
    if (nativeWidget())
        nativeWidget()->appendMarkup(markup);
}

std::vector<PKTextSegment> PKTextEditWidget::segments() const
{
    return nativeWidget() ? nativeWidget()->segments() : std::vector<PKTextSegment>();
}

void PKTextEditWidget::makeReadOnly()
{
    if (nativeWidget())
        nativeWidget()->setEditable(false);
}

void PKTextEditWidget::moveCaret(int position)
{
    if (nativeWidget())
        nativeWidget()->setSelection(position, 0);
}

PKSize PKTextEditWidget::contentSize() const
{
    return contentSizeOf(nativeWidget());
}

void PKTextEditWidget::refresh()
{
    PKEntryWidget::refresh();
    if (auto* peer = nativeWidget()) {
        peer->setTextColor(interfaceColor(InterfaceColor::fieldText));
        peer->setReadOnlyTextColor(interfaceColor(InterfaceColor::faintFieldText));
        peer->setBackgroundColor(interfaceColor(InterfaceColor::field));
        peer->setAlternateBackgroundColor(interfaceColor(InterfaceColor::accentedField));
    }
}

PKTokenFieldWidget::PKTokenFieldWidget(PKCustomWidget* parent)
    : PKEntryWidget("PANativeTokenFieldWidget", parent)
{
    setStandardFont(nativeWidget());
    refresh();
}

PKTagSet PKTokenFieldWidget::tokens() const
{
    return nativeWidget() ? nativeWidget()->tokens() : PKTagSet();
}

std::string PKTokenFieldWidget::text() const
{
    // Kept in a local because begin() and end() must belong to the same set; two calls of tokens()
    // would give iterators into two copies.
    const PKTagSet tokens = this->tokens();
    return joinStrings("\t", { tokens.begin(), tokens.end() });
}

PKSize PKTokenFieldWidget::contentSize() const
{
    return contentSizeOf(nativeWidget());
}

void PKTokenFieldWidget::refresh()
{
    PKEntryWidget::refresh();
    if (auto* peer = nativeWidget()) {
        peer->setBackgroundColor(interfaceColor(InterfaceColor::field));
        peer->setTokenColor(interfaceColor(InterfaceColor::fieldText));
    }
}

PKComboWidget::PKComboWidget(PKCustomWidget* parent)
    : PKEntryWidget("PANativeComboWidget", parent)
{
    setStandardFont(nativeWidget());
    refresh();
}

std::string PKComboWidget::text() const
{
    return textOf(nativeWidget());
}

void PKComboWidget::setText(std::string_view text)
{
    replaceText(nativeWidget(), text);
}

std::string PKComboWidget::placeholderText() const
{
    return nativeWidget() ? nativeWidget()->placeholder() : std::string();
}

void PKComboWidget::refresh()
{
    PKEntryWidget::refresh();
    showColors(nativeWidget());
}

PKPullDownWidget::PKPullDownWidget(PKCustomWidget* parent)
    : PKWidgetBase("PANativePullDownWidget", parent)
{
    setStandardFont(nativeWidget());
    refresh();
}

std::string PKPullDownWidget::text() const
{
    return nativeWidget() ? nativeWidget()->selectedValue() : std::string();
}

void PKPullDownWidget::setText(std::string_view value)
{
    // Whether the list has the value is not reported here; a caller that must know calls
    // selectValue() and gets false when nothing was selected.
    if (value != text())
        selectValue(value);
}

void PKPullDownWidget::removeAllItems()
{
    if (nativeWidget())
        nativeWidget()->removeAllItems();
}

void PKPullDownWidget::addItem(std::string_view value, std::string_view label)
{
    if (nativeWidget())
        nativeWidget()->addItem(value, label);
}

bool PKPullDownWidget::selectValue(std::string_view value)
{
    return nativeWidget() && nativeWidget()->selectValue(value);
}

bool PKPullDownWidget::selectFirstItem()
{
    return nativeWidget() && nativeWidget()->selectIndex(0);
}

int PKPullDownWidget::itemCount() const
{
    return nativeWidget() ? nativeWidget()->itemCount() : 0;
}

void PKPullDownWidget::refresh()
{
    PKWidgetBase::refresh();
    showColors(nativeWidget());
}

PKDateTimeWidget::PKDateTimeWidget(PKCustomWidget* parent)
    : PKEntryWidget("PANativeDateTimeWidget", parent)
{
    setStandardFont(nativeWidget());
    setMode(date);
    refresh();
}

void PKDateTimeWidget::setMode(int mode)
{
    // Stored even without a peer, unlike the date, which is kept in the peer alone.
    _mode = mode;
    if (nativeWidget())
        nativeWidget()->setMode(mode);
}

PKDateTime PKDateTimeWidget::dateTime() const
{
    return nativeWidget() ? nativeWidget()->dateTime() : PKDateTime();
}

void PKDateTimeWidget::setDateTime(const PKDateTime& moment)
{
    if (nativeWidget() && nativeWidget()->dateTime() != moment)
        nativeWidget()->setDateTime(moment);
}

void PKDateTimeWidget::refresh()
{
    PKEntryWidget::refresh();
    if (auto* peer = nativeWidget()) {
        peer->setBackgroundColor(interfaceColor(InterfaceColor::field));
        peer->setTextColor(interfaceColor(InterfaceColor::fieldText));
    }
}

// Goes depth first and stops at the first pending edit, so the answer for a window's root covers
// everything below it.
bool isBeingEdited(const PKWidgetBase& widget)
{
    if (widget.nativeWidget() && widget.nativeWidget()->hasPendingEdit())
        return true;
    // The cast of a pointer gives null for a widget that is no container, which ends the recursion
    // with false. The children are dereferenced unchecked, so children() must hold no null.
    const auto* const container = dynamic_cast<const PKCustomWidget*>(&widget);
    return container && std::ranges::any_of(container->children(), [](const PKWidgetBase* child) {
        return isBeingEdited(*child);
    });
}
