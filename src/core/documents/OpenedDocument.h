/*
 * Ties the opening and closing of a document, and the holding and releasing of its updates, to the
 * lifetime of objects. Test an OpenedDocument before use, because a failed one holds a null
 * pointer and an error. In one scope, declare HeldUpdates after it, so that updates are released
 * before the document closes.
 */
#pragma once

#include "core/app/PKApp.h"

#include <utility>

// A document of one kind, open as long as this object lives.
template <class Document> class OpenedDocument {
public:
    OpenedDocument() = default;
    explicit OpenedDocument(std::string_view path, const PKOpener& opener = {})
    {
        auto* opened = PKApp::current()->openDocument(path, _handle, opener);
        _document = dynamic_cast<Document*>(opened);
        if (_document)
            return;
        // The destructor closes only a document of the right kind, so another kind must be closed
        // here.
        if (opened)
            opened->closeDocument(_handle);
        // When nothing was opened, the text left in _handle becomes the error.
        _error = opened ? formatString("%s holds something else.", path) : std::exchange(_handle, {});
    }
    ~OpenedDocument()
    {
        if (_document)
            _document->closeDocument(_handle);
    }
    // The emptied source closes nothing, so the document is closed once.
    OpenedDocument(OpenedDocument&& other) noexcept
        : _document(std::exchange(other._document, nullptr))
        , _handle(std::move(other._handle))
        , _error(std::move(other._error))
    {
    }
    OpenedDocument& operator=(OpenedDocument&&) = delete;

    explicit operator bool() const { return _document; }
    Document& operator*() const { return *_document; }
    Document* get() const { return _document; }
    Document* operator->() const { return _document; }
    const std::string& error() const { return _error; }

private:
    Document* _document = nullptr;
    std::string _handle;
    std::string _error;
};

// Updates and saves a document at the end, however much of it changes; an athlete also now and then.
class HeldUpdates {
public:
    explicit HeldUpdates(PKDocumentBase& document)
        : _document(document)
    {
        document.holdUpdates(true);
    }
    ~HeldUpdates() { _document.holdUpdates(false); }
    HeldUpdates(const HeldUpdates&) = delete;
    HeldUpdates& operator=(const HeldUpdates&) = delete;

private:
    PKDocumentBase& _document;
};
