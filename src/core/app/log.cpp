#include "core/app/PKApp.h"
#include "core/encoding/PKZipFile.h"
#include "core/text/text.h"

namespace {

constexpr uint64_t largestLog = 20 * 1024 * 1024;
constexpr int archiveCount = 5;

std::string archivePath(std::string_view logPath, int generation)
{
    return formatStringLocale("%s.%d.zip", logPath, generation);
}

// Makes room for a new first archive. Only the archives before a gap move, so that an interrupted shift costs
// no old log.
void shiftArchives(PKApp& app, std::string_view logPath)
{
    std::string error;
    int last = 1;
    while (last < archiveCount && app.fileExists(archivePath(logPath, last)))
        ++last;
    app.deleteFile(archivePath(logPath, last), error);
    for (; last > 1; --last) {
        if (!app.moveFile(archivePath(logPath, last - 1), archivePath(logPath, last), error))
            return;
    }
}

// Zips the log that was moved aside. The zip becomes the first archive, and its source is deleted, only when
// every byte is safe.
class PKZipAndDelete : public PKThread {
public:
    // Leaves the log to a later run: trying again at every message would cost too much.
    static inline std::atomic<bool> failed { false };

    PKZipAndDelete(std::string_view logPath, std::string_view source)
        : PKThread("zip")
        , _logPath(logPath)
        , _source(source)
    {
    }

    void run() override
    {
        auto& app = *PKApp::current();
        const auto archive = archivePath(_logPath, 0);
        std::string error;
        app.deleteFile(archive, error);
        if (zip(archive)) {
            shiftArchives(app, _logPath);
            failed = !app.moveFile(archive, archivePath(_logPath, 1), error);
        } else {
            failed = true;
        }
        app.deleteFile(failed ? archive : _source, error);
    }

private:
    bool zip(const std::string& path) const
    {
        PKZipFile archive;
        return archive.createArchive(path) && archive.addFile(PKApp::current()->fileName(_logPath), _source)
            && archive.closeArchive();
    }

    std::string _logPath;
    std::string _source;
};

} // namespace

void PKApp::logText(std::string_view message)
{
    const auto lines = splitString(message, '\n');
    PKUniqueLock lock("log", &_logMutex);
    const auto path = joinPath(dataFolder(), "zeq4.log");
    PKFileAttributes attributes;
    if (fileAttributes(path, attributes) && attributes.size > largestLog)
        archiveLog(path);

    const auto moment = now();
    const auto stamp = shortDateText(moment.date) + ' ' + moment.time.isoString();
    std::string text;
    for (const auto& line : lines) {
        if (!line.empty())
            text += formatString("[%s] %s\n", stamp, line);
    }
    if (text.empty())
        return;
    auto* file = openFile(path, "a");
    std::string error;
    if (!file && makeFolder(dataFolder(), error)) // the first run has no folder yet
        file = openFile(path, "a");
    if (file) {
        std::fwrite(text.data(), 1, text.size(), file);
        std::fclose(file);
    }
}

void PKApp::archiveLog(const std::string& logPath)
{
    if (_logArchiver && !_logArchiver->isFinished())
        return;
    // A log that an earlier run moved aside is zipped first.
    const auto previous = logPath + ".1";
    std::string error;
    if (!moveFile(logPath, previous, error) && (PKZipAndDelete::failed || !fileExists(previous)))
        return;
    _logArchiver.reset(new PKZipAndDelete(logPath, previous));
    _logArchiver->start();
}

void PKApp::logUnlocked(std::string_view message)
{
    constexpr unsigned longestMessage = 511;
    const auto path = joinPath(parentFolder(settingsFilePath()), "zeq4log.txt");
    if (auto* file = openFile(path, "a")) {
        const auto line
            = formatString("[%s] %s\n", now().longDateTimeString(), message.substr(0, longestMessage));
        std::fwrite(line.data(), 1, line.size(), file);
        std::fclose(file);
    }
}
