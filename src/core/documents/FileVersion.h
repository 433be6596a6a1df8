#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A version of a document's file. Other computers write the file, too, where a library lies in a cloud's
// folder or on a share, and each of them keeps the document in memory for days. So a save first compares
// versions.
struct FileVersion {
    uint32_t checksum = 0; // as the end of the file claims
    std::string edits; // what people edit: the contents without the bookkeeping
    // A number for each version of the edits that led to this one, and its own at the end. Files of older
    // programs have none.
    std::vector<uint32_t> history;
    size_t size = 0; // of the whole file: an older one may end like the version before it

    // Reads all but the edits.
    static FileVersion fromFile(std::string_view bytes);
    bool comesFrom(const FileVersion&) const;
    // The version with these edits that takes the place of this one, and of another where that is not null.
    FileVersion next(std::string edits, const FileVersion* replaced) const;
    // Writes the history into the file of this version, and takes over what that changes.
    void writeHistory(std::string& bytes);
};

// What a save finds in place of the version that was last read or written here
enum class Meeting {
    SameEdits, // nobody has edited anything there, or just the same as here
    EditedThere, // and nobody has edited anything here
    EditedOnBothSides,
    OlderEdits, // a cloud, or an older program, has put back what this computer has replaced
};
Meeting meetingWith(const FileVersion& found, const FileVersion& known, std::string_view editsHere);
