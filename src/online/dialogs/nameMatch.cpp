/*
 * Compares two names as sets of plain words: letters lose case and accents, the text is cut into
 * words, and the number of shared words is held against the name with fewer words.
 */
#include "online/dialogs/nameMatch.h"

#include "core/text/characters.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

namespace {

// Without accents, and in lower case
char32_t plainLetter(char32_t character)
{
    constexpr char32_t first = 0xC0;
    constexpr std::string_view letters = "aaaaaaaceeeeiiiidnooooo*ouuuuyps" // from U+00C0 on
                                         "aaaaaaaceeeeiiiidnooooo/ouuuuypy" // U+00E0
                                         "aaaaaaccccccccddddeeeeeeeeeegggg" // U+0100
                                         "gggghhhhiiiiiiiiiiiijjkkklllllll" // U+0120
                                         "lllnnnnnnnnnoooooooorrrrrrssssss" // U+0140
                                         "ssttttttuuuuuuuuuuuuwwyyyzzzzzzs"; // U+0160
    const bool isLatin = character >= first && character < first + letters.size();
    // Example: É is U+00C9, so it takes place 9 in the table and gives "e". The signs × and ÷ give
    // no letter and so separate words.
    return isLatin ? char32_t(letters[character - first]) : foldCharacter(character);
}

using Words = std::set<std::u32string>;
Words wordsOf(std::string_view name)
{
    std::string buffer;
    // Composes the text first, since the table knows accented letters only as single characters.
    name = composedText(name, buffer);
    Words words;
    std::u32string word;
    for (size_t position = 0; position < name.size();) {
        const char32_t letter = plainLetter(nextCharacter(name, position));
        if (isLetterOrDigit(letter))
            word += letter;
        else if (letter != U'\'' && letter != U'\u2019') // "O'Brien" is one word
            words.insert(std::exchange(word, {}));
    }
    // The last word has no separator after it. Neighbouring separators leave an empty word, which
    // is removed next.
    words.insert(word);
    words.erase(U"");
    return words;
}

} // namespace

NameMatch matchNames(std::string_view a, std::string_view b)
{
    const Words inA = wordsOf(a), inB = wordsOf(b);
    std::vector<std::u32string> common;
    std::ranges::set_intersection(inA, inB, std::back_inserter(common));
    // Example: "Ann Marie Lee" and "lee ann" share 2 words, and min(3, 2) is 2, so the match is
    // Full. A name without any word also gives Full, as 0 equals 0.
    if (common.size() == std::min(inA.size(), inB.size()))
        return NameMatch::Full;
    return common.empty() ? NameMatch::None : NameMatch::Partial;
}
