#include "support/TestApp.h"

#include "core/PKClassRegistry.h"
#include "core/PKNotices.h"
#include "support/RecordingDrawing.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QProcess>

namespace {
constexpr const char* placeVariable = "ZEQ4_TEST_PLACE";
} // namespace

TestApp::Home::Home()
{
    const QDir top(folder.path());
    qputenv("HOME", folder.path().toUtf8());
    for (const auto& [variable, name] : { std::pair { "XDG_DATA_HOME", "data" },
             { "XDG_CONFIG_HOME", "config" }, { "XDG_CACHE_HOME", "cache" }, { "XDG_RUNTIME_DIR", "run" } }) {
        top.mkdir(name);
        QFile::setPermissions(top.filePath(name), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv(variable, top.filePath(name).toUtf8());
    }
    // No test talks to the desktop that it happens to run on.
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_FONT_DPI", "96");
    qputenv("QT_SCALE_FACTOR", "1");
    qunsetenv("LANGUAGE");
    if (!qEnvironmentVariableIsSet(placeVariable)) {
        qputenv("LC_ALL", "C.UTF-8");
        qputenv("TZ", "UTC");
    }
}

TestApp::TestApp(int& argc, char** argv)
    : _qtApp(argc, argv)
{
}

const PKFont* TestApp::App::font(float percent, bool bold, bool italic, bool monospaced) const
{
    static std::unique_ptr<PKFontFactory> factory = createByName<PKFontFactory>("PAFontFactory");
    if (!factory)
        factory = std::make_unique<RecordingFontFactory>();
    return factory->font(percent, bold, italic, monospaced);
}

void TestApp::App::broadcastNotification(int flags, const PKObject* object)
{
    const auto* text = dynamic_cast<const PKStringObject*>(object);
    notices.emplace_back(flags, text ? text->value : std::string());
}

TestApp::Notices TestApp::takeNotices()
{
    PKApp::current()->waitSeconds(0.01f); // serves those that threads have posted
    return std::exchange(App::notices, {});
}

std::string TestApp::home()
{
    return qgetenv("HOME").toStdString();
}

bool inPlace(const char* locale, const char* timeZone)
{
    const QString place = QString("%1 %2").arg(locale, timeZone);
    // A process that was started for one place never starts others: a test may visit several in turn.
    if (qEnvironmentVariableIsSet(placeVariable))
        return qEnvironmentVariable(placeVariable) == place;

    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(placeVariable, place);
    environment.insert("LC_ALL", locale);
    environment.insert("TZ", timeZone);
    environment.insert("LOCPATH", ZEQ_TEST_LOCALES);
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(QCoreApplication::applicationFilePath(),
        { "--gtest_brief=1", QString("--gtest_filter=%1.%2").arg(test->test_suite_name(), test->name()) });
    const bool passed
        = process.waitForFinished(-1) && process.exitStatus() == QProcess::NormalExit && !process.exitCode();
    EXPECT_TRUE(passed) << place.toStdString() << ":\n" << process.readAll().toStdString();
    return false;
}
