/*
 * Reads and writes the tables that describe dialog pages. Both readers share takeFields, which
 * eats the text line by line for parseLayoutTable and just once for splitQuotedFields. layoutRow
 * writes lines that takeFields can read back, so the quoting of the two must change together.
 */
#include "widgets/dialogs/PKDialogItem.h"

#include "core/text/formatString.h"
#include "core/text/text.h"

#include <utility>

namespace {
// Takes the fields of the first line off the text. An empty field counts only where another one follows.
std::vector<std::string> takeFields(std::string_view& text, std::string_view quotes, char lineEnd)
{
    std::vector<std::string> fields;
    std::string field;
    char quote = 0;
    bool isLiteral = false;
    while (!text.empty()) {
        const char byte = text.front();
        text.remove_prefix(1);
        // Inside quotes, commas, blanks and line ends are plain text. Outside them blanks vanish
        // even within a word, so an unquoted big box becomes bigbox.
        if (quote) {
            // The byte after a backslash or a doubled quote is taken as it is: "a""b" gives a"b.
            if (std::exchange(isLiteral, false))
                field += byte;
            else if (byte == '\\' || (byte == quote && text.starts_with(quote)))
                isLiteral = true;
            else if (byte == quote)
                quote = 0;
            else
                field += byte;
        } else if (byte == lineEnd)
            break;
        else if (byte == ',')
            fields.push_back(std::exchange(field, {}));
        else if (field.empty() && quotes.find(byte) != quotes.npos)
            quote = byte;
        else if (std::string_view(" \t\n\v\f\r").find(byte) == std::string_view::npos)
            field += byte;
    }
    if (!field.empty())
        fields.push_back(std::move(field));
    return fields;
}

std::string quoted(std::string_view text)
{
    std::string result = "\"";
    for (const char byte : text) {
        // A single quote needs no backslash, as the field is opened by a double one.
        if (byte == '"' || byte == '\\')
            result += '\\';
        result += byte;
    }
    return result + '"';
}
} // namespace

std::vector<PKDialogItem> parseLayoutTable(std::string_view text)
{
    std::vector<PKDialogItem> items;
    while (!text.empty()) {
        std::vector<std::string> fields = takeFields(text, "\"'", '\n');
        // Short lines get empty fields and surplus ones are cut, so the indexes below always
        // exist. An empty line still gives an item.
        fields.resize(8);
        const auto number = [&](int index) { return float(parseDouble(fields[index])); };
        PKDialogItem& item = items.emplace_back();
        item.name = fields[0];
        item.className = fields[1];
        item.place = { number(2), number(3), number(4), number(5) };
        item.flags = fields[6];
        item.caption = fields[7];
    }
    return items;
}

std::string layoutRow(std::string_view name, std::string_view className, const PKRect& place,
    std::string_view flags, std::string_view caption)
{
    return formatStringLocale("%s, %s, %g, %g, %g, %g, %s, %s\n", quoted(name), className, place.x, place.y,
        place.width, place.height, flags, quoted(caption));
}

std::vector<std::string> splitQuotedFields(std::string_view line)
{
    // A line feed does not end the line here: outside quotes it is dropped like a blank.
    return takeFields(line, "\"", '\0');
}
