#include "platform/controls/entries/PATextEditWindow.h"

#include "core/app/PKApp.h"
#include "core/text/plainNumbers.h"
#include "platform/controls/entries/PANativeTextEditWidget.h"
#include "platform/drawing/PAFont.h"
#include "platform/qtTexts.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetricsF>
#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QTextBlock>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace {
using Tab = QTextOption::Tab;

// Columns move closer together where that saves scrolling sideways.
double columnGap(const std::vector<double>& widths, double characterWidth, double room)
{
    const double usual = std::ceil(characterWidth * 6);
    // The last column gets a gap, too: its heading may be bold, and so wider than measured.
    const double fitting
        = std::floor((room - std::reduce(widths.begin(), widths.end())) / double(widths.size()));
    return fitting >= characterWidth * 2 ? std::min(fitting, usual) : usual;
}

// Where the cells after the tabs of each line begin or, in columns that line up on the right, end.
QList<Tab> tabStops(
    const QString& text, const QFontMetricsF& metrics, const std::vector<int>& alignments, double room)
{
    std::vector<double> widths;
    std::unordered_map<QStringView, double> measured; // a long report repeats most of its cells
    for (const QStringView line : QStringView(text).split('\n')) {
        const QList<QStringView> cells = line.split('\t');
        if (cells.size() < 2)
            continue;
        widths.resize(std::max(widths.size(), size_t(cells.size())));
        for (qsizetype i = 0; i < cells.size(); ++i) {
            const auto [known, isNew] = measured.try_emplace(cells[i]);
            if (isNew)
                known->second = std::ceil(metrics.horizontalAdvance(cells[i].toString()));
            widths[i] = std::max(widths[i], known->second);
        }
    }
    if (widths.empty())
        return {};

    const double gap = columnGap(widths, characterWidth(metrics), room);
    const QString decimalPoint = toQString(PKApp::current()->decimalPoint());
    QList<Tab> tabs;
    double left = 0;
    for (size_t i = 1; i < widths.size(); ++i) {
        left += widths[i - 1] + gap;
        switch (i <= alignments.size() ? alignments[i - 1] : 0) {
        case 1:
            tabs.append(Tab(left + widths[i], QTextOption::RightTab));
            break;
        case 2:
            tabs.append(Tab(left + widths[i] / 2, QTextOption::CenterTab));
            break;
        case 3:
            tabs.append(Tab(left + widths[i], QTextOption::DelimiterTab, decimalPoint.front()));
            break;
        default:
            tabs.append(Tab(left, QTextOption::LeftTab));
        }
    }
    return tabs;
}
} // namespace

PATextEditWindow::PATextEditWindow(PANativeTextEditWidget& peer, QWidget* parent)
    : PAMultilineWindow(parent)
    , _peer(peer)
{
    setFrameShape(QFrame::NoFrame);
    setAcceptRichText(false);
    setTabChangesFocus(true);
    setAcceptDrops(false); // files that are dropped here are meant for the window around
    connect(this, &QTextEdit::cursorPositionChanged, this, &PATextEditWindow::updateEditable);
    connect(this, &QTextEdit::selectionChanged, this, &PATextEditWindow::updateEditable);
    // Connected before the look exists, which reads the runs after each change.
    connect(document(), &QTextDocument::contentsChange, this, &PATextEditWindow::follow);
    _look = new Look(*this);
}

QString PATextEditWindow::text() const
{
    QString text = document()->toRawText(); // keeps blanks that don't break
    for (const QChar lineEnd : { QChar::ParagraphSeparator, QChar::LineSeparator })
        text.replace(lineEnd, '\n');
    return text;
}

std::string PATextEditWindow::textToCopy() const
{
    const QTextCursor selected = textCursor();
    QString copied = text();
    if (selected.hasSelection())
        copied = copied.mid(selected.selectionStart(), selected.selectionEnd() - selected.selectionStart());
    return _isEditable ? copied.toStdString() : withPlainNumbers(copied.toStdString());
}

template <class Operation> void PATextEditWindow::change(Operation operation)
{
    const QSignalBlocker notByUser(this);
    const auto before = selection();
    const QScopedValueRollback byUser(_isChanged); // keeps an edit that is not reported yet
    operation();
    if (selection() != before)
        _selection = selection();
    updateEditable();
}

// Changes a long text, or how all of it looks. Qt would begin the layout anew for each line that changes, and
// take seconds for a long table. So the page has no size meanwhile, and nothing is laid out.
template <class Operation> void PATextEditWindow::changeAsWhole(Operation operation)
{
    change([&] {
        document()->setPageSize({ 0, 0 });
        operation();
        // The value stays. To set it gives the page its size again, and lays the text out as far as it is
        // seen. The rest follows step by step, between other events.
        setLineWrapColumnOrWidth(lineWrapColumnOrWidth());
    });
}

