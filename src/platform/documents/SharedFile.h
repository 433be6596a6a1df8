#pragma once

#include "core/documents/FileVersion.h"
#include "core/documents/PKDocumentKind.h"

#include <ctime>
#include <mutex>

class PADocumentStore;

// The file of an open document whose edits other computers may replace, or this one theirs. Knows the version
// that was last read or written here, and decides what becomes of another one that a save finds in its place:
//
// | edited there | edited here |                                                                           |
// |--------------|-------------|---------------------------------------------------------------------------|
// | no           |             | The file is replaced, and what the program has noted there is joined.     |
// | yes          | no          | The file stays, and the document takes over what was edited.              |
// | yes          | yes         | The file becomes the newest backup and is replaced; a message names both. |
//
// Where an older program has edited the file, this computer's version becomes a backup, too: that one may not
// have seen it. A file that cannot be read is kept under another name. One that is gone is written anew. Of
// kinds in which the program notes nothing for itself, saves replace any file.
class SharedFile {
public:
    SharedFile(PADocumentStore&, PKDocumentBase&, const PKDocumentKind&);

    void noteLoaded(std::string_view bytes);
    void forget(); // the document gets another path
    // Whether the file is no longer the one that was last read or written here.
    bool isReplaced(const std::string& file) const { return isReplaced(file, known()); }

    // For one save after the other: what to write, or nothing where the file stays.
    struct Save {
        std::string bytes;
        std::optional<timespec> time; // of the new file, if it is not to be the present one
    };
    [[nodiscard]] bool prepare(const std::string& path, const std::string& file, Save&, std::string& error);
    void noteWritten(); // what was prepared last
    // Whether the last save had anything for which somebody would miss it.
    bool hasEdits() const;

    // On the thread of the user interface, after a save for which the file stays. Does nothing when somebody
    // has edited the document meanwhile: its next save finds edits on both sides.
    void takeOver();

private:
    using Version = std::shared_ptr<const FileVersion>;
    struct Found {
        std::string bytes;
        std::unique_ptr<PKDocumentBase> document; // null when the bytes cannot be read
        FileVersion version;
    };
    struct Waiting {
        std::unique_ptr<PKDocumentBase> document;
        Version version;
        Version known; // when it was found
    };
    Version known() const;
    std::string encode(const std::string& path) const;
    std::string editsIn(std::string_view bytes) const;
    static bool isReplaced(const std::string& file, const Version& known);
    Found read(const std::string& file) const;
    [[nodiscard]] bool leave(const std::string& file, Found, const Version& known, Save&, std::string& error);
    [[nodiscard]] bool keep(const std::string& file, const Found&, std::string& error);

    PADocumentStore& _store;
    PKDocumentBase& _document;
    const PKDocumentKind& _kind;
    const bool _isWatched;

    // Of the save that runs. A file is kept only once, however often the save is tried again.
    Version _prepared;
    std::string _keptBytes, _report;

    mutable std::mutex _mutex; // guards the rest
    Version _known; // null before there is a file
    std::string _triedEdits;
    std::optional<Waiting> _waiting;
};
