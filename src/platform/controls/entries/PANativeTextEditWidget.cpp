/*
 * Connects the multi-line text interface of the widget layer to a PATextEditWindow. Text, markup
 * and formats are handed to the window, and Qt's signals come back through reportChange and
 * reportCaret, which first ask the window whether there is anything to report. A reported change
 * raises "changed" and sets _isEdited, which commitPending later turns into one "completed". A
 * handler may destroy the peer, so a PAPeerPointer is checked before members are used again after
 * such an event.
 */
#include "platform/controls/entries/PANativeTextEditWidget.h"

#include "core/app/PKApp.h"
#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAFont.h"
#include "platform/drawing/PAImage.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QAbstractTextDocumentLayout>
#include <QScrollBar>
#include <QSignalBlocker>

#include <algorithm>
#include <cmath>
#include <utility>

bool PANativeTextEditWidget::createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer)
{
    if (!PANativePeer::createWindow(owner, parentPeer))
        return false;
    // Runs after the base class has succeeded, as there is no window before that.
    bringToFront();
    return true;
}

PATextEditWindow* PANativeTextEditWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PATextEditWindow(*this, &parent);
    QTextCharFormat heading;
    // The weight is derived from the window's own font, so the font has to exist before the style
    // is made.
    heading.setFontWeight(boldWeight(window->font()));
    window->setStyle(PATextRun::heading, heading);
    QObject::connect(window, &QTextEdit::textChanged, context(), [this] { reportChange(); });
    QObject::connect(window, &QTextEdit::cursorPositionChanged, context(), [this] { reportCaret(); });
    // A selection can change while the caret stays where it is, so both signals are needed. When
    // one action sends both, takeCaretMove decides what is reported.
    QObject::connect(window, &QTextEdit::selectionChanged, context(), [this] { reportCaret(); });
    return window;
}

void PANativeTextEditWidget::reportChange()
{
    // Qt also sends textChanged for formatting. Without a change to take, neither the event nor
    // the flag follows.
    if (!control()->takeChange())
        return;
    const PAPeerPointer alive(*this);
    // Set before the event, so that a handler asking hasPendingEdit already gets true.
    _isEdited = true;
    owner()->raise("changed");
    if (!alive)
        return;
    // A handler that calls setMarkup clears the flag, so it is set again here.
    _isEdited = true; // also when a handler has tidied the text up meanwhile
    showCaret(); // the text may have grown with its page
}

void PANativeTextEditWidget::reportCaret()
{
    const PAPeerPointer alive(*this);
    if (!control()->takeCaretMove())
        return;
    owner()->raise("caretmoved");
    if (alive)
        showCaret();
}

void PANativeTextEditWidget::showCaret()
{
    // Without the focus the page stays put, so a change elsewhere does not scroll it. The caret's
    // rectangle is in coordinates of the viewport, not of the whole window.
    if (control()->hasFocus())
        scrollIntoView(*control()->viewport(), control()->cursorRect());
}

void PANativeTextEditWidget::commitPending()
{
    // The flag is cleared before the event, so a handler that gets back here does not raise a
    // second "completed".
    if (std::exchange(_isEdited, false))
        owner()->raise("completed");
}

std::string PANativeTextEditWidget::text() const
{
    return control() ? control()->text().toStdString() : std::string();
}

std::vector<PKTextSegment> PANativeTextEditWidget::segments() const
{
    return control() ? control()->runs().segments(control()->text()) : std::vector<PKTextSegment>();
}

void PANativeTextEditWidget::setMarkup(std::string_view markup)
{
    if (!control())
        return;
    // Empty markup leaves the text empty, since appendMarkup then returns at once.
    control()->clearText();
    // What the program puts in is no pending edit, and any earlier edit is dropped without a
    // "completed".
    _isEdited = false;
    appendMarkup(markup);
}

void PANativeTextEditWidget::appendMarkup(std::string_view markup)
{
    // The window gets the alignments together with the markup; setColumnAlignment itself tells it
    // nothing.
    if (control() && !markup.empty())
        control()->appendMarkup(markup, _columnAlignments);
}

