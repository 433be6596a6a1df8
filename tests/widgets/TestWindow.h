#pragma once

#include "support/RecordingPeers.h"
#include "widgets/PKCustomWidget.h"

#include <QCoreApplication>

// A window for the widgets under test, 400 x 300. It keeps every action that reaches it: "ok clicked", "name
// changed Ann".
class TestWindow : public PKCustomWidget {
public:
    TestWindow()
        : PKCustomWidget("PANativeDialogWidget", nullptr)
    {
        setName("window");
        setFrame({ 0, 0, 400, 300 });
        recordedCalls(*this).calls.clear();
    }

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        const bool handled = PKCustomWidget::sendAction(sender, action, argument);
        actions.push_back(std::string(sender) + ' ' + std::string(action)
            + (argument.empty() ? "" : " " + std::string(argument)));
        return handled;
    }

    std::vector<std::string> actions;
};
