#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/samples/PKDataFrame.h"
#include "core/time/PKDateTime.h"

// A frame packed as in a file, in a third of the memory. Charts mostly read a few months of ten years'
// results, so loading and saving a cache leaves frames packed. Copies share the bytes.
class PackedFrame {
public:
    PackedFrame() = default;
    explicit PackedFrame(const PKDataFrame&);
    explicit PackedFrame(std::string_view bytes);

    std::string_view bytes() const { return _bytes ? *_bytes : std::string_view(); }
    bool isEmpty() const { return bytes().empty(); }
    PKDataFrame unpacked() const; // empty when the bytes are those of no frame

private:
    std::shared_ptr<const std::string> _bytes;
};

// What an expensive expression gave for one workout, with the athlete's settings that it was worked out for:
// when these change, so does the result.
class PKExprCacheItem : public PKObject {
public:
    explicit PKExprCacheItem(std::string_view key = {})
        : key(key)
    {
    }
    PKExprCacheItem(const PKExprCacheItem&);
    PKExprCacheItem& operator=(const PKExprCacheItem&);

    std::string key; // the workout's path
    PKDateTime dateTime; // local
    PKDateTime universalDateTime;
    PackedFrame result; // empty when there is none
    int32_t unitSystem = 1;
    std::string sport; // then, after tabs, the values without a date that the expression names
    double weight = 0;
    double height = 0;
    double thresholdPower = 0;
    double thresholdCadence = 0;
    double thresholdHeartRate = 0;
    double maximumHeartRate = 0;
    double thresholdPace = 0;
    double thresholdSwimPace = 0;

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override; // false without a key
};
// The results of one expression for all workouts of an athlete, kept from one run of the program to the next.
class PKExprCacheDocument : public PKDocumentBase {
public:
    using Items = std::map<std::string, std::unique_ptr<PKExprCacheItem>, std::less<>>;
    // Results of older versions were worked out differently and are dropped.
    static constexpr uint32_t currentVersion = 14;

    PKExprCacheDocument();

    const std::string& expression() const { return _expression; }
    void setExpression(std::string_view text) { _expression = text; }
    uint32_t version() const { return _version; }
    void setVersion(uint32_t version) { _version = version; }
    int32_t unitSystem() const { return _unitSystem; }
    void setUnitSystem(int32_t system) { _unitSystem = system; }

    // Callers hold the update mutex.
    const Items& items() const { return _items; }
    PKExprCacheItem* findItem(std::string_view key) const; // or null
    PKExprCacheItem& itemForKey(std::string_view key); // a new one when there is none
    PKDataFrame& rollingDataFrame();

    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;

private:
    void readRecord(std::string_view record);
    void readItems(std::string_view record);
    void upgrade();

    std::string _expression;
    uint32_t _version = 0;
    Items _items;
    std::optional<PKDataFrame> _rollingDataFrame;
    std::string _createdBuild;
    std::string _writtenBuild;
    int32_t _unitSystem = 1;
};

// Texts that mean the same expression share a file, whatever their blanks and letter case.
std::string exprCacheFileName(std::string_view expression);
// The file's name in older programs.
std::string exprCacheFileNameBase32(std::string_view expression);
