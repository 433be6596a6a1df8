#include "platform/controls/grids/PAGridWindow.h"

#include "core/app/PKApp.h"
#include "core/text/plainNumbers.h"
#include "platform/controls/entries/PANativeDateTimeWidget.h"
#include "platform/controls/grids/PANativeGridWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <QCoreApplication>
#include <QDateTimeEdit>
#include <QHeaderView>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

namespace {
constexpr int cellMargin = 4;
constexpr int longestCellText = 1024; // of notes, nobody sees more than the beginning

class Header : public QHeaderView {
public:
    explicit Header(PAGridWindow& window)
        : QHeaderView(Qt::Horizontal, &window)
        , _window(window)
    {
        setSectionsClickable(false);
        setMinimumSectionSize(2 * cellMargin);
        setStretchLastSection(false);
    }
    QSize sizeHint() const override { return { 0, fontMetrics().height() + cellMargin + 2 }; }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        QHeaderView::paintEvent(event);
        QPainter painter(viewport());
        const QRect rest = rect().adjusted(length() - offset(), 0, 0, 0);
        painter.fillRect(rest, _window.colors.headerBackground);
        painter.fillRect(0, height() - 1, width(), 1, _window.colors.headerLine);
    }
    void paintSection(QPainter* painter, const QRect& rect, int section) const override
    {
        painter->fillRect(rect, _window.colors.headerBackground);
        painter->setPen(_window.colors.headerText);
        drawLineOfText(
            *painter, rect.adjusted(cellMargin, 0, -cellMargin, 0), _window.rows().columns()[section].title);
    }

private:
    const PAGridWindow& _window;
};

class DateEditor : public PADateTimeWindow {
public:
    using PADateTimeWindow::PADateTimeWindow;
    bool isModified = false;
};

class Cells : public QStyledItemDelegate {
public:
    Cells(PANativeGridWidget& peer, PAGridWindow& window)
        : QStyledItemDelegate(&window)
        , _peer(peer)
        , _window(window)
    {
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        if (!_peer)
            return;
        const bool isSelected = _window.isRowSelected(index.row());
        const PAGridModel::Column& column = _window.rows().columns()[index.column()];
        painter->fillRect(
            option.rect, isSelected ? _window.colors.selectedBackground : _window.rowBackground(index.row()));
        painter->setPen(isSelected ? _window.colors.selectedText : _window.colors.text);
        const QString text = toQString(_peer->grid().cellText(index.row(), column.key)).left(longestCellText);
        if (!text.isEmpty())
            drawLineOfText(*painter, option.rect.adjusted(cellMargin, 0, -cellMargin, 0), text);
        if (column.kind != ColumnKind::Custom)
            return;
        painter->save();
        painter->setClipRect(option.rect, Qt::IntersectClip);
        PADrawingContext context(*painter, rectOf(option.rect), rectOf(option.rect));
        _peer->grid().drawCell(context, index.row(), column.key, isSelected);
        painter->restore();
    }

    // The size that a double click on the edge of a heading gives the column.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QString text = index.data().toString().left(longestCellText);
        return { option.fontMetrics.horizontalAdvance(text) + 2 * cellMargin + 1,
            option.fontMetrics.height() };
    }

    QWidget* createEditor(
        QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        if (_window.rows().columns()[index.column()].kind == ColumnKind::DateTime)
            return new DateEditor(parent);
        auto* const editor = new QLineEdit(parent);
        editor->setFrame(false);
        keepToOneLine(*editor);
        return editor;
    }

    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        const QString value = index.data(Qt::EditRole).toString();
        if (auto* const field = qobject_cast<QLineEdit*>(editor)) {
            field->setText(value);
            field->selectAll();
            return;
        }
        auto& picker = static_cast<DateEditor&>(*editor);
        bool isNumber = false;
        const double day = value.toDouble(&isNumber);
        const PKDate date = isNumber && day >= 0 && day <= lastDayNumber ? PKDate(uint32_t(day)) : PKDate();
        picker.setDate({ int(date.year()), int(date.month()), int(date.day()) });
        connect(&picker, &QDateTimeEdit::dateTimeChanged, &picker, [&picker] { picker.isModified = true; });
    }

    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override
    {
        if (!_peer)
            return;
        std::string value;
        if (const auto* const field = qobject_cast<QLineEdit*>(editor)) {
            if (!field->isModified())
                return;
            value = field->text().toStdString();
        } else {
            auto& picker = static_cast<DateEditor&>(*editor);
            picker.finishTyping();
            if (!picker.isModified)
                return;
            const QDate date = picker.date();
            value = std::to_string(
                PKDate(uint32_t(date.year()), uint32_t(date.month()), uint32_t(date.day())).dayNumber());
        }
        // A copy, as a handler may remove the row, and the columns.
        const std::string key = _window.rows().columns()[index.column()].key;
        if (const int row = _window.editedRow(index.row()); row >= 0)
            _peer->grid().setCellValue(row, key, value);
    }

