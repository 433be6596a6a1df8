#include "core/text/paragraphs.h"

#include "core/text/text.h"

#include <algorithm>

static std::string withPlainLineEnds(std::string_view text)
{
    std::string lines(text);
    replaceAll(lines, "\r\n", "\n");
    return lines;
}

static bool hasLines(std::string_view text, std::string_view lines)
{
    for (size_t start = text.find(lines); start != text.npos; start = text.find(lines, start + 1)) {
        const size_t end = start + lines.size();
        if ((start == 0 || text[start - 1] == '\n') && (end == text.size() || text[end] == '\n'))
            return true;
    }
    return false;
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
        const auto isKnown = [lines = withPlainLineEnds(paragraph)](std::string_view other) {
            return hasLines(withPlainLineEnds(other), lines);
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
    endParagraph();
    return kept;
}

std::string mergeTyped(std::string_view typed, std::string_view before, std::string_view now)
{
    const std::string old = withPlainLineEnds(trimmedText(before)),
                      others = withPlainLineEnds(trimmedText(now));
    if (others == old)
        return std::string(typed);
    const std::string gone = paragraphsNotIn({ others }, old);
    return joinParagraphs(gone.empty() ? std::string(typed) : paragraphsNotIn({ gone }, typed),
        paragraphsNotIn({ old, typed }, others));
}
