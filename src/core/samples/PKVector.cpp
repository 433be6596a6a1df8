/*
 * Keeps a column of samples as a window, _offset and _count, on a reference-counted storage that
 * copies and slices share. A lone number needs no storage and lives in _last. _previous is the
 * value before the window and _last that of its final element; both are held apart from the
 * storage, because a cut slice interpolates them. Methods ending in Unlocked leave locking to
 * their caller. Inserting and appending first secure a storage of their own, then lock it, move or
 * add elements and read _last again.
 */
#include "core/samples/PKVector.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/samples/PKVectorReader.h"
#include "core/units/PKUnits.h"

#include <algorithm>
#include <utility>

PKVector::PKVector(const PKVector& other)
    : _storage(other._storage)
    , _offset(other._offset)
    , _count(other._count)
    , _previous(other._previous)
    , _last(other._last)
{
    if (_storage)
        _storage->retain();
}

// The reference passes over uncounted, so the other vector must end up without storage, as an
// empty vector.
PKVector::PKVector(PKVector&& other) noexcept
    : _storage(std::exchange(other._storage, nullptr))
    , _offset(std::exchange(other._offset, 0))
    , _count(std::exchange(other._count, 0))
    , _previous(std::exchange(other._previous, missingValue))
    , _last(std::exchange(other._last, missingValue))
{
}

// The argument is a copy that already holds its own reference, so assigning a vector to itself
// does no harm. The swap leaves the old storage with the argument.
PKVector& PKVector::operator=(PKVector other) noexcept
{
    std::swap(_storage, other._storage);
    _offset = other._offset;
    _count = other._count;
    _previous = other._previous;
    _last = other._last;
    return *this;
}

PKVector::PKVector(uint32_t capacity, uint32_t count, ElementKind kind, double scale)
{
    adopt(std::make_unique<PKVectorStorageX>(scale, capacity, kind));
    // The window never starts out longer than the capacity.
    _count = std::min(capacity, count);
}

PKVector::PKVector(std::unique_ptr<PKVectorStorageX> storage)
{
    adopt(std::move(storage));
}

PKVector::PKVector(std::vector<double> values, double previousValue)
    : _previous(finiteOrMissing(previousValue))
{
    // Infinities and NaN become the missing value here, so later code has a single number to test
    // for.
    for (double& value : values)
        value = finiteOrMissing(value);
    // One value stays in _last without a storage. No values at all still get a storage, one with
    // no elements.
    if (values.size() == 1) {
        _count = 1;
        _last = values.front();
    } else {
        adopt(std::make_unique<PKVectorStorageX>(std::move(values)));
    }
}

PKVector::PKVector(std::vector<std::string> texts)
{
    adopt(std::make_unique<PKVectorStorageX>(std::move(texts)));
}

// Takes the storage over and shows all of it. The vector must not hold a storage at this point, as
// the old reference would not be released: callers are constructors, ensureStorage, which has
// checked, and decode, which resets first. _previous is left alone.
void PKVector::adopt(std::unique_ptr<PKVectorStorageX> storage)
{
    storage->retain();
    _storage = storage.release();
    _offset = 0;
    _count = _storage->countUnlocked();
    readLastUnlocked();
}

void PKVector::reset()
{
    // When release reports that no reference remains, the temporary unique_ptr deletes the
    // storage.
    if (_storage && !_storage->release())
        std::unique_ptr<PKVectorStorageX> last(_storage);
    _storage = nullptr;
    _offset = 0;
    _count = 0;
    _previous = missingValue;
    _last = missingValue;
}

PKVector PKVector::makeFilled(uint32_t count, double value)
{
    // A single value takes the form without storage; other counts, 0 included, get one.
    if (count != 1)
        return PKVector(std::vector<double>(count, value));
    PKVector single;
    single._count = 1;
    single._last = finiteOrMissing(value);
    return single;
}

PKVector PKVector::makeFilledText(uint32_t count, std::string_view text)
{
    return PKVector(std::vector<std::string>(count, std::string(text)));
}

PKVector PKVector::makeRange(double from, double to, double step)
{
    // Written as a negation so that NaN in an argument also ends here, and a step of 0 never
    // reaches the division.
    if (!(from <= to && step > 0) || isMissingValue(from) || isMissingValue(to))
        return {};
    // From 0 to 10 in steps of 2.5 the quotient is 4, which makes 5 values, both ends included.
    // Each is computed from the start, so rounding errors do not add up.
    std::vector<double> values(size_t(floorToInt((to - from) / step)) + 1);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = from + double(i) * step;
    return PKVector(std::move(values));
}

