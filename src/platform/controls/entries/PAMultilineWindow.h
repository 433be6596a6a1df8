#pragma once

#include <QAbstractScrollArea>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTextCursor>

// What the mouse does in every text of several lines, whether it is written or only read. Window is the
// toolkit's class for such texts.
template <class Window> class PAMultilineWindow : public Window {
public:
    using Window::Window;

protected:
    // Lets a press on marked text begin a new mark, as in entries of one line. The toolkit would drag the
    // text away and, once the mouse is beside the window, begin one drag after the other.
    void mousePressEvent(QMouseEvent* event) override
    {
        const bool extendsMark = event->modifiers() == Qt::ShiftModifier;
        // Without a mark the caret stays until the toolkit has ended what an input method is composing there.
        if (event->button() == Qt::LeftButton && !extendsMark && this->textCursor().hasSelection()) {
            const int across = this->horizontalScrollBar()->value();
            const int down = this->verticalScrollBar()->value();
            this->setTextCursor(this->cursorForPosition(event->position().toPoint()));
            // What was pressed stays under the mouse: a half hidden line, or the room beside a short one.
            this->horizontalScrollBar()->setValue(across);
            this->verticalScrollBar()->setValue(down);
        }
        Window::mousePressEvent(event);
    }
    // Scrolls, also with Ctrl: the toolkit would enlarge the letters of a text that is only read, but not its
    // columns.
    void wheelEvent(QWheelEvent* event) override
    {
        QAbstractScrollArea::wheelEvent(event);
        this->updateMicroFocus();
    }
};
