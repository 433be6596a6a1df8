/*
 * Runs a console in one text field: output above, and the command being typed at its end.
 * _commandStart divides the two; appendText() moves it to the end, and what lies before it can be
 * selected but not edited. showPrompt() opens a command, Return sends it to the owner as
 * "command", and no other is sent until the next prompt. Keys, pasted text and composed input that
 * arrive while the caret is in the output are led to the command first.
 */
#include "platform/controls/PANativeConsoleWidget.h"

#include "core/app/PKApp.h"
#include "core/text/plainNumbers.h"
#include "platform/controls/menus/PATabStrip.h"
#include "platform/drawing/PAFont.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QTextBlock>
#include <QTextDocumentFragment>

#include <utility>

// Also the sign by which a copied line is recognised as a command.
static constexpr QLatin1String prompt("# ");

PAConsoleWindow::PAConsoleWindow(PANativeConsoleWidget& peer, QWidget* parent)
    : PAMultilineWindow(parent)
    , _peer(peer)
{
    setFrameShape(NoFrame);
    setUndoRedoEnabled(false); // it would take back output, too
    setAcceptDrops(false);
    setFocusPolicy(Qt::StrongFocus);
    setTabChangesFocus(true);
    // Both signals are needed, as a selection can change while the caret stays where it is.
    connect(this, &QPlainTextEdit::cursorPositionChanged, this, [this] { protectOutput(); });
    connect(this, &QPlainTextEdit::selectionChanged, this, [this] { protectOutput(); });
}

// Takes the keys when the user has clicked the console's tab, but not when it appears while he goes through a
// list.
void PAConsoleWindow::showEvent(QShowEvent* event)
{
    QPlainTextEdit::showEvent(event);
    // A spontaneous event comes from the window system, as when a minimised window returns, and
    // does not move the focus.
    if (!event->spontaneous() && dynamic_cast<PATabStrip*>(window()->focusWidget()))
        setFocus();
}

void PAConsoleWindow::protectOutput()
{
    // A selection that starts in the output counts as output, even if it ends in the command:
    // typing over it would delete both.
    const bool isOutput = textCursor().selectionStart() < _commandStart;
    // The read-only state itself remembers the side, so the flags change only when the caret
    // crosses over.
    if (isOutput == isReadOnly())
        return;
    setTextInteractionFlags(
        isOutput ? Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard : Qt::TextEditorInteraction);
    setAttribute(Qt::WA_InputMethodEnabled); // what is composed goes to the command, like any key
}

void PAConsoleWindow::goToCommand()
{
    if (textCursor().selectionStart() < _commandStart)
        moveCursor(QTextCursor::End);
}

// The line begins after the prompt: nothing can be typed before it.
void PAConsoleWindow::goToStartOfCommand(bool select)
{
    QTextCursor cursor = textCursor();
    cursor.setPosition(_commandStart, select ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor);
    setTextCursor(cursor);
}

void PAConsoleWindow::appendText(const QString& text)
{
    moveCursor(QTextCursor::End);
    insertPlainText(text);
    // Whatever the document holds now is output, including a command that was half typed when the
    // text came.
    _commandStart = textCursor().position();
    ensureCursorVisible();
}

void PAConsoleWindow::showPrompt()
{
    // The prompt needs a line of its own. A last line with text is ended first, and an empty
    // document gets a blank line on top.
    const bool isLineOpen = document()->isEmpty() || !document()->lastBlock().text().isEmpty();
    if (isLineOpen)
        appendText("\n");
    appendText(prompt);
    _isPrompting = true;
}

void PAConsoleWindow::clearText()
{
    // Comes before clear(), which moves the caret to 0: compared with the old start, that would
    // count as output and make the field read-only.
    _commandStart = 0;
    clear();
}

void PAConsoleWindow::keyPressEvent(QKeyEvent* event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Runs the command wherever the caret is, even in the output.
    if (isReturn && _isPrompting)
        return runCommand();
    // Tested before the plain Backspace, whose key it shares on this platform.
    if (event->matches(QKeySequence::DeleteStartOfWord))
        return deleteBackwards(QTextCursor::PreviousWord);
    if (event->key() == Qt::Key_Backspace)
        return deleteBackwards(QTextCursor::PreviousCharacter);
    // In the output, the key keeps its usual meaning and goes to the start of that line.
    const bool isSelecting = event->matches(QKeySequence::SelectStartOfLine);
    if ((isSelecting || event->matches(QKeySequence::MoveToStartOfLine))
        && textCursor().position() >= _commandStart)
        return goToStartOfCommand(isSelecting);
    // Moving the caret also makes the field editable again, through protectOutput(), so it has to
    // happen before the base class sees the key.
    if (event->matches(QKeySequence::Paste) || isWritten(event->text()) || isReturn)
        goToCommand();
    QPlainTextEdit::keyPressEvent(event);
}

