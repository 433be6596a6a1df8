/*
 * Expands printf-like formats from typed values. run copies plain text up to each percent sign,
 * parseDirective reads the directive, and convert picks the writer by the type of the value.
 * Values are taken in order, by stars as well as directives, and a directive that needs one and
 * finds none left prints nothing. Both entry points use the same Formatter; _userLocale sends
 * reals through formatNumber and changes the filling of cut texts.
 */
#include "core/text/formatString.h"

#include "core/app/PKApp.h"
#include "core/text/characters.h"
#include "core/text/numbers.h"

#include <array>
#include <charconv>
#include <cstring>

namespace {
// Collects a result. Most are short: they are built here and copied once.
class Output {
public:
    void add(std::string_view text)
    {
        if (text.empty()) // its data may be null
            return;
        // Once _long holds something, every later piece goes there, even one that would fit here,
        // so the order is kept.
        if (_long.empty() && text.size() <= _short.size() - _used) {
            std::memcpy(_short.data() + _used, text.data(), text.size());
            _used += text.size();
            return;
        }
        // The first piece that does not fit moves what was collected so far. As text is not empty,
        // _long is not empty afterwards and marks the change.
        if (_long.empty()) {
            _long.reserve(2 * (_used + text.size()));
            _long.assign(_short.data(), _used);
        }
        _long += text;
    }
    // A negative count adds nothing, which addJustified relies on when the text is wider than its
    // field.
    void fill(int count, char byte)
    {
        for (; count > 0; --count)
            add({ &byte, 1 });
    }
    std::string take() { return _long.empty() ? std::string(_short.data(), _used) : std::move(_long); }

private:
    std::array<char, 256> _short;
    size_t _used = 0;
    std::string _long;
};

enum class Justify { Right, Left, Zeros };

struct Directive {
    Justify justify = Justify::Right;
    bool plus = false;
    bool grouped = false;
    int width = 0;
    int precision = -1; // none given
    char conversion = 0;
};

// Keeps only views of the format and the values, which must live until run returns.
class Formatter {
public:
    Formatter(std::string_view format, std::span<const PKFormatValue> values, bool userLocale)
        : _format(format)
        , _values(values)
        , _userLocale(userLocale)
    {
    }

    std::string run()
    {
        for (;;) {
            // With no percent sign left, percent is the length, the rest is copied and the result
            // returned. A lone sign at the very end is dropped.
            const size_t percent = std::min(_format.find('%', _at), _format.size());
            _output.add(_format.substr(_at, percent - _at));
            _at = percent + 1;
            if (_at >= _format.size())
                return _output.take();
            const Directive directive = parseDirective();
            if (directive.conversion == '%')
                _output.add("%");
            else if (const PKFormatValue* value = nextValue())
                convert(directive, *value);
        }
    }

private:
    char peek() const { return _at < _format.size() ? _format[_at] : '\0'; }
    const PKFormatValue* nextValue() { return _next < _values.size() ? &_values[_next++] : nullptr; }

    int parseCount()
    {
        // A star takes its number from the values, before the one the directive prints: "%*d" with
        // 5 and 42 puts three blanks before "42".
        if (peek() == '*') {
            ++_at;
            const PKFormatValue* value = nextValue();
            return value ? int(value->integer) : 0;
        }
        // Limited at every digit, so that count * 10 cannot overflow on a long row of digits.
        int count = 0;
        for (; peek() >= '0' && peek() <= '9'; ++_at)
            count = std::min(count * 10 + (peek() - '0'), 100000);
        return count;
    }

    Directive parseDirective()
    {
        Directive directive;
        // peek() is tested first because strchr also finds the zero at the end of its list, which
        // peek() returns past the end of the format.
        for (; peek() && std::strchr("-0+'", peek()); ++_at) {
            const char flag = peek();
            if (flag == '+')
                directive.plus = true;
            else if (flag == '\'')
                directive.grouped = true;
            else if (directive.justify == Justify::Right)
                directive.justify = flag == '-' ? Justify::Left : Justify::Zeros;
        }
        directive.width = parseCount();
        // A point without digits means precision 0, not none.
        if (peek() == '.') {
            ++_at;
            directive.precision = parseCount();
        }
        while (peek() && std::strchr("hljzt", peek())) // skips sizes, which the values know
            ++_at;
        directive.conversion = peek();
        ++_at;
        return directive;
    }

