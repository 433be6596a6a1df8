/*
 * Keeps the program-wide table of document kinds, by which a file's extension decides how its
 * document is created and treated. Registration fills the table, lookups go through it in order
 * and fall back to the workout row, and callers get pointers into it that stay good for the whole
 * run. The table has no lock of its own, so registrations belong before the threads that look
 * kinds up.
 */
#include "core/documents/PKDocumentKind.h"

#include "core/app/PKApp.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/PKExprCacheDocument.h"
#include "core/keys.h"
#include "core/text/text.h"

#include <algorithm>
#include <deque>

namespace {

struct Kinds {
    std::deque<PKDocumentKind> rows; // never move: the list points to them
    std::vector<const PKDocumentKind*> list;
};

// Built at the first call, so a registration finds the table ready however early it comes.
Kinds& kinds()
{
    static Kinds kinds;
    return kinds;
}

const PKDocumentKind* findRow(std::string_view extension)
{
    auto& list = kinds().list;
    auto found = std::find_if(list.begin(), list.end(),
        [&](const PKDocumentKind* kind) { return equalsIgnoreCase(kind->extension, extension); });
    return found != list.end() ? *found : nullptr;
}

template <class Document> std::unique_ptr<PKDocumentBase> makeDocument()
{
    return std::make_unique<Document>();
}

} // namespace

void registerDocumentKind(const PKDocumentKind& kind)
{
    // Asks findRow, not findDocumentKind: once workouts are registered, the latter's fallback
    // would make every new extension look taken.
    if (!findRow(kind.extension))
        kinds().list.push_back(&kinds().rows.emplace_back(kind));
}

const PKDocumentKind* findDocumentKind(std::string_view extension)
{
    const auto* kind = findRow(extension);
    return kind ? kind : findRow(workoutExtension);
}

const std::vector<const PKDocumentKind*>& documentKinds()
{
    return kinds().list;
}

PKDocumentBase* findOwningAthlete(std::string_view path)
{
    auto& app = *PKApp::current();
    const std::string athletePath = app.athleteDocumentPath(path);
    auto* document = athletePath.empty() ? nullptr : app.findOpenDocument(athletePath);
    // The type check turns away a document of another kind that is open under that path.
    return document && document->documentType() == DocumentKind::athlete ? document : nullptr;
}

void registerCoreDocumentKinds()
{
    registerDocumentKind({
        .name = "Chart",
        .extension = chartExtension,
        .create = makeDocument<PKChartDocument>,
        .onlyInDataStore = false,
    });
    registerDocumentKind({
        .name = "ExprCache",
        .extension = cacheExtension,
        .create = makeDocument<PKExprCacheDocument>,
        .findParent = findOwningAthlete,
        .isRecomputable = true,
    });
}
