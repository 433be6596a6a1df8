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
#include <QSignalBlocker>

#include <algorithm>
#include <utility>

namespace {
using Part = TypedDateTime::Part;

constexpr std::pair<QDateTimeEdit::Section, Part> sections[] = { { QDateTimeEdit::YearSection, Part::Year },
    { QDateTimeEdit::MonthSection, Part::Month }, { QDateTimeEdit::DaySection, Part::Day },
    { QDateTimeEdit::HourSection, Part::Hour }, { QDateTimeEdit::MinuteSection, Part::Minute },
    { QDateTimeEdit::SecondSection, Part::Second }, { QDateTimeEdit::AmPmSection, Part::HalfOfDay } };

QDateTimeEdit::Section sectionOf(Part part)
{
    return std::ranges::find(sections, part, &std::pair<QDateTimeEdit::Section, Part>::second)->first;
}

std::optional<Part> partOf(QDateTimeEdit::Section section)
{
    const auto* const found
        = std::ranges::find(sections, section, &std::pair<QDateTimeEdit::Section, Part>::first);
    return found != std::end(sections) ? std::optional(found->second) : std::nullopt;
}

QDateTime toQDateTime(const PKDateTime& moment)
{
    return { { int(moment.date.year()), int(moment.date.month()), int(moment.date.day()) },
        QTime::fromMSecsSinceStartOfDay(int(moment.time.millisecondsOfDay())), Qt::UTC };
}

PKDateTime fromQDateTime(const QDateTime& moment)
{
    const QDate date = moment.date();
    return { PKDate(uint32_t(date.year()), uint32_t(date.month()), uint32_t(date.day())),
        PKTime(uint32_t(moment.time().msecsSinceStartOfDay())) };
}

// Without the dots of "p.m.", which not everybody types.
std::string lettersOf(const QLocale& locale, const QString& name)
{
    QString letters;
    for (const QChar character : locale.toLower(name))
        if (character.isLetter())
            letters += character;
    return letters.toStdString();
}
} // namespace

PADateTimeWindow::PADateTimeWindow(QWidget* parent)
    : QDateTimeEdit(parent)
{
    // Local time lacks the hour in which summer time begins, and a workout recorded elsewhere may lie in it.
    setTimeSpec(Qt::UTC);
    setLocale(userFormats().locale);
    setDisplayFormat(userFormats().shortDate);
    setDateRange(toQDateTime({}).date(), toQDateTime({ PKDate(lastDayNumber), {} }).date());
    setFrame(false);
    lineEdit()->installEventFilter(this);
    setFocusPolicy(Qt::StrongFocus);
    leaveScrollingToPage(*this);
}

// A click selects the whole part, so that it is typed over: it is full, and a caret between its digits could
// add none.
bool PADateTimeWindow::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress)
        finishTyping();
    else if (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
        setSelectedSection(currentSection());
    return QDateTimeEdit::eventFilter(object, event);
}

// An input method hands over whole texts, "２０２６" for instance.
bool PADateTimeWindow::event(QEvent* event)
{
    if (event->type() != QEvent::InputMethod)
        return QDateTimeEdit::event(event);
    for (const QChar character : static_cast<const QInputMethodEvent*>(event)->commitString())
        type(character);
    return true;
}

void PADateTimeWindow::keyPressEvent(QKeyEvent* event)
{
    const QChar character = event->text().isEmpty() ? QChar() : event->text().front();
    const bool isSelecting = event->modifiers() & Qt::ShiftModifier;
    const int key = event->key();
    if (key == Qt::Key_Backspace) {
        typing().erase();
        return showEdited();
    }
    if (key == Qt::Key_Delete)
        typing().endPart();
    else if (key == Qt::Key_Left && !isSelecting)
        typing().goLeft();
    else if (key == Qt::Key_Right && !isSelecting)
        typing().goRight();
    else if (character.isPrint() && !(event->modifiers() & Qt::ControlModifier))
        return type(character);
    else {
        const bool movesCaret = key >= Qt::Key_Home && key <= Qt::Key_Down;
        if (movesCaret || !character.isNull()) // Shift alone ends no typing, as it may begin a separator
            finishTyping();
        if (!event->matches(QKeySequence::Paste) || !pasteDate())
            QDateTimeEdit::keyPressEvent(event);
        return;
    }
    showTyped();
}

void PADateTimeWindow::type(QChar character)
{
    if (character.isDigit())
        typing().typeDigit(character.digitValue());
    else if (character.isLetter())
        typing().typeLetter(lettersOf(locale(), character));
    else
        typing().typeSeparator();
    showEdited();
}

// Also reports an edit without a new date: from the first digits of a year on, the field has none.
void PADateTimeWindow::showEdited()
{
    showTyped();
    Q_EMIT lineEdit()->textEdited(text());
}

