/*
 * Replaces the windows and controls of the platform by objects in memory, so that widgets run
 * unchanged while a test watches and drives them. A widget hands itself over in createWindow; from
 * then on its setters store values or note calls, and user actions such as type, click, pick and
 * drag travel back to it as raised actions. RecordingPeer holds what all controls share,
 * RecordingEntryPeer adds typing, and RecordingCustomPeer adds resizing and waking for self-drawn
 * windows. Whether a setter raises an action differs from control to control, and handlers run
 * inside the call that raised it.
 */
#pragma once

#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"
#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

#include <QCoreApplication>

#include <algorithm>
#include <cmath>
#include <limits>

// The peers of every widget, without a screen: they keep what they are given, note the calls that a window
// would see, and let a test do what a user does.

// Registers them under the names of the real ones. A room's tests use either these or the real ones.
void registerRecordingPeers();

// Separate from the widget interfaces and not a template, so that recordedCalls can reach the
// notes of any peer without knowing its class.
class RecordedCalls {
public:
    std::vector<std::string> calls; // "setVisible 1", "invalidate 0 0 100 20"
    int count(std::string_view call) const
    {
        // Compares beginnings: "setVisible" counts both showing and hiding, "setVisible 1" only
        // showing. A shortened number matches longer ones too, as "invalidate 0 0 1" does
        // "invalidate 0 0 100 20".
        return int(std::ranges::count_if(calls, [&](const std::string& c) { return c.starts_with(call); }));
    }

protected:
    void note(std::string_view call) { calls.emplace_back(call); }
    void note(std::string_view call, const PKRect& r)
    {
        calls.push_back(formatString("%s %g %g %g %g", call, r.x, r.y, r.width, r.height));
    }
};

// The calls that a widget's peer has seen.
RecordedCalls& recordedCalls(PKWidgetBase&);
// The peer of the widget as its recording class.
template <class Peer> Peer& peerOf(PKWidgetBase& widget)
{
    // Throws std::bad_cast if the widget has a peer of another class, which ends the test at once
    // instead of letting it go on with a null pointer.
    return dynamic_cast<Peer&>(*widget.nativeWidget());
}

// Says whose height setFrame keeps: the caller's, the standard one if the caller gives 0, or the
// standard one in any case.
enum class ControlHeight { AsGiven, StandardWhenZero, Standard };

// The interface is a parameter because the kinds of control have different base classes, while
// frame, visibility and notes work alike for them. As that base depends on the template, its
// members are reached through this.
template <class Interface, ControlHeight controlHeight = ControlHeight::AsGiven>
class RecordingPeer : public Interface, public RecordedCalls {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase*) override
    {
        // Kept as a bare pointer: the owner has to be there whenever an action is raised. The
        // parent does not matter to controls, unlike to self-drawn windows.
        this->_owner = &owner;
        return true;
    }
    void* window() const override { return nullptr; }
    PKRect frame() const override { return _frame; }
    // A layout that reads frame() afterwards sees the corrected height, not the one it asked for.
    // Under StandardWhenZero a height of 30 stays 30 and a height of 0 becomes the standard.
    void setFrame(const PKRect& frame) override
    {
        _frame = frame;
        if (controlHeight == ControlHeight::Standard
            || (controlHeight == ControlHeight::StandardWhenZero && frame.height == 0))
            _frame.height = PKApp::current()->standardControlHeight();
    }
    // Keeps the height as given, past the rule that setFrame applies.
    void setSize(const PKRect& frame) override { _frame = frame; }
    void setVisible(bool visible) override
    {
        note(visible ? "setVisible 1" : "setVisible 0");
        _visible = visible;
    }
    bool isVisible() const override { return _visible; }
    void setEnabled(bool enabled) override { _enabled = enabled; }
    bool isEnabled() const override { return _enabled; }
    void bringToFront() override { note("bringToFront"); }
    void applyTheme() override { note("applyTheme"); }
    void copySelection() override { note("copySelection"); }

protected:
    void raise(std::string_view action, std::string_view argument = {})
    {
        // Before createWindow there is nobody to tell, so the action is dropped.
        if (this->_owner)
            this->_owner->raise(action, argument);
    }

    PKRect _frame;
    bool _visible = true;
    bool _enabled = true;
};

