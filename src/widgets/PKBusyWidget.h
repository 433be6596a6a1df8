#pragma once

#include "core/PKThread.h"
#include "widgets/PKCustomWidget.h"

#include <atomic>

// Lies over a widget that waits for a worker: a message, or a spinner.
class PKBusyWidget : public PKCustomWidget {
public:
    explicit PKBusyWidget(PKCustomWidget* busyWidget);
    ~PKBusyWidget() override;

    const PKActionMap& actionMap() const override;
    void refresh() override;

private:
    void showMessage();
    void showSpinner(std::string_view);
};

class PKSpinContent : public PKContent {
public:
    static constexpr unsigned spokeCount = 12;

    explicit PKSpinContent(PKWidgetBase&);
    void draw(PKDrawingContext&) override;

private:
    PKColor _spokeColor;
    // The thread turns the spinner and may end after it.
    std::shared_ptr<std::atomic<unsigned>> _step = std::make_shared<std::atomic<unsigned>>(0);
    PKRunningThread _thread;
};
