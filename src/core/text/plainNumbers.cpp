#include "core/text/plainNumbers.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"
#include "core/text/text.h"

#include <algorithm>

// Leaves the marks out where the program itself would write the number with them. Dates and names may have
// the same marks, but at other places.
static std::string plainNumber(std::string_view text)
{
    const PKApp& app = *PKApp::current();
    std::string plain(text);
    replaceAll(plain, app.thousandsSeparator(), {});
    if (plain.size() == text.size())
        return plain;
    const std::string decimalPoint = app.decimalPoint();
    const size_t point = plain.find(decimalPoint);
    const size_t places = point == plain.npos ? 0 : plain.size() - point - decimalPoint.size();
    return formatString("%'.*f", int(places), app.parseLocalDouble(text)) == text ? plain : std::string(text);
}

std::string withPlainNumbers(std::string_view table)
{
    std::string plain;
    for (size_t start = 0; start < table.size();) {
        const size_t end = std::min(table.find_first_of("\t\n", start), table.size());
        plain += plainNumber(table.substr(start, end - start));
        plain += table.substr(end, 1);
        start = end + 1;
    }
    return plain;
}
