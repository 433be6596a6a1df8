/*
 * Gives the native controls their common helpers: they turn float frames into whole pixels and
 * back, choose heights, set colours, and steer the focus, scrolling and typed text. The validator
 * and the event filter are static objects without state, so one of each serves all the controls
 * that ask for it.
 */
#include "platform/controls/PANativePeer.h"

#include "core/app/PKApp.h"
#include "platform/drawing/PADrawingContext.h"
#include "widgets/PKWidgetBase.h"

#include <QAbstractSpinBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QValidator>

#include <algorithm>
#include <cmath>

namespace {
bool isPageKey(const QEvent& event)
{
    if (event.type() != QEvent::KeyPress)
        return false;
    const int key = static_cast<const QKeyEvent&>(event).key();
    return key == Qt::Key_PageUp || key == Qt::Key_PageDown;
}

class ScrollingFilter : public QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel && !isPageKey(*event))
            return false;
        // An ignored event goes on to the parent widget, while returning true keeps the control
        // itself from handling it.
        event->ignore();
        return true;
    }
};

// The separators U+2028 and U+2029 break lines too, but Unicode does not count them among the
// control characters.
bool isControl(QChar character)
{
    const auto category = character.category();
    return category == QChar::Other_Control || category == QChar::Separator_Line
        || category == QChar::Separator_Paragraph;
}

// Whether a place holds one half of a character that takes two, without the other half.
bool isHalf(const QString& text, qsizetype place)
{
    // The test for the end comes first, as the last place has no next character to look at.
    if (text[place].isHighSurrogate())
        return place + 1 == text.size() || !text[place + 1].isLowSurrogate();
    return text[place].isLowSurrogate() && (place == 0 || !text[place - 1].isHighSurrogate());
}

// The line of text that a control is, or that a date has in it.
QLineEdit* lineOf(QWidget& control)
{
    const auto* const date = qobject_cast<QAbstractSpinBox*>(&control);
    // Null for a control that has no such line; moveFocus then just moves the focus.
    return date ? date->findChild<QLineEdit*>() : qobject_cast<QLineEdit*>(&control);
}

class OneLine : public QValidator {
    State validate(QString& text, int& caret) const override
    {
        // One blank for each character keeps the length, so the caret stays right.
        std::ranges::replace_if(text, isControl, ' ');
        // A limit of length may have cut the last character in half.
        for (qsizetype place = text.size() - 1; place >= 0; --place) {
            // Going backwards, a removal shifts only places that have been looked at. The caret
            // moves only for a half before it: with the caret at 5, removing place 4 gives 4,
            // removing place 5 leaves 5.
            if (isHalf(text, place)) {
                text.remove(place, 1);
                caret -= place < caret;
            }
        }
        // The text is corrected and never refused: QLineEdit holds back its signals for Return and
        // for the end of editing while a text is not acceptable.
        return Acceptable;
    }
};
} // namespace

QRect pixelRect(const PKRect& rect)
{
    // The width comes from the rounded edges, not from the width given, so that neighbours meet
    // without a gap. With x 0.4 and width 10.2 the right edge, 10.6, goes to 11, where a neighbour
    // that starts at 10.6 begins as well.
    const int left = int(std::lround(rect.x));
    const int top = int(std::lround(rect.y));
    return { left, top, int(std::lround(rect.right())) - left, int(std::lround(rect.bottom())) - top };
}

PKRect rectOf(const QRect& rect)
{
    return { float(rect.x()), float(rect.y()), float(rect.width()), float(rect.height()) };
}

float controlHeight(HeightRule rule, float given)
{
    // With a standard of 20, a given height of 30 becomes 20 for Standard and stays 30 for the
    // other rules; a given 0 stays 0 only for AsGiven.
    const float standard = PKApp::current()->standardControlHeight();
    switch (rule) {
    case HeightRule::Standard:
        return standard;
    case HeightRule::StandardForZero:
        return given == 0 ? standard : given;
    case HeightRule::AtLeastStandard:
        return std::max(given, standard);
    case HeightRule::AsGiven:
        break;
    }
    return given;
}

QWidget* windowOf(const PKNativeWidgetBase* peer)
{
    // The cast from void* is right only if window() was given a QWidget pointer, not one to
    // another base class.
    return peer ? static_cast<QWidget*>(peer->window()) : nullptr;
}

QWidget* windowOf(const PKWidgetBase& widget)
{
    return windowOf(widget.nativeWidget());
}

void setWindowColor(QWidget* window, QPalette::ColorRole role, const PKColor& color)
{
    if (!window)
        return;
    QPalette palette = window->palette();
    palette.setColor(QPalette::Active, role, qtColor(color));
    palette.setColor(QPalette::Inactive, role, qtColor(color));
    window->setPalette(palette);
}

void keepToOneLine(QLineEdit& field)
{
    static const OneLine line;
    field.setValidator(&line);
}

void setTabStop(QWidget& window, bool isEntry)
{
    // A click still gives the focus, so that text can be selected for copying.
    window.setFocusPolicy(isEntry ? Qt::StrongFocus : Qt::ClickFocus);
}

void moveFocus(QWidget& from, QWidget& to)
{
    const QLineEdit* const old = lineOf(from);
    QLineEdit* const entered = lineOf(to);
    if (!old || !entered)
        return to.setFocus();
    // Read before the focus moves, as the old line loses its selection then. A selection from 3 to
    // 7 gives start 3 and length 4: the caret goes to 3 and on to 7, marking the text. Without a
    // selection the length is 0 and just the caret is carried over.
    const int start = old->hasSelectedText() ? old->selectionStart() : old->cursorPosition();
    const int length = old->selectionLength();
    to.setFocus(); // ends the old line's selection
    entered->setCursorPosition(start);
    entered->cursorForward(true, length);
}

bool isWritten(const QString& typed)
{
    // Arrow and function keys give no text; Return, Backspace and Ctrl with a letter give a
    // control character.
    return !typed.isEmpty() && !isControl(typed.front());
}

QMimeData* plainTextData(const QString& text)
{
    auto* const data = new QMimeData;
    data->setText(text);
    return data;
}

void leaveScrollingToPage(QWidget& window)
{
    static ScrollingFilter filter;
    window.installEventFilter(&filter);
}