// Something that is typed into: "changed" at every change, "completed" once the edit ends.
template <class Interface, ControlHeight controlHeight>
class RecordingEntryPeer : public RecordingPeer<Interface, controlHeight> {
public:
    std::string text() const override { return _text; }
    void type(std::string_view text) // all of it, as a user would
    {
        // The text and the mark are set before the notice, so that a handler can read the new text
        // and may even commit it at once.
        _text = text;
        _edited = true;
        this->raise("changed", changedArgument());
    }
    void commitPending() override // also Enter and leaving the field
    {
        // The mark is cleared before the notice, so a handler that commits again does not complete
        // the edit twice. Without typing since the last commit nothing is raised.
        if (std::exchange(_edited, false))
            this->raise("completed", completedArgument());
    }
    void setFont(const PKFont*) override { }
    void setTextColor(const PKColor& color) override { textColor = color; }
    void setBackgroundColor(const PKColor& color) override { backgroundColor = color; }

    PKColor textColor;
    PKColor backgroundColor { 1, 1, 1, 1 };

protected:
    // Controls differ in what they send along. By default a change carries the text and a
    // completed edit carries nothing; subclasses override these two for their own kind.
    virtual std::string changedArgument() const { return _text; }
    virtual std::string completedArgument() const { return {}; }

    std::string _text;
    bool _edited = false;
};

// Every self-drawn window. A child needs a self-drawn parent, as on a screen.
class RecordingCustomPeer : public RecordingPeer<PKNativeWidgetBase> {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override
    {
        // A null parent fails the cast as well, so a widget without a parent gets no window here.
        // RecordingTopPeer lifts this condition.
        return dynamic_cast<RecordingCustomPeer*>(parentPeer)
            && RecordingPeer::createWindow(owner, parentPeer);
    }
    void setFrame(const PKRect& frame) override
    {
        // The owner hears of a new size but not of a mere move. The usable size is compared, which
        // in RecordingScrollPeer is less the bars. The frame is stored first, so that a layout
        // done in windowResized finds it in place.
        const PKSize before = size();
        _frame = frame;
        if (!(size() == before))
            _owner->windowResized(size());
    }
    void setSize(const PKRect& frame) override { setFrame(frame); }
    void invalidate(const PKRect& rect) override { note("invalidate", rect); }
    void updateNow() override { note("updateNow"); }
    void beginDeferredLayout() override { note("beginDeferredLayout"); }
    void endDeferredLayout() override { note("endDeferredLayout"); }
    void copyImageToClipboard(const PKRect& rect) override { note("copyImageToClipboard", rect); }
    bool wake() override
    {
        // Posting is allowed from any thread, and Qt takes over the event and deletes it. The
        // owner's receivePosted then runs later, on the thread that _waker belongs to, and only if
        // that thread handles events.
        QCoreApplication::postEvent(&_waker, new QEvent(QEvent::User));
        return true;
    }

private:
    // Leaves the event alone: it was made on another thread, and the sanitizer does not see how Qt hands it
    // over.
    struct Waker : QObject {
        // Refers back to the peer that contains it. Both go together, and Qt drops events still
        // pending for an object that is destroyed, so none arrives at a peer that is gone.
        explicit Waker(RecordingCustomPeer& peer)
            : peer(peer)
        {
        }
        void customEvent(QEvent*) override { peer._owner->receivePosted(); }
        RecordingCustomPeer& peer;
    };
    Waker _waker { *this };
};

// Self-drawn controls of one line
class RecordingLinePeer : public RecordingCustomPeer {
public:
    void setFrame(const PKRect& frame) override
    {
        const float height = PKApp::current()->standardControlHeight();
        // Replaces the asked height before the sizes are compared, so a frame that differs in
        // height alone does not cause a resize.
        RecordingCustomPeer::setFrame(PKRect(frame.origin(), { frame.width, height }));
    }
};

class RecordingSplitButtonPeer : public RecordingLinePeer {
public:
    // Goes past the fixed height of RecordingLinePeer, so that setSize can make the button taller
    // or lower, while setFrame still gives it one line.
    void setSize(const PKRect& frame) override { RecordingCustomPeer::setFrame(frame); }
};

