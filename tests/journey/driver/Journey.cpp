/*
 * Plays a story against the whole program. The program runs its event loop on the thread of the
 * test, while the story runs on a second one and ends by asking the program to quit. The
 * constructor sets time zone and message handler before an application exists; after the exit,
 * run() judges the log.
 */
#include "journey/driver/Journey.h"

#include "platform/app/PAApp.h"
#include "platform/qtTexts.h"
#include "platform/shell/PAProgram.h"
#include "registerRooms.h"
#include "support/TestWindowApp.h"

#include <QApplication>
#include <QFile>
#include <QTime>

#include <future>

namespace {

void failOnWarning(QtMsgType type, const QMessageLogContext&, const QString& message)
{
    if (type != QtDebugMsg && type != QtInfoMsg && !isOfInvisibleScreen(message))
        ADD_FAILURE() << "Qt warns: " << message.toStdString();
}

void moveToWhereItIsNoon()
{
    // In TZ a positive number lies west of Greenwich. At 15:20 UTC this gives 3 and a local time
    // of 12:20, at 02:20 UTC it gives -10 and 12:20 too.
    const int hoursBehindGreenwich = QDateTime::currentDateTimeUtc().time().hour() - 12;
    qputenv("TZ", "NOON" + QByteArray::number(hoursBehindGreenwich));
    tzset();
}

void tell(const std::function<void(Person&)>& story)
{
    try {
        Person person;
        story(person);
        person.quits();
    } catch (const Person::Stuck& stuck) {
        ADD_FAILURE() << stuck.what();
        // Without this the program would wait for input for ever and run() would not return. It is
        // posted because this is the thread of the story.
        PKApp::current()->callLater([] { PKApp::current()->quitApplication(); });
    }
}

} // namespace

Journey::Journey()
{
    moveToWhereItIsNoon();
    qInstallMessageHandler(failOnWarning);
}

Journey::~Journey()
{
    qInstallMessageHandler(nullptr);
}

void Journey::run(const std::function<void(Person&)>& story, const std::vector<std::string>& arguments)
{
    if (HasFailure())
        return;
    PAApp app;
    registerRooms();
    // Needs a real thread: the story waits for answers that only the event loop started below can
    // give.
    const auto told = std::async(std::launch::async, tell, story);
    EXPECT_EQ(PAProgram(app).run(arguments), 0);
    // She may still wait for the answer to her last key.
    while (told.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        QCoreApplication::processEvents();

    const std::string logPath = app.joinPath(app.dataFolder(), "zeq4.log");
    std::string log, error;
    // The log is deleted once read, so a second run in the same home is not judged by the lines of
    // the first.
    EXPECT_TRUE(app.readFile(logPath, log, error) && app.deleteFile(logPath, error)) << error;
    EXPECT_EQ(toQString(log).contains("ERROR"), _expectsErrors) << log;
    EXPECT_TRUE(app.openDocuments().empty()) << log;
}

std::string Journey::write(const std::string& name, std::string_view bytes) const
{
    QFile file(_homes.back().folder.filePath(toQString(name)));
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes.data(), qint64(bytes.size())) >= 0);
    return file.fileName().toStdString();
}
