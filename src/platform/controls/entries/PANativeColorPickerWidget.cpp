/*
 * Draws a framed field of colour and lets a click choose another one in a dialog. The colour lives
 * in the window: setColor stores it and repaints, and openDialog starts from it and writes the
 * choice back before it tells the owner.
 */
#include "platform/controls/entries/PANativeColorPickerWidget.h"

#include "core/app/PKApp.h"
#include "platform/drawing/PADrawingContext.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKWidgetBase.h"

#include <QColorDialog>
#include <QPainter>

void PAColorWindow::paintEvent(QPaintEvent*)
{
    constexpr int line = 4;
    QPainter painter(this);
    // Fills everything with the frame's colour first; the second fill leaves 4 pixels of it on
    // each side, so a window of 30 by 20 shows 22 by 12 of the chosen colour.
    painter.fillRect(rect(),
        qtColor(PKApp::current()->paletteColor(
            isEnabled() ? InterfaceColor::text : InterfaceColor::disabledText)));
    painter.fillRect(rect().adjusted(line, line, -line, -line), qtColor(color));
}

PAColorWindow* PANativeColorPickerWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAColorWindow(&parent);
    window->setFocusPolicy(Qt::ClickFocus);
    window->resize(10, 10);
    QObject::connect(window, &QAbstractButton::clicked, context(), [this] { openDialog(); });
    return window;
}

void PANativeColorPickerWidget::setColor(const PKColor& color)
{
    if (!control())
        return;
    control()->color = color;
    control()->update();
}

void PANativeColorPickerWidget::openDialog()
{
    auto* const dialog = new QColorDialog(control());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // Looks like the program on every desktop. A dialog that was a native one until here forgets its colour.
    dialog->setOption(QColorDialog::DontUseNativeDialog);
    dialog->setCurrentColor(qtColor(color()));
    // Comes only when the user accepts, so cancelling changes nothing. setColor itself raises no
    // event, hence the "changed" here.
    QObject::connect(dialog, &QColorDialog::colorSelected, context(), [this](const QColor& chosen) {
        setColor(PKColor::fromBytes(uint8_t(chosen.red()), uint8_t(chosen.green()), uint8_t(chosen.blue())));
        owner()->raise("changed");
    });
    // Returns at once; the dialog deletes itself when it closes.
    dialog->open();
}
