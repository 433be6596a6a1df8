#pragma once

#include <memory>

// A handler may delete the very widget that called it. Whoever goes on after a handler or a nested event loop
// takes a watch first and asks it afterwards.
class PKLifeToken {
public:
    class Watch {
    public:
        explicit operator bool() const { return !_token.expired(); }

    private:
        friend PKLifeToken;
        explicit Watch(std::weak_ptr<char> token)
            : _token(std::move(token))
        {
        }
        std::weak_ptr<char> _token;
    };
    Watch watch() const { return Watch(_token); }

private:
    std::shared_ptr<char> _token = std::make_shared<char>();
};
