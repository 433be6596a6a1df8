#pragma once

#include "core/documents/PKDocumentKind.h"
#include "platform/documents/PADocumentHost.h"

#include <array>
#include <functional>
#include <map>

struct LoadedDocument;

// All open documents of the program, whatever their kind. The store owns them; their last close takes them
// out.
class PADocumentStore {
public:
    explicit PADocumentStore(std::function<void(const std::string& text)> tellUser);
    // At the end of the program: no thread runs any more, but documents still speak to the application.
    void destroyAll();

    PKDocumentBase* open(std::string_view path, std::string& handle, const PKOpener&);
    PKDocumentBase* create(std::string_view extension);
    PKDocumentBase* find(std::string_view path) const;
    bool contains(const PKDocumentBase&) const;
    std::vector<PKDocumentBase*> listed() const;
    // Why no file or folder may be made at a place, or nothing: the folder of an open library or athlete has
    // gone, with its disk or to another name, and a new one would hide it when it is back.
    std::string reasonAgainstPlace(const std::string& path, const std::string& file) const;

    // Also documents that have yet to take over what was edited elsewhere, as that ends with a save.
    bool hasPendingSaves() const { return _pendingSaves + _pendingTakeovers != 0; }
    void finishSaves();
    bool releaseFolder(std::string_view folder);

    // What the hosts report
    std::unique_ptr<PKDocumentBase> remove(PADocumentHost&, bool fileGoes);
    void forget(const PADocumentHost&);
    void noteWrite(const std::string& file);
    void saveBegins();
    void saveIsJudged(); // it got through, or failed
    void saveEnds();
    void failureBegins() { ++_failedDocuments; }
    void failureEnds();
    void tellFailure(const std::string& path, const std::string& error);
    void retryFailedSaves();
    // The document's file was edited on another computer, and on this one nobody has edited anything.
    void takeOverLater(PKDocumentBase&);
    // Makes a file that is about to be replaced the newest backup, unless it is that already.
    [[nodiscard]] bool keepReplaced(const std::string& file, std::string_view bytes, std::string& error);
    void tell(const std::string& report); // to the log, too

private:
    struct Entry {
        Entry(std::unique_ptr<PKDocumentBase> document, PADocumentHost* host)
            : document(std::move(document))
            , host(host)
        {
        }
        std::unique_ptr<PKDocumentBase> document;
        PADocumentHost* host;
    };
    LoadedDocument load(const PKDocumentKind&, std::string_view path);
    LoadedDocument parse(const PKDocumentKind&, std::string_view path, std::string bytes);
    LoadedDocument recover(const PKDocumentKind&, std::string_view path, LoadedDocument damaged);
    LoadedDocument takePlace(
        const std::string& file, LoadedDocument, LoadedDocument damaged, std::string_view outcome);
    PKDocumentBase* add(std::unique_ptr<PKDocumentBase>, PADocumentHost&);
    PKDocumentBase* findFile(const std::string& file) const;
    bool isGoing(const std::string& file) const;
    std::atomic<unsigned>& writesOf(const std::string& file);
    std::vector<PADocumentHost*> failedHosts() const;
    PKDocumentBase* nextUnsaved(const std::map<const PKDocumentBase*, int>& attempts) const;
    std::string rescue(PKDocumentBase&, std::string reason, bool& hasCopies);
    bool takeOverNow(); // false when nothing was waiting

    std::function<void(const std::string&)> _tellUser;
    mutable std::mutex _mutex; // guards the three lists, and only hosts' mutexes are taken under it
    std::vector<Entry> _entries;
    // Files of closed documents that are on their way to the trash.
    std::vector<std::pair<const PADocumentHost*, std::string>> _goingFiles;
    // Counts of writes, which tell the opener of a document that its file was written since it was read.
    std::array<std::atomic<unsigned>, 256> _writes {};
    // Documents that are to take over edits, and the handles that keep them open until then.
    std::vector<std::pair<PKDocumentBase*, std::string>> _takeovers;
    std::atomic<unsigned> _pendingTakeovers { 0 };
    std::mutex _backups; // one thread at a time moves backups about
    struct Rescued {
        std::string copy, told;
    };
    std::map<std::string, Rescued> _rescued; // by the path that a document could not be saved to
    bool _isGivenUp = false; // the user lets go what can be kept nowhere
    size_t _nextRetry = 0; // among the documents whose save has failed
    std::atomic<unsigned> _pendingSaves { 0 };
    // The pending saves that still write, or wait to be judged. Each leaves this count before it looks for
    // others to retry: when eight end at once, the last must not count the others, or none would start one.
    std::atomic<unsigned> _busySaves { 0 };
    std::atomic<unsigned> _failedDocuments { 0 };
    std::atomic<bool> _userKnows { false };
    std::atomic<unsigned> _toldFailures { 0 };
};
