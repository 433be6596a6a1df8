/*
 * Stores what is known of chart files and looks it up by document kind and file name. An item
 * encodes itself as numbered fields; the collection nests these in two levels of map entries, kind
 * and then file name, and decode unpacks them in the same way. setItem compares encoded forms to
 * tell its caller whether anything is new.
 */
#include "athlete/library/PKChartLibraryItem.h"

#include "core/app/PKApp.h"
#include "core/encoding/storedMembers.h"
#include "core/keys.h"

void PKChartLibraryItem::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::itemDigest, digest);
    // Each moment has a nested record of its own, which its decode gets back as a span.
    modified.encode(encoder.addObject(Field::fileTime));
    added.encode(encoder.addObject(Field::itemAdded));
    updated.encode(encoder.addObject(Field::itemUpdated));
    encoder.encodeString(Field::author, author);
    lastUsed.encode(encoder.addObject(Field::itemLastUsed));
    encoder.encodeVarint(Field::itemUseCount, useCount);
    // The tags share one record, with a text field for each tag.
    auto& texts = encoder.addObject(Field::itemTags);
    for (const std::string& tag : tags)
        texts.encodeString(Field::itemName, tag);
}

bool PKChartLibraryItem::decode(std::string_view bytes)
{
    added = updated = lastUsed = {};
    useCount = 0;
    tags.clear();

    PKDecoder record(bytes);
    while (record.readNext()) {
        switch (record.fieldNumber()) {
        case Field::itemDigest:
            digest = record.stringValue();
            break;
        case Field::fileTime:
            modified.decode(record.valueSpan());
            break;
        case Field::itemAdded:
            added.decode(record.valueSpan());
            break;
        case Field::itemUpdated:
            updated.decode(record.valueSpan());
            break;
        case Field::author:
            author = record.stringValue();
            break;
        case Field::itemLastUsed:
            lastUsed.decode(record.valueSpan());
            break;
        case Field::itemUseCount:
            useCount = record.unsignedValue();
            break;
        case Field::itemTags:
            // Checks the wire types at both levels, so a field that is not a record, or an entry
            // that is not text, adds no tag.
            if (record.wireType() == WireType::Record)
                for (PKDecoder texts(record.valueSpan()); texts.readNext();)
                    if (texts.wireType() == WireType::Text)
                        tags.insert(texts.stringValue());
            break;
        }
    }
    return true;
}

PKChartLibraryItem PKChartLibraryItems::item(std::string_view documentKind, std::string_view fileName) const
{
    // Searches with find, as the index operator would add an entry for each unknown kind or file
    // that somebody asks for.
    const auto files = _items.find(documentKind);
    if (files == _items.end())
        return {};
    const auto found = files->second.find(fileName);
    return found == files->second.end() ? PKChartLibraryItem() : found->second;
}

bool PKChartLibraryItems::setItem(
    std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem& item)
{
    // A file not known before starts as an empty item, so giving it an empty one counts as no
    // change.
    auto& known = _items[std::string(documentKind)][std::string(fileName)];
    // Compares the encoded bytes: a member counts as changed exactly when encode writes it
    // differently, and a member added to encode is covered at once.
    if (encodedPayload(known) == encodedPayload(item))
        return false;
    known = item;
    return true;
}

void PKChartLibraryItems::encode(PKEncoder& encoder) const
{
    for (const auto& [kind, files] : _items) {
        auto& itemsOfKind = addMapEntry(encoder, kind);
        for (const auto& [fileName, item] : files)
            item.encode(addMapEntry(itemsOfKind, fileName));
    }
}

void PKChartLibraryItems::decode(std::string_view bytes)
{
    // The old items go first, so files that the bytes do not name are unknown afterwards.
    _items.clear();
    forEachMapEntry(bytes, [&](const std::string& kind, std::string_view files) {
        forEachMapEntry(files, [&](const std::string& fileName, std::string_view record) {
            _items[kind][fileName].decode(record);
        });
    });
}

std::string chartFolderForKind(std::string_view folder, std::string_view documentKind)
{
    const auto& app = *PKApp::current();
    // Only these two kinds have a subfolder: "Charts" becomes "Charts/Athlete" or
    // "Charts/Workout", and stays "Charts" for the rest.
    return documentKind == DocumentKind::athlete ? app.joinPath(folder, "Athlete")
        : documentKind == DocumentKind::workout  ? app.joinPath(folder, "Workout")
                                                 : std::string(folder);
}
