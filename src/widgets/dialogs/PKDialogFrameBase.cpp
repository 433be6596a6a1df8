/*
 * Carries a dialog from its first page to its end. prepare builds the pages and shows the first,
 * showPage swaps them, and clicks on the closing buttons post "enddialog", which reaches the
 * endDialog of the derived class and there closeWindow. Almost every step can run handlers that
 * delete the dialog, so the methods watch life() and touch no member once it is gone. A modal
 * dialog hands its result to the caller, a modeless one deletes itself, and a view dialog only
 * centres its pages in a panel.
 */
#include "widgets/dialogs/PKDialogFrameBase.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"
#include "widgets/contents/PKFont.h"
#include "widgets/PKHorzRuleWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>
#include <cmath>

PKDialogFrameBase::PKDialogFrameBase(
    std::string_view peerClass, std::string_view title, PKCustomWidget* parent)
    : PKCustomWidget(peerClass, parent)
{
    if (nativeWidget())
        nativeWidget()->setTitle(title);
    // The root content has to exist before refresh, which sets its fill colour.
    setRootContent(std::make_unique<PKContent>());
    PKDialogFrameBase::refresh();
}

PKDialogFrameBase::~PKDialogFrameBase()
{
    // A dialog that goes without having ended still stores what was typed. After an end there is
    // nothing to do: closeWindow has committed the edits or, on "cancel", left them out on
    // purpose.
    if (!_hasEnded)
        commitPending();
}

const PKActionMap& PKDialogFrameBase::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "enddialog", actionHandler<&PKDialogFrameBase::endDialog> },
        { "close", "clicked", actionHandler<&PKDialogFrameBase::close> },
        { "cancel", "clicked", actionHandler<&PKDialogFrameBase::cancel> },
        { "next", "clicked", actionHandler<&PKDialogFrameBase::showNextPage> },
        { "previous", "clicked", actionHandler<&PKDialogFrameBase::showPreviousPage> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

bool PKDialogFrameBase::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    // The handler may delete the dialog. What is needed afterwards is therefore worked out before
    // the call, and members are read only while the watch holds.
    const auto alive = life().watch();
    const bool isChange = action == "changed";
    // Takes "enddialog" for its own: any page may end the dialog.
    const bool handled
        = PKActionTarget::sendAction(action == "enddialog" ? name() : sender, action, argument);
    // Any change on a page may make it valid or invalid, so the closing button is brought up to
    // date each time.
    if (alive && isChange && isVisible())
        updateCloseButton();
    return handled;
}

// Presses the button that closes the dialog, as Tab passes buttons by. Beside "Cancel" it says yes: Return
// presses it. Alone it only leaves: Escape presses it, and Return just ends the edit in a field.
bool PKDialogFrameBase::keyDown(std::string_view character)
{
    PKButtonWidget* const way = closeButton();
    if (!way || character != (button("cancel", "cancel") ? returnKey : escapeKey))
        return false;
    // A disabled or hidden button still uses up the key: nothing is clicked, yet the answer is
    // true. The click may end the dialog, so no member is used after it.
    if (way->isEnabled() && way->isVisible())
        way->raise("clicked");
    return true;
}

std::vector<PKDialogPageBase*> PKDialogFrameBase::pages() const
{
    std::vector<PKDialogPageBase*> pages;
    // The order of the children is the order of the pages, which the step buttons and the counter
    // follow. Other children, such as the step controls, are passed over.
    for (PKWidgetBase* child : children()) {
        if (auto* page = dynamic_cast<PKDialogPageBase*>(child))
            pages.push_back(page);
    }
    return pages;
}

PKDialogPageBase* PKDialogFrameBase::pageNamed(std::string_view name) const
{
    const auto pages = this->pages();
    const auto found = std::ranges::find(pages, name, &PKDialogPageBase::name);
    return found != pages.end() ? *found : nullptr;
}

