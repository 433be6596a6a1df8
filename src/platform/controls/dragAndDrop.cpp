#include "core/text/numbers.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/drawing/PAImage.h"
#include "widgets/PKWidgetBase.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>

namespace {

// A property of the dragged data: whether a drop copies it. Only set where the desktop has a say in that.
constexpr const char* copiesByDesktop = "copiesByDesktop";

bool isCopied(const QDropEvent& event)
{
    const QVariant choice = event.mimeData()->property(copiesByDesktop);
    return choice.isValid() ? choice.toBool() : event.modifiers().testFlag(Qt::ControlModifier);
}

} // namespace

void PANativeCustomWidget::registerDragFormat(std::string_view format)
{
    if (auto* window = dynamic_cast<PACustomWindow*>(canvas()))
        window->acceptDragFormat(format);
}

bool PANativeCustomWidget::beginDrag(
    std::string_view data, std::string_view format, const PKImage& image, PKPoint offset)
{
    auto* const window = dynamic_cast<PACustomWindow*>(canvas());
    return window && window->beginDrag(data, format, image, offset);
}

void PACustomWindow::acceptDragFormat(std::string_view format)
{
    _dragFormats.emplace_back(format);
    setAcceptDrops(true);
}

void PACustomWindow::letDesktopChoose(QDrag& drag)
{
    const bool startsWithCtrl = QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier);
    drag.mimeData()->setProperty(copiesByDesktop, startsWithCtrl);
    QObject::connect(&drag, &QDrag::actionChanged, [&drag, choseCopy = false](Qt::DropAction choice) mutable {
        choseCopy = choseCopy || choice == Qt::CopyAction;
        if (choseCopy && (choice == Qt::CopyAction || choice == Qt::MoveAction))
            drag.mimeData()->setProperty(copiesByDesktop, choice == Qt::CopyAction);
    });
}

// A finger begins none: on Wayland the desktop then takes the touch away, so Qt forgets the drag, refuses its
// drop too late, and loses the connection and with it the program.
bool PACustomWindow::beginDrag(
    std::string_view data, std::string_view format, const PKImage& image, PKPoint offset)
{
    if (_pressedByFinger || (_draggedTo - _pressedAt).manhattanLength() <= QApplication::startDragDistance())
        return false;
    auto contents = std::make_unique<QMimeData>();
    contents->setData(QString::fromUtf8(format), QByteArray(data.data(), qsizetype(data.size())));
    // The toolkit deletes the drag. It belongs to the top window, as this one may go meanwhile.
    auto* const drag = new QDrag(window());
    drag->setMimeData(contents.release());
    const QSize size(roundToInt(image.width()), roundToInt(image.height()));
    drag->setPixmap(QPixmap::fromImage(static_cast<const PAImage&>(image).pixels(size)));
    drag->setHotSpot(_pressedAt - QPoint(roundToInt(offset.x), roundToInt(offset.y)));
    if (QGuiApplication::platformName().startsWith("wayland"))
        letDesktopChoose(*drag);
    drag->exec(Qt::MoveAction | Qt::CopyAction, Qt::MoveAction);
    return true;
}

std::optional<PKDragData> PACustomWindow::dragDataOf(const QDropEvent& event) const
{
    for (const std::string& format : _dragFormats) {
        const QString type = QString::fromStdString(format);
        if (owner() && event.mimeData()->hasFormat(type) && !owner()->dragOperations(format).empty())
            return PKDragData { format,
                std::string(isCopied(event) ? DragOperation::copy : DragOperation::move),
                event.mimeData()->data(type).toStdString() };
    }
    return std::nullopt;
}

// What is refused here goes on to the windows around: files are the main window's.
void PACustomWindow::dragEnterEvent(QDragEnterEvent* event)
{
    event->setAccepted(dragDataOf(*event).has_value());
}

void PACustomWindow::dragMoveEvent(QDragMoveEvent* event)
{
    const auto drag = dragDataOf(*event);
    const std::string operation = drag ? owner()->dragOver(pointOf(event->position()), *drag) : std::string();
    event->setDropAction(operation == DragOperation::copy ? Qt::CopyAction : Qt::MoveAction);
    event->setAccepted(!operation.empty());
    if (drag && event->mimeData()->property(copiesByDesktop).isValid()) {
        // Also where a move is refused: the desktop chooses only over a window that accepts the drag.
        event->accept();
        // What the desktop chooses when no key is pressed. Qt reports a proposal to the drag like a choice,
        // so this is another kind of move, which the drag passes over.
        event->setDropAction(Qt::TargetMoveAction);
    }
}

void PACustomWindow::dragLeaveEvent(QDragLeaveEvent*)
{
    if (owner())
        owner()->dragExit();
}

void PACustomWindow::dropEvent(QDropEvent* event)
{
    const auto drag = dragDataOf(*event);
    event->setAccepted(drag && owner()->drop(pointOf(event->position()), *drag));
}
