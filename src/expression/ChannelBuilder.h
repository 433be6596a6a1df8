#pragma once

#include "core/samples/PKVector.h"

// A channel that grows: numbers or texts, whichever the first vector holds. Elements of the other kind become
// missing ones, so that rows stay together.
class ChannelBuilder {
public:
    bool isStarted() const { return _started; }
    bool isText() const { return _isText; }
    size_t count() const { return _isText ? _texts.size() : _numbers.size(); }
    // The memory that the channel takes, counted in elements: a long text takes that of several.
    size_t weight() const { return count() + _characters / sizeof(std::string); }

    void start(bool isText);
    void makeRoom(size_t count); // for so many more: a list that grows by itself is moved again and again
    void append(double);
    void appendText(std::string_view);
    void appendMissing(size_t count = 1);
    void extendTo(size_t count); // with missing elements
    void appendAll(const PKVector&);
    // The only element, or a missing one when there are none or several.
    void appendSingle(const PKVector*);

    PKVector take() { return _isText ? PKVector(std::move(_texts)) : PKVector(std::move(_numbers)); }

private:
    bool _started = false;
    bool _isText = false;
    std::vector<double> _numbers;
    std::vector<std::string> _texts;
    size_t _characters = 0;
};
