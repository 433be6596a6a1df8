/*
 * Compares and merges texts by paragraphs, which blank lines part. mergeTyped calls
 * paragraphsNotIn to find what the others deleted, to take that out of the typed text, and to find
 * what they added.
 */
#include "core/text/paragraphs.h"

#include "core/text/text.h"

#include <algorithm>

// With a line end before and after each line: one text holds lines of another where it holds their bytes.
static std::string enclosedLines(std::string_view text)
{
    std::string lines = "\n";
    for (const std::string& line : splitString(text, '\n'))
        lines += trimmedText(line) + '\n';
    return lines;
}

std::string comparableText(std::string_view text)
{
    std::string lines = trimmedText(text);
    replaceAll(lines, "\r\n", "\n");
    return lines;
}

std::string joinParagraphs(std::string_view first, std::string_view second)
{
    std::string joined(first);
    if (!first.empty() && !second.empty())
        joined += "\n\n";
    return joined += second;
}

std::string paragraphsNotIn(std::initializer_list<std::string_view> others, std::string_view text)
{
    std::string kept, paragraph;
    const auto endParagraph = [&] {
        trimText(paragraph);
        const auto isKnown = [lines = enclosedLines(paragraph)](std::string_view other) {
            // A paragraph is known only where the other text has all its lines in one run.
            return enclosedLines(other).find(lines) != std::string::npos;
        };
        if (!paragraph.empty() && std::ranges::none_of(others, isKnown))
            kept = joinParagraphs(kept, paragraph);
        paragraph.clear();
    };
    for (const std::string& line : splitString(text, '\n')) {
        if (trimmedText(line).empty())
            endParagraph();
        else
            paragraph += line + '\n';
    }
    // The last paragraph may have no blank line behind it, so it is closed here.
    endParagraph();
    return kept;
}

std::string mergeTyped(std::string_view typed, std::string_view before, std::string_view now)
{
    const std::string old = comparableText(before), others = comparableText(now);
    // The others changed nothing but line ends and outer blanks, so the typed text stays as it is.
    if (others == old)
        return std::string(typed);
    // If old has A and B, the others A and C, and typed A and D, then gone is B and the result is
    // A, D, C.
    const std::string gone = paragraphsNotIn({ others }, old);
    return joinParagraphs(gone.empty() ? std::string(typed) : paragraphsNotIn({ gone }, typed),
        paragraphsNotIn({ old, typed }, others));
}