// Qt's own menu would paste into a single part, and cut the date into pieces.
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

// Pastes a whole date, whichever part is selected. It may come from a program that writes dates differently.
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

// Goes to the first part of a selection, which may reach over several, with the caret in the last one.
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

// What the user types, at the part where the caret is. It begins anew when the field has got another date
// meanwhile.
TypedDateTime& PADateTimeWindow::typing()
{
    startAtSelection();
    const PKDateTime shown = fromQDateTime(dateTime());
    if (!_typing || _typing->moment() != shown) {
        std::vector<Part> order;
        for (int i = 0; i < sectionCount(); ++i)
            if (const auto part = partOf(sectionAt(i)))
                order.push_back(*part);
        const QString morning = locale().amText(), evening = locale().pmText();
        _typing.emplace(order,
            TypedDateTime::HalfNames { lettersOf(locale(), morning), lettersOf(locale(), evening) }, shown);
    }
    if (const auto part = partOf(currentSection()))
        _typing->choose(*part);
    return *_typing;
}

void PADateTimeWindow::showTyped()
{
    setDateTime(toQDateTime(_typing->moment()));
    if (!_typing) // a listener has ended the edit
        return;
    QString shown = text();
    if (_typing->part() != Part::Day) // the 31st may belong to a month still to be typed
        putDigits(Part::Day, shown);
    putDigits(_typing->part(), shown);

    // Hides this text from Qt until it shows the date anew: Qt would read another date, or none, and its
    // validator would make "05" of a 5.
    const QSignalBlocker silence(lineEdit());
    const int start = lineEdit()->selectionStart(), length = lineEdit()->selectionLength();
    const QValidator* const validator = lineEdit()->validator();
    lineEdit()->setValidator(nullptr);
    lineEdit()->setText(shown);
    lineEdit()->setValidator(validator);
    if (_typing->hasOpenDigits())
        lineEdit()->setCursorPosition(start + int(_typing->digitsOf(_typing->part()).size()));
    else
        lineEdit()->setSelection(start, length);
}

// Selects the part, and writes into the text what was typed there, in the same digits as the rest: Arabic
// ones beside others would change places with them.
void PADateTimeWindow::putDigits(Part part, QString& shown)
{
    setSelectedSection(sectionOf(part));
    QString digits;
    for (const char digit : _typing->digitsOf(part))
        digits += locale().toString(digit - '0');
    if (!digits.isEmpty())
        shown.replace(lineEdit()->selectionStart(), lineEdit()->selectionLength(), digits);
}

void PADateTimeWindow::finishTyping()
{
    if (!_typing)
        return;
    TypedDateTime typed = *std::exchange(_typing, std::nullopt);
    if (typed.moment() != fromQDateTime(dateTime()))
        return;
    const bool wasMoment = typed.isMoment();
    typed.finish();
    setDateTime(toQDateTime(typed.moment())); // shows it anew, with a day that its month has
    setSelectedSection(sectionOf(typed.part()));
    if (!wasMoment)
        Q_EMIT lineEdit()->textEdited(text());
}

// A date is typed from its first part on, also after Shift+Tab, at which Qt selects the last one.
void PADateTimeWindow::focusInEvent(QFocusEvent* event)
{
    QDateTimeEdit::focusInEvent(event);
    if (event->reason() == Qt::BacktabFocusReason)
        setSelectedSection(sectionAt(0));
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

// Takes a smaller font where the longest date has no room: a time that lost its end might be one in the
// morning or in the evening.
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

// The tabulator goes to the next field, where Qt would go to the next part.
bool PADateTimeWindow::focusNextPrevChild(bool next)
{
    return QWidget::focusNextPrevChild(next);
}

PADateTimeWindow* PANativeDateTimeWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PADateTimeWindow(&parent);
    window->findChild<QLineEdit*>()->setTextMargins(2, 0, 2, 0); // in line with text fields
    window->setBackgroundRole(QPalette::Base); // also behind the arrows
    window->setAutoFillBackground(true);
    const auto noteEdit = [this] {
        _isEdited = true;
        owner()->raise("changed");
    };
    QObject::connect(window, &QDateTimeEdit::dateTimeChanged, context(), noteEdit);
    QObject::connect(window->findChild<QLineEdit*>(), &QLineEdit::textEdited, context(), noteEdit);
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

// None while half a date is typed: a page that asks now would go on with the one before.
PKDateTime PANativeDateTimeWidget::dateTime() const
{
    if (!control() || !control()->showsMoment())
        return {};
    return fromQDateTime(control()->dateTime());
}

void PANativeDateTimeWidget::setDateTime(const PKDateTime& moment)
{
    if (!control())
        return;
    {
        const QSignalBlocker silence(control());
        control()->forgetTyping();
        control()->setDateTime(toQDateTime(moment));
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
