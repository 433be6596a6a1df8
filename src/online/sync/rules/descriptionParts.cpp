#include "online/sync/rules/descriptionParts.h"

#include "core/text/paragraphs.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

constexpr size_t nowhere = std::string_view::npos;

// Finds a part only where a line begins: the coach's "ok" is not the one in "Took it easy".
size_t lastStartOnLineStart(std::string_view text, std::string_view part)
{
    size_t start = part.empty() ? nowhere : text.rfind(part);
    while (start != nowhere && start > 0 && text[start - 1] != '\n')
        start = text.rfind(part, start - 1);
    return start;
}

size_t lastEndOnLineEnd(std::string_view text, std::string_view part)
{
    for (size_t start = part.empty() ? nowhere : text.rfind(part); start != nowhere;
         start = start > 0 ? text.rfind(part, start - 1) : nowhere)
        if (const size_t end = start + part.size(); end == text.size() || text[end] == '\n')
            return end;
    return nowhere;
}

// The seam is a place in the comparable text, which lacks each "\r".
DescriptionParts splitAt(std::string_view text, size_t seam)
{
    for (size_t end = text.find("\r\n"); end < seam; end = text.find("\r\n", end + 1))
        ++seam;
    return { trimmedText(text.substr(0, seam)), trimmedText(text.substr(seam)) };
}

} // namespace

std::string DescriptionParts::joined() const
{
    return joinParagraphs(description, coachComments);
}

DescriptionParts splitDescription(
    std::string_view description, const DescriptionParts& snapshot, std::string_view serviceCoachComments)
{
    const std::string text = trimmedText(description), lines = comparableText(text),
                      knownComments = comparableText(snapshot.coachComments);
    if (const size_t seam = lastStartOnLineStart(lines, knownComments); seam != nowhere)
        return splitAt(text, seam);
    if (const size_t seam = lastEndOnLineEnd(lines, comparableText(snapshot.description)); seam != nowhere) {
        const DescriptionParts parts = splitAt(text, seam);
        // The coach's first words must not take the place of a paragraph that the athlete added.
        const std::string newComments = comparableText(serviceCoachComments);
        if (!knownComments.empty() || newComments.empty()
            || newComments == comparableText(parts.coachComments))
            return parts;
    }
    return { text, {} };
}
