#include "platform/controls/entries/PANativeSliderWidget.h"

#include "core/text/numbers.h"
#include "widgets/PKWidgetBase.h"

#include <QSignalBlocker>

#include <algorithm>

QSlider* PANativeSliderWidget::makeWindow(QWidget& parent)
{
    auto* const window = new QSlider(Qt::Horizontal, &parent);
    window->setRange(0, 100);
    leaveWheelToPage(*window);
    QObject::connect(window, &QSlider::valueChanged, context(), [this] { owner()->raise("changed"); });
    return window;
}

void PANativeSliderWidget::setRange(double minimum, double maximum)
{
    if (!control())
        return;
    const QSignalBlocker notByUser(control());
    control()->setRange(roundToInt(minimum), roundToInt(maximum));
    // A click beside the thumb moves it by a fifth of the range.
    control()->setPageStep(std::max(1, roundToInt((maximum - minimum) / 5)));
}

void PANativeSliderWidget::setValue(double value)
{
    if (!control())
        return;
    const QSignalBlocker notByUser(control());
    control()->setValue(roundToInt(value));
}
