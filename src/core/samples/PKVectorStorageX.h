#pragma once

#include "core/objects/PAMutex.h"
#include "core/text/numbers.h"

#include <string>
#include <vector>

// How a storage keeps its elements; the numbers stand in files.
enum class ElementKind : int32_t { ScaledInteger = 0, Double = 1, Text = 2 };

inline constexpr int32_t missingInteger = 0x7FFFFFFF;

// The elements of one channel or expression value: a flat array with a lock and a change stamp, shared by
// every vector that shows a window of it. Only PKVector, its readers and its operations use it; everybody
// else reads vectors.
class PKVectorStorageX {
public:
    PKVectorStorageX(double scale, uint32_t count, ElementKind);
    explicit PKVectorStorageX(std::vector<double> values);
    explicit PKVectorStorageX(std::vector<std::string> texts);
    // A copy of the elements from..to, both included.
    PKVectorStorageX(const PKVectorStorageX& source, uint32_t from, uint32_t to);

    void retain() { _references.fetch_add(1, std::memory_order_relaxed); }
    // False when nobody holds it any more: the caller deletes it.
    [[nodiscard]] bool release() { return _references.fetch_sub(1, std::memory_order_acq_rel) != 1; }
    bool isShared() const { return _references.load(std::memory_order_acquire) > 1; }

    PAMutex& mutex() const { return _mutex; }

    ElementKind kind() const { return _kind; } // fixed before anybody else sees the storage
    double scale() const { return _scale; }

    // These lock for each call. Loops take the mutex once and use the Unlocked ones.
    uint32_t count() const;
    // Tells whether a channel changed since somebody computed something from it. Follows from the elements,
    // so that two computers that work out the same channel write the same file. What a file tells holds until
    // the first change: older programs drew these numbers.
    int32_t version() const;
    double valueAt(uint32_t index) const;
    std::string textAt(uint32_t index) const;
    bool isMissing(uint32_t index) const;
    void setValue(uint32_t index, double);
    void setText(uint32_t index, std::string_view);
    void fill(double);
    void fillText(std::string_view);

    uint32_t countUnlocked() const;
    double valueAtUnlocked(uint32_t index) const;
    std::string textAtUnlocked(uint32_t index) const;
    bool isMissingUnlocked(uint32_t index) const;
    void setValueUnlocked(uint32_t index, double);
    void setTextUnlocked(uint32_t index, std::string_view);
    void reserve(uint32_t count); // new elements are missing
    void fillUnlocked(uint32_t first, uint32_t number, double); // texts become empty
    void moveUnlocked(uint32_t from, uint32_t to, uint32_t number);

    // The arrays themselves, for whole-vector work under the lock; those of other kinds are empty. After
    // writing through them call touch once.
    const std::vector<int32_t>& integers() const { return _integers; }
    const std::vector<double>& doubles() const { return _doubles; }
    const std::vector<std::string>& texts() const { return _texts; }
    std::vector<int32_t>& integers() { return _integers; }
    std::vector<double>& doubles() { return _doubles; }
    std::vector<std::string>& texts() { return _texts; }
    void touch();

    void encodeRange(PKEncoder&, uint32_t first, uint32_t number) const;
    void decode(std::string_view bytes);

private:
    static constexpr int32_t noVersion = 0;

    int32_t scaled(double) const;
    int32_t checksum() const;
    void decodeElements(std::string_view bytes, uint32_t kind, uint32_t count);

    mutable PAMutex _mutex;
    std::atomic<int32_t> _references { 0 };
    ElementKind _kind = ElementKind::ScaledInteger;
    double _scale = 1;
    // Worked out when first asked for: most storages are results whose version nobody needs.
    mutable std::atomic<int32_t> _version { noVersion };
    std::vector<int32_t> _integers;
    std::vector<double> _doubles;
    std::vector<std::string> _texts;
};
