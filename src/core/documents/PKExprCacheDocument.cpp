/*
 * Keeps the results of one expression, one item per workout path, and carries them to and from a
 * file of numbered fields. Loading empties the document, reads the root record, files each item
 * under its key and then converts or drops what older builds wrote; writing puts the same fields
 * back. Results stay packed bytes all the way, until somebody asks for a frame unpacked. Clearing,
 * loading and writing take the update mutex themselves, while the item accessors leave that to
 * their callers.
 */
#include "core/documents/PKExprCacheDocument.h"

#include "core/app/PKApp.h"
#include "core/documents/DocumentFile.h"
#include "core/encoding/base32.h"
#include "core/encoding/digest.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/text.h"

namespace {

struct StoredSetting {
    uint32_t field;
    double PKExprCacheItem::*value;
};
// Copying, encoding and decoding an item all walk this table. A setting without a row here would
// be neither copied nor saved.
constexpr StoredSetting storedSettings[] = {
    { Field::weight, &PKExprCacheItem::weight },
    { Field::height, &PKExprCacheItem::height },
    { Field::thresholdPower, &PKExprCacheItem::thresholdPower },
    { Field::thresholdCadence, &PKExprCacheItem::thresholdCadence },
    { Field::thresholdHeartRate, &PKExprCacheItem::thresholdHeartRate },
    { Field::maximumHeartRate, &PKExprCacheItem::maximumHeartRate },
    { Field::thresholdPace, &PKExprCacheItem::thresholdPace },
    { Field::thresholdSwimPace, &PKExprCacheItem::thresholdSwimPace },
};

// The expression without blanks and capitals, but for those between quotes, where they mean something.
std::string normalized(std::string_view expression)
{
    constexpr std::string_view blanks = " \t\n\v\f\r";
    std::string text;
    bool quoted = false;
    for (char character : expression) {
        // Flips before the test, so an opening quote is copied as quoted text and a closing one
        // passes through the branch for plain characters. Avg( "My Field" ) becomes avg("My
        // Field"). After a quote that is never closed, the rest stays as typed.
        quoted ^= character == '"';
        if (quoted)
            text += character;
        else if (blanks.find(character) == blanks.npos)
            text += character >= 'A' && character <= 'Z' ? char(character + 'a' - 'A') : character;
    }
    return text;
}

std::string withExtension(std::string name)
{
    return name + '.' + std::string(cacheExtension);
}

} // namespace

PackedFrame::PackedFrame(const PKDataFrame& frame)
{
    // Only the payload is kept, which is also what a decoder hands over for such a field, so
    // frames packed here and frames read from a file are alike.
    PKEncoder encoder(Field::dataFrame);
    frame.encode(encoder);
    *this = PackedFrame(encoder.payload());
}

PackedFrame::PackedFrame(std::string_view bytes)
    : _bytes(std::make_shared<const std::string>(bytes))
{
}

PKDataFrame PackedFrame::unpacked() const
{
    PKDataFrame frame;
    // A decode that fails may have filled part of the frame already; callers get an empty one
    // instead.
    if (!frame.decode(bytes()))
        frame.clear();
    return frame;
}

// Starts from the defaults and leaves the copying to the assignment, so there is one list of
// members to keep up to date.
PKExprCacheItem::PKExprCacheItem(const PKExprCacheItem& other)
    : PKExprCacheItem()
{
    *this = other;
}

// A new member has to be added here by hand. Of the base class only the name is taken over, and
// the result shares its packed bytes with the other item.
PKExprCacheItem& PKExprCacheItem::operator=(const PKExprCacheItem& other)
{
    setName(other.name());
    key = other.key;
    dateTime = other.dateTime;
    universalDateTime = other.universalDateTime;
    result = other.result;
    unitSystem = other.unitSystem;
    sport = other.sport;
    for (const auto& [field, value] : storedSettings)
        this->*value = other.*value;
    return *this;
}

