/*
 * Shows tokens as underlined text in rows, followed by a place for typing, which is the line
 * edit's own text moved there by its margins. Typed text becomes a token in commit(), on Return,
 * when a completion is chosen or when the focus leaves. Keys and mouse go to the tokens first, and
 * to QLineEdit where they are not meant for them. Changes of tokens, selection or size end in
 * layOut(), which also sets the scroll offset for painting and hit testing. The selection is kept
 * as indices into the tokens, so it must be reset before layOut() whenever tokens are removed.
 */
#include "platform/controls/entries/PATokenFieldWindow.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "platform/controls/entries/PANativeTokenFieldWidget.h"
#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QPainter>

#include <algorithm>

namespace {
constexpr int margin = 2;
// With less than this left beside its text, the line for typing moves to a new row.
constexpr int roomForTyping = 40;
} // namespace

PATokenFieldWindow::PATokenFieldWindow(PANativeTokenFieldWidget& peer, QWidget* parent)
    : QLineEdit(parent)
    , _peer(peer)
{
    setFrame(false);
    keepToOneLine(*this);
    followCaret(*this);
    auto* const completer = new QCompleter(&_completions, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    setCompleter(completer);
    // Queued, as the line takes the chosen text first.
    connect(
        completer, qOverload<const QString&>(&QCompleter::activated), this, [this] { commit(); },
        Qt::QueuedConnection);
    // Only edits by the user arrive here. When commit() empties the line with setText(), it has to
    // lay out and report by itself.
    connect(this, &QLineEdit::textEdited, this, [this](const QString& text) {
        select(-1); // after a paste, too, the next key must not replace selected tokens
        report("changed");
        report("autocomplete", text.toStdString());
    });
}

void PATokenFieldWindow::report(std::string_view action, std::string_view argument)
{
    if (_peer)
        _peer->owner()->raise(action, argument);
}

PKTagSet PATokenFieldWindow::tokens() const
{
    PKTagSet names;
    for (const Token& token : _tokens)
        names.insert(token.name);
    return names;
}

void PATokenFieldWindow::setTokens(const PKTagSet& names)
{
    _tokens.clear();
    // The old index may lie beyond the new tokens, and layOut() would use it.
    _selected = -1;
    for (const std::string& name : names)
        add(name);
    layOut();
}

void PATokenFieldWindow::setCompletions(const PKTagSet& texts)
{
    QStringList list;
    for (const std::string& text : texts)
        list.append(toQString(text));
    _completions.setStringList(list);
}

void PATokenFieldWindow::add(const std::string& name)
{
    if (name.empty())
        return;
    QString text = toQString(name);
    // Only the shown text loses these characters. The name keeps them, for tokens() and for
    // copying.
    text.removeIf(
        [](QChar character) { return character == '\n' || character == '\r' || character == '\t'; });
    _tokens.push_back({ name, text, {} });
}

void PATokenFieldWindow::commit()
{
    // Leaving an empty field must not report a change.
    if (text().isEmpty())
        return;
    // Blanks or a name that is already there only empty the line: this raises "changed", but not
    // "tokenchanged".
    const std::string name = text().trimmed().toStdString();
    const bool isNew = !name.empty() && !tokens().contains(name);
    setText({}); // unlike clear() it cannot be undone, which would bring the token's text back beside it
    if (isNew)
        add(name);
    layOut();
    report("changed");
    if (isNew)
        report("tokenchanged");
}

void PATokenFieldWindow::layOut()
{
    const QFontMetrics metrics = fontMetrics();
    const int rowHeight = metrics.height() + 2;
    const int standardHeight = int(PKApp::current()->standardControlHeight());
    // Centres a single row in the standard height: with a height of 24 and rows of 18, it begins
    // at 3.
    const int top = std::max(0, (standardHeight - rowHeight) / 2);
    const int room = width() - 2 * margin;
    QPoint corner(margin, top);
    const auto place = [&](int needed) {
        // The first item of a row never wraps, or one that is too wide would leave an empty row
        // before it. It is cut to the room instead. At a width of 100 the limit is 98, so an item
        // of 40 that would begin at 62 goes to the next row.
        if (corner.x() > margin && corner.x() + needed > margin + room)
            corner = { margin, corner.y() + rowHeight };
        return QRect(corner, QSize(std::min(needed, room), rowHeight));
    };
    for (Token& token : _tokens) {
        // The blanks on both sides are those that paintEvent() leaves free around the text.
        token.place = place(2 * blankWidth() + metrics.horizontalAdvance(token.text) + 1);
        corner.rx() += token.place.width();
    }
    QRect line = place(metrics.horizontalAdvance(text()) + roomForTyping);
    // QRect::bottom() is the last row of pixels inside, hence the 1. The space above the first row
    // is repeated below the last.
    _contentHeight = std::max(line.bottom() + 1 + top, standardHeight);

    // Scrolls to what the user works on. Tokens that nobody can edit are read, and begin with the first.
    const QRect firstRow(margin, top, room, rowHeight);
    const QRect focus = _selected >= 0 ? _tokens[_selected].place : isReadOnly() ? firstRow : line;
    // First the top of the focus is brought into view, then its bottom, which wins if the window
    // is too low for both. The last step returns to 0 once everything fits. At a height of 40, a
    // third row from 39 to 56 with a top of 3 needs an offset of 20.
    _scrollOffset = std::min(_scrollOffset, focus.top() - top);
    _scrollOffset = std::max(_scrollOffset, focus.bottom() + 1 + top - height());
    _scrollOffset = std::clamp(_scrollOffset, 0, std::max(0, _contentHeight - height()));
    line.translate(0, -_scrollOffset);
    // The left and top margins bring the caret and the typed text to their place after the tokens,
    // already scrolled.
    setTextMargins(line.left(), line.top(), margin, height() - line.bottom() - 1);
    update();
}

void PATokenFieldWindow::paintEvent(QPaintEvent* event)
{
    // Comes first, as the line edit would paint its background over the tokens.
    QLineEdit::paintEvent(event);
    QPainter painter(this);
    // Places of tokens are kept unscrolled, so the offset is applied here and added back in
    // tokenAt().
    painter.translate(0, -_scrollOffset);
    QFont underlined = font();
    underlined.setUnderline(true);
    painter.setFont(underlined);
    for (int i = 0; i < int(_tokens.size()); ++i) {
        const Token& token = _tokens[i];
        if (isSelected(i))
            painter.fillRect(token.place, palette().highlight());
        painter.setPen(palette().color(isSelected(i) ? QPalette::HighlightedText : QPalette::Text));
        drawLineOfText(painter, token.place.adjusted(blankWidth(), 0, -blankWidth(), 0), token.text);
    }
}

void PATokenFieldWindow::resizeEvent(QResizeEvent* event)
{
    QLineEdit::resizeEvent(event);
    layOut();
}

void PATokenFieldWindow::changeEvent(QEvent* event)
{
    QLineEdit::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::ReadOnlyChange)
        layOut();
}

