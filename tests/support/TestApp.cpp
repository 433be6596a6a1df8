#include "support/TestApp.h"

#include "core/app/PKNotices.h"
#include "core/objects/PKClassRegistry.h"
#include "support/RecordingDrawing.h"

#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QDir>

#include <sys/stat.h>

#include <filesystem>

namespace {
constexpr const char* placeVariable = "ZEQ_TEST_PLACE";
} // namespace

TestApp::Home::Home()
{
    umask(022);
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
    qputenv("QT_QPA_PLATFORM", qEnvironmentVariableIsSet("ZEQ_X11") ? "xcb" : "offscreen");
    qputenv("QT_FONT_DPI", "96");
    qputenv("QT_SCALE_FACTOR", "1");
    qunsetenv("LANGUAGE");
    qunsetenv("SOMMELIER_VERSION"); // on a Chromebook a message would follow each page that a test opens
    // Nor to the server of the map, the one address that a session has without being told.
    QFile addresses(top.filePath("addresses.json"));
    if (addresses.open(QFile::WriteOnly))
        addresses.write(R"({ "mapTiles": "" })");
    qputenv("ZEQ_ADDRESSES", addresses.fileName().toUtf8());
    for (const QByteArray variable : { "http_proxy", "https_proxy", "all_proxy", "no_proxy" }) {
        qunsetenv(variable);
        qunsetenv(variable.toUpper());
    }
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
    const auto* progress = dynamic_cast<const PKProgressHint*>(object);
    notices.emplace_back(flags, text ? text->value : progress ? progress->message : std::string());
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

// Qt alone would leave files whose names are no UTF-8.
TestFolder::~TestFolder()
{
    std::error_code error;
    std::filesystem::remove_all(path(), error);
}

bool inPlace(const char* locale, const char* timeZone)
{
    const QString place = QString("%1 %2").arg(locale, timeZone);
    // A process that was started for one place never starts others: a test may visit several in turn.
    if (qEnvironmentVariableIsSet(placeVariable))
        return qEnvironmentVariable(placeVariable) == place;

    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    // A QProcess shares memory with its child for a moment. The thread sanitizer takes what the child does
    // there for the parent's, and from then on sees races where there are none.
    const std::string command
        = QString(
            "%1='%2' LC_ALL='%3' TZ='%4' LOCPATH='%5' exec '%6' --gtest_brief=1 '--gtest_filter=%7.%8' 2>&1")
              .arg(placeVariable, place, locale, timeZone, ZEQ_TEST_LOCALES,
                  QCoreApplication::applicationFilePath(), test->test_suite_name(), test->name())
              .toStdString();
    FILE* output = popen(command.c_str(), "r");
    std::string text;
    for (int character; (character = fgetc(output)) != EOF;)
        text += char(character);
    EXPECT_EQ(pclose(output), 0) << place.toStdString() << ":\n" << text;
    return false;
}
