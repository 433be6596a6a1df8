#include "platform/controls/PANativeDateTimeWidget.h"

#include "platform/formats.h"
#include "platform/PAFont.h"
#include "widgets/PKDateTimeWidget.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QSignalBlocker>

#include <utility>

PADateTimeWindow::PADateTimeWindow(QWidget* parent)
    : QDateTimeEdit(parent)
{
    // Local time lacks the hour in which summer begins, and a workout recorded elsewhere may lie in it.
    setTimeSpec(Qt::UTC);
    setLocale(userFormats().locale);
    setDisplayFormat(userFormats().shortDate);
    setDateRange({ 1901, 1, 1 }, { 2099, 12, 31 }); // the calendar of PKDate
    setFrame(false);
    lineEdit()->installEventFilter(this);
}

// A part that was clicked is typed over. Between its digits there would be room for no other.
bool PADateTimeWindow::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
        setSelectedSection(currentSection());
    return QDateTimeEdit::eventFilter(object, event);
}

// Qt goes on to the next part when no other digit fits. The separator that is typed all the same would skip
// that one.
void PADateTimeWindow::keyPressEvent(QKeyEvent* event)
{
    const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
    const bool startsPart = lineEdit()->hasSelectedText();
    const bool mayBeThirty = std::exchange(_mayBeThirty, false);
    if (startsPart && typed.isPrint() && !typed.isLetterOrNumber())
        return;
    if (typed.isDigit()) {
        if (lineEdit()->selectedText() == text())
            setSelectedSection(sectionAt(0));
        if (date() != _typedDate)
            _typedDay = 0;
        if (mayBeThirty && typed.digitValue() <= 1) {
            _typedDay = 30 + typed.digitValue();
            return setDay(date().daysInMonth());
        }
        if (currentSection() == DaySection)
            _typedDay = (startsPart ? 0 : _typedDay * 10) + typed.digitValue();
    }
    const bool isDay = currentSection() == DaySection;
    const QScopedValueRollback isKey(_isInKey, true);
    QDateTimeEdit::keyPressEvent(event);
    if (typed.isDigit()) {
        _typedDate = date();
        _mayBeThirty = isDay && currentSection() != DaySection && _typedDay == 3; // in February
    }
    if (lineEdit()->hasSelectedText() || sectionText(currentSection()).size() == 4)
        restoreDay();
}

void PADateTimeWindow::setDay(int day)
{
    setDate({ date().year(), date().month(), day });
    _typedDate = date();
}

// The 31st may be typed before its month, and the 29th of February before its year.
void PADateTimeWindow::restoreDay()
{
    if (_typedDate == date() && _typedDay > date().day() && _typedDay <= date().daysInMonth())
        setDay(_typedDay);
}

void PADateTimeWindow::focusOutEvent(QFocusEvent* event)
{
    restoreDay();
    QDateTimeEdit::focusOutEvent(event);
}

// Arrows and separators go from part to part, the tabulator to the next field.
bool PADateTimeWindow::focusNextPrevChild(bool next)
{
    return _isInKey ? QDateTimeEdit::focusNextPrevChild(next) : QWidget::focusNextPrevChild(next);
}

PADateTimeWindow* PANativeDateTimeWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PADateTimeWindow(&parent);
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
    const PAPeerPointer alive(*this);
    if (control())
        control()->restoreDay();
    if (alive && std::exchange(_isEdited, false))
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