int PATokenFieldWindow::tokenAt(QPoint point) const
{
    const auto found
        = std::ranges::find_if(_tokens, [place = point + QPoint(0, _scrollOffset)](const Token& token) {
              return token.place.contains(place);
          });
    return found != _tokens.end() ? int(found - _tokens.begin()) : -1;
}

void PATokenFieldWindow::select(int token, bool extend)
{
    // The first token stays as the fixed end of the selection while Shift or a drag moves the
    // other one, in either direction.
    if (!extend || _selected < 0)
        _selectionStart = token;
    _selected = token;
    // Tokens and typed text are not selected together, so that it is clear what copying or
    // deleting is meant for.
    if (token >= 0)
        deselect();
    layOut();
}

bool PATokenFieldWindow::isSelected(int token) const
{
    return _selected >= 0 && std::min(_selectionStart, _selected) <= token
        && token <= std::max(_selectionStart, _selected);
}

void PATokenFieldWindow::removeTokens(int first, int last)
{
    if (isReadOnly())
        return;
    // Both ends are included, and must be valid indices.
    _tokens.erase(_tokens.begin() + first, _tokens.begin() + last + 1);
    // Also lays out the remaining tokens, before anyone is told of the change.
    select(-1);
    report("tokenchanged");
    report("changed");
}