unsigned PKDialogFrameBase::currentPageNumber() const
{
    // A number given to the page wins, and -1 means that it has none. Otherwise the place of the
    // first visible page counts from 1, so the second of three gives 2; with no page visible the
    // answer is 0.
    if (_currentPage && _currentPage->pageNumber() != -1)
        return unsigned(_currentPage->pageNumber());
    const auto pages = this->pages();
    const auto shown = std::ranges::find_if(pages, &PKWidgetBase::isVisible);
    return shown != pages.end() ? unsigned(shown - pages.begin()) + 1 : 0;
}

PKDialogPageBase* PKDialogFrameBase::pageBeside(int step) const
{
    const auto pages = this->pages();
    const auto current = std::ranges::find(pages, currentPage());
    // With three pages and the last one shown, a step of 1 gives 2 + 1 = 3, which is past the end,
    // so the answer is null. It is null as well while no page is current.
    const auto beside = current - pages.begin() + step;
    return current != pages.end() && beside >= 0 && size_t(beside) < pages.size() ? pages[beside] : nullptr;
}

// The frame's own button below several pages, or that of the only page, which may be built anew.
PKButtonWidget* PKDialogFrameBase::button(std::string_view stepName, std::string_view pageName) const
{
    PKWidgetBase* button = childNamed(stepName);
    // With a single page the frame's own child is ignored, even if there is one of that name. The
    // cast gives null for a missing child or one that is no button.
    if (const auto pages = this->pages(); pages.size() == 1)
        button = pages.front()->childNamed(pageName);
    return dynamic_cast<PKButtonWidget*>(button);
}

// A page may end the dialog at once, when it finds nothing to ask.
void PKDialogFrameBase::prepare()
{
    const auto alive = life().watch();
    const auto pages = this->pages();
    // Made once only, so a dialog that is run again keeps the controls it has.
    if (pages.size() > 1 && !childNamed("next"))
        makeStepControls();
    for (PKDialogPageBase* page : pages) {
        page->create();
        if (!alive)
            return;
        page->setVisible(false);
    }
    // On a second run the first page may still be the current one, and showPage would then return
    // without showing it.
    _currentPage = nullptr;
    if (!pages.empty())
        showPage(pages.front());
    if (!alive)
        return;
    setVisible(true);
    if (auto* peer = nativeWidget()) {
        // The button of a single page is a child of that page, so it can be found only after
        // create has built it.
        peer->setCancelButton(button("cancel", "cancel"));
        peer->focusFirstField();
    }
}

void PKDialogFrameBase::showPage(PKDialogPageBase* page)
{
    if (page == currentPage())
        return;
    const auto alive = life().watch();
    // Hiding the old page completes its edit, and a handler may delete the page that is to come.
    // The weak pointer then turns null and the dialog is left without a current page.
    const PKWeakPointer<PKDialogPageBase> next(page);
    if (_currentPage)
        _currentPage->setVisible(false); // which may set off anything
    if (!alive)
        return;
    _currentPage = next;
    if (next) {
        next->setVisible(true);
        updateCloseButton();
        // Sent only once the page is visible and checked, so handlers may change what it shows.
        // They may also end the dialog, hence the next test.
        next->sendAction(name(), "visible", {});
        if (!alive)
            return;
    }
    // The counter and the titles of the step buttons depend on the current page and are set during
    // layout.
    relayout();
    if (nativeWidget())
        nativeWidget()->focusFirstField();
}

void PKDialogFrameBase::showNextPage(std::string_view)
{
    // On the last page the same button reads "Finished" and ends the dialog like "close".
    if (auto* next = pageBeside(1))
        showPage(next);
    else
        postEnd("close");
}

void PKDialogFrameBase::showPreviousPage(std::string_view)
{
    if (auto* previous = pageBeside(-1))
        showPage(previous);
}

