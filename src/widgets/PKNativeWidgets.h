#pragma once

#include "core/documents/PKPanelConfig.h"
#include "core/graphics/PKColor.h"
#include "core/graphics/PKRect.h"
#include "core/time/PKDateTime.h"
#include "widgets/contents/PKImage.h"
#include "widgets/menus/PKMenuItem.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

class PKFont;
class PKWidgetBase;

// What a widget may ask of its window. Each kind has an interface, for which the platform registers a class
// by name ("PANativeButtonWidget" ...), and the tests one that records calls. Peers report back by calling
// their owner.

class PKNativeWidgetBase : public PKObject {
public:
    // Makes the window inside the parent peer's. False: the widget stays without a parent. Self-drawn windows
    // need a self-drawn parent, except dialogs and the main window's root. The busy overlay of a scrolling
    // widget lies over what is visible, not over the canvas.
    virtual bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) = 0;
    virtual void* window() const = 0; // the platform's own object
    PKWidgetBase* owner() const { return _owner; }

    virtual PKRect frame() const = 0; // answers what was set
    virtual void setFrame(const PKRect&) = 0; // one-line controls take the standard height
    virtual void setSize(const PKRect& frame) { setFrame(frame); } // buttons take any height here
    virtual PKSize size() const { return frame().size(); }
    virtual void setVisible(bool) = 0;
    virtual bool isVisible() const = 0;
    virtual void setEnabled(bool) = 0;
    virtual bool isEnabled() const = 0;
    virtual void bringToFront() = 0; // above its siblings; the keyboard focus stays
    // Whether keys go to it, or to anything that it holds, while its window is the active one
    virtual bool hasFocus() const { return false; }
    // The caret and the selection come along from one line of text to another.
    virtual void takeFocusFrom(const PKNativeWidgetBase&) { }
    virtual void applyTheme() { } // shows the colours that were set
    // Reports an edit that is under way, as leaving the field would.
    virtual void commitPending() { }
    virtual bool hasPendingEdit() const { return false; }

    // Self-drawn windows
    virtual void invalidate(const PKRect&) { }
    virtual void updateNow() { }
    virtual void beginDeferredLayout() { }
    virtual void endDeferredLayout() { }
    virtual void copyImageToClipboard(const PKRect&) { } // empty: all of it
    virtual std::unique_ptr<PKImage> snapshotImage(const PKRect&) { return nullptr; }
    // From any thread: calls the owner's receivePosted on the interface thread, once for every wake. False:
    // this kind of window receives nothing.
    virtual bool wake() { return false; }
    virtual void copySelection() { }

    // Drag and drop, of self-drawn windows
    virtual void registerDragFormat(std::string_view) { }
    // For the owner's mouseDrag. False while the pointer is still near the press; else it returns when the
    // drag has ended, and the widget may be gone. The offset is that of the picture's corner in the widget.
    virtual bool beginDrag(
        std::string_view /*data*/, std::string_view /*format*/, const PKImage&, PKPoint /*offset*/)
    {
        return false;
    }

    // Scrolling
    virtual PKSize contentSize() const { return size(); } // what the content needs
    virtual void setContentSize(PKSize) { }
    virtual PKPoint scrollOffset() const { return {}; }
    virtual void setScrollOffset(PKPoint) { }

    // Dialogs
    virtual void activate() { } // a modal one returns when it was closed
    virtual void close() { }
    virtual void setTitle(std::string_view) { }
    virtual void focusFirstField() { }
    virtual void setCancelButton(PKWidgetBase*) { } // what the close box and Escape click

    // The main window's root
    virtual void attachDocument(std::string_view /*path*/) { }
    virtual void detachDocument() { }
    virtual void postAttachDocument(std::string_view /*path*/) { }
    virtual void postExplore(std::string_view /*text*/) { }
    virtual void quitApplication() { }
    virtual void suspendRedraw() { }
    virtual void resumeRedraw() { }

protected:
    PKWidgetBase* _owner = nullptr; // null until the window exists, and again before the peer goes
};

enum class ButtonStyle { Push = 0, Toggle = 1, Check = 2, Radio = 3 };

// Edges of a frame
namespace BorderEdge {
inline constexpr int left = 1;
inline constexpr int top = 2;
inline constexpr int right = 4;
inline constexpr int bottom = 8;
inline constexpr int all = 15; // the only value that draws an outline
} // namespace BorderEdge

class PKNativeButtonWidget : public PKNativeWidgetBase {
public:
    virtual bool setImage(std::string_view name) = 0;
    virtual const PKImage* image() const = 0;
    virtual void setImageSize(PKSize) = 0; // unlimitedSize: the natural one
    virtual PKSize imageSize() const = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual const PKFont* font() const = 0;
    virtual void setText(std::string_view) = 0;
    virtual std::string text() const = 0;
    virtual void setButtonStyle(ButtonStyle) = 0;
    virtual ButtonStyle buttonStyle() const = 0;
    virtual void setChecked(bool) = 0; // a push button looks pressed
    virtual bool isChecked() const = 0;
    virtual void setBadge(std::string_view) = 0;
    virtual std::string badge() const = 0;
    virtual void setBorderEdges(int) = 0;
    // Shown by applyTheme
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setPressedTextColor(const PKColor&) = 0;
    virtual void setDisabledTextColor(const PKColor&) = 0;
    virtual void setHoverTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
    virtual void setPressedBackgroundColor(const PKColor&) = 0;
    // Flips toggles and checks, clears the other radio buttons of the same parent, then raises "clicked".
    void sendClicked();
};