// These have a window also without a parent: a test's own, dialogs and the main window.
class RecordingTopPeer : public RecordingCustomPeer {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override
    {
        // Calls the base of RecordingCustomPeer directly and so skips the test for a self-drawn
        // parent.
        return RecordingPeer::createWindow(owner, parentPeer);
    }
    void setTitle(std::string_view title) override { this->title = title; }
    void focusFirstField() override { note("focusFirstField"); }
    void setCancelButton(PKWidgetBase* button) override { cancelButton = button; }
    void activate() override { note("activate"); }
    void close() override { note("close"); }
    void quitApplication() override { note("quitApplication"); }

    std::string title;
    PKWidgetBase* cancelButton = nullptr;
};

// Blocks in activate as a modal dialog does. A test therefore has to arrange beforehand what will
// close it, for instance by a posted call.
class RecordingModalPeer : public RecordingTopPeer {
public:
    void activate() override; // handles events until close
    void close() override;

private:
    std::function<void()> _leave;
};

// With bars of 10 pixels where the canvas does not fit.
class RecordingScrollPeer : public RecordingCustomPeer {
public:
    PKSize size() const override;
    PKSize contentSize() const override { return _contentSize; }
    void setContentSize(PKSize) override;
    PKPoint scrollOffset() const override { return _scrollOffset; }
    // Taken as given, without limiting it to the canvas, and the owner is not told.
    void setScrollOffset(PKPoint offset) override { _scrollOffset = offset; }

private:
    PKSize _contentSize;
    PKPoint _scrollOffset;
};

class RecordingButtonPeer : public RecordingPeer<PKNativeButtonWidget, ControlHeight::StandardWhenZero> {
public:
    // Sends the click whether or not the button is enabled or visible; a test that cares has to
    // ask for that itself.
    void click() { sendClicked(); }

    bool setImage(std::string_view name) override
    {
        // The name is kept even if loading fails, in which case the result is false. The text
        // color of this moment goes into the load, and a later setTextColor does not load the
        // picture again.
        imageName = name;
        _image = createByName<PKImage>("PAImage");
        return _image && _image->loadNamedImage(name, colors[0]);
    }
    const PKImage* image() const override { return _image.get(); }
    void setImageSize(PKSize size) override { _imageSize = size; }
    PKSize imageSize() const override { return _imageSize; }
    void setFont(const PKFont* font) override { _font = font; }
    const PKFont* font() const override { return _font; }
    void setText(std::string_view text) override { _text = text; }
    std::string text() const override { return _text; }
    void setButtonStyle(ButtonStyle style) override { _style = style; }
    ButtonStyle buttonStyle() const override { return _style; }
    void setChecked(bool checked) override { _checked = checked; }
    bool isChecked() const override { return _checked; }
    void setBadge(std::string_view badge) override { _badge = badge; }
    std::string badge() const override { return _badge; }
    void setBorderEdges(int edges) override { borderEdges = edges; }
    void setTextColor(const PKColor& color) override { colors[0] = color; }
    void setPressedTextColor(const PKColor& color) override { colors[1] = color; }
    void setDisabledTextColor(const PKColor& color) override { colors[2] = color; }
    void setHoverTextColor(const PKColor& color) override { colors[3] = color; }
    void setBackgroundColor(const PKColor& color) override { colors[4] = color; }
    void setPressedBackgroundColor(const PKColor& color) override { colors[5] = color; }

    std::string imageName;
    int borderEdges = 0;
    // Index 0 is the normal text and 4 the normal background. A new setter has to go at the end,
    // or the indices that tests use will shift.
    PKColor colors[6]; // in the order of the setters

private:
    std::unique_ptr<PKImage> _image;
    // Missing in both directions until setImageSize is called, which tells an unset size from a
    // size of zero.
    PKSize _imageSize { missingFloat, missingFloat };
    const PKFont* _font = nullptr;
    std::string _text;
    std::string _badge;
    ButtonStyle _style = ButtonStyle::Push;
    bool _checked = false;
};

class RecordingColorPickerPeer : public RecordingPeer<PKNativeColorPickerWidget, ControlHeight::Standard> {
public:
    PKColor color() const override { return _color; }
    void setColor(const PKColor& color) override { _color = color; }
    // What a user does: it raises "changed", whereas setColor from the program stays silent.
    void pick(const PKColor& color)
    {
        _color = color;
        raise("changed");
    }

private:
    PKColor _color;
};

