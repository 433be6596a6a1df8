#include "platform/app/PACoreApp.h"
#include "platform/documents/PADocumentStore.h"

struct PACoreApp::DocumentStore : PADocumentStore {
    using PADocumentStore::PADocumentStore;
};

std::shared_ptr<PACoreApp::DocumentStore> PACoreApp::makeDocumentStore(PACoreApp& app)
{
    return std::make_shared<DocumentStore>(
        [&app](const std::string& text) { app.callLater([&app, text] { app.showError(text); }); });
}

PKDocumentBase* PACoreApp::openDocument(std::string_view path, std::string& handle, const PKOpener& opener)
{
    return _documents->open(path, handle, opener);
}

PKDocumentBase* PACoreApp::newDocument(std::string_view extension)
{
    return _documents->create(extension);
}

bool PACoreApp::isDocumentOpen(const PKDocumentBase& document) const
{
    return _documents->contains(document);
}

PKDocumentBase* PACoreApp::findOpenDocument(std::string_view path) const
{
    return _documents->find(path);
}

std::vector<PKDocumentBase*> PACoreApp::openDocuments() const
{
    return _documents->listed();
}

bool PACoreApp::hasPendingSaves() const
{
    return _documents->hasPendingSaves();
}

void PACoreApp::finishSaves()
{
    _documents->finishSaves();
}

void PACoreApp::destroyDocuments()
{
    _documents->destroyAll();
}
