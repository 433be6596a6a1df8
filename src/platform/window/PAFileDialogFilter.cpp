/*
 * Watches the whole application for file dialogs being shown and switches off drag and drop in
 * their item views.
 */
#include "platform/window/PAFileDialogFilter.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QEvent>
#include <QFileDialog>

PAFileDialogFilter::PAFileDialogFilter()
{
    qApp->installEventFilter(this);
}

// A dialog that the desktop lends has no such lists.
bool PAFileDialogFilter::eventFilter(QObject* receiver, QEvent* event)
{
    const auto* const dialog = event->type() == QEvent::Show ? qobject_cast<QFileDialog*>(receiver) : nullptr;
    if (dialog) {
        // Searches at every depth, as the views need not be direct children.
        for (QAbstractItemView* const list : dialog->findChildren<QAbstractItemView*>())
            list->setDragDropMode(QAbstractItemView::NoDragDrop);
    }
    return false;
}
