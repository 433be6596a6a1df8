#pragma once

#include "core/time/PKDateTime.h"

// What the file system says of one entry.
struct PKFileAttributes {
    enum class Kind { File = 0, Folder = 1, Unknown = 2 };

    std::string path;
    uint64_t size = 0;
    PKDateTime modified; // universal time
    Kind kind = Kind::Unknown;
    bool isFolder() const { return kind == Kind::Folder; }
};
