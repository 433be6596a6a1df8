/*
 * Writes the default charts as files, in one folder for each set and below it one for each table.
 * The program first moves its home to a temporary folder, then starts the application and a
 * session and opens a new library, as charts and previews depend on these. Each row is then made
 * into a definition, given a preview if a picture folder was named, encoded once and written to
 * the sets it belongs to. An exception ends the run with its message and exit code 1.
 */
#include "defaultCharts/writeChartSets.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKWriter.h"
#include "defaultCharts/Previews.h"
#include "platform/app/PAApp.h"
#include "platform/app/PASession.h"
#include "registerRooms.h"

#include <QApplication>
#include <QTemporaryDir>

#include <filesystem>
#include <fstream>
#include <iostream>
#include <sys/stat.h>

namespace {

constexpr std::pair<ChartSet, std::string_view> setFolders[] = {
    { ChartSet::Beginner, "Default Charts-Beginner" },
    { ChartSet::Advanced, "Default Charts-Advanced" },
};

// The error is taken by reference, so a text that the checked call writes into it is seen here,
// even if both stand in the same argument list.
void check(bool succeeded, const std::string& error)
{
    if (!succeeded)
        throw std::runtime_error(error);
}

// Keeps this program away from the library and the desktop of whoever builds ZEQ4.
void moveHomeTo(const QTemporaryDir& folder)
{
    // Must happen before QApplication is constructed, as Qt reads its platform settings then. The
    // offscreen platform needs no display, and the fixed font resolution keeps labels from
    // depending on the screen.
    for (const char* variable :
        { "HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR" })
        qputenv(variable, folder.path().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_FONT_DPI", "96");
    qputenv("LC_ALL", "C.UTF-8");
    for (const char* variable : { "LANGUAGE", "QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR" })
        qunsetenv(variable);
}

void openNewLibrary(PKApp& app)
{
    std::string error;
    PKDocumentBase* const home = app.newDocument(homeExtension);
    const std::string handle = home->addHandle({});
    // The path must be set first, as the chart folder is placed beside the document and saving
    // needs it.
    home->setPath(app.settingsDocument()->homeDocumentPath());
    // Without this folder, the library would look for the very charts that are being made.
    check(app.makeFolder(app.joinPath(home->folderPath(), "Chart Library"), error)
            && home->saveDocumentNow(error),
        error);
    app.setHomeDocument(dynamic_cast<PKHomeDocument*>(home), handle);
    app.homeDocument()->setDefaultUnitsSystem(1);
}

std::string fileBytes(const PKPanelConfig& definition, std::string_view documentKind)
{
    PKChartDocument document;
    document.setDocumentType(documentKind);
    // The document gets a clone, so the caller keeps its definition.
    document.setConfiguration(definition.clone());
    PKMemoryWriter writer;
    check(document.writeDocument(writer), "Unable to encode " + definition.name());
    return writer.takeBytes();
}

void writeTable(const ChartTable& table, const std::filesystem::path& folder, Previews* previews)
{
    for (const ChartRow& row : table.rows) {
        const auto definition = makeDefinition(row, table.documentKind);
        // The preview must be set before encoding, or the file would lack it.
        if (previews)
            definition->setPreviewImage(previews->of(row, table).get());
        const std::string bytes = fileBytes(*definition, table.documentKind);
        for (const auto& [set, setFolder] : setFolders) {
            // Relies on Beginner coming before Advanced in the enum: a beginner's row passes for
            // both sets, while an advanced one skips the beginner's folder.
            if (row.set > set)
                continue;
            const std::filesystem::path path = folder / setFolder / table.folderName / definition->name();
            std::filesystem::create_directories(path.parent_path());
            std::ofstream file(path, std::ios::binary);
            // Flushing brings out write errors that the destructor would swallow. A file that
            // failed to open ends up here, too.
            check(bool(file << bytes << std::flush), "Unable to write " + path.string());
        }
    }
}

} // namespace

int writeChartSets(int argc, char** argv, const std::vector<ChartTable>& tables)
try {
    check(argc == 2 || argc == 3, "Usage: writeDefaultCharts FOLDER [PICTURES]");
    const std::filesystem::path folder = argv[1];
    // Declared before the application and the session, so the folder is removed only after they
    // are gone.
    const QTemporaryDir home;
    check(home.isValid(), "Unable to make a temporary folder.");
    moveHomeTo(home);
    const QApplication qtApp(argc, argv);
    // The program keeps its files to their owner, but the charts are for everybody who may run it.
    const mode_t buildersMask = umask(0);
    PAApp app;
    umask(buildersMask);
    registerRooms();
    PASession session;
    std::string error;
    check(session.start(error), error);
    openNewLibrary(app);
    app.loadColorScheme(0);

    const auto previews = argc == 3 ? std::make_unique<Previews>(argv[2]) : nullptr;
    // Removes the old sets entirely, so charts that have left the tables do not linger. Other
    // content of the folder stays.
    for (const auto& [set, setFolder] : setFolders)
        std::filesystem::remove_all(folder / setFolder);
    for (const ChartTable& table : tables)
        writeTable(table, folder, previews.get());
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