bool PKDialogFrameBase::updateCloseButton()
{
    // The page is asked even where there is no button to enable, as callers use the answer.
    // Without a page the dialog counts as valid.
    const bool isValid = !_currentPage || _currentPage->validate();
    if (auto* button = closeButton())
        button->setEnabled(isValid);
    return isValid;
}

void PKDialogFrameBase::close(std::string_view)
{
    postEnd("close");
}

void PKDialogFrameBase::cancel(std::string_view)
{
    postEnd("cancel");
}

// Waits until the click has been dealt with: the dialog may be gone afterwards.
void PKDialogFrameBase::postEnd(std::string_view result)
{
    postAction(name(), "enddialog", result);
}

bool PKDialogFrameBase::closeWindow(std::string_view result)
{
    // An end counts once. A handler that ends the dialog again while edits are committed below is
    // turned away here.
    if (!nativeWidget() || _hasEnded)
        return false;
    // Result and flag are set before anything else runs: isCancelled reads both, and pages ask it
    // to drop edits that end only because the window closes.
    _result = result;
    _hasEnded = true;
    const auto alive = life().watch();
    if (!isCancelled())
        commitPending();
    if (!alive)
        return false;
    nativeWidget()->setCancelButton(nullptr);
    nativeWidget()->close();
    // Closing the window may delete the dialog too; true tells the caller that it still exists.
    return bool(alive);
}

void PKDialogFrameBase::refresh()
{
    rootContent()->setFillColor(PKApp::current()->paletteColor(backgroundColorIndex()));
    PKCustomWidget::refresh();
}

void PKDialogFrameBase::makeStepControls()
{
    make<PKHorzRuleWidget>("rule");
    make<PKStaticWidget>("pagecounter");
    // The names are those in the action map, which is how the clicks reach the frame. Titles and
    // places come from layoutSteps.
    for (const char* name : { "previous", "next", "cancel" })
        make<PKButtonWidget>(name);
}

// Pages first: the window takes its size from theirs.
void PKDialogFrameBase::layoutPasses()
{
    layoutPages();
    PKCustomWidget::layoutPasses();
}

void PKDialogFrameBase::layoutPages()
{
    PKCustomWidget::layoutChildren();
}

void PKDialogFrameBase::layoutContent()
{
    const auto pages = this->pages();
    if (pages.empty())
        return;
    PKRect area;
    // Each page is taken from the same corner, so the union has the greatest width and the
    // greatest height: 300 x 200 and 250 x 260 give 300 x 260.
    for (const PKDialogPageBase* page : pages)
        area.unionWith(PKRect({}, page->frame().size()));
    if (pages.size() == 1)
        setFrame(PKRect(frame().origin(), area.size()));
    else
        layoutSteps(area.size());
    PKCustomWidget::layoutContent();
}

void PKDialogFrameBase::layoutSteps(PKSize pageSize)
{
    const PKFont& font = *PKApp::current()->standardFont();
    const float column = font.averageCharacterWidth();
    const float line = font.lineHeight();

    // Three lines below the pages hold the steps. With a line of 20, a page of 400 x 200 asks for
    // 400 x 260. The bounds are read after setFrame, as the window may get less: at 240 the page
    // moves up by 20 and the steps start at 180.
    const PKSize wanted(std::max(pageSize.width, 34.0f), std::max(pageSize.height + 3 * line, 0.0f));
    setFrame(PKRect(frame().origin(), wanted));
    // On a low screen the pages lose their tops, where the titles are: entries and steps stay in sight.
    const float cutOff = std::floor(std::max(wanted.height - bounds().height, 0.0f));
    centerPage(currentPage(), -cutOff);
    pageSize.height -= cutOff;

    // Buttons are placed from right to left, 10 columns wide and 12 apart. With a column of 8 and
    // a width of 400 they start at 304, 208 and 112. Heights add up to the three lines: 0.75
    // above, 1.5 for the button, 0.75 below.
    PKRect place(pageSize.width - 12 * column, pageSize.height + 0.75f * line, 10 * column, 1.5f * line);
    const auto placeButton = [&](const char* name, std::string_view title, bool isShown) {
        auto* button = dynamic_cast<PKButtonWidget*>(childNamed(name));
        if (!button)
            return;
        button->setText(title);
        button->setFrame(place);
        button->setVisible(isShown);
        place.x -= 12 * column;
    };
    placeButton("cancel", "Cancel", true);
    placeButton("next", pageBeside(1) ? "Next" : "Finished", true);
    // Hidden on the first page.
    placeButton("previous", "Previous", pageBeside(-1));

    const auto placeLabel = [&](const char* name, const PKRect& frame) {
        if (auto* label = dynamic_cast<PKCustomWidget*>(childNamed(name))) {
            label->setFrame(frame);
            label->relayout();
        }
    };
    if (auto* counter = childNamed("pagecounter"))
        counter->setText(formatString("%u of %u", currentPageNumber(),
            _shownPageCount == -1 ? unsigned(pages().size()) : unsigned(_shownPageCount)));
    placeLabel("pagecounter",
        { std::round(2 * column), std::round(pageSize.height + line), std::round(6 * column),
            std::round(line) });
    placeLabel("rule",
        { std::round(2 * column), std::round(pageSize.height),
            std::max(std::round(pageSize.width - 4 * column), 0.0f), 1 });
}