void PATokenFieldWindow::copyTokens() const
{
    std::vector<std::string> names;
    // Goes through the tokens in their order, whichever way the selection was extended.
    for (int i = 0; i < int(_tokens.size()); ++i) {
        if (isSelected(i))
            names.push_back(_tokens[i].name);
    }
    PKApp::current()->copyTextToClipboard(joinStrings(", ", names));
}

// True when the key was meant for the tokens.
bool PATokenFieldWindow::handleKey(const QKeyEvent& event)
{
    const int last = int(_tokens.size()) - 1;
    const bool extend = event.modifiers() & Qt::ShiftModifier;
    const bool isBackspace = event.key() == Qt::Key_Backspace;
    if (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) {
        completer()->popup()->hide();
        commit();
        return true;
    }
    // With typed text in the line, the key selects that text instead.
    if (event.matches(QKeySequence::SelectAll) && text().isEmpty() && last >= 0) {
        select(0);
        select(last, true);
        return true;
    }
    if (_selected < 0) {
        // From the line, the tokens are reached only with the caret at its very beginning and no
        // text selected, or Backspace would take a token instead of a letter.
        if (last < 0 || cursorPosition() > 0 || hasSelectedText())
            return false;
        if (isBackspace && !event.isAutoRepeat()) // held to erase what was typed, it stops here
            removeTokens(last, last);
        else if (event.key() == Qt::Key_Left)
            select(last);
        else
            return false;
        return true;
    }

    // These are references to the two members, so they change with the next select().
    // removeTokens() takes them by value, before it resets the selection.
    const auto [first, end] = std::minmax(_selectionStart, _selected);
    // Left stops at the first token. Right leaves the last one for the line, unless Shift is held,
    // which keeps the selection there.
    if (event.key() == Qt::Key_Left)
        select(std::max(_selected - 1, 0), extend);
    else if (event.key() == Qt::Key_Right)
        select(_selected < last ? _selected + 1 : extend ? last : -1, extend);
    else if (event.matches(QKeySequence::Copy))
        copyTokens();
    else if (event.matches(QKeySequence::Cut)) {
        // In a read-only field this still copies, while removeTokens() does nothing.
        copyTokens();
        removeTokens(first, end);
    } else if (isBackspace || event.key() == Qt::Key_Delete)
        removeTokens(first, end);
    else {
        // What is typed over tokens takes their place, at the end of the line.
        if (isWritten(event.text())) {
            this->end(false);
            removeTokens(first, end);
        } else if (event.key() == Qt::Key_Home || event.key() == Qt::Key_End)
            select(-1);
        // QLineEdit still has to handle the key itself, to write the character or move the caret.
        return false;
    }
    return true;
}

void PATokenFieldWindow::keyPressEvent(QKeyEvent* event)
{
    if (!handleKey(*event))
        QLineEdit::keyPressEvent(event);
}

// Qt would write composed characters into a read-only field, too.
void PATokenFieldWindow::inputMethodEvent(QInputMethodEvent* event)
{
    if (isReadOnly())
        event->ignore();
    else
        QLineEdit::inputMethodEvent(event);
}

void PATokenFieldWindow::mousePressEvent(QMouseEvent* event)
{
    const int token = tokenAt(event->position().toPoint());
    // A press beside the tokens gives -1, which clears their selection before the line edit places
    // its caret.
    select(token, event->modifiers() & Qt::ShiftModifier);
    if (token < 0)
        QLineEdit::mousePressEvent(event);
}

void PATokenFieldWindow::mouseMoveEvent(QMouseEvent* event)
{
    const int token = tokenAt(event->position().toPoint());
    // Where the press began decides: a drag from the typed text goes on selecting text, even
    // across tokens.
    if (_selected < 0)
        QLineEdit::mouseMoveEvent(event);
    else if (event->buttons() & Qt::LeftButton && token >= 0)
        select(token, true);
}

void PATokenFieldWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (tokenAt(event->position().toPoint()) < 0)
        QLineEdit::mouseDoubleClickEvent(event);
}

void PATokenFieldWindow::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    // The list of completions or a menu takes the focus only for a while, and needs the typed text
    // and the selection as they are.
    if (event->reason() == Qt::PopupFocusReason)
        return;
    // Needed besides commit(), which returns early when nothing was typed and would leave tokens
    // selected.
    select(-1);
    commit();
}