void PKVector::readLastUnlocked()
{
    // Without a storage _last is the only copy of the value and must stay. With one, reading it
    // again replaces an interpolated end by the stored sample.
    if (!_count)
        _last = missingValue;
    else if (_storage)
        _last = _storage->valueAtUnlocked(_offset + _count - 1);
}

// A window may begin within a step: the value before it is no stored sample.
double PKVector::valueBeforeUnlocked(uint32_t index) const
{
    return index ? _storage->valueAtUnlocked(_offset + index - 1) : _previous;
}

PKVector PKVector::clone() const
{
    // A lone number has no shared elements, so a plain copy is already independent.
    if (!_storage || !_count)
        return _count ? *this : PKVector();
    PKVector copy(std::make_unique<PKVectorStorageX>(*_storage, _offset, _offset + _count - 1));
    copy._previous = _previous;
    return copy;
}

// Gives the rows from..to, both included, on the same storage; a too large end is cut to the last
// row. The value before the first row goes into _previous, so that the slice can still tell the
// first difference: of 10, 14, 20 the slice from 1 to 2 has 10 as _previous and 4 as its first
// delta.
PKVector PKVector::slice(uint32_t from, uint32_t to) const
{
    if (from > to || from >= _count)
        return {};
    PKVector result(*this);
    const PKVectorLock lock(*this);
    result._previous = valueBeforeUnlocked(from);
    result._offset += from;
    result._count = std::min(to, _count - 1) - from + 1;
    result.readLastUnlocked();
    return result;
}

// A position between two samples belongs to the later one.
PKVector PKVector::sliceInterpolated(double from, double to) const
{
    // Sample i closes the step from position i to i + 1. From 1.25 to 3.5 in ten samples, first is
    // 1 and end is 4: rows 1 to 3 are taken, with 0.25 cut from the first step and 0.5 from the
    // last.
    const double first = floorToInt(from);
    const double end = std::min(double(ceilToInt(to)), double(_count));
    if (!(from <= to && 0 <= first && first < end))
        return {};
    return sliceCut(uint32_t(first), uint32_t(end) - 1, std::max(from - first, 0.0), std::max(end - to, 0.0));
}

PKVector PKVector::sliceCut(uint32_t from, uint32_t to, double cutFromFirst, double cutFromLast) const
{
    const auto between = [](double a, double b, double part) {
        return isMissingValue(a) || isMissingValue(b) ? missingValue : a + part * (b - a);
    };
    // A copy gets the storage, as the elements are read from it below while this vector stays
    // unchanged.
    PKVector stored(*this);
    stored.ensureStorage();
    PKVector result = stored.slice(from, to);
    if (result.isEmpty())
        return result;
    const PKVectorLock lock(result);
    const uint32_t last = result._count - 1;
    // Both neighbours are read before _previous changes. In a slice of one row the first and last
    // step are the same, and the end has to be interpolated from the old _previous. With 100
    // before and 110 in the row, cuts of 0.25 and 0.5 give _previous 102.5 and _last 105.
    const double firstValue = result._storage->valueAtUnlocked(result._offset);
    const double beforeLast
        = last ? result._storage->valueAtUnlocked(result._offset + last - 1) : result._previous;
    result._previous = between(result._previous, firstValue, cutFromFirst);
    result._last = between(result._last, beforeLast, cutFromLast);
    return result;
}

// Copies the elements at the given indices, in that order and with repeats, into a new storage of
// the same kind and scale. Indices must lie within the window, as they are not checked here.
PKVector PKVector::pick(const std::vector<uint32_t>& indices) const
{
    // Without a storage there is one value, so each index can only mean that one.
    if (!_storage)
        return makeFilled(uint32_t(indices.size()), _last);
    auto picked
        = std::make_unique<PKVectorStorageX>(_storage->scale(), uint32_t(indices.size()), _storage->kind());
    const PKVectorLock lock(*this);
    const auto pickFrom = [&](const auto& elements, auto& target) {
        for (size_t i = 0; i < target.size(); ++i)
            target[i] = elements[_offset + indices[i]];
    };
    pickFrom(_storage->integers(), picked->integers());
    pickFrom(_storage->doubles(), picked->doubles());
    pickFrom(_storage->texts(), picked->texts());
    // The end of a cut slice differs from its stored element. The loops above copied the stored
    // one, so each pick of the last row is set to _last.
    if (_count && !isText() && _last != _storage->valueAtUnlocked(_offset + _count - 1))
        for (size_t i = 0; i < indices.size(); ++i)
            if (indices[i] == _count - 1)
                picked->setValueUnlocked(uint32_t(i), _last);
    PKVector result(std::move(picked));
    result._previous = _previous;
    return result;
}

