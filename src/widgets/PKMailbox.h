#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <string>

class PKNativeWidgetBase;

// Where worker threads leave actions for a widget. A worker may hold it longer than the widget lives; what is
// posted then is dropped.
class PKMailbox {
public:
    // Arrives as the widget's sendAction on the interface thread, in the order posted.
    void post(std::string_view sender, std::string_view action, std::string_view argument);

private:
    friend class PKWidgetBase;
    struct Letter {
        std::string sender;
        std::string action;
        std::string argument;
    };
    void setPeer(PKNativeWidgetBase*); // null: closes and empties it
    std::optional<Letter> take();

    std::mutex _mutex;
    std::deque<Letter> _letters;
    PKNativeWidgetBase* _peer = nullptr;
};
