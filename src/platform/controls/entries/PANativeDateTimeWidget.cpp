#include "platform/controls/entries/PANativeDateTimeWidget.h"

#include "core/app/PKApp.h"
#include "platform/app/formats.h"
#include "platform/drawing/PAFont.h"
#include "widgets/entries/PKDateTimeWidget.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QScopedValueRollback>
#include <QSignalBlocker>

#include <algorithm>
#include <utility>

namespace {
constexpr int firstYear = 1901; // of the calendar of PKDate
constexpr int lastYear = 2099;

struct NumberRange {
    int first;
    int last;
    int digits = 2;
};

NumberRange rangeOf(QDateTimeEdit::Section part)
{
    switch (part) {
    case QDateTimeEdit::YearSection:
        return { firstYear, lastYear, 4 };
    case QDateTimeEdit::MonthSection:
        return { 1, 12 };
    case QDateTimeEdit::DaySection:
        return { 1, 31 };
    case QDateTimeEdit::HourSection:
        return { 0, 23 };
    default:
        return { 0, 59 };
    }
}
} // namespace

PADateTimeWindow::PADateTimeWindow(QWidget* parent)
    : QDateTimeEdit(parent)
{
    // Local time lacks the hour in which summer begins, and a workout recorded elsewhere may lie in it.
    setTimeSpec(Qt::UTC);
    setLocale(userFormats().locale);
    setDisplayFormat(userFormats().shortDate);
    setDateRange({ firstYear, 1, 1 }, { lastYear, 12, 31 });
    setFrame(false);
    lineEdit()->installEventFilter(this);
    setFocusPolicy(Qt::StrongFocus);
    leaveWheelToPage(*this);
}

// A part that was clicked is typed over. Between its digits there would be room for no other.
bool PADateTimeWindow::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress)
        finishTyping();
    else if (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
        setSelectedSection(currentSection());
    return QDateTimeEdit::eventFilter(object, event);
}

void PADateTimeWindow::keyPressEvent(QKeyEvent* event)
{
    const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
    if (typed.isDigit())
        return typeDigit(typed.digitValue());
    if (event->key() == Qt::Key_Backspace)
        return eraseDigit();
    const bool isSeparator = typed.isPrint() && !typed.isLetterOrNumber();
    const bool isDeleting = event->key() == Qt::Key_Delete;
    const bool isLetter = typed.isLetter() && !(event->modifiers() & Qt::ControlModifier);
    if (!_digits.isEmpty()) {
        if (isSeparator || event->key() == Qt::Key_Right) {
            if (endPart(1))
                _ended.hasSeparator = true;
            return;
        }
        if (isDeleting || event->key() == Qt::Key_Left) {
            endPart(0);
            return;
        }
        if (isLetter && !endPart(0))
            return;
    }
    // Where no other digit fits, typing has gone on already: the separator that comes all the same would skip
    // a part.
    if (isSeparator)
        _ended.hasSeparator = true;
    if (isSeparator || isDeleting)
        return;
    _ended = {};
    if (!typed.isNull())
        finishTyping();
    if (event->matches(QKeySequence::Paste) && pasteDate())
        return;
    if (isLetter && typeHalfOfDay(typed))
        return;
    const QScopedValueRollback isKey(_isInKey, true);
    QDateTimeEdit::keyPressEvent(event);
}

// Qt's own would paste into one part, and cut the date into pieces.
void PADateTimeWindow::contextMenuEvent(QContextMenuEvent* event)
{
    finishTyping();
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(QLineEdit::tr("&Copy"), lineEdit(), &QLineEdit::copy)
        ->setEnabled(lineEdit()->hasSelectedText());
    menu->addAction(QLineEdit::tr("&Paste"), this, &PADateTimeWindow::pasteDate);
    menu->addAction(QLineEdit::tr("Select All"), this, &QDateTimeEdit::selectAll);
    menu->popup(event->globalPos());
}

void PADateTimeWindow::stepBy(int steps)
{
    finishTyping();
    QDateTimeEdit::stepBy(steps);
}

// Whichever part is selected, and also from another program, which may write dates in another way.
bool PADateTimeWindow::pasteDate()
{
    const QString text = QGuiApplication::clipboard()->text().trimmed();
    const QDateTime copied = locale().toDateTime(text, displayFormat()); // from another field
    if (copied.isValid() && displayedSections() & HourSection) {
        setDateTime({ copied.date(), copied.time(), Qt::UTC });
        return true;
    }
    const PKDate pasted = PKApp::current()->parseDate(text.toStdString());
    if (pasted.isSet())
        setDate({ int(pasted.year()), int(pasted.month()), int(pasted.day()) });
    return pasted.isSet();
}

// It may reach over several parts, with the caret in the last one.
void PADateTimeWindow::startAtSelection()
{
    if (!lineEdit()->hasSelectedText())
        return;
    const int start = lineEdit()->selectionStart();
    for (int i = 0; i < sectionCount(); ++i) {
        setSelectedSection(sectionAt(i));
        if (lineEdit()->selectionEnd() > start)
            return;
    }
}

