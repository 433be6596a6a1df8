#include "charts/contents/axes/ticks.h"

#include "core/app/PKApp.h"
#include "core/units/timeUnits.h"
#include "widgets/contents/textExtent.h"

// Multiplies, since a small step added to a large value would vanish, and the loop never end.
std::vector<double> multiplesBetween(double minimum, double maximum, double step)
{
    constexpr double tolerance = 1e-9; // 0.3 / 0.1 is less than 3
    constexpr double mostTicks = 10000;
    const double first = std::ceil(minimum / step - tolerance);
    const double steps = std::floor(maximum / step + tolerance) - first;
    std::vector<double> values;
    for (int i = 0; i <= steps && steps < mostTicks; ++i)
        values.push_back((first + i) * step + 0.0); // the sum is never a negative zero
    return values;
}

std::string tickText(const PKUnits& units, double value, int precision)
{
    const std::string text = units.format(value, precision);
    const bool isDate = dynamic_cast<const PKDateUnits*>(&units); // "1.10.2020" has points, but no fraction
    return isDate ? text : PKApp::current()->trimNumberZeros(text);
}

float labelWidth(const PKFont& font, std::string_view text)
{
    return textExtent(&font, TextWrap::SingleLine, unlimitedSize, text).width;
}
