#include "LargeLibrary.h"
#include "largePane.h"
#include "platform/qtTexts.h"
#include "support/waitUntil.h"

#include <QDir>
#include <QLocalSocket>
#include <QProcess>

namespace {

// The real program in a process of its own, on a copy of the large library with all its workouts listed.
class Program {
public:
    Program()
    {
        largePane(); // which has stored its place and its filter
        PKApp& app = *PKApp::current();
        PKSettingsDocument settings;
        settings.setDataLocation(_folder / "Library");
        PKMemoryWriter writer;
        std::string error;
        const bool isSaved = app.homeDocument()->saveDocumentNow(error);
        app.finishSaves();
        // With the times of its files, or the scan would read them all.
        const QStringList copy
            = { "-a", toQString(app.homeDocument()->folderPath()), toQString(_folder / "Library") };
        if (!isSaved || QProcess::execute("cp", copy) != 0 || !settings.writeDocument(writer)
            || !app.makeFolder(_folder / "ZEQ4", error)
            || !app.writeFile(_folder / "ZEQ4/ZEQ4.zeq4settings", writer.bytes(), error)
            || !app.writeFile(_folder / "addresses.json", R"({"mapTiles": ""})", error))
            std::abort();

        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("XDG_DATA_HOME", toQString(_folder.path()));
        environment.insert("XDG_RUNTIME_DIR", toQString(_folder.path()));
        environment.insert("ZEQ_ADDRESSES", toQString(_folder / "addresses.json"));
        _process.setProcessEnvironment(environment);
    }

    ~Program() { end(); }

    // It answers a second start from its event loop. By the second answer that has gone round, and painted.
    void start()
    {
        _process.start(ZEQ_PROGRAM, {});
        const QDir runtime(toQString(_folder.path()));
        QLocalSocket socket;
        waitUntil([&] {
            for (const QString& name : runtime.entryList({ "zeq4-*" }, QDir::System))
                socket.connectToServer(runtime.filePath(name));
            return socket.state() == QLocalSocket::ConnectedState;
        });
        for (int round = 0; round < 2; ++round) {
            socket.write(QByteArray(8, 0)); // an empty message that means nothing
            if (!socket.waitForReadyRead())
                std::abort();
            socket.readAll();
        }
    }

    void letItComeToRest() const { PKApp::current()->sleepSeconds(1); }

    void end()
    {
        _process.terminate();
        _process.waitForFinished();
    }

private:
    TestFolder _folder;
    QProcess _process;
};

Program& program()
{
    static Program program;
    return program;
}

const Benchmark programStart({
    .name = "program-start",
    .what = "from the start of the process to the painted list of 5,000 workouts",
    .measured = [] { program().start(); },
    .prepare = [] { program().end(); },
    .milliseconds = 700,
});

const Benchmark programExit({
    .name = "program-exit",
    .what = "from SIGTERM to the end of the process, with nothing to save",
    .measured = [] { program().end(); },
    .prepare =
        [] {
            program().end();
            program().start();
            program().letItComeToRest();
        },
    .milliseconds = 300,
});

} // namespace