private:
    PAPeerPointer<PANativeGridWidget> _peer;
    PAGridWindow& _window;
};

QColor highlighted(const QColor& color)
{
    const auto mix = [](int channel, double part) { return int(channel * 0.7 + part); };
    return { mix(color.red(), 6.6), mix(color.green(), 37.5), mix(color.blue(), 73.8) };
}
} // namespace

PAGridModel::PAGridModel(PANativeGridWidget& peer, QObject* parent)
    : QAbstractTableModel(parent)
    , _peer(peer)
{
}

int PAGridModel::columnNamed(std::string_view key) const
{
    const auto found = std::find_if(
        _columns.begin() + 1, _columns.end(), [&](const Column& column) { return column.key == key; });
    return found != _columns.end() ? int(found - _columns.begin()) : -1;
}

// Rows that stay keep their selection, and the view keeps its place.
void PAGridModel::setRowCount(int count)
{
    count = std::max(count, 0);
    if (count > _rowCount) {
        beginInsertRows({}, _rowCount, count - 1);
        _rowCount = count;
        endInsertRows();
    } else if (count < _rowCount) {
        beginRemoveRows({}, count, _rowCount - 1);
        _rowCount = count;
        endRemoveRows();
    }
}

void PAGridModel::addColumn(Column column)
{
    const int place = columnCount();
    beginInsertColumns({}, place, place);
    _columns.push_back(std::move(column));
    endInsertColumns();
}

void PAGridModel::removeAllColumns()
{
    if (_columns.size() == 1)
        return;
    beginRemoveColumns({}, 1, columnCount() - 1);
    _columns.resize(1);
    endRemoveColumns();
}

QVariant PAGridModel::data(const QModelIndex& index, int role) const
{
    if (!_peer || !index.isValid())
        return {};
    const std::string& key = _columns[index.column()].key;
    if (role == Qt::DisplayRole)
        return toQString(_peer->grid().cellText(index.row(), key));
    return role == Qt::EditRole ? toQString(_peer->grid().cellValue(index.row(), key)) : QVariant();
}

QVariant PAGridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? _columns[section].title : QVariant();
}

// Whether a cell may be edited is asked when an edit starts, not at each painting.
Qt::ItemFlags PAGridModel::flags(const QModelIndex&) const
{
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable;
}

PAGridWindow::PAGridWindow(PANativeGridWidget& peer, QWidget* parent)
    : QTableView(parent)
    , _peer(peer)
    , _rows(peer, this)
{
    setHorizontalHeader(new Header(*this));
    setModel(&_rows);
    setColumnHidden(0, true);
    setItemDelegate(new Cells(peer, *this));
    setFrameShape(NoFrame);
    setShowGrid(false);
    setWordWrap(false);
    setCornerButtonEnabled(false);
    setTabKeyNavigation(false);
    setFocusPolicy(Qt::ClickFocus);
    setEditTriggers(NoEditTriggers);
    setSelectionBehavior(SelectRows);
    setSelectionMode(ExtendedSelection);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setMinimumSectionSize(1);
    setRowHeight(0);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        _selectionChanged = true;
        viewport()->update(); // also the columns that came after the selection was made
    });
}

