#include "platform/controls/entries/PANativeTextFieldWidget.h"

#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/drawing/PAFont.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QDir>
#include <QKeyEvent>

#include <algorithm>
#include <utility>

namespace {
constexpr int lengthWithoutLimit = 32767;
} // namespace

PATextFieldWindow::PATextFieldWindow(QWidget* parent)
    : QLineEdit(parent)
{
    setFrame(false);
    setTextMargins(2, 0, 2, 0);
    keepToOneLine(*this);
    followCaret(*this);
}

bool PATextFieldWindow::accepts(const QString& typed) const
{
    return filter != InputFilter::FileName || std::ranges::none_of(typed, [](QChar character) {
        return QStringView(u"<>:\"\\/|?*`").contains(character);
    });
}

void PATextFieldWindow::keyPressEvent(QKeyEvent* event)
{
    if (!isWritten(event->text()) || accepts(event->text()))
        QLineEdit::keyPressEvent(event);
}

// Qt would write composed characters into a read-only field, too.
void PATextFieldWindow::inputMethodEvent(QInputMethodEvent* event)
{
    QInputMethodEvent nothing;
    QLineEdit::inputMethodEvent(!isReadOnly() && accepts(event->commitString()) ? event : &nothing);
}

// Selects a whole time: Qt would select a part of "1:05:00", and the new one would be written into its
// middle.
void PATextFieldWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    if (filter != InputFilter::None && filter != InputFilter::FileName)
        selectAll();
}

PATextFieldWindow* PANativeTextFieldWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PATextFieldWindow(&parent);
    QObject::connect(window, &QLineEdit::textEdited, context(), [this] { _isEdited = true; });
    QObject::connect(window, &QLineEdit::textChanged, context(), [this] { reportChange(); });
    QObject::connect(window, &QLineEdit::returnPressed, context(), [this] { reportCompleted(); });
    QObject::connect(window, &QLineEdit::editingFinished, context(), [this] { commitPending(); });
    return window;
}

void PANativeTextFieldWidget::reportChange()
{
    const PAPeerPointer alive(*this);
    const bool isByUser = _isEdited;
    owner()->raise("changed", text());
    if (alive)
        _isEdited = isByUser; // also when a handler has tidied the text up meanwhile
}

void PANativeTextFieldWidget::reportCompleted()
{
    _isEdited = false;
    owner()->raise("completed");
}

// Leaving a field that nobody has edited completes nothing: its text may be a rounded value.
void PANativeTextFieldWidget::commitPending()
{
    if (_isEdited)
        reportCompleted();
}

void PANativeTextFieldWidget::setLengthLimit(int limit)
{
    _lengthLimit = std::max(limit, 0);
    // What is there already is never cut off, only what the user adds.
    if (control())
        control()->setMaxLength(
            _lengthLimit ? std::max(_lengthLimit, int(control()->text().size())) : lengthWithoutLimit);
}

void PANativeTextFieldWidget::setInputFilter(InputFilter filter)
{
    if (control())
        control()->filter = filter;
}

std::string PANativeTextFieldWidget::text() const
{
    return control() ? control()->text().toStdString() : std::string();
}

void PANativeTextFieldWidget::setText(std::string_view text)
{
    if (!control())
        return;
    _isEdited = false;
    const PAPeerPointer alive(*this);
    control()->setMaxLength(lengthWithoutLimit);
    control()->setText(toQString(text));
    if (!alive)
        return;
    setLengthLimit(_lengthLimit);
    // A text that is only read begins with its first letter, where Qt shows the end. That of a path names the
    // file.
    if (control()->isReadOnly() && !QDir::isAbsolutePath(control()->text()))
        control()->setCursorPosition(0);
}

std::string PANativeTextFieldWidget::placeholder() const
{
    return control() ? control()->placeholderText().toStdString() : std::string();
}

void PANativeTextFieldWidget::setPlaceholder(std::string_view text)
{
    if (control())
        control()->setPlaceholderText(toQString(text));
}

void PANativeTextFieldWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeTextFieldWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeTextFieldWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}

void PANativeTextFieldWidget::setPlaceholderColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::PlaceholderText, color);
}

void PANativeTextFieldWidget::setEnabled(bool enabled)
{
    if (!control())
        return;
    control()->setReadOnly(!enabled);
    setTabStop(*control(), enabled);
}

PATextFieldWindow* PANativeSecureTextWidget::makeWindow(QWidget& parent)
{
    auto* const window = PANativeTextFieldWidget::makeWindow(parent);
    window->setEchoMode(QLineEdit::Password);
    return window;
}
