#pragma once

#include "platform/controls/PALineScroller.h"
#include "platform/controls/PANativePeer.h"

#include <QAbstractTableModel>
#include <QTableView>

#include <optional>

class PANativeGridWidget;
class PKVirtualGridWidget;

struct PAGridColors {
    QColor headerText = Qt::black;
    QColor headerBackground = Qt::white;
    QColor headerLine = Qt::black;
    QColor selectedText = Qt::white;
    QColor selectedBackground = Qt::black;
    QColor text = Qt::black;
    QColor background = Qt::white;
    QColor alternateBackground = Qt::white;
};

// The rows of a grid, by number. The first column is never seen: it has an empty key, and carries the
// selection while the others are replaced.
class PAGridModel : public QAbstractTableModel {
public:
    struct Column {
        std::string key;
        ColumnKind kind = ColumnKind::Text;
        QString title;
    };

    explicit PAGridModel(PANativeGridWidget&, QObject* parent);
    const std::vector<Column>& columns() const { return _columns; }
    int columnNamed(std::string_view key) const; // -1 when there is none
    // Whether the owner draws the only column, which is then as wide as the list.
    bool isDrawnList() const { return _columns.size() == 2 && _columns[1].kind == ColumnKind::Custom; }
    void setRowCount(int);
    void addColumn(Column);
    void removeAllColumns();

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : _rowCount; }
    int columnCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : int(_columns.size());
    }
    QVariant data(const QModelIndex&, int role) const override;
    QVariant headerData(int section, Qt::Orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex&) const override;

private:
    PAPeerPointer<PANativeGridWidget> _peer;
    std::vector<Column> _columns { {} };
    int _rowCount = 0;
};

class PAGridWindow : public QTableView {
public:
    PAGridWindow(PANativeGridWidget&, QWidget* parent);
    PAGridModel& rows() { return _rows; }
    const PAGridModel& rows() const { return _rows; }

    void addColumn(PAGridModel::Column);
    void setRowHeight(int); // 0: what the font needs
    void select(const std::set<int>& rows);
    std::set<int> selectedRows() const;
    bool isRowSelected(int row) const;
    void scrollTo(PKPoint);
    bool isRowInView(int) const;
    void showRow(int);
    bool startEdit(const QModelIndex&); // false where the cell cannot be edited
    bool isEditing() const { return indexWidget(currentIndex()) != nullptr; }
    void finishEdit();
    int editedRow(int row) const; // where the thing edited there is now, or -1
    QColor rowBackground(int row) const;

    PAGridColors colors;
    QString emptyText;
    std::vector<std::pair<int, int>> highlights; // first and last row

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void wheelEvent(QWheelEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void changeEvent(QEvent*) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex&, const QEvent*) const override;
    QModelIndex moveCursor(CursorAction, Qt::KeyboardModifiers) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint) override;

private:
    template <class Handler> void reportSelection(Handler);
    bool isFingerStep(const QWheelEvent&);
    bool copy() const;

    PAPeerPointer<PANativeGridWidget> _peer;
    PAGridModel _rows;
    int _rowHeight = 0;
    bool _hasHadHeight = false;
    PALineScroller _scroller;
    std::optional<uint64_t> _lastFingerStep; // in milliseconds
    bool _selectionChanged = false;
    QPersistentModelIndex _pressed;
    bool _isPressedBefore = false; // since the mouse came
    std::string _editedTag;
};
