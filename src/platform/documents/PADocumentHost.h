#pragma once

#include "core/documents/PKDocumentHost.h"
#include "core/documents/PKDocumentKind.h"
#include "platform/documents/SharedFile.h"

#include <atomic>
#include <mutex>

class PADocumentStore;

// The file of an open document: where it is, whether it is up to date, and its saves.
class PADocumentHost final : public PKDocumentHost {
public:
    // A blank document has no path yet, and must not take the place of a file that is there.
    PADocumentHost(PADocumentStore&, PKDocumentBase&, const PKDocumentKind&, std::string_view path);
    ~PADocumentHost() override;

    std::string path() const override;
    void setPath(std::string_view path) override;
    void expectNewFile() override;
    bool isModified() const override { return _changes != _savedChanges; }
    void setModified(bool) override;
    void noteRecomputed() override { ++_changes; }
    std::string reasonAgainstWriting() const override;
    void startSave() override;
    bool saveNow(std::string& error) override;
    std::unique_ptr<PKDocumentBase> disconnect(bool fileGoes) override;
    bool releaseFolder(std::string_view folder) override;

    const PKDocumentKind& kind() const { return _kind; }
    // The path with all links followed, which is the same however the path is spelled.
    std::string file() const;
    // Whether a place lies in the folder of this document's file. False while the document has never had a
    // file.
    bool hasBeside(const std::string& path, const std::string& file) const;
    // The handle that keeps a document open whose last save failed, or nothing. The caller closes it.
    std::string takeUnsavedHandle();
    bool hasFailed() const; // and is not being saved again
    void noteLoaded(std::string_view bytes);
    // Whether somebody would miss what the last save could not write.
    bool hasEdits() const;
    // Saves a document whose folder is about to go. When this save fails, too, its changes are lost with the
    // folder.
    void startLastSave();
    SharedFile& sharedFile() { return _shared; }

private:
    friend class PASaveThread;
    // Serves all requests, then closes the handle: after that, document and host may be gone.
    void runSaves(const std::string& handle);
    void noteRequest();
    void saveDidNotStart(const std::string& handle);
    bool isSaveDue();
    bool mayForget();
    // Keeps the document open by this handle, as its last save failed. Answers the handle that did so until
    // now, or nothing. The caller closes it.
    std::string replaceUnsavedHandle(const std::string& handle);
    // Why the newest write has failed, or nothing. By this every save judges what becomes of the document:
    // one that got through may be judged only when a newer one has failed.
    std::string newestFailure() const;
    void tellParent();
    enum Write { InAnyCase, WhenStillDue };
    std::string write(Write); // answers what went wrong, as does writeFile
    struct Attempt {
        bool hasTaken = false; // something that another computer has written
        // Counts that the document had when it was read. None where that failed.
        uint64_t changes = 0, edits = 0;
        bool fileStays = false; // for now, as the document first has to take over what it says
    };
    std::string writeFile(
        const std::string& path, const std::string& file, bool isBlank, bool mustBeNew, Attempt&);

    PADocumentStore& _store;
    PKDocumentBase& _document;
    const PKDocumentKind& _kind;

    // Counts of all changes, and of edits: those that somebody would miss. A save takes over the counts that
    // it found before it read the document.
    std::atomic<uint64_t> _edits { 0 };
    std::atomic<uint64_t> _changes { 0 };
    std::atomic<uint64_t> _savedEdits { 0 };
    std::atomic<uint64_t> _savedChanges { 0 };

    std::mutex _turn; // held while the file is written; saves of one document go one by one
    mutable std::mutex _mutex; // guards the next ones, and no other mutex is taken under it
    std::string _path;
    std::string _file;
    bool _isBlank;
    bool _mustBeNew = false; // until the first save has made the file
    bool _isSaving = false;
    bool _isLastSave = false;
    uint64_t _requested = 0;
    uint64_t _served = 0;
    std::string _newestFailure;
    std::string _unsavedHandle;

    SharedFile _shared;
};