void PKDialogFrameBase::centerPage(PKDialogPageBase* page, float top)
{
    if (!page)
        return;
    // With bounds of 500 a page of 300 starts at 100. A page wider than the bounds starts left of
    // them and loses as much on either side.
    const PKSize size = page->frame().size();
    page->setFrame(PKRect({ (bounds().width - size.width) / 2, top }, size));
}

PKModalDialog::PKModalDialog(std::string_view title, PKCustomWidget* parent)
    : PKDialogFrameBase("PANativeModalDialogWidget", title, parent)
{
}

std::string PKModalDialog::runModal()
{
    if (!nativeWidget())
        return {};
    // Clears what an earlier run left behind; otherwise closeWindow would refuse to end this one.
    _hasEnded = false;
    _result.clear();
    prepare();
    // A page may have ended the dialog during prepare, and then its window must not be activated.
    if (!_hasEnded)
        nativeWidget()->activate();
    return _result;
}

// A modal dialog belongs to the function that runs it, so the parent that goes only cancels it.
void PKModalDialog::deleteWithParent()
{
    leaveParent();
    // Commits no edit, and leaves "cancel" for runModal to return. If the dialog had already
    // ended, its result stays.
    endDialog("cancel");
}

PKModelessDialog::PKModelessDialog(std::string_view title, PKCustomWidget* parent)
    : PKDialogFrameBase("PANativeModelessDialogWidget", title, parent)
{
}

void PKModelessDialog::open(std::unique_ptr<PKModelessDialog> dialog)
{
    // Ownership is given up before prepare, because a page may end the dialog there and endDialog
    // deletes it; a unique_ptr would delete it a second time.
    PKModelessDialog* const opened = dialog.release(); // deleted by endDialog, or its parent
    const auto alive = opened->life().watch();
    opened->prepare();
    if (alive && opened->nativeWidget())
        opened->nativeWidget()->activate();
}

void PKModelessDialog::endDialog(std::string_view result)
{
    // False means that it had ended before, has no window or is already gone, so the dialog is not
    // deleted twice.
    if (closeWindow(result))
        delete this;
}

PKViewDialog::PKViewDialog(PKCustomWidget* parent, std::string_view title)
    : PKDialogFrameBase("PANativeCustomWidget", title, parent)
{
    // While the base constructor ran its own refresh, backgroundColorIndex still answered for the
    // base class.
    refresh(); // in its own colour
}

void PKViewDialog::layoutPages()
{
    // The panel sets the size here, so the pages are moved within it instead of the frame being
    // fitted to them.
    for (PKDialogPageBase* page : pages()) {
        centerPage(page);
        page->relayout();
    }
}
