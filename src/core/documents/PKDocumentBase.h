#pragma once

#include "core/objects/PAMutex.h"
#include "core/objects/PKActionTarget.h"

#include <atomic>
#include <functional>
#include <map>
#include <source_location>
#include <vector>

class PKDataFrame;
class PKDocumentHost;
class PKRangeItemBase;
class PKReader;
class PKThread;
class PKUnits;
class PKWriter;

// Who opened a document, for the log: the source file without its folder and extension, and the line.
struct PKOpener {
    PKOpener(std::source_location where = std::source_location::current());
    PKOpener(std::string_view file, unsigned line)
        : file(file)
        , line(line)
    {
    }
    std::string file;
    unsigned line;
};

// Base of every document: it lives while a handle is open on it or on a child. The last close saves it, or
// deletes or trashes its file, and destroys it. Opening goes through PKApp::openDocument.
class PKDocumentBase : public PKActionTarget {
public:
    PKDocumentBase();
    ~PKDocumentBase() override;

    // Handles. Every ancestor of a document holds its handles, too.
    std::string addHandle(std::string_view handle, const PKOpener& = {}); // empty: a new UUID
    bool removeHandle(std::string_view handle); // without closing
    size_t handleCount() const { return _handles.size(); }
    const std::map<std::string, PKOpener, std::less<>>& handles() const { return _handles; }
    // Adds the handle to every ancestor, too, which stays open with its descendants. Documents are opened
    // this way.
    std::string addHandleToTree(std::string_view handle, const PKOpener& = {});
    virtual void closeDocument(std::string_view handle, const PKOpener& = {});
    void trashDocument(std::string_view handle, const PKOpener& = {});

    // The tree. Parents and children point to each other without owning.
    PKDocumentBase* parentDocument() const { return _parent; }
    void addChildDocument(PKDocumentBase&);
    void removeChildDocument(PKDocumentBase&);
    PKDocumentBase* findChildDocument(std::string_view path) const;

    // The file behind the document; an in-memory document has none.
    std::string path() const;
    virtual void setPath(std::string_view path);
    bool isModified() const;
    virtual void setModified(bool); // after the change: a save may run meanwhile
    // Marks the document modified by what the program worked out from its contents: nobody misses that when
    // it cannot be saved, and it does not keep the document open.
    void noteRecomputed();
    bool isReadOnly() const { return _readOnly; }
    void setReadOnly(bool readOnly) { _readOnly = readOnly; }
    // "delete" or "trash": what the last close does with the file.
    std::string disposition() const;
    void setDisposition(std::string_view);
    std::string fileName() const;
    std::string folderPath() const;
    std::string relativeDirectory() const; // the folder's own name: an athlete's unique name
    virtual std::string relativePath() const;

    // Starts a save and answers whether it could. Before deleting, copying or reopening the file, call
    // saveDocumentNow: it writes on this thread and answers whether that succeeded.
    virtual bool saveDocument(std::string& error);
    [[nodiscard]] virtual bool saveDocumentNow(std::string& error);
    [[nodiscard]] bool saveDocumentAs(std::string_view path, std::string& error);

    // Contents
    virtual std::string documentType() const;
    virtual std::string documentTitle() const;
    virtual std::string documentKey() const { return {}; }
    virtual void documentOpened() { }
    virtual void clearDocument() { _updateNeeded = false; }
    // The file type selects a workout's reader; the other kinds ignore it.
    virtual bool loadDocument(PKReader&, std::string_view fileType, std::string& error) = 0;
    virtual bool writeDocument(PKWriter&) = 0;
    virtual void documentWritten() { } // its file has been replaced
    // Takes over what people have edited in another version of the same document, and keeps the bookkeeping
    // of this one. Asks isUntouched under the update mutex, and does nothing if that answers false. For the
    // user-interface thread, which reads lists of charts without a lock.
    virtual bool takeEdits(PKDocumentBase& /*version*/, const std::function<bool()>& /*isUntouched*/)
    {
        return false;
    }
    // Joins the bookkeeping of another version that must not be forgotten.
    virtual void joinBookkeeping(const PKDocumentBase& /*version*/) { }
    // Joins what a version says of deletions whose other edits are replaced here: without that, what people
    // have deleted would come back.
    virtual void joinDeletions(const PKDocumentBase& /*version*/) { }
    // Takes over what another version has and this one lacks, unless that was deleted here. Answers whether
    // there was anything.
    virtual bool takeWhatIsMissing(const PKDocumentBase& /*version*/) { return false; }

