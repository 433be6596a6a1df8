#pragma once

#include "core/objects/PKObject.h"

#include <string_view>

class PKDocumentBase;

// What stands between an open document and its file. The platform's document store makes one per document
// that has a file; the document base asks it and knows nothing of disks.
class PKDocumentHost {
public:
    virtual ~PKDocumentHost() = default;
    virtual std::string path() const = 0;
    virtual void setPath(std::string_view path) = 0;
    // Lets the next save make the file, and fail when somebody else has made one by then.
    virtual void expectNewFile() = 0;
    virtual bool isModified() const = 0;
    virtual void setModified(bool) = 0;
    virtual void noteRecomputed() = 0;
    // Why the document cannot be written to its file; empty when it can.
    virtual std::string reasonAgainstWriting() const = 0;
    virtual void startSave() = 0;
    [[nodiscard]] virtual bool saveNow(std::string& error) = 0;
    // Takes the document off the list of open ones; the caller destroys it. Until then, a file that is about
    // to go cannot be opened again.
    [[nodiscard]] virtual std::unique_ptr<PKDocumentBase> disconnect(bool fileGoes) = 0;
    // Prepares the removal of a folder beside the document: true once nothing below it is open. Until then
    // its documents' threads are asked to quit, and failed saves get one last try.
    virtual bool releaseFolder(std::string_view folder) = 0;
};
