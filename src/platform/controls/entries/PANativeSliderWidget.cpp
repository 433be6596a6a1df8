/*
 * Shows a horizontal Qt slider for a numeric range. Numbers from the widget layer are rounded to
 * whole ones on the way in, and setRange and setValue hold the signals back, so that they raise no
 * "changed".
 */
#include "platform/controls/entries/PANativeSliderWidget.h"

#include "core/text/numbers.h"
#include "widgets/PKWidgetBase.h"

#include <QPainter>
#include <QSignalBlocker>

#include <algorithm>

namespace {
class Slider : public QSlider {
public:
    using QSlider::QSlider;

protected:
    // With the focus it has a frame, as pull-downs have.
    void paintEvent(QPaintEvent* event) override
    {
        // The slider is painted first, so that the frame lies on top.
        QSlider::paintEvent(event);
        if (!hasFocus())
            return;
        QPainter painter(this);
        painter.setPen(palette().color(QPalette::Text));
        // The outline extends one pixel beyond the given size, so a widget of 100 by 20 needs a
        // rectangle of 99 by 19 to show its right and bottom edges.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
};
} // namespace

QSlider* PANativeSliderWidget::makeWindow(QWidget& parent)
{
    auto* const window = new Slider(Qt::Horizontal, &parent);
    window->setRange(0, 100);
    leaveScrollingToPage(*window);
    QObject::connect(window, &QSlider::valueChanged, context(), [this] { owner()->raise("changed"); });
    return window;
}

// The page step is 20 for a range from 0 to 100. For 0 to 2 it would round to 0, hence the minimum
// of 1.
void PANativeSliderWidget::setRange(double minimum, double maximum)
{
    if (!control())
        return;
    // A narrower range can move the value: 80 becomes 50 when the maximum drops to 50.
    const QSignalBlocker notByUser(control());
    control()->setRange(roundToInt(minimum), roundToInt(maximum));
    // A click beside the thumb moves it by a fifth of the range.
    control()->setPageStep(std::max(1, roundToInt((maximum - minimum) / 5)));
}

void PANativeSliderWidget::setValue(double value)
{
    if (!control())
        return;
    // Qt keeps the value within the current range, so the range has to be set first.
    const QSignalBlocker notByUser(control());
    control()->setValue(roundToInt(value));
}
