#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// One argument of a format, with its type, so that a wrong directive prints something and never reads foreign
// memory.
class PKFormatValue {
public:
    enum class Kind { Signed, Unsigned, Real, Text, Pointer };

    template <class Integer>
    requires(std::is_integral_v<Integer> || std::is_enum_v<Integer>) PKFormatValue(Integer value)
        : kind(std::is_unsigned_v<Integer> ? Kind::Unsigned : Kind::Signed)
        , bytes(sizeof(Integer))
        , integer(static_cast<int64_t>(value))
    {
    }
    PKFormatValue(double value)
        : kind(Kind::Real)
        , real(value)
    {
    }
    PKFormatValue(std::string_view value)
        : kind(Kind::Text)
        , text(value)
    {
    }
    PKFormatValue(const std::string& value)
        : PKFormatValue(std::string_view(value))
    {
    }
    PKFormatValue(const char* value)
        : PKFormatValue(value ? std::string_view(value) : std::string_view("(null)"))
    {
    }
    PKFormatValue(const void* value)
        : kind(Kind::Pointer)
        , integer(static_cast<int64_t>(reinterpret_cast<uintptr_t>(value)))
    {
    }

    Kind kind;
    unsigned bytes = 8;
    int64_t integer = 0;
    double real = 0;
    std::string_view text;
};

// How a language writes numbers. Without a separator the digits stay together.
struct PKNumberMarks {
    std::string decimalPoint = ".";
    std::string thousandsSeparator = ",";
};
// From 1e12 on, places are significant digits and nothing is grouped. With blankZeros the zeros at the end
// become blanks, so that columns line up.
std::string formatNumber(
    double value, int places, bool plus, bool grouped, bool blankZeros, const PKNumberMarks&);

std::string formatValues(std::string_view format, std::span<const PKFormatValue>);
std::string formatValuesC(std::string_view format, std::span<const PKFormatValue>);

// printf's %d %u %x %X %c %s %p %f %%, with ' for digit groups. %f follows the user's locale; nothing else
// does. Without a precision it drops the zeros at the end: 2.5, not 2.500000.
template <class... Values> std::string formatString(std::string_view format, const Values&... values)
{
    const PKFormatValue list[] = { PKFormatValue(values)..., PKFormatValue(0) };
    return formatValues(format, std::span(list, sizeof...(values)));
}

// The "C" locale: for files, keys and addresses. Here %f is printf's own, and there are %e and %g.
template <class... Values> std::string formatStringLocale(std::string_view format, const Values&... values)
{
    const PKFormatValue list[] = { PKFormatValue(values)..., PKFormatValue(0) };
    return formatValuesC(format, std::span(list, sizeof...(values)));
}
