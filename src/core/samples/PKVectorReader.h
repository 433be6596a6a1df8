#pragma once

#include "core/samples/PKVector.h"

#include <algorithm>

// Holds the storages of one or two vectors for reading, in the order of their addresses and each one once, so
// that two threads never wait for each other.
class PKVectorLock {
public:
    explicit PKVectorLock(const PKVector& vector)
        : PKVectorLock(vector, vector)
    {
    }
    PKVectorLock(const PKVector& a, const PKVector& b)
        : _first(std::min(a._storage, b._storage, std::less<>()))
        , _second(std::max(a._storage, b._storage, std::less<>()))
    {
        if (_first == _second)
            _second = nullptr;
        for (auto* storage : { _first, _second })
            if (storage)
                storage->mutex().lockShared("@vector");
    }
    ~PKVectorLock()
    {
        for (auto* storage : { _second, _first })
            if (storage)
                storage->mutex().unlock("@vector");
    }
    PKVectorLock(const PKVectorLock&) = delete;
    PKVectorLock& operator=(const PKVectorLock&) = delete;

private:
    PKVectorStorageX* _first;
    PKVectorStorageX* _second;
};

// Reads a vector's numbers in blocks of plain doubles, which stay in the processor's nearest cache, without a
// call or a branch on the vector's kind for each. Hold a PKVectorLock while you use one.
class PKVectorReader {
public:
    static constexpr uint32_t blockSize = 1024;

    explicit PKVectorReader(const PKVector& vector)
        : _count(vector._count)
        , _last(vector._last)
    {
        if (!vector._storage)
            return;
        _scale = vector._storage->scale();
        if (vector._storage->kind() == ElementKind::Double)
            _doubles = vector._storage->doubles().data() + vector._offset;
        else if (vector._storage->kind() == ElementKind::ScaledInteger)
            _integers = vector._storage->integers().data() + vector._offset;
    }

    uint32_t count() const { return _count; }
    double operator[](uint32_t index) const
    {
        if (index >= _count)
            return missingValue;
        if (index == _count - 1)
            return _last;
        return _doubles ? _doubles[index] : _integers ? fromInteger(_integers[index]) : missingValue;
    }

    // Good until the next call.
    const double* block(uint32_t first, uint32_t number);
    // The same numbers without a copy; null when one is missing or not stored as a plain integer.
    const int32_t* wholeNumbers(uint32_t first, uint32_t number) const;

private:
    double fromInteger(int32_t integer) const
    {
        return integer == missingInteger ? missingValue : integer / _scale;
    }

    void convert(const int32_t* integers, uint32_t number);

    const double* _doubles = nullptr;
    const int32_t* _integers = nullptr;
    uint32_t _count;
    double _scale = 1;
    double _last;
    double _block[blockSize];
};

// The texts of a text vector; a single one repeats for every index. Needs the same lock.
class PKTextReader {
public:
    explicit PKTextReader(const PKVector& vector)
        : _texts(vector._storage->texts().data() + vector._offset)
        , _step(vector._count > 1)
    {
    }
    const std::string& operator[](uint32_t index) const { return _texts[index * _step]; }

private:
    const std::string* _texts;
    uint32_t _step;
};

// Calls step(numbers, count) for one block after the other.
template <class Step> void forEachBlock(const PKVector& vector, Step step)
{
    const PKVectorLock lock(vector);
    PKVectorReader reader(vector);
    for (uint32_t first = 0; first < reader.count(); first += PKVectorReader::blockSize) {
        const uint32_t number = std::min(PKVectorReader::blockSize, reader.count() - first);
        step(reader.block(first, number), number);
    }
}
