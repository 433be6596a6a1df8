#pragma once

#include <string_view>

// How much the names of two people have in common.
enum class NameMatch {
    None, // not a word
    Partial, // as those of brothers and sisters
    Full, // all words of one of them, whatever their case, accents and order: the other may have a middle
          // name
};
NameMatch matchNames(std::string_view, std::string_view);