// Widens the window to everything the storage holds, including elements outside a slice, without
// copying them.
PKVector PKVector::wholeStorage() const
{
    if (!_storage)
        return *this;
    PKVector whole(*this);
    const PKVectorLock lock(*this);
    whole._offset = 0;
    whole._count = _storage->countUnlocked();
    whole.readLastUnlocked();
    return whole;
}

PKVector PKVector::converted(const std::function<double(double)>& convert) const
{
    if (isEmpty())
        return {};
    // The missing value is itself a number; converting it would turn it into an ordinary one that
    // no test recognises. _previous is converted as well, so that the first difference stays in
    // the same unit as the rest.
    const auto convertPresent = [&](double value) { return isMissingValue(value) ? value : convert(value); };
    auto converted = values();
    for (double& value : converted)
        value = convertPresent(value);
    return PKVector(std::move(converted), convertPresent(_previous));
}

PKVector PKVector::toDisplayUnits(const PKUnits& units) const
{
    return converted([&](double value) { return units.toDisplay(value); });
}

PKVector PKVector::fromDisplayUnits(const PKUnits& units) const
{
    return converted([&](double value) { return units.fromDisplay(value); });
}

int32_t PKVector::version() const
{
    PKVector stored(*this);
    stored.ensureStorage();
    return stored._storage->version();
}

std::vector<double> PKVector::values() const
{
    std::vector<double> values;
    values.reserve(_count);
    forEachBlock(*this,
        [&](const double* block, uint32_t number) { values.insert(values.end(), block, block + number); });
    return values;
}

std::vector<std::string> PKVector::texts() const
{
    std::vector<std::string> texts;
    texts.reserve(_count);
    // One lock covers the whole loop, hence the unlocked reads.
    const PKVectorLock lock(*this);
    for (uint32_t i = 0; i < _count; ++i)
        texts.push_back(_storage ? _storage->textAtUnlocked(_offset + i) : textAt(i));
    return texts;
}

// Overwrites in place and does nothing unless the number of values matches and the vector holds
// numbers. It takes no storage of its own first, so the write lands in elements that slices of
// this vector show too.
void PKVector::setValues(const std::vector<double>& values)
{
    if (values.size() != _count || isText())
        return;
    if (!_storage) {
        _last = _count ? finiteOrMissing(values.front()) : missingValue;
        return;
    }
    const PKUniqueLock lock("@vector", &_storage->mutex());
    for (uint32_t i = 0; i < _count; ++i)
        _storage->setValueUnlocked(_offset + i, values[i]);
    readLastUnlocked();
}

// The last element comes from _last, which may be interpolated. Any earlier index implies at least
// two elements, and so a storage.
double PKVector::valueAt(uint32_t index) const
{
    if (index >= _count)
        return missingValue;
    if (index == _count - 1)
        return _last;
    return _storage->valueAt(_offset + index);
}

double PKVector::valueAtUnlocked(uint32_t index) const
{
    if (index >= _count)
        return missingValue;
    if (index == _count - 1)
        return _last;
    return _storage->valueAtUnlocked(_offset + index);
}

std::string PKVector::textAt(uint32_t index) const
{
    if (index >= _count)
        return "--";
    // A lone number goes through a temporary storage, so that it is written out just as a stored
    // one would be.
    return _storage ? _storage->textAt(_offset + index)
                    : PKVectorStorageX(std::vector { _last }).textAtUnlocked(0);
}

bool PKVector::isMissing(uint32_t index) const
{
    if (index >= _count)
        return true;
    const PKVectorLock lock(*this);
    return isMissingUnlocked(index);
}

bool PKVector::isMissingUnlocked(uint32_t index) const
{
    // Texts mark a gap with "--" where numbers use the missing value.
    if (index < _count && isText())
        return _storage->texts()[_offset + index] == "--";
    return isMissingValue(valueAtUnlocked(index));
}

// The first row is compared with _previous; a gap on either side makes the difference missing, not
// a huge number.
double PKVector::deltaAt(uint32_t index) const
{
    const double value = valueAt(index);
    const double before = index ? valueAt(index - 1) : _previous;
    return isMissingValue(value) || isMissingValue(before) ? missingValue : value - before;
}

