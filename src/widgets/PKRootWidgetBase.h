#pragma once

#include "widgets/PKCustomWidget.h"

class PKDocumentBase;

// What the window of a pane asks of the root widget in it. The widget makes its window as
// "PANativeRootWidget", without a parent; the main window puts it into its splitter.
class PKRootWidgetBase : public PKCustomWidget {
public:
    PKRootWidgetBase()
        : PKCustomWidget("PANativeRootWidget", nullptr)
    {
    }
    virtual void setDocument(PKDocumentBase*) = 0; // null empties the pane
    virtual void showOpenFailure(std::string_view /*path*/, std::string_view /*reason*/) { }
    virtual void closeCurrentDocument() = 0;
    virtual bool exploreTo(std::string_view) = 0;
};
