#include "platform/controls/entries/PAListWindow.h"

#include "platform/controls/PANativePeer.h"
#include "platform/drawing/PADrawingContext.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScreen>
#include <QStyleOptionComboBox>

#include <algorithm>
#include <utility>

PAListWindow::PAListWindow(QWidget* parent)
    : QComboBox(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    leaveScrollingToPage(*this);
    view()->installEventFilter(this);
    // Qt leaves an open list as high as it was, which hides what comes in, such as a tag typed a moment ago.
    _fitting.setSingleShot(true);
    connect(model(), &QAbstractItemModel::rowsInserted, this, [this] {
        if (view()->isVisible())
            _fitting.start();
    });
    connect(&_fitting, &QTimer::timeout, this, [this] {
        if (view()->isVisible())
            showPopup();
    });
}

void PAListWindow::focusInEvent(QFocusEvent* event)
{
    if (event->reason() != Qt::PopupFocusReason) // after a look at the list the next click still selects
        selectAtNextClick(event->reason() == Qt::MouseFocusReason);
    QComboBox::focusInEvent(event);
}

bool PAListWindow::eventFilter(QObject* watched, QEvent* event)
{
    // A user who drags has selected a part of the text.
    if (watched == lineEdit() && event->type() == QEvent::MouseButtonRelease
        && static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton
        && std::exchange(_selectsAtNextClick, false) && !lineEdit()->hasSelectedText()) {
        lineEdit()->selectAll();
        return true;
    }
    // Keeps Escape from the dialog, which would end: Qt closes the list while it asks who wants the key.
    if (event->type() == QEvent::ShortcutOverride
        && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        event->accept();
        return true;
    }
    return QComboBox::eventFilter(watched, event);
}

void PAListWindow::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
        findPlaceOfText();
    QComboBox::keyPressEvent(event);
}

// Lets the list go on from the text that is shown: Qt forgets its place when the text is set or the list
// filled anew. Of items with the same text, the one that the user has reached stays.
void PAListWindow::findPlaceOfText()
{
    const QString text = currentText();
    const int place = findText(text, Qt::MatchFixedString);
    if (!isEditable() || place == currentIndex() || itemText(currentIndex()) == text)
        return;
    setCurrentIndex(place);
    setEditText(text); // as it was typed
}

void PAListWindow::showPopup()
{
    findPlaceOfText();
    // Qt makes the list of an editable box only as wide as the box, however long its texts are.
    if (isEditable()) {
        view()->setFrameStyle(QFrame::Box | QFrame::Plain); // a filter's list is coloured like the rows below
        view()->setLineWidth(1);
        const int needed = view()->sizeHintForColumn(0)
            + style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, view());
        const int room = screen()->availableGeometry().right() - mapToGlobal(QPoint()).x();
        view()->setMinimumWidth(std::clamp(needed, 0, std::max(room, 0)));
    }
    QComboBox::showPopup();
}

void PAListWindow::paintEvent(QPaintEvent*)
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const auto place = [&](QStyle::SubControl part) {
        return style()->subControlRect(QStyle::CC_ComboBox, &option, part, this);
    };
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());

    const QColor color = palette().color(QPalette::Text);
    if (std::exchange(_arrowColor, color) != color)
        _arrow.loadNamedImage("PullDown", PKColor(color.redF(), color.greenF(), color.blueF(), 1));
    QRect arrow({}, QSizeF(_arrow.width(), _arrow.height()).toSize());
    arrow.moveCenter(place(QStyle::SC_ComboBoxArrow).center());
    painter.drawImage(arrow, _arrow.pixels(arrow.size() * devicePixelRatioF()));

    if (!isEditable()) {
        painter.setPen(color);
        drawLineOfText(painter, place(QStyle::SC_ComboBoxEditField).adjusted(2, 0, 0, 0), currentText());
        if (hasFocus())
            painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}
