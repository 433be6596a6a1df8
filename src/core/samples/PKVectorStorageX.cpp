/*
 * Keeps the elements in one of three arrays, chosen by the kind, while the other two stay empty.
 * The plain methods take the mutex and pass on to their Unlocked twins, which rely on the caller
 * to hold it. Changes go through touch, which forgets the version; the next call of version works
 * it out again from a checksum of the elements. encodeRange writes a window of the elements with
 * kind, count, scale and version, and decode rebuilds a storage from these fields.
 */
#include "core/samples/PKVectorStorageX.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/formatString.h"

#include <zlib.h>

#include <algorithm>

namespace {

// Cuts a text at its first zero byte: the rest would be lost in any file.
std::string_view untilZero(std::string_view text)
{
    // Without a zero byte find answers npos, and substr then keeps the whole text.
    return text.substr(0, text.find('\0'));
}

template <class Element>
std::vector<Element> copyRange(const std::vector<Element>& elements, uint32_t from, uint32_t to)
{
    // Cuts the range to what is there: from 3 to 9 of five elements gives elements 3 and 4. The
    // arrays of the other kinds are empty and end here too.
    if (from > to || from >= elements.size())
        return {};
    // The sum is made in size_t so that the greatest uint32_t as the end does not wrap to zero.
    return { elements.begin() + from, elements.begin() + std::min<size_t>(to + size_t(1), elements.size()) };
}

template <class Element> size_t countUntilLast(const std::vector<Element>& elements, const Element& missing)
{
    // Gaps before the last present element count: 7, missing, 9, missing, missing gives 3.
    size_t count = elements.size();
    while (count && elements[count - 1] == missing)
        --count;
    return count;
}

} // namespace

PKVectorStorageX::PKVectorStorageX(double scale, uint32_t count, ElementKind kind)
    : _kind(kind)
    , _scale(scale)
{
    // Makes real elements, all missing or empty, so the count is right from the start. No lock is
    // needed while nobody else knows the storage.
    reserve(count);
}

PKVectorStorageX::PKVectorStorageX(std::vector<double> values)
    : _kind(ElementKind::Double)
    , _doubles(std::move(values))
{
}

PKVectorStorageX::PKVectorStorageX(std::vector<std::string> texts)
    : _kind(ElementKind::Text)
    , _texts(std::move(texts))
{
}

PKVectorStorageX::PKVectorStorageX(const PKVectorStorageX& source, uint32_t from, uint32_t to)
    : _kind(source._kind)
    , _scale(source._scale)
{
    // Locks the source and not the new storage, which nobody else can see yet. The version is not
    // copied: the range gets its own when asked.
    const PKSharedLock lock("PKVectorStorageX::PKVectorStorageX", &source._mutex);
    _integers = copyRange(source._integers, from, to);
    _doubles = copyRange(source._doubles, from, to);
    _texts = copyRange(source._texts, from, to);
}

uint32_t PKVectorStorageX::count() const
{
    const PKSharedLock lock("@vector", &_mutex);
    return countUnlocked();
}

int32_t PKVectorStorageX::version() const
{
    // The shared lock keeps writers out while the checksum walks the elements; the version itself
    // is atomic because several readers may store it at once.
    const PKSharedLock lock("@vector", &_mutex);
    int32_t version = _version.load(std::memory_order_relaxed);
    if (version == noVersion) {
        version = checksum(); // another reader may do the same meanwhile, with the same result
        _version.store(version, std::memory_order_relaxed);
    }
    return version;
}

void PKVectorStorageX::touch()
{
    // Call this with the mutex held for writing, or a reader could store the checksum of the old
    // elements afterwards.
    _version.store(noVersion, std::memory_order_relaxed);
}

// Leaves out missing elements at the end: they may be room for more, which no file keeps.
int32_t PKVectorStorageX::checksum() const
{
    uLong sum = 0;
    const auto add = [&sum](const auto* elements, size_t number) {
        if (number) // an empty array has no address, for which zlib begins anew
            sum = crc32_z(sum, reinterpret_cast<const Bytef*>(elements), number * sizeof *elements);
    };
    add(_integers.data(), countUntilLast(_integers, missingInteger));
    add(_doubles.data(), countUntilLast(_doubles, missingValue));
    for (size_t i = 0, end = countUntilLast(_texts, std::string()); i < end; ++i)
        add(_texts[i].c_str(), _texts[i].size() + 1); // its zero byte keeps it apart from the next
    // Zero is the mark for a version not yet worked out, so a sum of zero becomes 1. A storage
    // that is empty or has nothing but missing elements therefore has version 1.
    return sum == uint32_t(noVersion) ? 1 : int32_t(sum);
}

double PKVectorStorageX::valueAt(uint32_t index) const
{
    const PKSharedLock lock("@vector", &_mutex);
    return valueAtUnlocked(index);
}

std::string PKVectorStorageX::textAt(uint32_t index) const
{
    const PKSharedLock lock("@vector", &_mutex);
    return textAtUnlocked(index);
}

