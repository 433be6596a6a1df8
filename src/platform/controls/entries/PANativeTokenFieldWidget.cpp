/*
 * Passes the calls of the widget on to the line edit that holds the tokens, which does the actual
 * work. The methods that use this window directly first check that it exists.
 */
#include "platform/controls/entries/PANativeTokenFieldWidget.h"

#include "platform/drawing/PAFont.h"
#include "widgets/PKWidgetBase.h"

#include <algorithm>

void PANativeTokenFieldWidget::setTokens(const PKTagSet& tokens)
{
    // Setting the same tokens again raises nothing and keeps the user's selection among them,
    // which the window would drop.
    if (!control() || std::ranges::equal(tokens, this->tokens()))
        return;
    control()->setTokens(tokens);
    // The window reports only what the user does, so a change by the program is raised here.
    owner()->raise("changed");
}

void PANativeTokenFieldWidget::setCompletions(const PKTagSet& texts)
{
    if (control())
        control()->setCompletions(texts);
}

void PANativeTokenFieldWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeTokenFieldWidget::setTokenColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Text, color);
}

void PANativeTokenFieldWidget::setBackgroundColor(const PKColor& color)
{
    setWindowColor(control(), QPalette::Base, color);
}

void PANativeTokenFieldWidget::setEnabled(bool enabled)
{
    if (!control())
        return;
    // Changing this makes the window lay out anew, as a read-only field scrolls to its first
    // token.
    control()->setReadOnly(!enabled);
    setTabStop(*control(), enabled);
}

PKSize PANativeTokenFieldWidget::contentSize() const
{
    return control() ? PKSize { float(control()->width()), float(control()->contentHeight()) } : PKSize();
}

void PANativeTokenFieldWidget::commitPending()
{
    if (control())
        control()->commit();
}
