/*
 * Shows the tabs of a menubar in a PATabStrip and, if wanted, a split button to the right of it.
 * The strip reports through three callbacks, which become "changed" and "order" notices on the
 * owner or open a tab's menu. The button is not part of the strip but a sibling in the owner's
 * parent, so setFrame divides one frame between the two and must run again whenever the button
 * comes or goes. Lookups by key or index go to the strip's own list of tabs.
 */
#include "platform/controls/menus/PANativeMenubarWidget.h"

#include "platform/drawing/PADrawingContext.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "widgets/menus/PKPopupMenu.h"

#include <algorithm>

namespace {
constexpr int stripColor = 19;

// Sends its clicks to the menubar's owner instead of its own parent chain. The menubar is held
// weakly because the button lives in another widget and may outlast it.
class ChartPicker : public PKSplitButtonWidget {
public:
    ChartPicker(PKCustomWidget* parent, PANativeMenubarWidget& menubar)
        : PKSplitButtonWidget(parent)
        , _menubar(menubar)
    {
        PKButtonColors colors;
        colors.background = stripColor;
        primary().setColors(colors);
        secondary().setColors(colors);
        primary().setImage("ChartPicker");
        setFillColorIndex(stripColor);
        setBorderEdges(0);
    }
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        // Actions of the two inner buttons, or any that come after the menubar is gone, take the
        // usual way. Of the button's own actions, those not named below end here as handled.
        if (sender != name() || !_menubar)
            return PKSplitButtonWidget::sendAction(sender, action, argument);
        if (action == "clicked")
            return _menubar->owner()->raise("clicked");
        if (action == "altclicked")
            _menubar->openPickerMenu();
        return true;
    }

private:
    PAPeerPointer<PANativeMenubarWidget> _menubar;
};
} // namespace

PANativeMenubarWidget::~PANativeMenubarWidget()
{
    // The button belongs to the owner's parent and would otherwise stay behind. If that parent has
    // already deleted it, the call returns at once.
    setPickerVisible(false);
}

PATabStrip* PANativeMenubarWidget::makeWindow(QWidget& parent)
{
    auto* const strip = new PATabStrip(&parent);
    // The callbacks hold the peer weakly, so a strip that is still there after its peer does
    // nothing when used.
    const PAPeerPointer peer(*this);
    strip->selected = [peer] {
        if (peer && !peer->_isChangedSuppressed)
            peer->owner()->raise("changed", peer->currentKey());
    };
    strip->reordered = [peer] {
        if (peer)
            peer->owner()->raise("order");
    };
    strip->menuRequested = [peer](int index, QPoint place) {
        if (!peer)
            return;
        PKMenubarWidget& menubar = peer->menubar();
        if (PKPopupMenu* const menu = menubar.tabMenu(peer->keyAt(index)))
            menu->popup(menubar, { float(place.x()), float(place.y()) });
    };
    return strip;
}

PKMenubarWidget& PANativeMenubarWidget::menubar() const
{
    return static_cast<PKMenubarWidget&>(*owner());
}

void PANativeMenubarWidget::setFrame(const PKRect& frame)
{
    _frame = frame;
    PKRect strip = frame;
    if (_picker && frame.width > 0 && frame.height > 0) {
        // Fitted to the height first, since the width read next depends on it. In a frame 500 wide
        // at x 0, a button of 80 leaves 420 to the strip and starts at 420; in a frame of 60 it
        // takes all of it.
        _picker->sizeToFit(frame.height);
        const float width = std::min(_picker->frame().width, frame.width);
        strip.width -= width;
        _picker->setSize({ strip.right(), frame.y, width, frame.height });
        _picker->relayout();
    }
    place(strip);
}

void PANativeMenubarWidget::setPickerVisible(bool visible)
{
    if (visible == bool(_picker))
        return;
    if (visible) {
        // The button needs a parent to live in; without one the request is dropped and has to be
        // made again.
        if (!owner() || !owner()->parent())
            return;
        _picker = &owner()->parent()->make<ChartPicker>("chartpicker", *this);
        // The selection may have been set while there was no button to show it.
        setPickerSelection(_pickerSelection);
    } else
        _picker->parent()->deleteChild(*_picker.get());
    setFrame(_frame);
}

void PANativeMenubarWidget::setPickerSelection(std::string_view text)
{
    _pickerSelection = text;
    if (_picker && _picker->primary().nativeWidget())
        _picker->primary().nativeWidget()->setBadge(text);
}

void PANativeMenubarWidget::openPickerMenu()
{
    PKPopupMenu* const menu = menubar().buttonMenu();
    if (!menu || !_picker)
        return;
    const PKRect arrow = _picker->arrowFrame();
    // The arrow's frame and _frame are in the coordinates of the parent, the menu wants those of
    // the menubar. An arrow at x 470 in a menubar at x 10 opens it at 460.
    menu->popup(menubar(), { arrow.x - _frame.x, arrow.y + arrow.height / 2 - _frame.y });
}

void PANativeMenubarWidget::removeAllItems()
{
    if (control())
        control()->removeAllTabs();
}

void PANativeMenubarWidget::addItem(std::string_view key, std::string_view label)
{
    if (control())
        control()->addTab(key, label);
}

bool PANativeMenubarWidget::selectKey(std::string_view key)
{
    // Without the first test an empty key would select a tab whose key is empty.
    return !key.empty() && selectIndex(indexOfKey(key));
}

bool PANativeMenubarWidget::selectIndex(int index)
{
    if (index < 0 || index >= itemCount())
        return false;
    // The strip reports nothing if the tab is already current, but the result is still true: it
    // tells that the index exists.
    control()->select(index);
    return true;
}

std::string PANativeMenubarWidget::keyAt(int index) const
{
    return index >= 0 && index < itemCount() ? control()->tabs()[index].key : std::string();
}

void PANativeMenubarWidget::setKeyAt(int index, std::string_view key)
{
    if (index >= 0 && index < itemCount())
        control()->setKey(index, key);
}

int PANativeMenubarWidget::indexOfKey(std::string_view key) const
{
    if (!control())
        return -1;
    const auto& tabs = control()->tabs();
    // Of several tabs with the same key, the first one is found.
    const auto found = std::ranges::find(tabs, key, &PATabStrip::Tab::key);
    return found != tabs.end() ? int(found - tabs.begin()) : -1;
}

std::string PANativeMenubarWidget::textForKey(std::string_view key) const
{
    const int index = indexOfKey(key);
    return index >= 0 ? control()->tabs()[index].label : std::string();
}

void PANativeMenubarWidget::setTextForKey(std::string_view key, std::string_view label)
{
    const int index = indexOfKey(key);
    if (index >= 0)
        control()->setLabel(index, label);
}

void PANativeMenubarWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeMenubarWidget::setColor(QColor PATabStrip::Colors::*part, const PKColor& color)
{
    if (!control())
        return;
    // The colours are replaced as a whole, so the others are copied along; the strip compares old
    // and new to see which arrows to draw again.
    PATabStrip::Colors colors = control()->colors();
    colors.*part = qtColor(color);
    control()->setColors(colors);
}

void PANativeMenubarWidget::setSelectedTextColor(const PKColor& color)
{
    setColor(&PATabStrip::Colors::selectedText, color);
}

void PANativeMenubarWidget::setSelectedBackgroundColor(const PKColor& color)
{
    setColor(&PATabStrip::Colors::selectedBackground, color);
}
