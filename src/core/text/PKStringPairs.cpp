/*
 * Keeps a sorted map of texts and moves it to and from stored bytes. encode writes the pairs in
 * key order, one entry each; decode clears the map and refills it through setValueForKey, so
 * stored keys obey the same comparison as new ones.
 */
#include "core/text/PKStringPairs.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"

bool PKStringPairs::KeyOrder::operator()(std::string_view a, std::string_view b) const
{
    // The first two cases need the application object, so it must exist before such a map compares
    // keys.
    switch (comparison) {
    case KeyComparison::Characters:
        return PKApp::current()->compare(a, b) < 0;
    case KeyComparison::IgnoreCase:
        return PKApp::current()->compareNoCase(a, b) < 0;
    default:
        return a < b;
    }
}

std::string PKStringPairs::valueForKey(std::string_view key) const
{
    const auto found = find(key);
    return found == _pairs.end() ? std::string() : found->second;
}

// When the key is absent, value keeps what it held.
bool PKStringPairs::findValueForKey(std::string_view key, std::string& value) const
{
    const auto found = find(key);
    if (found == _pairs.end())
        return false;
    value = found->second;
    return true;
}

void PKStringPairs::setValueForKey(std::string_view key, std::string_view value)
{
    _pairs.insert_or_assign(std::string(key), std::string(value));
}

void PKStringPairs::encode(PKEncoder& encoder) const
{
    for (const auto& [key, value] : _pairs) {
        auto& entry = encoder.addObject(Field::mapEntry);
        entry.encodeString(Field::key, key);
        entry.encodeString(Field::value, value);
    }
}

bool PKStringPairs::decode(std::string_view bytes)
{
    _pairs.clear();
    PKDecoder decoder(bytes);
    while (decoder.readNext()) {
        if (decoder.fieldNumber() != Field::mapEntry)
            continue;
        // Fresh for each entry, so a missing key or value reads as empty and not as the one
        // before.
        std::string key;
        std::string value;
        PKDecoder entry(decoder.valueSpan());
        while (entry.readNext())
            if (entry.fieldNumber() == Field::key)
                key = entry.stringValue();
            else if (entry.fieldNumber() == Field::value)
                value = entry.stringValue();
        setValueForKey(key, value);
    }
    return true;
}