class RecordingComboPeer : public RecordingEntryPeer<PKNativeComboWidget, ControlHeight::Standard> {
public:
    void setText(std::string_view text) override
    {
        // Setting the text counts as a full edit: first "changed" and then "completed" are raised,
        // both with the new text, even if it equals the old one.
        type(text);
        commitPending();
    }
    std::string placeholder() const override { return _placeholder; }
    void setPlaceholder(std::string_view text) override { _placeholder = text; }
    void removeAllItems() override { _items.clear(); }
    void addItem(std::string_view text) override { _items.emplace_back(text); }
    int itemCount() const override { return int(_items.size()); }
    // Throws std::out_of_range for an index outside the list.
    std::string itemText(int index) const override { return _items.at(index); }

private:
    std::string completedArgument() const override { return _text; }

    std::string _placeholder;
    std::vector<std::string> _items;
};

class RecordingPullDownPeer : public RecordingPeer<PKNativePullDownWidget, ControlHeight::Standard> {
public:
    void setFont(const PKFont*) override { }
    void removeAllItems() override
    {
        // Items and selection are cleared together, as selectedValue and text use the index
        // without checking it against the list.
        _items.clear();
        _selected = -1;
    }
    void addItem(std::string_view value, std::string_view label) override
    {
        _items.emplace_back(value, label);
        // The first item added becomes the selection, from -1 to 0, without a notice. Later items
        // leave the selection where it is.
        _selected = std::max(_selected, 0);
    }
    bool selectIndex(int index) override
    {
        if (index < 0 || index >= itemCount())
            return false;
        _selected = index;
        // Raised also when the index was selected already, unlike in RecordingMenubarPeer.
        raise("changed", selectedValue());
        return true;
    }
    bool selectValue(std::string_view value) override
    {
        // With the same value in the list twice, the first one is chosen. An unknown value returns
        // false and leaves the selection alone.
        const auto found = std::ranges::find(_items, value, &std::pair<std::string, std::string>::first);
        return found != _items.end() && selectIndex(int(found - _items.begin()));
    }
    std::string selectedValue() const override { return _selected < 0 ? "" : _items[_selected].first; }
    int itemCount() const override { return int(_items.size()); }
    std::string text() const override { return _selected < 0 ? "" : _items[_selected].second; }
    void setText(std::string_view) override { }
    void setTextColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }

private:
    std::vector<std::pair<std::string, std::string>> _items; // value and label
    int _selected = -1;
};

class RecordingDateTimePeer : public RecordingPeer<PKNativeDateTimeWidget, ControlHeight::Standard> {
public:
    void setMode(int mode) override { this->mode = mode; }
    PKDateTime dateTime() const override { return _dateTime; }
    void setDateTime(const PKDateTime& dateTime) override
    {
        _dateTime = dateTime;
        // Raised for a date set by the program too, and even for the same one, so an owner that
        // sets the date in its own handler would call itself again.
        raise("changed");
    }
    void setFont(const PKFont*) override { }
    void setTextColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }

    int mode = 3;

private:
    PKDateTime _dateTime;
};

class RecordingTextFieldPeer : public RecordingEntryPeer<PKNativeTextFieldWidget, ControlHeight::Standard> {
public:
    // The limit and the filter are kept for a test to read; neither type nor setText applies them
    // to the text.
    int lengthLimit() const override { return _lengthLimit; }
    void setLengthLimit(int limit) override { _lengthLimit = limit; }
    InputFilter inputFilter() const override { return _filter; }
    void setInputFilter(InputFilter filter) override { _filter = filter; }
    void setText(std::string_view text) override
    {
        // Raises "changed" but does not count as typing: a commitPending right after it raises no
        // "completed", unless an earlier edit was still open.
        _text = text;
        raise("changed", text);
    }
    std::string placeholder() const override { return _placeholder; }
    void setPlaceholder(std::string_view text) override { _placeholder = text; }
    void setPlaceholderColor(const PKColor&) override { }

private:
    int _lengthLimit = 0;
    InputFilter _filter = InputFilter::None;
    std::string _placeholder;
};