void PANativeTextEditWidget::insertText(std::string_view text)
{
    if (control() && !text.empty())
        control()->insertText(toQString(text));
}

void PANativeTextEditWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeTextEditWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeTextEditWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}

void PANativeTextEditWidget::setReadOnlyTextColor(const PKColor& color)
{
    QTextCharFormat format;
    format.setForeground(qtColor(color));
    if (control())
        control()->setStyle(PATextRun::readOnly, format);
}

// The alternate background is that of the runs in the accent style.
void PANativeTextEditWidget::setAlternateBackgroundColor(const PKColor& color)
{
    QTextCharFormat format;
    format.setBackground(qtColor(color));
    if (control())
        control()->setStyle(PATextRun::accent, format);
}

// Like the two methods below, this passes a format with a single property set, here the
// background.
void PANativeTextEditWidget::setRangeBackgroundColor(int start, int end, const PKColor& color)
{
    QTextCharFormat format;
    format.setBackground(qtColor(color));
    if (control())
        control()->setRangeFormat(start, end, format);
}

void PANativeTextEditWidget::setRangeTextColor(int start, int end, const PKColor& color)
{
    QTextCharFormat format;
    format.setForeground(qtColor(color));
    if (control())
        control()->setRangeFormat(start, end, format);
}

void PANativeTextEditWidget::setRangeUnderline(int start, int end, bool underline)
{
    QTextCharFormat format;
    format.setFontUnderline(underline);
    if (control())
        control()->setRangeFormat(start, end, format);
}

void PANativeTextEditWidget::setEditable(bool editable)
{
    if (control())
        control()->setEditable(editable);
}

void PANativeTextEditWidget::setWrapLines(bool wrap)
{
    if (control())
        control()->setLineWrapMode(wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
}

void PANativeTextEditWidget::setWantsReturn(bool wants)
{
    if (control())
        control()->wantsReturn = wants;
}

void PANativeTextEditWidget::setColumnAlignment(int index, int alignment)
{
    if (index < 0)
        return;
    // Grows the list but never shrinks it: index 3 in a list of one makes four entries, with 0 for
    // columns 1 and 2.
    _columnAlignments.resize(std::max(_columnAlignments.size(), size_t(index) + 1));
    _columnAlignments[index] = alignment;
}

int PANativeTextEditWidget::columnAlignment(int index) const
{
    // A column that was never set counts as 0, as does a negative index.
    return index >= 0 && size_t(index) < _columnAlignments.size() ? _columnAlignments[index] : 0;
}

void PANativeTextEditWidget::setSelection(int start, int length)
{
    if (control())
        control()->select(start, length);
}

// At the width of the window: a widget that takes this height needs no scroll bar beside its text.
PKSize PANativeTextEditWidget::contentSize() const
{
    if (!control())
        return {};
    QTextDocument& document = *control()->document();
    const bool wraps = control()->lineWrapMode() != QTextEdit::NoWrap;
    // The trial width below makes the layout report new sizes. Blocked until the method returns,
    // these do not reach the window, and the old width is back by then.
    const QSignalBlocker asBefore(document.documentLayout());
    const double width = document.textWidth();
    if (wraps)
        document.setTextWidth(control()->width());
    // Rounded up, so that a height of 80.2 becomes 81 and the last line is not cut off.
    PKSize size { float(std::ceil(document.idealWidth())), float(std::ceil(document.size().height())) };
    // Unwrapped lines may be wider than the window, so room for a horizontal scroll bar is added
    // instead.
    if (wraps)
        document.setTextWidth(width);
    else
        size.height += float(control()->horizontalScrollBar()->sizeHint().height());
    // Even an empty text asks for the height of a standard control.
    return { size.width, std::max(size.height, controlHeight(HeightRule::Standard, 0)) };
}

void PANativeTextEditWidget::copySelection()
{
    if (control())
        PKApp::current()->copyTextToClipboard(control()->textToCopy());
}

std::unique_ptr<PKImage> PANativeTextEditWidget::snapshotImage(const PKRect& rect)
{
    // Gives null without a window.
    return control() ? std::make_unique<PAImage>(control()->grab(pixelRect(rect)).toImage()) : nullptr;
}
