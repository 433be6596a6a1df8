#pragma once

#include "platform/controls/PANativeCustomWidget.h"

#include <optional>

class PKDocumentBase;
class PKRootWidgetBase;

// The window of a pane of the main window, and the document that the pane shows. Whoever makes the pane
// places the window.
class PANativeRootWidget : public PANativeCustomWidget {
public:
    ~PANativeRootWidget() override;
    // Of every pane, in the order in which they were made
    static const std::vector<PANativeRootWidget*>& all();
    PKRootWidgetBase* rootWidget() const;
    PKDocumentBase* document() const { return _document; }
    void showDocumentTitle();

    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override;
    PKRect frame() const override; // on the screen
    void setFrame(const PKRect&) override { }
    void setEnabled(bool) override { }

    void attachDocument(std::string_view path) override;
    void detachDocument() override;
    // The next two act when the caller has returned.
    void postAttachDocument(std::string_view path) override;
    void postExplore(std::string_view text) override;
    void quitApplication() override;
    void suspendRedraw() override;
    void resumeRedraw() override;

private:
    void closeDocument();

    PKDocumentBase* _document = nullptr;
    std::string _handle;
    std::optional<std::string> _postedPath; // the last one only, as a key may run through the list
};