void PKExprCacheItem::encode(PKEncoder& encoder) const
{
    // The key goes through a path conversion that decode reverses; change both together, or saved
    // results are no longer found under their workouts.
    encoder.encodeString(Field::path, PKApp::current()->toUniformPath(key));
    encoder.encodeString(Field::cachedSport, sport);
    for (const auto& [field, value] : storedSettings)
        encoder.encodeDouble(field, this->*value);
    encoder.encodeVarint(Field::cacheUnitSystem, uint32_t(unitSystem));
    universalDateTime.encode(encoder.addObject(Field::universalTime));
    dateTime.encode(encoder.addObject(Field::startDateTime));
    // No field stands for no result: decode empties the result first, so it stays empty when the
    // field is absent.
    if (!result.isEmpty())
        encoder.addObject(Field::dataFrame).writeRawBytes(result.bytes().data(), result.bytes().size());
}

bool PKExprCacheItem::decode(std::string_view bytes)
{
    // Only these three are reset. The other members keep their values where the bytes lack a
    // field, so decode into a new item, as readItems does.
    universalDateTime = {};
    result = {};
    unitSystem = 1;
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        switch (fields.fieldNumber()) {
        case Field::path:
            key = PKApp::current()->fromUniformPath(fields.stringValue());
            break;
        case Field::cachedSport:
            sport = fields.stringValue();
            break;
        case Field::cacheUnitSystem:
            unitSystem = fields.intValue();
            break;
        case Field::universalTime:
            universalDateTime.decode(fields.valueSpan());
            break;
        case Field::startDateTime:
            dateTime.decode(fields.valueSpan());
            break;
        case Field::dataFrame:
            result = PackedFrame(fields.valueSpan());
            break;
        default:
            // A field that matches no row of the table is skipped.
            for (const auto& [field, value] : storedSettings)
                if (field == fields.fieldNumber())
                    this->*value = fields.doubleValue();
        }
    }
    return !key.empty();
}

PKExprCacheDocument::PKExprCacheDocument()
{
    // Named with its class because a virtual call from a constructor reaches no further than this
    // class anyway.
    PKExprCacheDocument::clearDocument();
}

PKExprCacheItem* PKExprCacheDocument::findItem(std::string_view key) const
{
    auto found = _items.find(key);
    return found != _items.end() ? found->second.get() : nullptr;
}

PKExprCacheItem& PKExprCacheDocument::itemForKey(std::string_view key)
{
    // The subscript leaves a null pointer under a new key, which is filled at once so that nobody
    // meets it in the map. Items live behind pointers, so a reference to one survives later
    // insertions.
    auto& item = _items[std::string(key)];
    if (!item)
        item = std::make_unique<PKExprCacheItem>(key);
    return *item;
}

PKDataFrame& PKExprCacheDocument::rollingDataFrame()
{
    // The first call creates the frame, and from then on writeDocument saves it, even if it is
    // still empty.
    return _rollingDataFrame ? *_rollingDataFrame : _rollingDataFrame.emplace();
}

void PKExprCacheDocument::clearDocument()
{
    PKUniqueLock lock("PKExprCacheDocument::clearDocument", updateMutex());
    PKDocumentBase::clearDocument();
    _expression.clear();
    _version = 0;
    _items.clear();
    _rollingDataFrame.reset();
    _createdBuild = _writtenBuild = PKApp::current()->versionString();
    _unitSystem = 1;
}

bool PKExprCacheDocument::loadDocument(PKReader& reader, std::string_view, std::string& error)
{
    // Comes before the lock, because clearDocument takes the same mutex. It also enters the
    // running build as the file's builds, which must be undone before reading.
    clearDocument();
    PKUniqueLock lock("PKExprCacheDocument::loadDocument", updateMutex());
    // A file without the build that wrote it is older than all files that have one.
    _createdBuild.clear();
    _writtenBuild.clear();
    const DocumentFile file(reader, cacheExtension, Field::cacheRoot);
    const bool loaded = file.rootRecord().has_value();
    if (loaded)
        readRecord(*file.rootRecord());
    else
        error = "Invalid cache file.";
    // Runs after a failed read too; the document is then empty and merely gets the current
    // version.
    upgrade();
    return loaded;
}

