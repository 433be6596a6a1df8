#pragma once

#include "support/TestPane.h"

// While it lives, the pane hears what the application tells the panes of its main windows.
class NoticeRelay : public PKCustomWidget {
public:
    explicit NoticeRelay(TestPane& pane)
        : PKCustomWidget("PANativeRootWidget", nullptr)
        , _pane(pane)
    {
    }
    void onUpdate(int flags, const PKObject* hint) override { _pane.sendNotice(flags, hint); }

private:
    TestPane& _pane;
};