void PATextEditWindow::clearText()
{
    change([this] {
        _runs.clear();
        _rangeFormats.clear();
        clear();
    });
}

void PATextEditWindow::appendMarkup(std::string_view markup, const std::vector<int>& columnAlignments)
{
    const auto append = [&] {
        QTextCursor end(document());
        end.movePosition(QTextCursor::End);
        const int start = end.position();
        const QString text = _runs.append(markup, start);
        const QScopedValueRollback runsAreRight(_isAppending, true);
        end.beginEditBlock(); // or every line is laid out twice, first without its tab stops
        end.insertText(text);

        const double room = width() - 2 * document()->documentMargin();
        const auto tabs = tabStops(text, QFontMetricsF(font()), columnAlignments, room);
        if (!tabs.isEmpty()) { // where a format is set, the first Return in an empty line only takes it away
            QTextBlockFormat format;
            format.setTabPositions(tabs);
            end.setPosition(start, QTextCursor::KeepAnchor);
            end.mergeBlockFormat(format);
        }
        end.endEditBlock();
        document()->clearUndoRedoStacks();
        // At the end of a text that is only read, the caret would have all of it laid out.
        end.movePosition(_isEditable ? QTextCursor::End : QTextCursor::Start);
        const int scrolled = verticalScrollBar()->value();
        setTextCursor(end);
        verticalScrollBar()->setValue(scrolled);
    };
    // A few more lines are laid out by themselves, which is quicker than to begin anew for each of many short
    // tables. Where the text before them is still to be laid out, that would come first, and take long.
    constexpr size_t fewCharacters = 5000;
    const bool isLaidOut = document()->lastBlock().layout()->lineCount() > 0;
    if (isLaidOut && markup.size() < fewCharacters)
        change(append);
    else
        changeAsWhole(append);
}

void PATextEditWindow::insertText(const QString& text)
{
    if (!isProtected(textCursor()))
        change([&] { textCursor().insertText(text); });
}

void PATextEditWindow::select(int start, int length)
{
    change([&] {
        const int end = document()->characterCount() - 1;
        QTextCursor cursor = textCursor();
        cursor.setPosition(std::clamp(start, 0, end));
        cursor.setPosition(std::clamp(start + length, 0, end), QTextCursor::KeepAnchor);
        setTextCursor(cursor);
    });
}

void PATextEditWindow::setStyle(char style, const QTextCharFormat& format)
{
    _styles[style] = format;
    changeAsWhole([this] { _look->rehighlight(); });
}

void PATextEditWindow::setRangeFormat(int start, int last, const QTextCharFormat& format)
{
    const PATextSpan span { std::max(start, 0), std::min(last + 1, document()->characterCount() - 1) };
    if (span.end <= span.start)
        return;
    const int property = format.properties().firstKey();
    std::erase_if(_rangeFormats, [&](const RangeFormat& old) {
        return old.property == property && span.start <= old.span.start && old.span.end <= span.end;
    });
    _rangeFormats.push_back({ span, property, format });
    // Not at once: an expression is coloured in hundreds of steps.
    if (!std::exchange(_isLookPending, true))
        QMetaObject::invokeMethod(
            this,
            [this] {
                _isLookPending = false;
                changeAsWhole([this] { _look->rehighlight(); });
            },
            Qt::QueuedConnection);
}

void PATextEditWindow::Look::highlightBlock(const QString& text)
{
    const int start = currentBlock().position();
    const int end = start + int(text.size());
    for (auto run = _window._runs.from(start); run != _window._runs.end() && run->span.start < end; ++run) {
        const auto style = _window._styles.find(run->style);
        if (style == _window._styles.end())
            continue;
        QTextCharFormat look = style->second;
        if (!_window.isEnabled())
            look.clearForeground(); // or headings stand out from the text, which has gone pale
        setFormat(std::max(run->span.start - start, 0), run->span.overlap(start, end), look);
    }
    for (const RangeFormat& range : _window._rangeFormats) {
        for (int i = std::max(range.span.start, start); i < std::min(range.span.end, end); ++i) {
            QTextCharFormat look = format(i - start);
            look.merge(range.format);
            setFormat(i - start, 1, look);
        }
    }
}

void PATextEditWindow::follow(int position, int removed, int added)
{
    // When a whole text is replaced, the end of its last paragraph is counted too.
    const int excess = std::max(0, position + added - (document()->characterCount() - 1));
    QTextCursor changed(document());
    changed.setPosition(position);
    changed.setPosition(position + added - excess, QTextCursor::KeepAnchor);
    const QString before = _known.mid(position, removed - excess);
    const QString after = changed.selectedText();
    _known.replace(position, before.size(), after);
    const PATextChange change = changeBetween(before, after, position);
    if (_isAppending || (change.removed == 0 && change.added == 0))
        return;
    _runs.follow(change);
    for (RangeFormat& range : _rangeFormats)
        range.span.follow(change, false);
    _isChanged = true;
}

