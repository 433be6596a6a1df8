#include "expression/ChannelBuilder.h"

void ChannelBuilder::start(bool isText)
{
    _started = true;
    _isText = isText;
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
    if (_isText)
        _texts.emplace_back(text);
    else
        _numbers.push_back(missingValue);
}

void ChannelBuilder::appendMissing(size_t count)
{
    if (_isText)
        _texts.resize(_texts.size() + count);
    else
        _numbers.resize(_numbers.size() + count, missingValue);
}

void ChannelBuilder::appendAll(const PKVector& vector)
{
    if (vector.isText() != _isText) {
        appendMissing(vector.count());
    } else if (_isText) {
        const auto texts = vector.texts();
        _texts.insert(_texts.end(), texts.begin(), texts.end());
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
