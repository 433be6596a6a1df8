/*
 * Collects the elements of a channel in one of two lists. start picks the list, and from then on
 * count, appending and take all go by that choice; offers of the other kind are stored as missing
 * elements, so the count still rises by as many as were offered.
 */
#include "expression/ChannelBuilder.h"

#include <algorithm>

void ChannelBuilder::start(bool isText)
{
    _started = true;
    _isText = isText;
}

void ChannelBuilder::makeRoom(size_t count)
{
    // Reserving just the exact size would move all elements again at each call, so a full list at
    // least doubles: with 100 elements in room for 100, one more asks for 200.
    const auto reserve = [count](auto& elements) {
        if (elements.size() + count > elements.capacity())
            elements.reserve(std::max(elements.size() + count, 2 * elements.capacity()));
    };
    if (_isText)
        reserve(_texts);
    else
        reserve(_numbers);
}

void ChannelBuilder::append(double number)
{
    if (_isText)
        _texts.emplace_back();
    else
        _numbers.push_back(number);
}

void ChannelBuilder::appendText(std::string_view text)
{
    if (_isText) {
        // An empty text is the missing element here, and it adds nothing to _characters.
        _texts.emplace_back(text);
        _characters += text.size();
    } else {
        _numbers.push_back(missingValue);
    }
}

void ChannelBuilder::appendMissing(size_t count)
{
    if (_isText)
        _texts.resize(_texts.size() + count);
    else
        _numbers.resize(_numbers.size() + count, missingValue);
}

void ChannelBuilder::extendTo(size_t count)
{
    // Pads only: a channel that is already longer keeps its elements.
    if (count > this->count())
        appendMissing(count - this->count());
}

void ChannelBuilder::appendAll(const PKVector& vector)
{
    if (vector.isText() != _isText) {
        appendMissing(vector.count());
    } else if (_isText) {
        for (const std::string& text : vector.texts())
            appendText(text);
    } else {
        const auto numbers = vector.values();
        _numbers.insert(_numbers.end(), numbers.begin(), numbers.end());
    }
}

void ChannelBuilder::appendSingle(const PKVector* vector)
{
    if (vector && vector->count() == 1)
        appendAll(*vector);
    else
        appendMissing();
}