    void convert(const Directive& directive, const PKFormatValue& value)
    {
        // The letter matters less than the type: an integer under f, e or g is printed as a real,
        // and a real under d as if under f.
        const bool wantsReal = std::strchr("feg", directive.conversion);
        switch (value.kind) {
        case PKFormatValue::Kind::Text:
            return addText(value.text, directive);
        case PKFormatValue::Kind::Pointer:
            return addPointer(uint64_t(value.integer), directive);
        case PKFormatValue::Kind::Real:
            return addReal(value.real, directive, wantsReal ? directive.conversion : 'f');
        case PKFormatValue::Kind::Signed:
        case PKFormatValue::Kind::Unsigned:
            if (wantsReal)
                return addReal(value.kind == PKFormatValue::Kind::Signed ? double(value.integer)
                                                                         : double(uint64_t(value.integer)),
                    directive, directive.conversion);
            return addInteger(value, directive);
        }
    }

    void addJustified(std::string_view text, int width, Justify justify)
    {
        const int missing = width - int(std::min<size_t>(text.size(), INT32_MAX));
        if (justify != Justify::Left)
            _output.fill(missing, justify == Justify::Zeros ? '0' : ' ');
        _output.add(text);
        if (justify == Justify::Left)
            _output.fill(missing, ' ');
    }

    void addText(std::string_view text, const Directive& directive)
    {
        const auto precision = directive.precision < 0 ? text.npos : size_t(directive.precision);
        const std::string_view cut = text.substr(0, precision);
        int width = directive.width;
        // For "%8.3s" and "abcdef" the width becomes 8 - 3 = 5, so two blanks precede "abc"
        // instead of five. For "%-8.3s" and "ab" it becomes 3, and one blank follows.
        if (_userLocale && precision != text.npos) {
            // The fill is counted from the uncut text. Where it follows the text, the precision limits it,
            // too.
            width -= int(text.size() - cut.size());
            if (directive.justify == Justify::Left)
                width = std::min(width, directive.precision);
        }
        addJustified(cut, width, directive.justify);
    }

    // A zero fill stands between the sign and the digits.
    void addSigned(std::string_view sign, std::string_view digits, int width, Justify justify)
    {
        // For -5 and a width of 4, the sign goes out first and "5" is filled to 3: "-005".
        if (justify == Justify::Zeros) {
            _output.add(sign);
            return addJustified(digits, width - int(sign.size()), justify);
        }
        std::array<char, 512> whole;
        std::memcpy(whole.data(), sign.data(), sign.size());
        std::memcpy(whole.data() + sign.size(), digits.data(), digits.size());
        addJustified({ whole.data(), sign.size() + digits.size() }, width, justify);
    }

    void addInteger(const PKFormatValue& value, const Directive& directive)
    {
        if (directive.conversion == 'c') {
            const char byte = char(value.integer);
            return addJustified({ &byte, 1 }, directive.width, directive.justify);
        }
        const bool isSigned = directive.conversion != 'u' && directive.conversion != 'x'
            && directive.conversion != 'X' && value.kind == PKFormatValue::Kind::Signed;
        const bool negative = isSigned && value.integer < 0;
        auto magnitude = uint64_t(value.integer);
        // Unsigned negation also holds for the lowest 64-bit number. Otherwise the sign extension
        // from the constructor is cut off: an int of -1 under x prints ffffffff, not sixteen f's.
        // The test for 8 bytes avoids a shift by 64.
        if (negative)
            magnitude = 0 - magnitude;
        else if (value.bytes < 8)
            magnitude &= (uint64_t(1) << 8 * value.bytes) - 1;

        std::array<char, 24> digits;
        const int base = directive.conversion == 'x' || directive.conversion == 'X' ? 16 : 10;
        const char* end = std::to_chars(digits.begin(), digits.end(), magnitude, base).ptr;
        if (directive.conversion == 'X')
            for (char& digit : digits)
                digit = digit >= 'a' && digit <= 'f' ? char(digit - 32) : digit;
        // A zero gets its plus only in the "C" form: "%+d" gives "+0" there and "0" in the user's.
        const bool showsPlus
            = directive.plus && base == 10 && directive.conversion != 'u' && (magnitude > 0 || !_userLocale);
        addSigned(negative  ? "-"
                : showsPlus ? "+"
                            : "",
            { digits.data(), size_t(end - digits.data()) }, directive.width, directive.justify);
    }

    void addPointer(uint64_t address, const Directive& directive)
    {
        std::array<char, 24> digits;
        const char* end = std::to_chars(digits.begin(), digits.end(), address, 16).ptr;
        addJustified("0x", directive.width, directive.justify);
        addJustified({ digits.data(), size_t(end - digits.data()) }, directive.width, directive.justify);
    }