    // Updates
    virtual void startUpdateDocument() { }
    virtual void updateDocument(PKThread*) { }
    virtual bool quitThreadsNoWait() { return true; } // true when none is left
    void holdUpdates(bool hold);
    virtual void updateFromChildDocument(PKDocumentBase&) { }
    void updateFromChildPath(std::string_view relativePath);
    void sendDocumentChanged(); // at once, on the user-interface thread
    void postDocumentChanged(); // from any thread
    PKMutex* updateMutex() const { return &_updateMutex; }

    // What charts, lists and expressions ask of any document
    virtual const PKUnits& unitsForVariable(std::string_view variable) const;
    virtual const PKUnits& unitsWithTag(std::string_view unitsKey) const;
    virtual std::shared_ptr<PKRangeItemBase> findRange(std::string_view) const { return nullptr; }
    virtual std::shared_ptr<PKRangeItemBase> transientRange() const { return nullptr; }
    virtual void setTransientRange(double /*start*/, double /*length*/) { }
    virtual void cutSamples(const PKRangeItemBase&, std::string_view /*channel*/) { }
    virtual std::unique_ptr<PKDataFrame> evaluateExpression(
        PKThread*, const PKRangeItemBase*, const std::vector<std::string>& selection, std::string_view text);

    // The ordered lists of chart names that athletes keep per document type and view.
    virtual std::vector<std::string>* chartNames(std::string_view /*type*/, std::string_view /*view*/)
    {
        return nullptr;
    }
    bool containsChartName(std::string_view type, std::string_view view, std::string_view name);
    void insertChartName(
        std::string_view type, std::string_view view, std::string_view name, std::string_view anchor);
    void removeChartName(std::string_view type, std::string_view view, std::string_view name);

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;

    // Path, change counter and saves of the file; the platform's document store attaches it.
    PKDocumentHost* host() const { return _host.get(); }
    void attachHost(std::unique_ptr<PKDocumentHost>);
    // The file is whole, but of a build that this program cannot read: no backup would help.
    bool isRefusedForBuild() const { return _refusedForBuild; }

protected:
    // While updates are held, counts one more that is due and answers true; the release starts it.
    bool deferUpdate();
    static int buildNumber(std::string_view build); // "381 BETA" is 381; 0 without digits
    // Refuses files of builds below 19, which this program cannot read, and clears the document.
    [[nodiscard]] bool checkCreatedBuild(std::string_view createdBuild, std::string& error);
    // The magic of a document file: the kind's word and the byte 1A.
    [[nodiscard]] static bool readMagic(PKReader&, std::string_view word);
    [[nodiscard]] static bool writeMagic(PKWriter&, std::string_view word);

    mutable PAMutex _updateMutex { "PKDocumentBase::_updateMutex" };
    std::atomic<bool> _updateNeeded { false };

private:
    bool maySave(std::string& error) const;

    std::map<std::string, PKOpener, std::less<>> _handles;
    PKDocumentBase* _parent = nullptr;
    std::vector<PKDocumentBase*> _children;
    std::unique_ptr<PKDocumentHost> _host;
    std::string _disposition;
    std::atomic<int> _holdCount { 0 };
    std::atomic<int> _deferredUpdates { 0 };
    bool _readOnly = false;
    bool _refusedForBuild = false;
};
