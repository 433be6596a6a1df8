#pragma once

#include "widgets/PKCustomWidget.h"
#include "widgets/PKNativeWidgets.h"

class PKWebWidget : public PKWidgetBase {
public:
    explicit PKWebWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeWebWidget", parent)
    {
    }
    PKNativeWebWidget* nativeWidget() const { return peerAs<PKNativeWebWidget>(); }
};

// The web page at the address of its definition, or a page that says why not.
class PKDocumentPanel : public PKCustomWidget {
public:
    explicit PKDocumentPanel(PKCustomWidget* parent);

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override { _web.setFrame(bounds()); }

private:
    void loadPage();
    void showFailure(std::string_view message);

    PKWebWidget& _web;
};

std::string failurePage(std::string_view message); // HTML; the message is plain text
