/*
 * Turns text from outside into names that can be used on the disk. Both makers of names run it
 * through one filter, each with its own length limit and its own rule for what may stay, and then
 * deal with results that would be useless or special. The check for reserved names is separate, so
 * callers have to ask for it themselves.
 */
#include "athlete/library/folderNames.h"

#include "core/text/characters.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

constexpr char substitute = '_';

// Replaces every character that may not stay, and cuts the text where it gets too long.
template <class MayStay> std::string cleaned(std::string_view text, size_t mostBytes, MayStay mayStay)
{
    std::string clean;
    for (size_t position = 0; position < text.size();) {
        const size_t start = position, length = clean.size();
        const char32_t character = nextCharacter(text, position);
        // Values in this range are surrogates, never characters of their own, so they are replaced
        // before the caller's rule is asked.
        const bool isDamaged = character >= 0xDC00 && character < 0xE000;
        if (!isDamaged && mayStay(character))
            clean += text.substr(start, position - start);
        else
            clean += substitute;
        if (clean.size() > mostBytes) {
            // Takes back the whole last character, never a part of it: with a limit of 60, a
            // two-byte character after 59 bytes is dropped and 59 remain.
            clean.resize(length);
            break;
        }
    }
    return clean;
}

} // namespace

std::string makeFileNameStem(std::string_view lastName, std::string_view firstName)
{
    constexpr size_t mostBytes = 60;
    std::string name(firstName);
    if (!name.empty() && !lastName.empty())
        name += substitute;
    name += lastName;
    const std::string stem = cleaned(
        name, mostBytes, [](char32_t character) { return character == '-' || isLetterOrDigit(character); });
    return stem.find_first_not_of("_-") == std::string::npos ? "Athlete" : stem;
}

bool isReservedFolderName(std::string_view name)
{
    constexpr std::string_view reserved[] = { "Import", "Trash", "Chart Library", "Cloud Library" };
    return std::ranges::any_of(reserved, [&](auto folder) { return compareNoCase(folder, name) == 0; });
}

std::string plainFileName(std::string_view text)
{
    constexpr std::string_view refused = "/\\:*?\"<>|";
    constexpr size_t mostBytes = 200; // of the 255 that file systems allow: a number and an extension follow
    std::string name = cleaned(text, mostBytes, [&](char32_t character) {
        return character >= 0x20 && character != 0x7F
            && (character > 0x7F || refused.find(char(character)) == refused.npos);
    });
    trimText(name);
    // Hidden files are not listed, and dots alone are folders.
    name.erase(0, name.find_first_not_of('.'));
    while (name.ends_with('.') || name.ends_with(' '))
        name.pop_back();
    return name;
}