void PKExprCacheDocument::readRecord(std::string_view record)
{
    PKDecoder fields(record);
    while (fields.readNext()) {
        switch (fields.fieldNumber()) {
        case Field::dataFrame:
            // A frame that cannot be decoded is dropped, and the rest of the file still loads.
            if (PKDataFrame frame; frame.decode(fields.valueSpan()))
                _rollingDataFrame = std::move(frame);
            break;
        case Field::expression:
            _expression = fields.stringValue();
            break;
        case Field::cacheItems:
            readItems(fields.valueSpan());
            break;
        case Field::cacheUnitSystem:
            _unitSystem = fields.intValue();
            break;
        case Field::createdBuild:
            _createdBuild = fields.stringValue();
            break;
        case Field::writtenBuild:
            _writtenBuild = fields.stringValue();
            break;
        case Field::documentVersion:
            _version = fields.unsignedValue();
            break;
        }
    }
}

void PKExprCacheDocument::readItems(std::string_view record)
{
    PKDecoder fields(record);
    while (fields.readNext()) {
        auto item = std::make_unique<PKExprCacheItem>();
        // Items without a key are skipped, and of two with the same key the later one stays. The
        // move is only a cast here, so the map can still copy the key out of the item.
        if (fields.fieldNumber() == Field::value && item->decode(fields.valueSpan()))
            _items.insert_or_assign(item->key, std::move(item));
    }
}

void PKExprCacheDocument::upgrade()
{
    auto& app = *PKApp::current();
    const int writtenBuild = buildNumber(_writtenBuild);
    // With currentVersion at 14, a file of version 13 loses its items but keeps its expression and
    // rolling frame. This goes first, so that the conversion of times below touches only items
    // that stay.
    if (_version < currentVersion) {
        _items.clear();
        _version = currentVersion;
    }
    // These builds stored the local time in the place of the universal one.
    if (writtenBuild < 174)
        for (auto& [key, item] : _items)
            item->universalDateTime = app.localToUtc(item->universalDateTime);
    // Builds before 262 worked out two functions differently.
    if (writtenBuild < 262
        && (app.findNoCase(_expression, "vam") >= 0 || app.findNoCase(_expression, "bin(") >= 0))
        _items.clear();
}

bool PKExprCacheDocument::writeDocument(PKWriter& writer)
{
    PKUniqueLock lock("PKExprCacheDocument::writeDocument", updateMutex());
    // Ends the conversions in upgrade: times from build 170 are converted on loading, and once
    // saved under the running build they are not converted again. The created build stays as it
    // was loaded.
    _writtenBuild = PKApp::current()->versionString();
    PKEncoder root = DocumentFile::makeRoot(Field::cacheRoot);
    root.encodeString(Field::expression, _expression);
    root.encodeVarint(Field::documentVersion, _version);
    root.encodeVarint(Field::cacheUnitSystem, uint32_t(_unitSystem));
    root.encodeString(Field::createdBuild, _createdBuild);
    root.encodeString(Field::writtenBuild, _writtenBuild);
    PKEncoder& items = root.addObject(Field::cacheItems);
    // The map's key is not written; on loading, an item is filed under its own key member, so the
    // two must agree.
    for (const auto& [key, item] : _items)
        item->encode(items.addObject(Field::value));
    if (_rollingDataFrame)
        _rollingDataFrame->encode(root.addObject(Field::dataFrame));
    return DocumentFile::write(writer, cacheExtension, root);
}

std::string exprCacheFileName(std::string_view expression)
{
    // The name depends on every detail of normalized(): a change there would leave the existing
    // cache files unfound.
    return withExtension(hexDigest(PKApp::current()->digest(normalized(expression))));
}

std::string exprCacheFileNameBase32(std::string_view expression)
{
    // Lowers quoted text as well, so expressions that differ only in the case of a quoted name
    // share this file name, but not the one from exprCacheFileName.
    return withExtension(base32Encode(toLowerCase(normalized(expression))));
}