bool PKVectorStorageX::isMissing(uint32_t index) const
{
    const PKSharedLock lock("@vector", &_mutex);
    return isMissingUnlocked(index);
}

void PKVectorStorageX::setValue(uint32_t index, double value)
{
    const PKUniqueLock lock("@vector", &_mutex);
    setValueUnlocked(index, value);
}

void PKVectorStorageX::setText(uint32_t index, std::string_view text)
{
    const PKUniqueLock lock("@vector", &_mutex);
    setTextUnlocked(index, text);
}

void PKVectorStorageX::fill(double value)
{
    const PKUniqueLock lock("@vector", &_mutex);
    // Leaves a text storage alone, whereas fillUnlocked would empty its texts.
    if (_kind != ElementKind::Text)
        fillUnlocked(0, countUnlocked(), value);
}

void PKVectorStorageX::fillText(std::string_view text)
{
    const PKUniqueLock lock("@vector", &_mutex);
    if (_kind != ElementKind::Text)
        return;
    touch();
    std::fill(_texts.begin(), _texts.end(), untilZero(text));
}

uint32_t PKVectorStorageX::countUnlocked() const
{
    // At most one of the arrays has elements, so the sum is the size of the one in use.
    return _integers.size() + _doubles.size() + _texts.size();
}

double PKVectorStorageX::valueAtUnlocked(uint32_t index) const
{
    // The index must be below the count; nothing here checks it.
    if (_kind == ElementKind::Double)
        return _doubles[index];
    if (_kind == ElementKind::Text || _integers[index] == missingInteger)
        return missingValue;
    // With a scale of 10 the integer 123 reads as 12.3.
    return _integers[index] / _scale;
}

std::string PKVectorStorageX::textAtUnlocked(uint32_t index) const
{
    if (_kind == ElementKind::Text)
        return _texts[index];
    if (isMissingUnlocked(index))
        return "--";
    const bool whole = _kind == ElementKind::ScaledInteger && _scale == 1;
    return formatString(whole ? "%f" : "%'f", valueAtUnlocked(index));
}

bool PKVectorStorageX::isMissingUnlocked(uint32_t index) const
{
    // Texts are excluded first, because valueAtUnlocked answers missing for them. An empty text
    // thus does not count as missing.
    return _kind != ElementKind::Text && isMissingValue(valueAtUnlocked(index));
}

// Rounds half away from zero. What does not fit or is not finite becomes missing; missing values stay so.
int32_t PKVectorStorageX::scaled(double value) const
{
    // With a scale of 10, 2.25 becomes 22.5 and is stored as 23, and -2.25 as -23.
    const double exact = value * _scale;
    const double rounded = exact > 0 ? std::floor(exact + 0.5) : std::ceil(exact - 0.5);
    // A NaN fails both comparisons. The upper bound is exclusive because the greatest int32_t
    // marks a missing element; 2147483646 is the greatest number that can be stored.
    return rounded >= INT32_MIN && rounded < missingInteger ? int32_t(rounded) : missingInteger;
}

void PKVectorStorageX::setValueUnlocked(uint32_t index, double value)
{
    if (_kind == ElementKind::ScaledInteger) {
        // Compares after rounding, so writing a value that ends in the same integer keeps the
        // version, also one that came from a file.
        if (const int32_t integer = scaled(value); _integers[index] != integer) {
            _integers[index] = integer;
            touch();
        }
    } else if (_kind == ElementKind::Double) {
        if (value = finiteOrMissing(value); _doubles[index] != value) {
            _doubles[index] = value;
            touch();
        }
    }
}

void PKVectorStorageX::setTextUnlocked(uint32_t index, std::string_view text)
{
    if (_kind != ElementKind::Text)
        return;
    _texts[index] = untilZero(text);
    // Unlike numbers, a text is not compared first: writing the same one again also drops the
    // version.
    touch();
}

void PKVectorStorageX::reserve(uint32_t count)
{
    // Grows but does not shrink. Growing may move the array, so pointers into it, such as those of
    // a PKVectorReader, must not be in use.
    if (count <= countUnlocked())
        return;
    touch();
    if (_kind == ElementKind::ScaledInteger)
        _integers.resize(count, missingInteger);
    else if (_kind == ElementKind::Double)
        _doubles.resize(count, missingValue);
    else
        _texts.resize(count);
}

void PKVectorStorageX::fillUnlocked(uint32_t first, uint32_t number, double value)
{
    // The range must lie within the elements: nothing is grown here.
    touch();
    if (_kind == ElementKind::ScaledInteger)
        std::fill_n(_integers.begin() + first, number, scaled(value));
    else if (_kind == ElementKind::Double)
        std::fill_n(_doubles.begin() + first, number, finiteOrMissing(value));
    else
        std::fill_n(_texts.begin() + first, number, std::string());
}

