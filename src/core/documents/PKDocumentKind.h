#pragma once

#include "core/documents/PKDocumentBase.h"

// What the document store must know of one kind of document. Each room registers its kinds when the program
// starts; a file of an extension that nobody registered is a workout.
struct PKDocumentKind {
    std::string_view name; // "Chart", as in the thread "saveChartDocument"
    std::string_view extension;
    std::unique_ptr<PKDocumentBase> (*create)();

    bool onlyInDataStore = true;
    enum class Backups { Never, InDataStore, Always };
    Backups backups = Backups::Never;
    // Whether the application has its one document of this kind already; for settings and home.
    bool (*isTaken)() = nullptr;
    // The open document that a file belongs to, or null.
    PKDocumentBase* (*findParent)(std::string_view path) = nullptr;
    bool isListed = false; // among PKApp::openDocuments
    bool parentFollowsSaves = false; // the parent gets the document after every save
    bool isRecomputable = false; // nobody misses a file that could not be written
    // Fields that nobody misses, wherever they stand in a file: the program writes them down for itself, or
    // finds them out again.
    std::vector<uint32_t> bookkeeping = {};
    // Whether a file that has nothing new but bookkeeping becomes only a few seconds newer.
    bool agesByEdits = false;
    // Whether a save first takes over what the document lacks of a version that another computer has written.
    bool takesWhatIsMissing = false;
};

// The first registration of an extension stays.
void registerDocumentKind(const PKDocumentKind&);
// Null when neither the extension nor workouts are registered.
const PKDocumentKind* findDocumentKind(std::string_view extension);
// In the order of registration.
const std::vector<const PKDocumentKind*>& documentKinds();

// The open athlete in whose folder a file lies, or null: the parent of workouts and expression caches.
PKDocumentBase* findOwningAthlete(std::string_view path);

// Charts and expression caches.
void registerCoreDocumentKinds();
