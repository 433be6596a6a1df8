#pragma once

#include "core/objects/PKThread.h"
#include "widgets/PKCustomWidget.h"

#include <atomic>

// Lies over a widget that waits for a worker: a message, or a spinner.
class PKBusyWidget : public PKCustomWidget {
public:
    explicit PKBusyWidget(PKCustomWidget* busyWidget);
    ~PKBusyWidget() override;

    const PKActionMap& actionMap() const override;
    void refresh() override;
    void layoutContent() override;

private:
    void showMessage();
    void showSpinner(std::string_view);
};

// Twelve spokes; a thread of its own turns them, as the interface may be busy.
class PKSpinContent : public PKContent {
public:
    static constexpr unsigned spokeCount = 12;

    explicit PKSpinContent(PKWidgetBase&);
    ~PKSpinContent() override;
    void draw(PKDrawingContext&) override;
    void advance();

private:
    PKWidgetBase& _widget;
    PKColor _spokeColor;
    std::atomic<unsigned> _step { 0 };
    std::unique_ptr<PKThread> _thread;
};
