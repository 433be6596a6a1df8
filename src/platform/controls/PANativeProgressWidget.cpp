/*
 * Paints a flat bar whose filled share follows from QProgressBar's own value and range. The peer
 * rounds what it is given to whole numbers and keeps the range at least one wide, as the painting
 * divides by it.
 */
#include "platform/controls/PANativeProgressWidget.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

void PAProgressWindow::paintEvent(QPaintEvent*)
{
    const double done = double(value() - minimum()) / (maximum() - minimum());
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    painter.fillRect(0, 0, int(std::lround(width() * done)), height(), palette().windowText());
}

PAProgressWindow* PANativeProgressWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAProgressWindow(&parent);
    // A new QProgressBar stands at -1, one below its minimum, which would give a negative share.
    window->setValue(0);
    return window;
}

void PANativeProgressWidget::setValue(double value)
{
    if (control())
        control()->setValue(std::clamp(int(std::lround(value)), control()->minimum(), control()->maximum()));
}

void PANativeProgressWidget::setRange(double minimum, double maximum)
{
    if (!control())
        return;
    // With an empty range Qt's bar runs to and fro for ever.
    const int first = int(std::lround(minimum));
    control()->setRange(first, std::max(int(std::lround(maximum)), first + 1));
    // With a value of 80, a new range of 0 to 50 makes QProgressBar reset itself to -1; this
    // brings it to 0.
    control()->setValue(std::max(control()->value(), first));
}