void PKVectorStorageX::moveUnlocked(uint32_t from, uint32_t to, uint32_t number)
{
    // The direction matters when the ranges overlap. Moving three elements of 1 2 3 4 5 from index
    // 1 to 2 starts with the 4 and gives 1 2 2 3 4; starting with the 2 would overwrite the 3
    // before it was moved. Places left behind hold old numbers or unspecified texts until the
    // caller fills them.
    const auto moveIn = [&](auto& elements) {
        const auto begin = elements.begin();
        if (to < from)
            std::move(begin + from, begin + from + number, begin + to);
        else if (to > from)
            std::move_backward(begin + from, begin + from + number, begin + to + number);
    };
    touch();
    if (_kind == ElementKind::ScaledInteger)
        moveIn(_integers);
    else if (_kind == ElementKind::Double)
        moveIn(_doubles);
    else
        moveIn(_texts);
}

// Integers are written as differences: a slowly changing channel takes a byte or two a sample.
void PKVectorStorageX::encodeRange(PKEncoder& encoder, uint32_t first, uint32_t number) const
{
    const PKSharedLock lock("@vector", &_mutex);
    // Kind and count must come before the elements, because decode reads the elements with what it
    // has seen so far.
    encoder.encodeVarint(Field::elementKind, uint32_t(_kind));
    encoder.encodeVarint(Field::elementCount, number);
    encoder.encodeDouble(Field::elementScale, _scale);
    // This is the version of the whole storage, even when the range is a part of it.
    encoder.encodeVarint(Field::elementVersion, uint32_t(version()));
    auto& elements = encoder.addPackedArray(Field::elements);
    if (_kind == ElementKind::ScaledInteger) {
        // The first difference is taken from zero, so a range can be read without what precedes
        // it: 100, 103, 101 are written as 100, 3, -2. Unsigned subtraction wraps where a signed
        // one would overflow, for instance next to a missing element.
        uint32_t before = 0;
        for (uint32_t i = first; i < first + number; ++i) {
            elements.writeZigzag(int32_t(uint32_t(_integers[i]) - before));
            before = uint32_t(_integers[i]);
        }
    } else if (_kind == ElementKind::Double) {
        elements.writeRawBytes(_doubles.data() + first, number * sizeof(double));
    } else {
        for (uint32_t i = first; i < first + number; ++i)
            elements.writeText(_texts[i]);
    }
}

void PKVectorStorageX::decode(std::string_view bytes)
{
    const PKUniqueLock lock("@vector", &_mutex);
    // Starts from an empty integer storage with scale 1, so fields that are absent leave these
    // defaults and nothing of the old content.
    _integers.clear();
    _doubles.clear();
    _texts.clear();
    _kind = ElementKind::ScaledInteger;
    _scale = 1;
    _version = noVersion;

    uint32_t kind = 0;
    uint32_t count = 0;
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        switch (fields.fieldNumber()) {
        case Field::elementKind:
            kind = fields.unsignedValue();
            break;
        case Field::elementCount:
            count = fields.unsignedValue();
            break;
        case Field::elementScale:
            // A damaged scale must not make infinities of the elements.
            if (const double scale = fields.doubleValue(); scale >= 1e-9 && !isMissingValue(scale))
                _scale = scale;
            break;
        case Field::elementVersion:
            // Set directly and not through touch, to keep the number from the file. Zero, like an
            // absent field, lets version work it out.
            _version = fields.intValue();
            break;
        case Field::elements:
            decodeElements(fields.valueSpan(), kind, count);
            break;
        }
    }
}

// The kind and the count are believed only together with elements: the arrays never grow beyond what is
// there.
void PKVectorStorageX::decodeElements(std::string_view bytes, uint32_t kind, uint32_t count)
{
    // A second field of elements replaces the first. With an unknown kind the arrays stay empty.
    _integers.clear();
    _doubles.clear();
    _texts.clear();
    PKDecoder elements(bytes);
    if (kind == uint32_t(ElementKind::ScaledInteger)) {
        _kind = ElementKind::ScaledInteger;
        // An integer takes at least one byte, so a large count cannot reserve more places than
        // there are bytes.
        _integers.reserve(std::min<size_t>(count, bytes.size()));
        // Undoes the differences with the same wrapping arithmetic: 100, 3, -2 gives 100, 103, 101
        // again.
        uint32_t sum = 0;
        for (int32_t difference; _integers.size() < count && elements.readZigzag(difference);)
            _integers.push_back(int32_t(sum += uint32_t(difference)));
    } else if (kind == uint32_t(ElementKind::Double)) {
        _kind = ElementKind::Double;
        _doubles.reserve(std::min<size_t>(count, bytes.size() / sizeof(double)));
        // Ends at the count or at the first value that cannot be read, and keeps those before it.
        for (double value; _doubles.size() < count && elements.readRawDouble(value);)
            _doubles.push_back(finiteOrMissing(value));
    } else if (kind == uint32_t(ElementKind::Text)) {
        _kind = ElementKind::Text;
        while (_texts.size() < count && elements.readLengthDelimited())
            _texts.emplace_back(untilZero(elements.valueSpan()));
    }
}
