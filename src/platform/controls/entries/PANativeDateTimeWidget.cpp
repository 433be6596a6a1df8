#include "platform/controls/entries/PANativeDateTimeWidget.h"

#include "platform/app/formats.h"
#include "platform/drawing/PAFont.h"
#include "widgets/entries/PKDateTimeWidget.h"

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
    if (event->type() == QEvent::MouseButtonRelease) {
        _digits.clear();
        if (!lineEdit()->hasSelectedText())
            setSelectedSection(currentSection());
    }
    return QDateTimeEdit::eventFilter(object, event);
}

void PADateTimeWindow::keyPressEvent(QKeyEvent* event)
{
    const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
    if (typed.isDigit())
        return typeDigit(*event, typed.digitValue());
    const bool isSeparator = typed.isPrint() && !typed.isLetterOrNumber();
    if (isSeparator || typed == '\r')
        completeYear();
    if (!typed.isNull())
        _digits.clear();
    // Qt goes on to the next part when no other digit fits. The separator that is typed all the same would
    // skip that one.
    if (isSeparator && lineEdit()->hasSelectedText())
        return;
    passKey(*event);
    if (isSeparator)
        restoreDay();
}

void PADateTimeWindow::typeDigit(QKeyEvent& event, int digit)
{
    if (lineEdit()->selectedText() == text())
        setSelectedSection(sectionAt(0));
    if (date() != _typedDate) {
        _typedDay = 0;
        _digits.clear();
    }
    // In February Qt takes a 3 for all of the day.
    if (_part == DaySection && currentSection() != DaySection && _digits == "3" && digit <= 1) {
        _digits.clear();
        _typedDay = 30 + digit;
        return setDay(date().daysInMonth());
    }
    if (std::exchange(_part, currentSection()) != currentSection())
        _digits.clear();
    _digits += QString::number(digit);
    if (_part == DaySection)
        _typedDay = _digits.toInt();
    passKey(event);
    _typedDate = date();
    if (lineEdit()->hasSelectedText() || _digits.size() == 4) // the part is complete
        restoreDay();
}

void PADateTimeWindow::passKey(QKeyEvent& event)
{
    const QScopedValueRollback isKey(_isInKey, true);
    QDateTimeEdit::keyPressEvent(&event);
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

// Qt would go back to the year before.
void PADateTimeWindow::completeYear()
{
    if (_part == YearSection && _digits.size() == 2 && _typedDate == date()) {
        setDate(date().addYears(int(fullYear(_digits)) - date().year()));
        _typedDate = date();
    }
    _digits.clear();
}

void PADateTimeWindow::finishTyping()
{
    completeYear();
    restoreDay();
}

void PADateTimeWindow::focusOutEvent(QFocusEvent* event)
{
    finishTyping();
    QDateTimeEdit::focusOutEvent(event);
}

void PADateTimeWindow::resizeEvent(QResizeEvent* event)
{
    QDateTimeEdit::resizeEvent(event);
    fitText();
}

// Without its end a time may be one in the morning or in the evening.
void PADateTimeWindow::fitText()
{
    constexpr int smallestSize = 8;
    constexpr int fieldMargins = 5; // Qt's own, with the caret
    const QMargins margins = lineEdit()->textMargins();
    const int room = lineEdit()->width() - margins.left() - margins.right() - fieldMargins;
    const QString widest = locale().toString(QDateTime({ 2028, 12, 28 }, { 22, 58, 58 }), displayFormat());
    QFont fitting = font();
    int size = QFontInfo(fitting).pixelSize();
    while (size > smallestSize && QFontMetrics(fitting).horizontalAdvance(widest) > room)
        fitting.setPixelSize(--size);
    lineEdit()->setFont(fitting);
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
    // The first digits of a year are no other date yet.
    QObject::connect(
        window->findChild<QLineEdit*>(), &QLineEdit::textEdited, context(), [this] { _isEdited = true; });
    QObject::connect(window, &QDateTimeEdit::editingFinished, context(), [this] { commitPending(); });
    return window;
}

void PANativeDateTimeWidget::commitPending()
{
    const PAPeerPointer alive(*this);
    if (control())
        control()->finishTyping();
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
    control()->setDisplayFormat(parts.join(' '));
    control()->fitText();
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
    _isEdited = false;
    owner()->raise("changed");
}

void PANativeDateTimeWidget::setFont(const PKFont* font)
{
    if (!control())
        return;
    control()->setFont(qtFont(font));
    control()->fitText();
}

void PANativeDateTimeWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeDateTimeWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}
