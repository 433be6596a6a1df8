#pragma once

#include <memory>

// Tells whether its owner still lives: a handler may delete the very widget that called it. Before a handler
// or a nested event loop, code takes a watch, and asks it afterwards. One thread at a time, like its owner.
class PKLifeToken {
public:
    PKLifeToken() = default;
    PKLifeToken(const PKLifeToken&) = delete;
    PKLifeToken& operator=(const PKLifeToken&) = delete;

    class Watch {
    public:
        Watch() = default; // watches nothing
        explicit operator bool() const { return !_token.expired(); }

    private:
        friend PKLifeToken;
        explicit Watch(std::weak_ptr<char> token)
            : _token(std::move(token))
        {
        }
        std::weak_ptr<char> _token;
    };
    Watch watch() const
    {
        if (!_token) // most objects are never watched
            _token = std::make_shared<char>();
        return Watch(_token);
    }

private:
    mutable std::shared_ptr<char> _token;
};

// Points at a widget or a content, and at nothing once that has gone.
template <class Object> class PKWeakPointer {
public:
    PKWeakPointer() = default;
    PKWeakPointer(Object* object)
        : _object(object)
    {
        if (object)
            _alive = object->life().watch();
    }
    Object* get() const { return _alive ? _object : nullptr; }
    Object* operator->() const { return get(); }
    explicit operator bool() const { return get(); }

private:
    Object* _object = nullptr;
    PKLifeToken::Watch _alive;
};
