#pragma once

#include "core/documents/FileVersion.h"
#include "core/documents/PKDocumentKind.h"

#include <ctime>
#include <mutex>
#include <optional>

class PADocumentStore;

// The file of an open document whose edits other computers may replace, or this one theirs. Knows the version
// that was last read or written here, and decides what becomes of another one that a save finds in its place:
//
// | edited there | edited here |                                                                           |
// |--------------|-------------|---------------------------------------------------------------------------|
// | no           |             | The file is replaced, and its bookkeeping is joined.                      |
// | yes          | no          | The file stays, and the document takes over what was edited.              |
// | yes          | yes         | The file becomes the newest backup and is replaced; a message names both. |
//
// Where an older program has edited the file, this computer's version becomes a backup, too: that one may not
// have seen it. A file that cannot be read is kept under another name. One that is gone is written anew.
//
// A workout first takes over what it lacks, such as the ride for which it was only a plan here, and replaces
// the file then. So both computers may write on it. Of the other kinds, saves replace any file.
class SharedFile {
public:
    SharedFile(PADocumentStore&, PKDocumentBase&, const PKDocumentKind&);

    void noteLoaded(std::string_view bytes);
    void forget(); // the document gets another path

    // The first step of each save of a kind that `takesWhatIsMissing`. Comes before the document's changes
    // are counted, as those that it makes are written with the others.
    [[nodiscard]] bool takeWhatIsMissing(const std::string& file, bool& hasTaken, std::string& error);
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
    bool comparesEdits() const { return !_kind.bookkeeping.empty(); }
    Version known() const;
    void setKnown(FileVersion);
    std::string encode(const std::string& path) const;
    std::string editsIn(std::string_view bytes) const;
    static bool isReplaced(const std::string& file, const Version& known);
    Found read(const std::string& file) const;
    [[nodiscard]] bool leave(const std::string& file, Found, const Version& known, Save&, std::string& error);
    [[nodiscard]] bool keep(const std::string& file, const Found&, std::string& error);

    PADocumentStore& _store;
    PKDocumentBase& _document;
    const PKDocumentKind& _kind;

    // Of the save that runs, or is to be tried again
    Version _prepared;
    std::string _report;

    mutable std::mutex _mutex; // guards the rest
    Version _known; // null before there is a file
    std::string _triedEdits;
    std::optional<Waiting> _waiting;
};
