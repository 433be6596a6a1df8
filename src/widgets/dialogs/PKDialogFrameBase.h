#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKButtonWidget.h"

// Holds pages, made as its children, and shows one at a time. A single page brings its own "close" and
// "cancel" buttons; below several there are buttons to step through them. Actions of the pages end here.
class PKDialogFrameBase : public PKCustomWidget {
public:
    static constexpr std::string_view returnKey = "\r", escapeKey = "\x1B";

    PKDialogFrameBase(std::string_view peerClass, std::string_view title, PKCustomWidget* parent);
    ~PKDialogFrameBase() override;

    const PKActionMap& actionMap() const override;
    PKDialogFrameBase* dialogFrame() override { return this; }
    std::vector<PKDialogPageBase*> pages() const;
    PKDialogPageBase* pageNamed(std::string_view) const;
    PKDialogPageBase* currentPage() const { return _currentPage.get(); }
    unsigned currentPageNumber() const;
    void setShownPageCount(int count) { _shownPageCount = count; } // -1: as many as there are

    void prepare(); // creates the pages and shows the first one
    void showPage(PKDialogPageBase*);
    // Enables the button that closes the dialog if the page allows it, and answers whether it does.
    bool updateCloseButton();
    // The dialog ends with "close", "cancel" or the argument of the action "enddialog". "cancel" drops what
    // was typed last: a dialog whose edits count at once calls commitPending first.
    virtual void endDialog(std::string_view /*result*/) { }
    bool isCancelled() const { return _hasEnded && _result == "cancel"; }
    virtual int backgroundColorIndex() const { return InterfaceColor::dialog; }

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    bool keyDown(std::string_view character) override;
    void refresh() override;
    void layoutContent() override;
    void layoutChildren() override { } // layoutPages has done it

protected:
    void layoutPasses() override;
    virtual void layoutPages();
    void centerPage(PKDialogPageBase*, float top = 0);
    void showNextPage(std::string_view = {}); // after the last one the dialog closes
    void showPreviousPage(std::string_view = {});
    // Ends a dialog that has a window. False when it had ended before, or is gone now.
    bool closeWindow(std::string_view result);

    std::string _result;
    bool _hasEnded = false;

private:
    void close(std::string_view);
    void cancel(std::string_view);
    void postEnd(std::string_view result);
    void makeStepControls();
    void layoutSteps(PKSize pageSize);
    PKDialogPageBase* pageBeside(int step) const;
    PKButtonWidget* button(std::string_view stepName, std::string_view pageName) const;
    PKButtonWidget* closeButton() const { return button("next", "close"); }

    PKWeakPointer<PKDialogPageBase> _currentPage;
    int _shownPageCount = -1;
};

// Runs until it is ended, while the rest of the program waits. It belongs to whoever runs it: when its parent
// goes meanwhile, it is cancelled but not deleted.
class PKModalDialog : public PKDialogFrameBase {
public:
    PKModalDialog(std::string_view title, PKCustomWidget* parent);
    std::string runModal(); // the result
    void endDialog(std::string_view result) override { closeWindow(result); }

private:
    void deleteWithParent() override;
};

// Stays open beside the main window and deletes itself when it ends.
class PKModelessDialog : public PKDialogFrameBase {
public:
    PKModelessDialog(std::string_view title, PKCustomWidget* parent);
    static void open(std::unique_ptr<PKModelessDialog>); // with its pages
    void endDialog(std::string_view result) override;
};

// Shows a page inside a panel, in the middle, for as long as the panel lives.
class PKViewDialog : public PKDialogFrameBase {
public:
    PKViewDialog(PKCustomWidget* parent, std::string_view title);
    int backgroundColorIndex() const override { return InterfaceColor::view; }
    void layoutContent() override { PKCustomWidget::layoutContent(); }

protected:
    void layoutPages() override;
};
