/*
 * Holds the longer parts of the recording peers: the modal loop, the room left by scroll bars, the
 * removal of markup, the selection of the grid and the one-time choice in a popup menu.
 * registerRecordingPeers connects them to the program, which creates its peers by class name;
 * several names can share one class. Notices from the grid pass through its hold count, so that a
 * held change alters the selection silently.
 */
#include "support/RecordingPeers.h"

#include "support/RecordingDrawing.h"

#include "widgets/grids/PKVirtualGridWidget.h"

#include <QEventLoop>

RecordedCalls& recordedCalls(PKWidgetBase& widget)
{
    // The cast to a reference throws std::bad_cast if the widget's peer is not a recording one.
    return dynamic_cast<RecordedCalls&>(*widget.nativeWidget());
}

void RecordingModalPeer::activate()
{
    RecordingTopPeer::activate();
    QEventLoop loop;
    // Refers to a loop on this stack frame, so it may run only while exec does. Any later
    // statement of the caller waits until close has been called, from an event or a handler.
    _leave = [&loop] { loop.quit(); };
    loop.exec();
}

void RecordingModalPeer::close()
{
    RecordingTopPeer::close();
    // Taken out before it runs, so a second close does not reach for a loop that is gone. A close
    // without activate just notes the call.
    if (auto leave = std::exchange(_leave, nullptr))
        leave();
}

PKSize RecordingScrollPeer::size() const
{
    constexpr float bar = 10;
    // A bar at the bottom costs height and one at the side costs width. A frame of 100 x 50 with a
    // canvas of 120 x 40 leaves 100 x 40. Both tests use the full frame, so one bar does not bring
    // about the other.
    const bool below = _contentSize.width > _frame.width;
    const bool beside = _contentSize.height > _frame.height;
    return { _frame.width - (beside ? bar : 0), _frame.height - (below ? bar : 0) };
}

void RecordingScrollPeer::setContentSize(PKSize size)
{
    note(formatString("setContentSize %g %g", size.width, size.height));
    _contentSize = size;
}

// Styles and tags are an escape and a letter, or an escape and a name in angle brackets.
void RecordingTextEditPeer::appendMarkup(std::string_view markup)
{
    // The loop's own step passes the last character of a tag or the style letter: escape, "b",
    // "Hi" leaves "Hi". A tag without its closing bracket swallows the rest, and an escape at the
    // very end adds nothing.
    for (size_t i = 0; i < markup.size(); ++i) {
        if (markup[i] != '\x1b')
            _text += markup[i];
        else if (++i < markup.size() && markup[i] == '<')
            i = std::min(markup.find('>', i), markup.size());
    }
}

void RecordingGridPeer::setRowCount(int count)
{
    note(formatString("setRowCount %d", count));
    _rowCount = count;
    // Rows from count on are gone: with rows 1 and 4 selected, a count of 3 keeps row 1. If
    // nothing is left, row 0 is selected and announced, unless notices are held.
    _selection.erase(_selection.lower_bound(count), _selection.end());
    if (count > 0 && _selection.empty() && !_noticeHolds)
        selectRow(0);
}

bool RecordingGridPeer::selectRow(int row)
{
    // A row outside the list clears the selection, and the notice goes out all the same, with an
    // empty argument.
    _selection.clear();
    if (row >= 0 && row < _rowCount)
        _selection.insert(row);
    sendSelectionChanged();
    return true;
}

bool RecordingGridPeer::selectRows(const std::set<int>& rows)
{
    // The same set again raises nothing. Unlike selectRow, this neither checks the rows against
    // the count nor sends a tag with the notice.
    if (rows != _selection) {
        _selection = rows;
        if (!_noticeHolds)
            raise("changed");
    }
    return true;
}

void RecordingGridPeer::sendSelectionChanged()
{
    if (_noticeHolds)
        return;
    auto& grid = dynamic_cast<PKVirtualGridWidget&>(*_owner);
    raise("changed", _selection.empty() ? std::string() : grid.cellValue(selectedRow(), tagColumn));
}

std::optional<std::string> RecordingPopupMenu::popup(
    PKWidgetBase&, PKPoint, bool, const std::vector<PKMenuItem>& items)
{
    // Removed before it is called, so it answers one menu only and may itself set the next choice.
    // With none set, the menu counts as dismissed.
    const auto chooser = std::exchange(choose, nullptr);
    return chooser ? chooser(items) : std::nullopt;
}

void registerRecordingPeers()
{
    registerRecordingDrawing();
    for (const char* name : { "PANativeCustomWidget", "PANativeBusyWidget" })
        registerClass<RecordingCustomPeer>(name);
    for (const char* name : { "PANativeStaticTextFieldWidget", "PANativeSegmentedWidget" })
        registerClass<RecordingLinePeer>(name);
    registerClass<RecordingSplitButtonPeer>("PANativeSplitButtonWidget");
    for (const char* name : { "PANativeDialogWidget", "PANativeModelessDialogWidget", "PANativeRootWidget" })
        registerClass<RecordingTopPeer>(name);
    registerClass<RecordingModalPeer>("PANativeModalDialogWidget");
    registerClass<RecordingScrollPeer>("PANativeCustomScrollWidget");
    registerClass<RecordingButtonPeer>("PANativeButtonWidget");
    registerClass<RecordingColorPickerPeer>("PANativeColorPickerWidget");
    registerClass<RecordingComboPeer>("PANativeComboWidget");
    registerClass<RecordingPullDownPeer>("PANativePullDownWidget");
    registerClass<RecordingDateTimePeer>("PANativeDateTimeWidget");
    registerClass<RecordingTextFieldPeer>("PANativeTextFieldWidget");
    registerClass<RecordingTextFieldPeer>("PANativeSecureTextWidget");
    registerClass<RecordingTextEditPeer>("PANativeTextEditWidget");
    registerClass<RecordingTokenFieldPeer>("PANativeTokenFieldWidget");
    registerClass<RecordingProgressPeer>("PANativeProgressWidget");
    registerClass<RecordingSliderPeer>("PANativeSliderWidget");
    registerClass<RecordingImagePeer>("PANativeImageWidget");
    registerClass<RecordingWebPeer>("PANativeWebWidget");
    registerClass<RecordingConsolePeer>("PANativeConsoleWidget");
    registerClass<RecordingGridPeer>("PANativeGridWidget");
    registerClass<RecordingMenubarPeer>("PANativeMenubarWidget");
    registerClass<RecordingPopupMenu>("PANativePopupMenu");
}
