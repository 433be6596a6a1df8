#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/waitUntilIdle.h"
#include "core/objects/PKClassRegistry.h"
#include "core/text/text.h"
#include "import/intake/importReport.h"
#include "import/intake/PKCopyFilesThread.h"
#include "platform/app/PACoreApp.h"
#include "platform/app/PASession.h"
#include "registerRooms.h"

#include <QCommandLineParser>
#include <QCoreApplication>

namespace {

bool makeLibrary(PKApp& app, std::string& error)
{
    auto* home = app.newDocument(homeExtension);
    const std::string handle = home->addHandle({});
    home->setPath(app.settingsDocument()->homeDocumentPath());
    const bool isMade = home->saveDocumentNow(error) && app.openHomeDocument();
    home->setModified(false); // closing would save once more what could not be saved
    home->closeDocument(handle);
    return isMade;
}

// The folder name of the athlete whose rides come in: the first one, and one who is new in an empty library.
std::string findAthlete(PKHomeDocument& home, std::string& error)
{
    home.updateAthleteList(nullptr);
    if (home.athletes().empty()) {
        std::string handle;
        auto* athlete = home.addAthlete("Athlete", "New", handle);
        if (!athlete) {
            error = handle;
            return {};
        }
        athlete->closeDocument(handle);
    }
    return home.athletes().front()->uniqueName();
}

// Says of each file what became of it.
class ImportLines {
public:
    explicit ImportLines(std::string_view athleteName)
        : _athleteName(athleteName)
    {
        setImportListener([this](const PKImportReport& report) { tell(report); });
    }
    ~ImportLines() { setImportListener(nullptr); }
    ImportLines(const ImportLines&) = delete;
    ImportLines& operator=(const ImportLines&) = delete;

    void print(std::string_view file, std::string_view text)
    {
        _finished.emplace(file);
        std::printf("%s\n", formatString("%s: %s", file, text).c_str());
        std::fflush(stdout);
    }
    bool isFinished(const std::string& file) const { return _finished.contains(file); }
    bool hasFailed() const { return _hasFailed; }
    void fail(std::string_view file, std::string_view reason)
    {
        _hasFailed = true;
        print(file, formatString("not imported. %s", reason));
    }

private:
    void tell(const PKImportReport& report)
    {
        const auto source = _sources.find(report.importName);
        const std::string& file = !report.source.empty() ? report.source
            : source != _sources.end()                   ? source->second
                                                         : report.importName;
        switch (report.result) {
        case PKImportReport::Result::Copied:
            _sources[report.importName] = report.source;
            break;
        case PKImportReport::Result::NotCopied:
            fail(file, sentence(report.reason) + adviceFor(file));
            break;
        case PKImportReport::Result::Imported:
            print(file, formatString("imported as %s", report.path));
            break;
        case PKImportReport::Result::Duplicate:
            print(file, formatString("already in the library. The file is kept as %s", report.path));
            break;
        case PKImportReport::Result::Failed:
            fail(file,
                formatString("%s It is kept as %s",
                    sentence(report.cause.empty() ? report.reason : report.cause), report.path));
            break;
        }
    }
    // What the system says ends without a full stop.
    static std::string sentence(const std::string& reason)
    {
        return reason.ends_with('.') ? reason : reason + '.';
    }
    std::string adviceFor(std::string_view file) const
    {
        auto& app = *PKApp::current();
        if (!equalsIgnoreCase(app.fileExtension(file), "csv"))
            return {};
        return formatString(" Put it into %s under a name with its date, like %s_2018_04_27_10_30.csv",
            app.homeDocument()->importFolder(), _athleteName);
    }

    std::string _athleteName;
    std::map<std::string, std::string> _sources; // by name in the Import folder
    std::set<std::string> _finished;
    std::atomic<bool> _hasFailed { false };
};

// Answers whether every file is in the library now.
bool importFiles(PKApp& app, const QStringList& files, std::string_view athleteName)
{
    ImportLines lines(athleteName);
    std::set<std::string> paths;
    for (const QString& file : files) {
        const std::string path = app.fullPath(file.toStdString());
        if (app.fileExists(path))
            paths.insert(path);
        else
            lines.fail(path, "There is no such file.");
    }
    app.queueThread(createByName<PKThread>("PAScanFilesThread"));
    if (!paths.empty())
        app.queueThread(std::make_unique<PKCopyFilesThread>(athleteName, paths));
    app.queueThread(createByName<PKThread>("PAImportFilesThread")); // also what an earlier run has left
    waitUntilIdle();
    // A job that the system did not let begin reports nothing.
    for (const std::string& path : paths)
        if (!lines.isFinished(path))
            lines.fail(path, "The log tells why.");
    return !lines.hasFailed();
}

} // namespace

int main(int argc, char** argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // for pages of the web
    QCoreApplication qtApp(argc, argv);
    PACoreApp app;
    registerRooms();
    QCoreApplication::setApplicationName("ZEQ4");
    QCoreApplication::setApplicationVersion(QString::fromStdString(app.versionString()));

    QCommandLineParser arguments;
    arguments.setApplicationDescription("Analyses the workouts of endurance athletes.");
    arguments.addVersionOption();
    arguments.addHelpOption();
    arguments.addPositionalArgument("FILE", "A workout to import.", "[FILE…]");
    arguments.process(qtApp);

    PASession session;
    std::string error, athleteName;
    if (session.start(error) && (app.homeDocument() || makeLibrary(app, error)))
        athleteName = findAthlete(*app.homeDocument(), error);
    if (athleteName.empty()) {
        app.showError(error);
        return 1;
    }
    return importFiles(app, arguments.positionalArguments(), athleteName) ? 0 : 1;
}