    void addReal(double value, const Directive& directive, char conversion)
    {
        // Only the "C" form heeds e and g; in the user's locale they print like f.
        if (!_userLocale)
            return addPlainReal(value, directive, conversion);
        const bool defaultPrecision = directive.precision < 0;
        const int places = defaultPrecision ? 6 : std::min(directive.precision, 15);
        const PKApp* app = PKApp::current();
        const std::string number = app
            ? app->formatNumber(value, places, directive.plus, directive.grouped, defaultPrecision)
            : formatNumber(value, places, directive.plus, directive.grouped, defaultPrecision, {});
        // The decimal point of some languages takes two bytes and still one place.
        const int width = directive.width ? directive.width + int(number.size() - characterCount(number)) : 0;
        // formatNumber puts blanks for the dropped zeros, and these are removed only down to the
        // width: 2.5 comes as "2.5" and five blanks, so a width of 6 keeps three and no width
        // keeps none.
        std::string_view text = number;
        while (int(text.size()) > width && text.ends_with(' '))
            text.remove_suffix(1);
        addJustified(text, width, directive.justify);
    }

    void addPlainReal(double value, const Directive& directive, char conversion)
    {
        const auto form = conversion == 'f' ? std::chars_format::fixed
            : conversion == 'e'             ? std::chars_format::scientific
                                            : std::chars_format::general;
        std::array<char, 480> digits;
        // With at most 100 places, the largest double needs 309 digits, a point and 100 more,
        // which fits in 480.
        const int precision = directive.precision < 0 ? 6 : std::min(directive.precision, 100);
        const char* end = std::to_chars(digits.begin(), digits.end(), std::fabs(value), form, precision).ptr;
        addSigned(std::signbit(value) ? "-"
                : directive.plus      ? "+"
                                      : "",
            { digits.data(), size_t(end - digits.data()) }, directive.width, directive.justify);
    }

    std::string_view _format;
    std::span<const PKFormatValue> _values;
    bool _userLocale;
    size_t _at = 0;
    size_t _next = 0;
    Output _output;
};
} // namespace

std::string formatNumber(
    double value, int places, bool plus, bool grouped, bool blankZeros, const PKNumberMarks& marks)
{
    // Below 1e12 there are at most 13 digits before the point, so 80 places fit in the buffer.
    places = places < 0 ? 6 : std::min(places, 80);
    std::array<char, 128> buffer;
    const bool huge = std::fabs(value) >= 1e12;
    const char* end = std::to_chars(buffer.begin(), buffer.end(), std::fabs(value),
        huge ? std::chars_format::general : std::chars_format::fixed, places)
                          .ptr;
    const std::string_view digits(buffer.data(), size_t(end - buffer.data()));
    const size_t point = std::min(digits.find('.'), digits.size());

    // The "i" keeps the sign of "-inf", while -0.001 with two places loses its own.
    std::string text;
    // A small negative number that shows as zero has no sign.
    if (std::signbit(value) && digits.find_first_of("123456789i") != digits.npos)
        text = '-';
    else if (plus)
        text = '+';

    if (grouped && !huge && !marks.thousandsSeparator.empty()) {
        // For 1234567 point is 7, so separators go in at i = 1 and i = 4, giving "1,234,567".
        for (size_t i = 0; i < point; ++i) {
            if (i > 0 && (point - i) % 3 == 0)
                text += marks.thousandsSeparator;
            text += digits[i];
        }
    } else {
        text += digits.substr(0, point);
    }
    if (point == digits.size())
        return text;

    // Huge numbers keep their zeros, since the last one may belong to the exponent, as in
    // "1.5e+20".
    const size_t shown = blankZeros && !huge ? digits.find_last_not_of('0') + 1 : digits.size();
    // With no decimals left the point turns blank as well: 3 with two places becomes "3" and three
    // blanks, as wide as "3.00".
    if (shown == point + 1)
        text += ' ';
    else
        text.append(marks.decimalPoint).append(digits, point + 1, shown - point - 1);
    text.append(digits.size() - shown, ' ');
    return text;
}

std::string formatValues(std::string_view format, std::span<const PKFormatValue> values)
{
    return Formatter(format, values, true).run();
}

std::string formatValuesC(std::string_view format, std::span<const PKFormatValue> values)
{
    return Formatter(format, values, false).run();
}
