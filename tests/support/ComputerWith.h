#pragma once

#include "core/app/waitUntilIdle.h"
#include "platform/documents/PADocumentStore.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

#include <algorithm>

#include <sys/resource.h>

// A computer on which a document is open, too: with an object of its own in memory, and the program's own
// saves.
template <class Document> class ComputerWith {
public:
    explicit ComputerWith(const std::string& file)
        : file(file)
    {
        _all.push_back(this);
        TestApp::isOpenElsewhere = [](const PKDocumentBase& document) {
            return std::ranges::any_of(
                _all, [&](const ComputerWith* computer) { return computer->_store.contains(document); });
        };
        open();
    }
    ~ComputerWith()
    {
        close();
        std::erase(_all, this);
    }
    ComputerWith(const ComputerWith&) = delete;
    ComputerWith& operator=(const ComputerWith&) = delete;

    void open()
    {
        _document = dynamic_cast<Document*>(_store.open(file, _handle, {}));
        ASSERT_TRUE(_document) << _handle;
    }
    void close()
    {
        _document->closeDocument(_handle);
        settle();
    }
    Document* operator->() const { return _document; }
    Document& operator*() const { return *_document; }

    // As at each start, after a night's sleep and with each ride, whether anybody has edited anything or not
    bool save()
    {
        _document->setModified(true);
        std::string error;
        const bool isSaved = _document->saveDocumentNow(error);
        settle();
        return isSaved;
    }
    void saveOnFullDisk()
    {
        rlimit before;
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit full { 100, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &full);
        save();
        setrlimit(RLIMIT_FSIZE, &before);
    }
    void finishSaves() { _store.finishSaves(); } // as at the exit
    void settle()
    {
        auto& app = *PKApp::current();
        do
            app.waitSeconds(0.001f);
        while (_store.hasPendingSaves() || !isProgramIdle());
        app.waitSeconds(0); // delivers the messages of the last save
    }

    const std::string file;
    std::vector<std::string> told;

private:
    PADocumentStore _store { [this](const std::string& text) {
        PKApp::current()->callLater([this, text] { told.push_back(text); });
    } };
    static inline std::vector<ComputerWith*> _all;
    Document* _document = nullptr;
    std::string _handle;
};