class PKNativeColorPickerWidget : public PKNativeWidgetBase {
public:
    virtual PKColor color() const = 0;
    virtual void setColor(const PKColor&) = 0;
};

class PKNativeComboWidget : public PKNativeWidgetBase {
public:
    virtual std::string text() const = 0;
    virtual void setText(std::string_view) = 0; // raises "changed", then "completed"
    virtual std::string placeholder() const = 0;
    virtual void setPlaceholder(std::string_view) = 0;
    virtual void removeAllItems() = 0;
    virtual void addItem(std::string_view) = 0;
    virtual int itemCount() const = 0;
    virtual std::string itemText(int index) const = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

class PKNativePullDownWidget : public PKNativeWidgetBase {
public:
    virtual void setFont(const PKFont*) = 0;
    virtual void removeAllItems() = 0;
    virtual void addItem(std::string_view value, std::string_view label) = 0; // the first one is selected
    virtual bool selectIndex(int) = 0; // raises "changed"
    virtual bool selectValue(std::string_view) = 0;
    virtual std::string selectedValue() const = 0;
    virtual int itemCount() const = 0;
    virtual std::string text() const = 0; // the label shown
    virtual void setText(std::string_view) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

enum class ColumnKind { Text = 0, DateTime = 2, Custom = 4 };

// Knows a PKVirtualGridWidget's rows only as numbers: every text is asked for when it is shown. A double
// click raises "doubleclicked" once, with the modifiers.
class PKNativeGridWidget : public PKNativeWidgetBase {
public:
    virtual void setFont(const PKFont*) = 0;
    virtual void setRowCount(int) = 0; // selects row 0 when nothing is
    virtual int rowCount() const = 0;
    virtual void removeAllColumns() = 0;
    virtual void addColumn(std::string_view key, ColumnKind, std::string_view title, float width) = 0;
    virtual void setColumnWidth(std::string_view key, float width) = 0;
    virtual float columnWidth(std::string_view key) const = 0;
    virtual int columnCount() const = 0;
    virtual std::string columnKey(int index) const = 0; // 0 is the hidden column, with an empty key
    virtual std::string columnTitle(std::string_view key) const = 0;
    virtual std::string sortedColumnKey() const = 0;
    virtual void setEmptyText(std::string_view) = 0;
    virtual void setHeaderVisible(bool) = 0;
    virtual void setRowHeight(float) = 0;
    virtual void setMultipleSelection(bool) = 0; // on by default
    virtual void holdSelectionNotices(bool) = 0; // nests; no selection raises "changed" meanwhile
    virtual void holdRedraw(bool) = 0; // nests
    virtual void reloadData() = 0;
    virtual bool selectRow(int) = 0; // raises "changed" with the row's tag
    virtual bool selectRows(const std::set<int>&) = 0; // raises "changed" without a tag
    virtual int selectedRow() const = 0; // -1 when none
    virtual std::set<int> selectedRows() const = 0;
    virtual void editCell(int row, std::string_view column) = 0; // selects the row, as a double click does
    virtual bool isRowInView(int) const = 0; // also a part of it
    virtual void showRow(int) = 0; // scrolls no further than needed
    virtual int clickedRow() const = 0; // -1 when the last click was beside the rows
    virtual void forgetClick() = 0; // clickedRow is -1 until the next one
    virtual std::string clickedColumnKey() const = 0;
    virtual void clearHighlightRanges() = 0;
    virtual void addHighlightRange(int first, int last) = 0;
    virtual void sendSelectionChanged() = 0;
    virtual void setHeaderTextColor(const PKColor&) = 0;
    virtual void setHeaderBackgroundColor(const PKColor&) = 0;
    virtual void setHeaderLineColor(const PKColor&) = 0;
    virtual void setSelectedTextColor(const PKColor&) = 0;
    virtual void setSelectedBackgroundColor(const PKColor&) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0; // even rows and the empty area
    virtual void setAlternateBackgroundColor(const PKColor&) = 0; // odd rows
};

class PKNativeDateTimeWidget : public PKNativeWidgetBase {
public:
    virtual void setMode(int) = 0; // PKDateTimeWidget::date, time, or both together
    virtual PKDateTime dateTime() const = 0;
    virtual void setDateTime(const PKDateTime&) = 0; // raises "changed"
    virtual void setFont(const PKFont*) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

// What is typed into a field. Only a file name leaves out characters; a number is selected as a whole by a
// double click.
enum class InputFilter {
    None = 0,
    Whole = 1,
    Integer = 2,
    NonNegative = 3,
    Real = 4,
    Time = 5,
    FileName = 6
};

// One line of text; also the password field.
class PKNativeTextFieldWidget : public PKNativeWidgetBase {
public:
    virtual int lengthLimit() const = 0; // 0: none
    virtual void setLengthLimit(int) = 0;
    virtual InputFilter inputFilter() const = 0;
    virtual void setInputFilter(InputFilter) = 0;
    virtual std::string text() const = 0;
    virtual void setText(std::string_view) = 0; // raises one "changed"
    virtual std::string placeholder() const = 0;
    virtual void setPlaceholder(std::string_view) = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
    virtual void setPlaceholderColor(const PKColor&) = 0;
};

struct PKTextSegment {
    std::string tag; // empty between tagged ranges
    std::string text;
};

// Several lines with styles and tagged ranges. Markup is plain text with escapes: the character 27 and a
// letter for the style, or "<tag>" for the ranges that follow.
class PKNativeTextEditWidget : public PKNativeWidgetBase {
public:
    virtual std::string text() const = 0;
    virtual std::vector<PKTextSegment> segments() const = 0;
    virtual void setMarkup(std::string_view) = 0;
    virtual void appendMarkup(std::string_view) = 0;
    virtual void insertText(std::string_view) = 0; // at the caret
    virtual void setFont(const PKFont*) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setReadOnlyTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
    virtual void setAlternateBackgroundColor(const PKColor&) = 0; // style "A"
    virtual void setEditable(bool) = 0;
    virtual void setWrapLines(bool) = 0;
    virtual void setRangeBackgroundColor(int start, int end, const PKColor&) = 0; // both included
    virtual void setRangeTextColor(int start, int end, const PKColor&) = 0;
    virtual void setRangeUnderline(int start, int end, bool) = 0;
    virtual void setWantsReturn(bool) = 0; // true: Return is a line break
    virtual bool wantsReturn() const = 0;
    virtual void setColumnAlignment(int index, int alignment) = 0; // of the tab stops
    virtual int columnAlignment(int index) const = 0;
    virtual void clearColumnAlignments() = 0;
    virtual void setSelection(int start, int length) = 0;
    virtual int caretPosition() const = 0;
};

class PKNativeTokenFieldWidget : public PKNativeWidgetBase {
public:
    virtual PKTagSet tokens() const = 0;
    virtual void setTokens(const PKTagSet&) = 0; // raises "changed" when they differ
    virtual void setCompletions(const PKTagSet&) = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual void setTokenColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

class PKNativeSliderWidget : public PKNativeWidgetBase {
public:
    virtual void setRange(double minimum, double maximum) = 0;
    virtual void setValue(double) = 0;
    virtual double value() const = 0;
};

class PKNativeProgressWidget : public PKNativeWidgetBase {
public:
    virtual double value() const = 0;
    virtual void setValue(double) = 0;
    virtual void setRange(double minimum, double maximum) = 0;
};

class PKNativeImageWidget : public PKNativeWidgetBase {
public:
    virtual void loadAvatar(std::string_view email, int size) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

class PKNativeWebWidget : public PKNativeWidgetBase {
public:
    // Raises "failed", with the reason, when the page does not load or is neither http nor https.
    virtual void loadUrl(std::string_view) = 0;
    virtual void loadHTML(std::string_view) = 0;
};

// Return raises "command" with what was typed after the prompt.
class PKNativeConsoleWidget : public PKNativeWidgetBase {
public:
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
    virtual void appendText(std::string_view) = 0;
    virtual void showPrompt() = 0;
    virtual void clear() = 0;
};

// The tab strip of a chart view.
class PKNativeMenubarWidget : public PKNativeWidgetBase {
public:
    virtual void setPickerVisible(bool) = 0;
    virtual void setPickerSelection(std::string_view) = 0; // shown as the picker's badge
    virtual std::string pickerSelection() const = 0;
    virtual void setChangedSuppressed(bool) = 0;
    virtual void removeAllItems() = 0;
    virtual void addItem(std::string_view key, std::string_view label) = 0;
    virtual int itemCount() const = 0;
    virtual bool selectKey(std::string_view) = 0;
    virtual bool selectIndex(int) = 0;
    virtual std::string currentKey() const = 0;
    virtual int currentIndex() const = 0; // -1 when none
    virtual std::string keyAt(int index) const = 0;
    virtual void setKeyAt(int index, std::string_view key) = 0;
    virtual int indexOfKey(std::string_view key) const = 0;
    virtual std::string textForKey(std::string_view key) const = 0;
    virtual void setTextForKey(std::string_view key, std::string_view label) = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual void setSeparatorColor(const PKColor&) = 0;
    virtual void setSelectedTextColor(const PKColor&) = 0;
    virtual void setSelectedBackgroundColor(const PKColor&) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setBackgroundColor(const PKColor&) = 0;
};

class PKNativePopupMenu : public PKObject {
public:
    // Runs until the menu has closed, and answers the chosen key, or nothing.
    virtual std::optional<std::string> popup(
        PKWidgetBase& widget, PKPoint position, bool rightAligned, const std::vector<PKMenuItem>& items)
        = 0;
};
