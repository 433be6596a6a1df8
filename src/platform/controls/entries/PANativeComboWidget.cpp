/*
 * Runs an editable box with a list and turns Qt's signals into two events: "changed" for a new
 * text and "completed" once the edit ends. Typing, picking an item and setText all record the text
 * in _reported and set _isEdited, which commitPending clears. Filling or emptying the list goes
 * through keepText, so the field keeps its text and no event is raised.
 */
#include "platform/controls/entries/PANativeComboWidget.h"

#include "platform/drawing/PAFont.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QLineEdit>

#include <utility>

PAListWindow* PANativeComboWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAListWindow(&parent);
    window->setEditable(true);
    window->setInsertPolicy(QComboBox::NoInsert);
    window->setCompleter(nullptr);
    keepToOneLine(*window->lineEdit());
    // Lets the window's eventFilter see the mouse in the text field, where it selects the whole
    // text at a click.
    window->lineEdit()->installEventFilter(window);
    window->setDuplicatesEnabled(true); // else Return gives a typed text the capitals of an item like it
    QObject::connect(window->lineEdit(), &QLineEdit::textEdited, context(), [this] { reportChange(); });
    QObject::connect(
        window->lineEdit(), &QLineEdit::textEdited, window, [window] { window->selectAtNextClick(false); });
    QObject::connect(window->lineEdit(), &QLineEdit::editingFinished, window,
        [window] { window->selectAtNextClick(true); });
    QObject::connect(window->lineEdit(), &QLineEdit::editingFinished, context(), [this] { commitPending(); });
    QObject::connect(window, &QComboBox::activated, context(), [this] {
        // A listener to "changed" may destroy this peer, so it is checked before the commit.
        const PAPeerPointer alive(*this);
        reportChange();
        if (alive)
            commitPending();
    });
    return window;
}

void PANativeComboWidget::reportChange()
{
    const std::string text = this->text();
    // Picking the item "Run" after typing "Run" raises no second "changed"; the commit that
    // follows still raises "completed".
    if (text == _reported)
        return;
    _reported = text;
    _isEdited = true;
    owner()->raise("changed", text);
}

void PANativeComboWidget::commitPending()
{
    // Cleared before the event, so a listener that commits again raises nothing more. Qt may also
    // end one edit twice, at Return and when the focus leaves; the second finds nothing pending.
    if (std::exchange(_isEdited, false))
        owner()->raise("completed", text());
}

std::string PANativeComboWidget::text() const
{
    return control() ? control()->currentText().toStdString() : std::string();
}

void PANativeComboWidget::setText(std::string_view text)
{
    if (!control())
        return;
    control()->setEditText(toQString(text));
    // Noted before the events, as a listener may ask or set the text again. Unlike reportChange,
    // this raises "changed" for an equal text too.
    _reported = text;
    _isEdited = true;
    const PAPeerPointer alive(*this);
    owner()->raise("changed", text);
    if (alive)
        commitPending();
}

std::string PANativeComboWidget::placeholder() const
{
    return control() ? control()->lineEdit()->placeholderText().toStdString() : std::string();
}

void PANativeComboWidget::setPlaceholder(std::string_view text)
{
    if (control())
        control()->lineEdit()->setPlaceholderText(toQString(text));
}

// Qt shows the first item of a list in the field, and empties the field with the list.
template <class Operation> void PANativeComboWidget::keepText(Operation operation)
{
    if (!control())
        return;
    const QString text = control()->currentText();
    operation();
    // With an empty field, adding "Run" as the first item makes Qt show "Run"; the field is then
    // set back to empty.
    if (control()->currentText() != text) {
        // Has to come before the text is put back, since giving up the current item empties the
        // field.
        control()->setCurrentIndex(-1);
        control()->setEditText(text);
    }
}

void PANativeComboWidget::removeAllItems()
{
    keepText([this] { control()->clear(); });
}

void PANativeComboWidget::addItem(std::string_view text)
{
    keepText([&] { control()->addItem(toQString(text)); });
}

std::string PANativeComboWidget::itemText(int index) const
{
    return control() ? control()->itemText(index).toStdString() : std::string();
}

void PANativeComboWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeComboWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeComboWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}
