#pragma once

#include "core/samples/PKVectorStorageX.h"
#include "core/text/numbers.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class PKUnits;

inline constexpr uint32_t noIndex = 0xFFFFFFFF;

// A window onto a shared storage, plus the value before the first element (the base of the first difference)
// and the last value, which an interpolated slice puts between two samples. Copies and slices share elements.
// A single number needs no storage: expressions make them by the thousand. Its copies share nothing.
class PKVector {
public:
    PKVector() = default;
    PKVector(const PKVector&);
    PKVector(PKVector&&) noexcept;
    PKVector& operator=(PKVector) noexcept;
    ~PKVector()
    {
        if (_storage)
            reset();
    }
    PKVector(uint32_t capacity, uint32_t count, ElementKind, double scale = 1);
    explicit PKVector(std::unique_ptr<PKVectorStorageX>);
    // Whole arrays, taken over without a copy. What is not finite becomes missing.
    explicit PKVector(std::vector<double> values, double previousValue = missingValue);
    explicit PKVector(std::vector<std::string> texts);

    static PKVector makeFilled(uint32_t count, double value);
    static PKVector makeFilledText(uint32_t count, std::string_view text);
    static PKVector makeRange(double from, double to, double step);

    PKVector clone() const;
    PKVector slice(uint32_t from, uint32_t to) const; // both included
    PKVector sliceInterpolated(double from, double to) const; // fractional positions
    // The elements from..to, for slices of a frame. The previous and the last value move, to cut off what the
    // range leaves out of the first and last step.
    PKVector sliceCut(uint32_t from, uint32_t to, double cutFromFirst, double cutFromLast) const;
    PKVector pick(const std::vector<uint32_t>& indices) const; // a copy of these elements, each below count
    PKVector wholeStorage() const;
    PKVector toDisplayUnits(const PKUnits&) const;
    PKVector fromDisplayUnits(const PKUnits&) const;

    uint32_t count() const { return _count; }
    bool isEmpty() const { return !_count; }
    uint32_t offset() const { return _offset; } // where the window begins in wholeStorage
    double previousValue() const { return _previous; }
    void setPreviousValue(double value) { _previous = value; }
    double lastValue() const { return _last; }
    int32_t version() const; // also of a single number, as a file keeps it
    bool isText() const { return _storage && _storage->kind() == ElementKind::Text; }
    bool isNumeric() const { return _storage ? !isText() : _count > 0; }
    bool sharesStorageWith(const PKVector& other) const { return _storage && _storage == other._storage; }

    // Bulk access: one lock, one plain array. Whoever walks a vector uses these.
    std::vector<double> values() const;
    std::vector<std::string> texts() const;
    // Replaces all elements in place, for everybody who shares them; the sizes must agree.
    void setValues(const std::vector<double>&);

    // One element. Outside the window everything reads as missing and writes do nothing.
    double valueAt(uint32_t index) const;
    std::string textAt(uint32_t index) const;
    bool isMissing(uint32_t index) const;
    double deltaAt(uint32_t index) const;
    double valueAtUnlocked(uint32_t index) const;
    bool isMissingUnlocked(uint32_t index) const;
    void setValueAt(uint32_t index, double);
    void setTextAt(uint32_t index, std::string_view);

    // append and appendText answer the new index.
    uint32_t append(double);
    uint32_t appendText(std::string_view);
    void appendVector(const PKVector&);
    bool insertValues(double value, uint32_t at, uint32_t number);
    bool insertText(uint32_t at, std::string_view);
    bool erase(uint32_t at, uint32_t number);
    uint32_t resize(uint32_t count);
    void reset();

    bool equals(const PKVector&) const;

    // Statistics: one element each, missing when there is nothing to say.
    PKVector countValid() const;
    PKVector sum() const;
    PKVector mean() const;
    PKVector stddev() const;
    PKVector variance() const;
    PKVector populationStddev() const;
    PKVector populationVariance() const;
    PKVector minimum() const;
    PKVector maximum() const;
    PKVector firstValid() const;
    PKVector lastValid() const;
    PKVector totalAscent(double threshold) const;
    PKVector totalDescent(double threshold) const;

    // Searches in ascending vectors; noIndex when there is none.
    uint32_t findValueSorted(double) const;
    uint32_t findNearestSorted(double) const;
    uint32_t findFirstAtOrAbove(double) const;
    uint32_t findLastAtOrBelow(double) const;
    uint32_t findFirstAbove(double) const;
    uint32_t findLastBelow(double) const;

    // At most limit insertions, deletions and substitutions apart.
    static bool withinEditDistance(const PKVector& a, const PKVector& b, int limit);

    void encode(PKEncoder&) const;
    bool decode(std::string_view bytes);

private:
    friend class PKVectorLock;
    friend class PKVectorReader;
    friend class PKTextReader;

    void adopt(std::unique_ptr<PKVectorStorageX>);
    void ensureStorage(ElementKind kindOfNothing = ElementKind::Double);
    void ownStorage(ElementKind kindOfNothing);
    void makeRoom(uint32_t at, uint32_t number);
    void resizeUnlocked(uint32_t count);
    void readLastUnlocked();
    double valueBeforeUnlocked(uint32_t index) const;
    PKVector converted(const std::function<double(double)>&) const;

    PKVectorStorageX* _storage = nullptr; // null also for a single number, which is the last value
    uint32_t _offset = 0;
    uint32_t _count = 0;
    double _previous = missingValue;
    double _last = missingValue;
};