void PKVector::setValueAt(uint32_t index, double value)
{
    if (index >= _count)
        return;
    if (!_storage) {
        _last = finiteOrMissing(value);
        return;
    }
    const PKUniqueLock lock("@vector", &_storage->mutex());
    _storage->setValueUnlocked(_offset + index, value);
    // Just the last element is cached, so other writes need no refresh.
    if (index == _count - 1)
        readLastUnlocked();
}

void PKVector::setTextAt(uint32_t index, std::string_view text)
{
    if (index < _count && _storage)
        _storage->setText(_offset + index, text);
}

// Turns a lone value into a storage of one element. An empty vector gets one without elements,
// whose kind then decides what may be appended.
void PKVector::ensureStorage(ElementKind kindOfNothing)
{
    if (_storage)
        return;
    const double previous = _previous;
    adopt(_count ? std::make_unique<PKVectorStorageX>(std::vector { _last })
                 : std::make_unique<PKVectorStorageX>(1, 0, kindOfNothing));
    _previous = previous;
}

// Gives the vector a storage that no other vector shows, before elements are moved or added: the others would
// see their own samples overwritten.
void PKVector::ownStorage(ElementKind kindOfNothing)
{
    ensureStorage(kindOfNothing);
    if (!_storage->isShared())
        return;
    // clone gives an empty vector no storage at all. Callers go on to lock the storage, so an
    // empty window gets a new one here that keeps kind and scale.
    const double previous = _previous;
    *this = _count ? clone() : PKVector(0, 0, _storage->kind(), _storage->scale());
    _previous = previous;
}

// Needs a storage and its lock. The storage grows when the window no longer fits behind its
// offset: with 8 elements stored and an offset of 2, a count of 7 exceeds the 6 available and
// reserves max(16, 9) = 16. Doubling keeps repeated appending cheap.
void PKVector::resizeUnlocked(uint32_t count)
{
    const uint32_t stored = _storage->countUnlocked();
    if (count > stored - _offset)
        _storage->reserve(std::max(2 * stored, _offset + count));
    _count = count;
    readLastUnlocked();
}

uint32_t PKVector::resize(uint32_t count)
{
    ensureStorage();
    const PKUniqueLock lock("@vector", &_storage->mutex());
    resizeUnlocked(count);
    return _count;
}

void PKVector::makeRoom(uint32_t at, uint32_t number)
{
    // Taken before resizing, which changes _count. With 5 elements, making room for 3 at index 2
    // moves elements 2 to 4 to 5 to 7; the gap keeps its old contents until the caller fills it.
    const uint32_t moved = _count - at;
    resizeUnlocked(_count + number);
    _storage->moveUnlocked(_offset + at, _offset + at + number, moved);
}

bool PKVector::insertValues(double value, uint32_t at, uint32_t number)
{
    if (at > _count)
        return false;
    if (!number)
        return true;
    // Has to come before the lock, as it may replace the storage whose mutex is locked.
    ownStorage(ElementKind::Double);
    const PKUniqueLock lock("@vector", &_storage->mutex());
    makeRoom(at, number);
    _storage->fillUnlocked(_offset + at, number, value);
    // makeRoom read _last before the elements were moved and filled, so it is out of date.
    readLastUnlocked();
    return true;
}

bool PKVector::insertText(uint32_t at, std::string_view text)
{
    if (at > _count)
        return false;
    ownStorage(ElementKind::Text);
    const PKUniqueLock lock("@vector", &_storage->mutex());
    makeRoom(at, 1);
    _storage->fillUnlocked(_offset + at, 1, missingValue);
    _storage->setTextUnlocked(_offset + at, text);
    readLastUnlocked();
    return true;
}

uint32_t PKVector::append(double value)
{
    insertValues(value, _count, 1);
    return _count - 1;
}

uint32_t PKVector::appendText(std::string_view text)
{
    insertText(_count, text);
    return _count - 1;
}