// Extends the selection to the new column, as Qt selects cells. Keys need a current cell that can be seen.
void PAGridWindow::addColumn(PAGridModel::Column column)
{
    _rows.addColumn(std::move(column));
    setAutoScroll(!isVisible());
    selectionModel()->select(
        selectionModel()->selection(), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    if (currentIndex().column() == 0)
        selectionModel()->setCurrentIndex(
            _rows.index(currentIndex().row(), 1), QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
}

void PAGridWindow::setRowHeight(int height)
{
    _rowHeight = height;
    const int fitted = int(std::ceil(fontMetrics().height() * 1.2)) + 4;
    verticalHeader()->setDefaultSectionSize(height > 0 ? height : fitted);
    verticalScrollBar()->setSingleStep(verticalHeader()->defaultSectionSize());
}

void PAGridWindow::changeEvent(QEvent* event)
{
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        setRowHeight(_rowHeight);
}

void PAGridWindow::select(const std::set<int>& rows)
{
    setAutoScroll(!isVisible()); // the peer decides whether to scroll to a row
    if (!rows.empty())
        selectRow(*rows.begin()); // with Shift, the user goes on from there
    QItemSelection selection;
    for (auto row = rows.begin(); row != rows.end();) {
        const int first = *row;
        int last = first;
        while (++row != rows.end() && *row == last + 1)
            ++last;
        selection.select(_rows.index(first, 0), _rows.index(last, _rows.columnCount() - 1));
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
    if (!selection.isEmpty())
        selectionModel()->setCurrentIndex(
            _rows.index(
                *rows.begin(), std::max(currentIndex().column(), std::min(1, _rows.columnCount() - 1))),
            QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
}

std::set<int> PAGridWindow::selectedRows() const
{
    std::set<int> rows;
    for (const QItemSelectionRange& range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows.insert(rows.end(), row);
    }
    return rows;
}

bool PAGridWindow::isRowSelected(int row) const
{
    return selectionModel()->isSelected(_rows.index(row, 0));
}

void PAGridWindow::scrollTo(PKPoint offset)
{
    executeDelayedItemsLayout(); // or the bars still have the range of the rows before
    horizontalScrollBar()->setValue(int(std::lround(offset.x)));
    verticalScrollBar()->setValue(int(std::lround(offset.y)));
}

bool PAGridWindow::isRowInView(int row) const
{
    return visualRect(_rows.index(row, 1)).intersects(viewport()->rect());
}

// Begins with the first row when the grid first has a height, as long as the selected one is in view. Qt has
// scrolled to that already when the grid was shown, and without a height nothing above it had room.
void PAGridWindow::resizeEvent(QResizeEvent* event)
{
    QTableView::resizeEvent(event);
    if (viewport()->height() == 0 || std::exchange(_hasHadHeight, true))
        return;
    verticalScrollBar()->setValue(0);
    showRow(currentIndex().row());
}

void PAGridWindow::showRow(int row)
{
    const int left = horizontalScrollBar()->value();
    QTableView::scrollTo(_rows.index(row, 1)); // a hidden column's cell is not scrolled to
    horizontalScrollBar()->setValue(left);
}

QColor PAGridWindow::rowBackground(int row) const
{
    QColor color = row % 2 ? colors.alternateBackground : colors.background;
    for (const auto& [first, last] : highlights) {
        if (row >= first && row <= last)
            color = highlighted(color);
    }
    return color;
}

void PAGridWindow::paintEvent(QPaintEvent* event)
{
    {
        // Rows reach to the edge, also where no column is.
        QPainter painter(viewport());
        const int left = horizontalHeader()->length() - horizontalHeader()->offset();
        for (int row = rowAt(0); row >= 0 && row < _rows.rowCount(); ++row) {
            const int top = rowViewportPosition(row);
            if (top >= viewport()->height())
                break;
            painter.fillRect(left, top, viewport()->width() - left, rowHeight(row),
                isRowSelected(row) ? colors.selectedBackground : rowBackground(row));
        }
    }
    QTableView::paintEvent(event);
    if (_rows.rowCount() > 0 || emptyText.isEmpty())
        return;
    QPainter painter(viewport());
    painter.setPen(colors.text);
    painter.drawText(viewport()->rect().adjusted(cellMargin, cellMargin, -cellMargin, 0),
        Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, emptyText);
}

// Reports one change of the selection, however many steps the user's action takes.
template <class Handler> void PAGridWindow::reportSelection(Handler handle)
{
    _selectionChanged = false;
    handle();
    if (_selectionChanged && _peer)
        _peer->sendSelectionChanged();
}

// Beside the rows the mouse does nothing: the selection stays, also when a press on a row slips off them.
// Where one row is selected, only a press selects another: until the release the mouse may slip, or the rows
// move, as after a new filter.
QItemSelectionModel::SelectionFlags PAGridWindow::selectionCommand(
    const QModelIndex& index, const QEvent* event) const
{
    const bool isReleaseElsewhere = selectionMode() == SingleSelection && event
        && event->type() == QEvent::MouseButtonRelease && !isRowSelected(index.row());
    return index.isValid() && !isReleaseElsewhere ? QTableView::selectionCommand(index, event)
                                                  : QItemSelectionModel::NoUpdate;
}

void PAGridWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton && event->button() != Qt::RightButton)
        return;
    _isPressedBefore = true;
    _pressed = indexAt(event->position().toPoint());
    if (!_peer)
        return;
    _peer->setClickedCell(_pressed.row(), _pressed.column());
    if (_pressed.isValid())
        reportSelection([&] { QTableView::mousePressEvent(event); });
}

void PAGridWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (_pressed.isValid() && selectionMode() != SingleSelection)
        reportSelection([&] { QTableView::mouseMoveEvent(event); });
}

void PAGridWindow::mouseReleaseEvent(QMouseEvent* event)
{
    const bool isClick
        = _pressed.isValid() && _pressed == QPersistentModelIndex(indexAt(event->position().toPoint()));
    if (_pressed.isValid())
        reportSelection([&] { QTableView::mouseReleaseEvent(event); });
    _pressed = QModelIndex();
    if (isClick && _peer)
        _peer->grid().raise(event->button() == Qt::RightButton ? "secondaryclicked" : "clicked", "0");
}

void PAGridWindow::leaveEvent(QEvent* event)
{
    QTableView::leaveEvent(event);
    _isPressedBefore = false;
}

void PAGridWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return mousePressEvent(event);
    // Makes up for a first press that only closed a menu.
    if (!_isPressedBefore) {
        mousePressEvent(event);
        _pressed = QModelIndex(); // the release belongs to the double click
    }
    // A double click is for the row that its first press has hit, also when the rows have moved since or are
    // fewer: a filtered list drops the row that was selected before.
    if (!_peer || _peer->clickedRow() < 0)
        return;
    const QModelIndex index = indexAt(event->position().toPoint());
    const int modifiers = (event->modifiers() & Qt::ShiftModifier ? Modifier::shift : 0)
        | (event->modifiers() & Qt::ControlModifier ? Modifier::control : 0);
    if (modifiers || !startEdit(index))
        _peer->grid().raise("doubleclicked", std::to_string(modifiers));
}