// One letter is enough, also for who leaves out the seconds of "7:05 p".
bool PADateTimeWindow::typeHalfOfDay(QChar letter)
{
    const auto isFirstOf = [&](const QString& half) { return half.startsWith(letter, Qt::CaseInsensitive); };
    const QString morning = locale().amText(), evening = locale().pmText();
    setSelectedSection(AmPmSection);
    if (currentSection() != AmPmSection || morning.left(1) == evening.left(1))
        return false;
    if (isFirstOf(morning) || isFirstOf(evening))
        setTime(time().addSecs(((isFirstOf(evening) ? 12 : 0) - time().hour() / 12 * 12) * 3600));
    setSelectedSection(AmPmSection);
    return true;
}

void PADateTimeWindow::typeDigit(int digit)
{
    startAtSelection();
    // Where the half of the day stands before the hour, typing comes by it.
    if (currentSection() == AmPmSection) {
        if (currentSectionIndex() + 1 == sectionCount())
            return;
        setSelectedSection(sectionAt(currentSectionIndex() + 1));
    }
    if (dateTime() != _result) {
        _numbers = { { YearSection, date().year() }, { MonthSection, date().month() },
            { DaySection, date().day() }, { HourSection, time().hour() }, { MinuteSection, time().minute() },
            { SecondSection, time().second() } };
        _before = _numbers;
        _digits.clear();
    }
    if (std::exchange(_part, currentSection()) != currentSection())
        _digits.clear();

    if (_digits.isEmpty())
        _isRefused = false;
    if (_isRefused)
        return;
    _digits += QString::number(digit);
    Q_EMIT lineEdit()->textEdited(text());
    // Not earlier, though no other digit may fit behind a 7: "7:75" is no time, and not 7:07:05.
    if (_digits.size() == rangeOf(_part).digits) {
        endPart(1);
        return;
    }
    // The first two digits of a year are no year yet.
    takeNumber(_part == YearSection ? 0 : _digits.toInt());
    showTyped();
}

// As in any text, also where typing has gone on to the next part.
void PADateTimeWindow::eraseDigit()
{
    _isRefused = false;
    if (_digits.isEmpty()) {
        if (_ended.digits.isEmpty())
            return;
        _part = _ended.part;
        _digits = _ended.digits;
        if (!_ended.hasSeparator)
            _digits.chop(1);
        _ended = {};
    } else
        _digits.chop(1);
    takeNumber(_digits.isEmpty() || _part == YearSection ? _before[_part] : _digits.toInt());
    showTyped();
    if (_digits.isEmpty())
        setSelectedSection(_part);
}

// And selects the one that lies so many places behind it. A 13th month, or a year of three digits, stays in
// sight and takes no other digit until it is mended.
bool PADateTimeWindow::endPart(int step)
{
    const int number = _part == YearSection ? int(fullYear(_digits)) : _digits.toInt();
    _isRefused = number < rangeOf(_part).first || number > rangeOf(_part).last;
    if (_isRefused) {
        takeNumber(_before[_part]); // and not the 7 of "75", should nothing more come for a while
        showTyped();
        return false;
    }
    takeNumber(number);
    _ended = { _part, std::exchange(_digits, {}) };
    showTyped();
    setSelectedSection(_part);
    setSelectedSection(sectionAt(std::min(currentSectionIndex() + step, sectionCount() - 1)));
    return true;
}

void PADateTimeWindow::takeNumber(int number)
{
    const bool isOnDial = _part == HourSection && displayedSections() & AmPmSection && number <= 12;
    if (number >= rangeOf(_part).first)
        _numbers[_part] = isOnDial ? number % 12 + (time().hour() < 12 ? 0 : 12) : number;
    // The 31st may be typed before its month, and the 29th of February before its year.
    const QDate month(_numbers[YearSection], _numbers[MonthSection], 1);
    const QTime clock(_numbers[HourSection], _numbers[MinuteSection], _numbers[SecondSection], time().msec());
    _result = { month.addDays(std::min(_numbers[DaySection], month.daysInMonth()) - 1), clock, Qt::UTC };
    setDateTime(_result);
}

void PADateTimeWindow::showTyped()
{
    if (_numbers[DaySection] > date().day())
        showDigits(DaySection, QString::number(_numbers[DaySection]));
    if (!_digits.isEmpty())
        showDigits(_part, _digits);
}

// Until the date is shown anew. Qt would read another one, or none.
void PADateTimeWindow::showDigits(Section part, const QString& digits)
{
    setSelectedSection(part);
    const int start = lineEdit()->selectionStart();
    QString shown = text();
    shown.replace(start, lineEdit()->selectedText().size(), digits);
    const QSignalBlocker silence(lineEdit());
    lineEdit()->setText(shown);
    lineEdit()->setCursorPosition(start + int(digits.size()));
}

void PADateTimeWindow::finishTyping()
{
    if (!_result.isValid())
        return;
    if (!_digits.isEmpty() && !endPart(0)) { // what is no date changes none
        _digits.clear();
        _numbers = _before;
        takeNumber(_before[_part]);
    }
    _ended = {};
    if (dateTime() == std::exchange(_result, {}))
        setDateTime(dateTime()); // its text, with a day of its month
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
