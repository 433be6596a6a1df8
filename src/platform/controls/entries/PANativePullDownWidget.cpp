/*
 * Puts a combo box behind the pull-down interface of the widget layer. Each item has a label to
 * show and a value kept as its user data, and choices are looked up and reported by value. The
 * program's changes are made with the combo box's signals blocked; a user's choice and a
 * successful selectIndex both end in sendChanged, which raises "changed". Without a window,
 * selecting fails and the getters return empty strings.
 */
#include "platform/controls/entries/PANativePullDownWidget.h"

#include "platform/drawing/PAFont.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QSignalBlocker>

PAListWindow* PANativePullDownWidget::makeWindow(QWidget& parent)
{
    auto* const window = new PAListWindow(&parent);
    // Only the user's choices arrive here: what the program does is done with the signals held back.
    QObject::connect(window, &QComboBox::currentIndexChanged, context(), [this] { sendChanged(); });
    return window;
}

void PANativePullDownWidget::sendChanged()
{
    owner()->raise("changed", selectedValue());
}

void PANativePullDownWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativePullDownWidget::removeAllItems()
{
    // The blocker accepts a null pointer, so it can stand before the check. Without it, clearing a
    // list with a selection would move the index to -1 and raise "changed".
    const QSignalBlocker silence(control());
    if (control())
        control()->clear();
}

void PANativePullDownWidget::addItem(std::string_view value, std::string_view label)
{
    // Qt normally makes the first item added to an empty list the current one, which would
    // otherwise look like a user's choice.
    const QSignalBlocker silence(control());
    if (control())
        control()->addItem(toQString(label), toQString(value));
}

bool PANativePullDownWidget::selectIndex(int index)
{
    // itemCount is 0 without a window, so this also guards control() below. With three items, 0 to
    // 2 pass, while -1 and 3 are refused.
    if (index < 0 || index >= itemCount())
        return false;
    {
        // Blocked so that sendChanged below is the one report. It comes even if the index was
        // current already, when Qt itself would stay silent.
        const QSignalBlocker silence(control());
        control()->setCurrentIndex(index);
    }
    sendChanged();
    return true;
}

bool PANativePullDownWidget::selectValue(std::string_view value)
{
    // findData gives -1 if no item has the value, and selectIndex turns that into false. Of
    // several equal values the first is taken.
    return control()
        && selectIndex(
            control()->findData(toQString(value), Qt::UserRole, Qt::MatchExactly | Qt::MatchCaseSensitive));
}

std::string PANativePullDownWidget::selectedValue() const
{
    // With nothing selected the data is an invalid variant, which becomes an empty string.
    return control() ? control()->currentData().toString().toStdString() : std::string();
}

std::string PANativePullDownWidget::text() const
{
    return control() ? control()->currentText().toStdString() : std::string();
}

void PANativePullDownWidget::setText(std::string_view label)
{
    // Unlike selectIndex, this raises no "changed", whatever the label makes current.
    const QSignalBlocker silence(control());
    if (control())
        control()->setCurrentText(toQString(label));
}

void PANativePullDownWidget::setTextColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativePullDownWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}