// Whether the step is that of a finger on a touchpad. A wheel tells whole notches or eighths of them. By
// chance a finger's step is as long, so such a step is a finger's, too, until a hand has had time to go to
// the wheel. Pixels tell nothing, as on X11 a wheel has some: only a finger's way has a beginning and an end,
// on Wayland.
bool PAGridWindow::isFingerStep(const QWheelEvent& event)
{
    constexpr uint64_t wayToTheWheel = 1000;
    constexpr int wheelStep = PALineScroller::notch / 8;
    const QPoint turned = event.angleDelta();
    if (event.phase() != Qt::NoScrollPhase || turned.x() % wheelStep || turned.y() % wheelStep)
        _lastFingerStep = event.timestamp();
    return _lastFingerStep && event.timestamp() - *_lastFingerStep < wayToTheWheel;
}

// A notch of the wheel moves the list by three rows, which may be many lines high. A finger moves it as it
// moves a page, or it would fling the list.
void PAGridWindow::wheelEvent(QWheelEvent* event)
{
    if (!isFingerStep(*event))
        return QTableView::wheelEvent(event);
    const QPoint turned = event->angleDelta();
    const bool isSideways = std::abs(turned.x()) > std::abs(turned.y());
    // At its end a list leaves the rest to the page that it lies on.
    event->setAccepted(_scroller.scroll(
        isSideways ? *horizontalScrollBar() : *verticalScrollBar(), isSideways ? turned.x() : turned.y()));
}