// Knows the text without its markup; ranges are noted only.
class RecordingTextEditPeer : public RecordingEntryPeer<PKNativeTextEditWidget, ControlHeight::AsGiven> {
public:
    // The whole text comes back as one segment with default style, since the markup was dropped on
    // the way in.
    std::vector<PKTextSegment> segments() const override { return { { {}, _text } }; }
    void setMarkup(std::string_view markup) override
    {
        // Replaces the text without raising anything; only type does that here.
        _text.clear();
        appendMarkup(markup);
    }
    void appendMarkup(std::string_view markup) override;
    void insertText(std::string_view text) override { _text += text; }
    void setReadOnlyTextColor(const PKColor&) override { }
    void setAlternateBackgroundColor(const PKColor&) override { }
    void setEditable(bool editable) override { isEditable = editable; }
    void setWrapLines(bool wrap) override { wrapsLines = wrap; }
    void setRangeBackgroundColor(int start, int end, const PKColor&) override
    {
        note(formatString("setRangeBackgroundColor %d %d", start, end));
    }
    void setRangeTextColor(int start, int end, const PKColor&) override
    {
        note(formatString("setRangeTextColor %d %d", start, end));
    }
    void setRangeUnderline(int start, int end, bool underline) override
    {
        note(formatString("setRangeUnderline %d %d %d", start, end, int(underline)));
    }
    void setWantsReturn(bool wants) override { _wantsReturn = wants; }
    bool wantsReturn() const override { return _wantsReturn; }
    void setColumnAlignment(int index, int alignment) override
    {
        // Grows to reach the index and does not shrink: alignment 1 for column 2 of an empty list
        // gives 0, 0, 1. The columns in between get 0, which is also the answer for columns beyond
        // the end.
        _columnAlignments.resize(std::max<size_t>(_columnAlignments.size(), index + 1));
        _columnAlignments[index] = alignment;
    }
    int columnAlignment(int index) const override
    {
        // The cast turns a negative index into a very large one, so it too gets 0.
        return size_t(index) < _columnAlignments.size() ? _columnAlignments[index] : 0;
    }
    void clearColumnAlignments() override { _columnAlignments.clear(); }
    void setSelection(int start, int length) override
    {
        note(formatString("setSelection %d %d", start, length));
    }
    int caretPosition() const override { return int(_text.size()); }

    bool isEditable = true;
    bool wrapsLines = true;

private:
    // Sends no text with "changed", so an owner has to ask for it.
    std::string changedArgument() const override { return {}; }

    bool _wantsReturn = false;
    std::vector<int> _columnAlignments;
};

class RecordingTokenFieldPeer : public RecordingPeer<PKNativeTokenFieldWidget> {
public:
    PKTagSet tokens() const override { return _tokens; }
    void setTokens(const PKTagSet& tokens) override
    {
        // The same tokens again are no change, which also stops an owner that writes the tokens
        // back from its handler.
        if (std::ranges::equal(tokens, _tokens))
            return;
        _tokens = tokens;
        raise("changed");
    }
    void setCompletions(const PKTagSet& completions) override { this->completions = completions; }
    void setFont(const PKFont*) override { }
    void setTokenColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }
    // Holds the text back without a notice; it becomes a token in commitPending, and a second call
    // replaces it.
    void type(std::string_view text) { _free = text; }
    void commitPending() override
    {
        if (_free.empty())
            return;
        // Emptied before the notice, so a commit from within the handler finds nothing left. The
        // action has another name than the "changed" of setTokens, which lets an owner tell typed
        // tokens from set ones.
        _tokens.insert(std::exchange(_free, {}));
        raise("tokenchanged");
    }

    PKTagSet completions;

private:
    PKTagSet _tokens;
    std::string _free; // typed, but no token yet
};

template <class Interface, ControlHeight controlHeight>
class RecordingRangePeer : public RecordingPeer<Interface, controlHeight> {
public:
    void setRange(double minimum, double maximum) override
    {
        // Whole numbers only: a range of 0 to 2.4 becomes 0 to 2. The present value is not fitted
        // to the new range, so the range should be set before the value.
        _minimum = std::round(minimum);
        _maximum = std::round(maximum);
    }
    // Rounded first and limited after: in a range of 0 to 10, 10.7 becomes 11 and then 10. The
    // minimum must not exceed the maximum, as std::clamp demands.
    void setValue(double value) override { _value = std::clamp(std::round(value), _minimum, _maximum); }
    double value() const override { return _value; }

protected:
    double _minimum = 0;
    double _maximum = 100;
    double _value = 0;
};
using RecordingProgressPeer = RecordingRangePeer<PKNativeProgressWidget, ControlHeight::AsGiven>;

class RecordingSliderPeer : public RecordingRangePeer<PKNativeSliderWidget, ControlHeight::Standard> {
public:
    // The limited value is in place before the owner hears of it. setValue by itself raises
    // nothing.
    void drag(double value)
    {
        setValue(value);
        raise("changed");
    }
};

