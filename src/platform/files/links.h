#pragma once

#include <string>
#include <string_view>

// A library, or an athlete's folder, may come from a stranger, and unpacking it restores his links, too. So
// the program follows a link only to what is alike: from a file to one of its type, and into a folder with
// documents and recordings. Otherwise the next backup would write his text into what her shell runs at its
// start, and the import would move his program to where her desktop starts it.

// The file or folder that a path means, with all links followed, also when it is not there yet. A link to a
// file of another type, or to JSON, means itself: a save replaces it.
std::string resolvedPath(std::string_view path);

// Whether something may move to a place. From elsewhere, no file of a foreign type goes into a folder that is
// a link, and a folder only under a new name.
bool mayMoveTo(const std::string& from, const std::string& to);