// Whole rows are selected: Home and End lead to the first and the last.
QModelIndex PAGridWindow::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveHome && action != MoveEnd)
        return QTableView::moveCursor(action, modifiers);
    return _rows.index(action == MoveHome ? 0 : _rows.rowCount() - 1, std::max(currentIndex().column(), 1));
}

// Copies the cell where the user is or, with more rows selected, all their cells: a line each, with tabs
// between them. Where they have no text, what was copied before stays.
bool PAGridWindow::copy() const
{
    const auto textOf = [&](const QModelIndex& cell) {
        const bool hasText = cell.isValid() && _rows.columns()[cell.column()].kind != ColumnKind::Custom;
        return hasText ? cell.data().toString().toStdString() : std::string();
    };
    const std::set<int> rows = selectedRows();
    std::string text;
    if (rows.size() > 1) {
        for (const int row : rows) {
            for (int column = 1; column < _rows.columnCount(); ++column)
                text.append(column > 1 ? "\t" : "").append(textOf(_rows.index(row, column)));
            text += '\n';
        }
    } else {
        text = textOf(currentIndex());
    }
    if (text.find_first_not_of("\t\n") == text.npos)
        return false;
    PKApp::current()->copyTextToClipboard(withPlainNumbers(text));
    return true;
}

void PAGridWindow::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F2)
        startEdit(currentIndex());
    else if (event->matches(QKeySequence::Copy))
        event->setAccepted(copy());
    else
        reportSelection([&] { QTableView::keyPressEvent(event); });
}

bool PAGridWindow::startEdit(const QModelIndex& index)
{
    if (!_peer || index.column() < 1)
        return false;
    const PAGridModel::Column& column = _rows.columns()[index.column()];
    if (column.kind == ColumnKind::Custom || !_peer->grid().isColumnEditable(index.row(), column.key))
        return false;
    _editedTag = _peer->grid().cellValue(index.row(), tagColumn);
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::NoUpdate); // where an editor is looked for
    edit(index);
    return true;
}

// Finds what is edited: the list may have been filled anew while the user typed, with another thing in that
// row.
int PAGridWindow::editedRow(int row) const
{
    const auto isEdited = [&](int row) { return _peer->grid().cellValue(row, tagColumn) == _editedTag; };
    const PKGridDataSource* const source = _peer->grid().dataSource();
    const int count = source ? source->rowCount() : 0;
    if (row < count && isEdited(row))
        return row;
    const auto rows = std::views::iota(0, count);
    const auto found = std::ranges::find_if(rows, isEdited);
    return found != rows.end() ? *found : -1;
}

void PAGridWindow::finishEdit()
{
    if (QWidget* const editor = indexWidget(currentIndex())) {
        commitData(editor);
        if (indexWidget(currentIndex()) == editor) // a handler may have filled the list anew
            closeEditor(editor, QAbstractItemDelegate::NoHint);
    }
}

// Ignores the hint: the next cell may not be editable.
void PAGridWindow::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint)
{
    // Return ends the edit by a posted call, which a click can overtake.
    QCoreApplication::removePostedEvents(itemDelegate(), QEvent::MetaCall);
    if (!editor || editor->isHidden() || !_peer)
        return; // the handler of the edit has selected another row, and so ended it
    // What was edited may have got another row meanwhile, and the selection follows it there.
    const int place = currentIndex().row();
    const int row = indexWidget(currentIndex()) == editor ? editedRow(place) : place;
    QTableView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    if (row >= 0 && row != place && _peer)
        _peer->selectRow(row);
}