class RecordingImagePeer : public RecordingPeer<PKNativeImageWidget> {
public:
    void loadAvatar(std::string_view email, int size) override
    {
        note(formatString("loadAvatar %s %d", email, size));
    }
    void setBackgroundColor(const PKColor&) override { }
};

class RecordingWebPeer : public RecordingPeer<PKNativeWebWidget> {
public:
    // Nothing is fetched; the address goes into the notes, as the text of loadHTML does.
    void loadUrl(std::string_view url) override { note(formatString("loadUrl %s", url)); }
    void loadHTML(std::string_view text) override { note(formatString("loadHTML %s", text)); }
};

class RecordingConsolePeer : public RecordingPeer<PKNativeConsoleWidget> {
public:
    void setTextColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }
    // Joined without a line break, so the caller's own breaks are the only ones in text.
    void appendText(std::string_view text) override { this->text += text; }
    void showPrompt() override { note("showPrompt"); }
    void clear() override { text.clear(); }

    std::string text;
};

// Selects and counts as a list on a screen does. A test clicks and edits by calling the widget.
class RecordingGridPeer : public RecordingPeer<PKNativeGridWidget> {
public:
    void setFont(const PKFont*) override { }
    void setRowCount(int) override;
    int rowCount() const override { return _rowCount; }
    // The first column stays, since columnCount subtracts it.
    void removeAllColumns() override { _columns.resize(1); }
    void addColumn(std::string_view key, ColumnKind, std::string_view title, float width) override
    {
        _columns.push_back({ std::string(key), std::string(title), width });
    }
    void setColumnWidth(std::string_view key, float width) override
    {
        // Lets one lookup serve readers and writers; the columns themselves are not const. An
        // unknown key is ignored, and columnWidth answers 0 for it.
        if (auto* column = const_cast<Column*>(columnNamed(key)))
            column->width = width;
    }
    float columnWidth(std::string_view key) const override
    {
        return columnNamed(key) ? columnNamed(key)->width : 0;
    }
    int columnCount() const override { return int(_columns.size()) - 1; }
    // The index includes the hidden column: 0 is that one and 1 the first that was added. With two
    // columns added, columnCount is 2 and the last key is at 2.
    std::string columnKey(int index) const override { return _columns.at(index).key; }
    std::string columnTitle(std::string_view key) const override
    {
        return columnNamed(key) ? columnNamed(key)->title : "";
    }
    std::string sortedColumnKey() const override { return {}; }
    void setEmptyText(std::string_view text) override { emptyText = text; }
    void setHeaderVisible(bool visible) override { isHeaderVisible = visible; }
    void setRowHeight(float height) override { rowHeight = height; }
    void setMultipleSelection(bool multiple) override { isMultiple = multiple; }
    void holdSelectionNotices(bool hold) override
    {
        // Holds nest: after two holds it takes two releases before notices flow again. A release
        // too many stays at 0 instead of owing one to the next hold. Nothing that was held back is
        // sent on release.
        _noticeHolds = std::max(0, _noticeHolds + (hold ? 1 : -1));
    }
    void holdRedraw(bool hold) override { note(hold ? "holdRedraw 1" : "holdRedraw 0"); }
    void reloadData() override { note("reloadData"); }
    bool selectRow(int) override;
    bool selectRows(const std::set<int>&) override;
    // The set is ordered, so of several selected rows this is the topmost.
    int selectedRow() const override { return _selection.empty() ? -1 : *_selection.begin(); }
    std::set<int> selectedRows() const override { return _selection; }
    // Selects the row, with its notice, and opens no editor.
    void editCell(int row, std::string_view) override { selectRow(row); }
    bool isRowInView(int row) const override { return row >= 0 && row < _rowCount; }
    void showRow(int) override { }
    int clickedRow() const override { return selectedRow(); }
    void forgetClick() override { }
    std::string clickedColumnKey() const override { return {}; }
    void clearHighlightRanges() override { highlights.clear(); }
    void addHighlightRange(int first, int last) override { highlights.emplace_back(first, last); }
    void sendSelectionChanged() override;
    PKPoint scrollOffset() const override { return _scrollOffset; }
    void setScrollOffset(PKPoint offset) override { _scrollOffset = offset; }
    void setHeaderTextColor(const PKColor&) override { }
    void setHeaderBackgroundColor(const PKColor&) override { }
    void setHeaderLineColor(const PKColor&) override { }
    void setSelectedTextColor(const PKColor&) override { }
    void setSelectedBackgroundColor(const PKColor&) override { }
    void setTextColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }
    void setAlternateBackgroundColor(const PKColor&) override { }

    std::string emptyText;
    bool isHeaderVisible = true;
    bool isMultiple = true;
    float rowHeight = 0;
    std::vector<std::pair<int, int>> highlights;