void PKVector::appendVector(const PKVector& other)
{
    const auto kindOf = [](const PKVector& vector) {
        return vector._storage ? vector._storage->kind() : ElementKind::Double;
    };
    // Kinds do not mix: a different kind is ignored without notice. A vector with neither elements
    // nor storage has no kind yet and takes that of the other.
    if (other.isEmpty() || ((_storage || _count) && kindOf(*this) != kindOf(other)))
        return;
    // The elements are copied before anything is appended, as the other vector may be this one itself.
    const auto texts = other.isText() ? other.texts() : std::vector<std::string>();
    const auto values = other.isText() ? std::vector<double>() : other.values();
    ownStorage(kindOf(other));
    const PKUniqueLock lock("@vector", &_storage->mutex());
    // Worked out after ownStorage, which may reset the offset to 0, and before resizing, which
    // changes the count. One of the two lists is empty, so their sizes add up to the number
    // appended.
    const uint32_t at = _offset + _count;
    resizeUnlocked(_count + texts.size() + values.size());
    for (size_t i = 0; i < values.size(); ++i)
        _storage->setValueUnlocked(at + i, values[i]);
    for (size_t i = 0; i < texts.size(); ++i)
        _storage->setTextUnlocked(at + i, texts[i]);
    readLastUnlocked();
}

bool PKVector::erase(uint32_t at, uint32_t number)
{
    // Compared by subtraction, since at + number could overflow.
    if (!number || at >= _count || number > _count - at)
        return false;
    // Other vectors still show a shared storage, so the remaining elements go into a new one and
    // theirs stay untouched.
    if (!_storage || _storage->isShared()) {
        const auto withoutErased = [&](auto elements) {
            elements.erase(elements.begin() + at, elements.begin() + at + number);
            return elements;
        };
        const double previous = _previous;
        *this = isText() ? PKVector(withoutErased(texts())) : PKVector(withoutErased(values()));
        _previous = previous;
        return true;
    }
    const PKUniqueLock lock("@vector", &_storage->mutex());
    const uint32_t countAfter = _count - at - number;
    // Erasing 3 of 8 elements at index 2 moves elements 5 to 7 to 2 to 4, leaves a count of 5 and
    // blanks the three behind it.
    _storage->moveUnlocked(_offset + at + number, _offset + at, countAfter);
    _count -= number;
    // Growing again must not bring deleted samples back.
    _storage->fillUnlocked(_offset + _count, number, missingValue);
    // If elements followed the erased ones, the last element is still the same and _last holds.
    if (!countAfter)
        readLastUnlocked();
    return true;
}

// Compares what the windows show, not _previous, scale or offset. Two empty vectors are equal
// whatever their kinds; texts must match exactly, numbers nearly.
bool PKVector::equals(const PKVector& other) const
{
    if (_count != other._count || (_count && isText() != other.isText()))
        return false;
    if (!_count)
        return true;
    const PKVectorLock lock(*this, other);
    if (isText()) {
        const auto texts = _storage->texts().begin() + _offset;
        return std::equal(texts, texts + _count, other._storage->texts().begin() + other._offset);
    }
    PKVectorReader left(*this);
    PKVectorReader right(other);
    for (uint32_t first = 0; first < _count; first += PKVectorReader::blockSize) {
        const uint32_t number = std::min(PKVectorReader::blockSize, _count - first);
        const double* numbers = left.block(first, number);
        if (!std::equal(numbers, numbers + number, right.block(first, number), nearlyEqual))
            return false;
    }
    return true;
}

void PKVector::encode(PKEncoder& encoder) const
{
    // Written apart from the elements, as in a cut slice no element holds these two values.
    encoder.encodeDouble(Field::previousValue, _previous);
    encoder.encodeDouble(Field::lastValue, _last);
    if (!_count && !_storage)
        return;
    PKVector stored(*this);
    stored.ensureStorage();
    // Just the window is written, so a slice does not carry the rest of its storage along.
    stored._storage->encodeRange(encoder.addPackedArray(Field::vectorStorage), _offset, _count);
}

bool PKVector::decode(std::string_view bytes)
{
    auto storage = std::make_unique<PKVectorStorageX>(1, 0, ElementKind::Double);
    double previous = missingValue;
    double last = missingValue;
    bool hasLast = false;
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        if (fields.fieldNumber() == Field::previousValue) {
            previous = fields.doubleValue();
        } else if (fields.fieldNumber() == Field::lastValue) {
            last = fields.doubleValue();
            hasLast = true;
        } else if (fields.fieldNumber() == Field::vectorStorage) {
            storage->decode(fields.valueSpan());
        } else {
            // Older files hold the storage's fields directly.
            storage->decode(bytes);
            // A last value read so far is dropped, and the one adopt takes from the storage
            // counts.
            hasLast = false;
            break;
        }
    }
    // Everything is read before the old contents go. reset must precede adopt, which releases
    // nothing, and _last is set afterwards because adopt overwrites it with the stored element.
    reset();
    adopt(std::move(storage));
    _previous = previous;
    if (hasLast)
        _last = last;
    return true;
}
