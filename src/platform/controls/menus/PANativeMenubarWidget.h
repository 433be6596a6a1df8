/*
 * Joins a strip of tabs and an optional picker button into one control with a single frame. Every
 * access to a tab goes through the strip, and itemCount() is 0 without one, so a range check
 * against it also guards control(). Picker selection and suppression are stored here and work
 * before the strip or the button exists.
 */
#pragma once

#include "platform/controls/menus/PATabStrip.h"
#include "platform/controls/PANativePeer.h"
#include "widgets/PKSplitButtonWidget.h"

class PKMenubarWidget;

// The tabs of a chart view and, at their right, the button that opens the chart library.
class PANativeMenubarWidget : public PANativePeer<PKNativeMenubarWidget, PATabStrip> {
public:
    ~PANativeMenubarWidget() override;
    // The whole frame as it was set, not the narrower part that the strip gets beside the picker.
    PKRect frame() const override { return _frame; }
    void setFrame(const PKRect&) override;

    void setPickerVisible(bool) override;
    void setPickerSelection(std::string_view) override;
    std::string pickerSelection() const override { return _pickerSelection; }
    void setChangedSuppressed(bool suppressed) override { _isChangedSuppressed = suppressed; }
    void removeAllItems() override;
    void addItem(std::string_view key, std::string_view label) override;
    int itemCount() const override { return control() ? int(control()->tabs().size()) : 0; }
    bool selectKey(std::string_view) override;
    bool selectIndex(int) override;
    // Empty when no tab is selected, since keyAt() turns the index -1 into an empty key.
    std::string currentKey() const override { return keyAt(currentIndex()); }
    int currentIndex() const override { return control() ? control()->current() : -1; }
    std::string keyAt(int index) const override;
    void setKeyAt(int index, std::string_view key) override;
    int indexOfKey(std::string_view key) const override;
    std::string textForKey(std::string_view key) const override;
    void setTextForKey(std::string_view key, std::string_view label) override;
    void setFont(const PKFont*) override;
    void setSeparatorColor(const PKColor& color) override { setColor(&PATabStrip::Colors::separator, color); }
    void setSelectedTextColor(const PKColor&) override;
    void setSelectedBackgroundColor(const PKColor&) override;
    void setTextColor(const PKColor& color) override { setColor(&PATabStrip::Colors::text, color); }
    void setBackgroundColor(const PKColor& color) override
    {
        setColor(&PATabStrip::Colors::background, color);
    }

    void openPickerMenu();

protected:
    PATabStrip* makeWindow(QWidget& parent) override;

private:
    PKMenubarWidget& menubar() const;
    void setColor(QColor PATabStrip::Colors::*, const PKColor&);

    PKRect _frame; // with the picker
    PKWeakPointer<PKSplitButtonWidget> _picker; // beside the strip in its parent, which may delete it first
    // Outlives the button, so that it can be shown again when the button returns.
    std::string _pickerSelection;
    // Holds back only "changed"; a new order of the tabs and clicks on the picker are still
    // raised.
    bool _isChangedSuppressed = false;
};
