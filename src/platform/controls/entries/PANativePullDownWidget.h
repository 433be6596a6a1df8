/*
 * Declares the pull-down peer, which ties the widget layer's interface to a PAListWindow. Items
 * and selection live in that window, as the class has no fields of its own.
 */
#pragma once

#include "platform/controls/entries/PAListWindow.h"
#include "platform/controls/PANativePeer.h"

class PANativePullDownWidget : public PANativePeer<PKNativePullDownWidget, PAListWindow> {
public:
    void setFont(const PKFont*) override;
    void removeAllItems() override;
    void addItem(std::string_view value, std::string_view label) override;
    /* Returns false, and raises nothing, for an index outside the list. */
    bool selectIndex(int) override;
    bool selectValue(std::string_view) override;
    std::string selectedValue() const override;
    int itemCount() const override { return control() ? control()->count() : 0; }
    std::string text() const override;
    /* Takes a label, where selectValue takes the value behind it. */
    void setText(std::string_view label) override;
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;

protected:
    PAListWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    /* Shared by the user's choices and selectIndex, so both report the same way. */
    void sendChanged();
};