private:
    struct Column {
        std::string key;
        std::string title;
        float width = 0;
    };
    const Column* columnNamed(std::string_view key) const
    {
        const auto found = std::ranges::find(_columns, key, &Column::key);
        // Points into the vector, so it holds only until a column is added or removed.
        return found != _columns.end() ? &*found : nullptr;
    }

    std::vector<Column> _columns { {} }; // with the hidden one
    int _rowCount = 0;
    std::set<int> _selection;
    int _noticeHolds = 0;
    PKPoint _scrollOffset;
};

class RecordingMenubarPeer : public RecordingPeer<PKNativeMenubarWidget> {
public:
    void setPickerVisible(bool visible) override { isPickerVisible = visible; }
    void setPickerSelection(std::string_view text) override { _pickerSelection = text; }
    std::string pickerSelection() const override { return _pickerSelection; }
    void setChangedSuppressed(bool suppressed) override { _suppressed = suppressed; }
    void removeAllItems() override
    {
        _tabs.clear();
        // No tab is current after this, and addItem does not choose one, unlike in
        // RecordingPullDownPeer.
        _current = -1;
    }
    void addItem(std::string_view key, std::string_view label) override { _tabs.emplace_back(key, label); }
    int itemCount() const override { return int(_tabs.size()); }
    bool selectKey(std::string_view key) override { return selectIndex(indexOfKey(key)); }
    bool selectIndex(int index) override
    {
        if (index < 0 || index >= itemCount())
            return false;
        // The index is stored before the notice, so a handler that asks for currentKey gets the
        // new tab. Choosing the current tab again, or choosing while suppressed, is silent but
        // still returns true.
        if (std::exchange(_current, index) != index && !_suppressed)
            raise("changed", currentKey());
        return true;
    }
    std::string currentKey() const override { return keyAt(_current); }
    int currentIndex() const override { return _current; }
    std::string keyAt(int index) const override
    {
        return index < 0 || index >= itemCount() ? "" : _tabs[index].first;
    }
    // Throws std::out_of_range for a bad index, while keyAt answers with an empty key.
    void setKeyAt(int index, std::string_view key) override { _tabs.at(index).first = key; }
    int indexOfKey(std::string_view key) const override
    {
        const auto found = std::ranges::find(_tabs, key, &std::pair<std::string, std::string>::first);
        return found != _tabs.end() ? int(found - _tabs.begin()) : -1;
    }
    std::string textForKey(std::string_view key) const override
    {
        const int index = indexOfKey(key);
        return index < 0 ? "" : _tabs[index].second;
    }
    void setTextForKey(std::string_view key, std::string_view label) override
    {
        // An unknown key changes nothing and adds no tab.
        if (const int index = indexOfKey(key); index >= 0)
            _tabs[index].second = label;
    }
    void setFont(const PKFont*) override { }
    void setSeparatorColor(const PKColor&) override { }
    void setSelectedTextColor(const PKColor&) override { }
    void setSelectedBackgroundColor(const PKColor&) override { }
    void setTextColor(const PKColor&) override { }
    void setBackgroundColor(const PKColor&) override { }

    bool isPickerVisible = false;

private:
    std::vector<std::pair<std::string, std::string>> _tabs; // key and label
    int _current = -1;
    bool _suppressed = false;
    std::string _pickerSelection;
};

// Chooses what the test has put here, once.
class RecordingPopupMenu : public PKNativePopupMenu {
public:
    // Shared by all menus, because the program creates the menu itself by name and a test cannot
    // get at that object. One that no menu has used stays for the next test.
    static inline std::function<std::optional<std::string>(const std::vector<PKMenuItem>&)> choose;

    std::optional<std::string> popup(
        PKWidgetBase&, PKPoint, bool rightAligned, const std::vector<PKMenuItem>&) override;
};
