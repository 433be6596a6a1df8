#pragma once

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"

// A list or set of texts in a file: one record that repeats the field Field::value.
template <class Texts> void encodeTexts(PKEncoder& encoder, uint32_t field, const Texts& texts)
{
    if (texts.empty())
        return;
    PKEncoder& list = encoder.addObject(field);
    for (const std::string& text : texts)
        list.encodeString(Field::value, text);
}

template <class Texts> Texts decodeTexts(std::string_view bytes)
{
    Texts texts;
    PKDecoder list(bytes);
    while (list.readNext())
        if (list.fieldNumber() == Field::value)
            texts.insert(texts.end(), list.stringValue());
    return texts;
}
