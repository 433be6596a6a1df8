#include "platform/controls/PANativeDateTimeWidget.h"

#include "platform/formats.h"
#include "platform/PAFont.h"
#include "widgets/PKDateTimeWidget.h"

#include <QLineEdit>
#include <QSignalBlocker>

#include <utility>

void prepareDateField(QDateTimeEdit& field)
{
    // Local time lacks the hour in which summer begins, and a workout recorded elsewhere may lie in it.
    field.setTimeSpec(Qt::UTC);
    field.setLocale(userFormats().locale);
    field.setDisplayFormat(userFormats().shortDate);
    field.setDateRange({ 1901, 1, 1 }, { 2099, 12, 31 }); // the calendar of PKDate
    field.setFrame(false);
}

QDateTimeEdit* PANativeDateTimeWidget::makeWindow(QWidget& parent)
{
    auto* const window = new QDateTimeEdit(&parent);
    prepareDateField(*window);
    window->findChild<QLineEdit*>()->setTextMargins(2, 0, 2, 0); // in line with text fields
    window->setBackgroundRole(QPalette::Base); // also behind the arrows
    window->setAutoFillBackground(true);
    window->setFocusPolicy(Qt::StrongFocus);
    leaveWheelToPage(*window);
    QObject::connect(window, &QDateTimeEdit::dateTimeChanged, context(), [this] {
        _isEdited = true;
        owner()->raise("changed");
    });
    QObject::connect(window, &QDateTimeEdit::editingFinished, context(), [this] { commitPending(); });
    return window;
}

void PANativeDateTimeWidget::commitPending()
{
    if (std::exchange(_isEdited, false))
        owner()->raise("completed");
}

void PANativeDateTimeWidget::setMode(int mode)
{
    if (!control())
        return;
    const UserFormats& formats = userFormats();
    QStringList parts;
    if (mode & PKDateTimeWidget::date)
        parts.append(formats.shortDate);
    if (mode & PKDateTimeWidget::time)
        parts.append(formats.longTime);
    const QSignalBlocker silence(control());
    control()->setDisplayFormat(parts.join("  "));
}

PKDateTime PANativeDateTimeWidget::dateTime() const
{
    if (!control())
        return {};
    const QDate date = control()->date();
    const QTime time = control()->time();
    return { uint32_t(date.year()), uint32_t(date.month()), uint32_t(date.day()), uint32_t(time.hour()),
        uint32_t(time.minute()), uint32_t(time.second()), uint32_t(time.msec()) };
}

void PANativeDateTimeWidget::setDateTime(const PKDateTime& moment)
{
    if (!control())
        return;
    {
        const QSignalBlocker silence(control());
        const QDate date(int(moment.date.year()), int(moment.date.month()), int(moment.date.day()));
        control()->setDateTime(
            { date, QTime::fromMSecsSinceStartOfDay(int(moment.time.millisecondsOfDay())), Qt::UTC });
    }
    owner()->raise("changed");
}

void PANativeDateTimeWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeDateTimeWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeDateTimeWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}