void PAConsoleWindow::deleteBackwards(QTextCursor::MoveOperation step)
{
    goToCommand();
    QTextCursor cursor = textCursor();
    if (!cursor.hasSelection())
        cursor.movePosition(step, QTextCursor::KeepAnchor);
    // Stops at the prompt: with the command starting at 10 and the caret there, a step back to 9
    // is taken back to 10, and nothing is deleted.
    if (cursor.position() < _commandStart)
        cursor.setPosition(_commandStart, QTextCursor::KeepAnchor);
    cursor.removeSelectedText();
    setTextCursor(cursor);
}

void PAConsoleWindow::runCommand()
{
    // Read before appendText(), which moves _commandStart behind the command.
    const QString command = toPlainText().mid(_commandStart);
    // Cleared before the owner is told, because the owner may show the next prompt during that
    // call.
    _isPrompting = false;
    appendText("\n");
    if (_peer)
        _peer->owner()->raise("command", command.toStdString());
}

void PAConsoleWindow::inputMethodEvent(QInputMethodEvent* event)
{
    goToCommand();
    QPlainTextEdit::inputMethodEvent(event);
}

// Always takes text, also where the caret stands in the output: what is composed or pasted goes to the
// command. For newer versions of Qt a read-only text is not enabled, either.
QVariant PAConsoleWindow::inputMethodQuery(Qt::InputMethodQuery query) const
{
    if (query == Qt::ImEnabled)
        return isEnabled();
    return query == Qt::ImReadOnly ? QVariant(false) : QPlainTextEdit::inputMethodQuery(query);
}

// A number in a command stays as it was typed: there "12.345" is a fraction in every language.
QMimeData* PAConsoleWindow::createMimeDataFromSelection() const
{
    const QTextCursor selected = textCursor();
    const QTextBlock line = document()->findBlock(selected.selectionStart());
    // Both ends have to lie in the one line with the prompt; a selection over several lines is
    // treated as output.
    const bool isInCommand = line.text().startsWith(prompt) && line.contains(selected.selectionEnd());
    const QString text = selected.selection().toPlainText();
    return plainTextData(isInCommand ? text : toQString(withPlainNumbers(text.toStdString())));
}

bool PAConsoleWindow::canInsertFromMimeData(const QMimeData* data) const
{
    return data->hasText();
}

void PAConsoleWindow::insertFromMimeData(const QMimeData* data)
{
    // The text goes in where the caret is, so that has to be in the command. Line breaks become
    // spaces, and pasting runs nothing.
    goToCommand();
    // A command is one line.
    insertPlainText(data->text().simplified());
}

PAConsoleWindow* PANativeConsoleWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAConsoleWindow(*this, &parent);
    window->setFont(qtFont(PKApp::current()->font(100, false, false, true))); // results are tables
    // Measured in the font set above: with spaces of 8 pixels, the columns are 96 apart.
    window->setTabStopDistance(12 * QFontMetricsF(window->font()).horizontalAdvance(' '));
    return window;
}

void PANativeConsoleWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeConsoleWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}

void PANativeConsoleWidget::appendText(std::string_view text)
{
    if (control())
        control()->appendText(toQString(text));
}

void PANativeConsoleWidget::showPrompt()
{
    if (control())
        control()->showPrompt();
}

void PANativeConsoleWidget::clear()
{
    if (control())
        control()->clearText();
}

void PANativeConsoleWidget::copySelection()
{
    if (control())
        control()->copy();
}

void PANativeConsoleWidget::copyImageToClipboard(const PKRect&)
{
    // Copies the whole text as text, whatever the rectangle or the selection.
    if (control())
        PKApp::current()->copyTextToClipboard(withPlainNumbers(control()->toPlainText().toStdString()));
}

void PANativeConsoleWidget::invalidate(const PKRect& rect)
{
    // The text is drawn on the viewport, so that is what has to be repainted.
    if (control())
        control()->viewport()->update(pixelRect(rect));
}