bool PATextEditWindow::isProtected(const QTextCursor& cursor) const
{
    return _runs.isProtected(cursor.selectionStart(), cursor.selectionEnd());
}

void PATextEditWindow::setEditable(bool editable)
{
    _isEditable = editable;
    setTabStop(*this, editable);
    updateEditable();
}

// Where the selection touches protected text, nothing at all can be edited.
void PATextEditWindow::updateEditable()
{
    setTextInteractionFlags(_isEditable && !isProtected(textCursor())
            ? Qt::TextEditorInteraction
            : Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

// What the key deletes, or nothing when it is meant for something else.
std::optional<QTextCursor> PATextEditWindow::reachOf(const QKeyEvent& key) const
{
    constexpr std::pair<QKeySequence::StandardKey, QTextCursor::MoveOperation> deletingKeys[] = {
        { QKeySequence::Backspace, QTextCursor::PreviousCharacter },
        { QKeySequence::Delete, QTextCursor::NextCharacter },
        { QKeySequence::DeleteStartOfWord, QTextCursor::PreviousWord },
        { QKeySequence::DeleteEndOfWord, QTextCursor::NextWord },
        { QKeySequence::DeleteEndOfLine, QTextCursor::EndOfBlock },
    };
    auto step = key.key() == Qt::Key_Backspace ? QTextCursor::PreviousCharacter : QTextCursor::NoMove;
    for (const auto& [deletion, reach] : deletingKeys) {
        if (key.matches(deletion))
            step = reach;
    }
    if (step == QTextCursor::NoMove)
        return std::nullopt;
    QTextCursor reach = textCursor();
    if (!reach.hasSelection() || step == QTextCursor::EndOfBlock) // which extends a selection
        reach.movePosition(step, QTextCursor::KeepAnchor);
    return reach;
}

void PATextEditWindow::keyPressEvent(QKeyEvent* event)
{
    if (!wantsReturn && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        return event->ignore();
    const auto reach = reachOf(*event);
    if (!reach || !isProtected(*reach))
        QTextEdit::keyPressEvent(event);
}

// What an input method composes may replace letters before the caret, and must not reach into protected text.
void PATextEditWindow::inputMethodEvent(QInputMethodEvent* event)
{
    const int start = textCursor().selectionStart() + event->replacementStart();
    if (_isEditable && !isProtected(textCursor())
        && !_runs.isProtected(start, start + event->replacementLength()))
        QTextEdit::inputMethodEvent(event);
}

void PATextEditWindow::changeEvent(QEvent* event)
{
    QTextEdit::changeEvent(event);
    if (event->type() == QEvent::EnabledChange)
        changeAsWhole([this] { _look->rehighlight(); });
}

void PATextEditWindow::focusOutEvent(QFocusEvent* event)
{
    QTextEdit::focusOutEvent(event);
    if (_peer && event->reason() != Qt::PopupFocusReason)
        _peer->commitPending();
}

QMimeData* PATextEditWindow::createMimeDataFromSelection() const
{
    return plainTextData(toQString(textToCopy()));
}

// The middle button pastes where it is pressed, before the caret is known to be there.
void PATextEditWindow::insertFromMimeData(const QMimeData* data)
{
    if (!isProtected(textCursor()))
        QTextEdit::insertFromMimeData(data);
}

// Stays where it is scrolled to, as Qt would scroll to the caret the first time: a text begins at its top,
// unless the program itself has put the caret elsewhere.
void PATextEditWindow::showEvent(QShowEvent* event)
{
    const int scrolled = verticalScrollBar()->value();
    QTextEdit::showEvent(event);
    verticalScrollBar()->setValue(scrolled);
}

// A row of a table is shaded to the edge, also where it has no text.
void PATextEditWindow::paintEvent(QPaintEvent* event)
{
    if (const auto accent = _styles.find(PATextRun::accent); accent != _styles.end()) {
        QPainter painter(viewport());
        const QAbstractTextDocumentLayout& layout = *document()->documentLayout();
        // In the margin above the first line, Qt would find one that is still to be laid out.
        const double firstTop = layout.blockBoundingRect(document()->firstBlock()).top();
        const QPointF corner(0, std::max(firstTop, double(verticalScrollBar()->value())));
        QTextBlock block = document()->findBlock(layout.hitTest(corner, Qt::FuzzyHit));
        for (; block.isValid(); block = block.next()) {
            const QRectF place = layout.blockBoundingRect(block);
            const double top = place.top() - verticalScrollBar()->value();
            if (top >= viewport()->height())
                break;
            const auto run = _runs.from(block.position());
            if (run != _runs.end() && run->style == PATextRun::accent && run->span.start <= block.position())
                painter.fillRect(
                    QRectF(0, top, viewport()->width(), place.height()), accent->second.background());
        }
    }
    QTextEdit::paintEvent(event);
}
