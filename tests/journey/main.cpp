/*
 * Starts the journey tests in a temporary home, on an invisible screen of 1440 by 900 and with one
 * font for all.
 */
#include "platform/shell/PAProgram.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QFile>
#include <QFont>

namespace {

// Qt's own invisible screen is smaller than the window.
void useDesktopScreen(const TestApp::Home& home)
{
    QFile screens(home.folder.filePath("screens.json"));
    if (screens.open(QFile::WriteOnly))
        screens.write(R"({ "screens": [ { "name": "desk", "x": 0, "y": 0, "width": 1440, "height": 900,
            "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1 } ] })");
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screens.fileName().toUtf8());
}

} // namespace

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    const TestApp::Home home;
    // Qt reads the platform variable when the application is made, so this has to come before
    // makeQtApplication.
    useDesktopScreen(home);
    const auto qtApp = makeQtApplication(argv);
    QApplication::setFont(QFont("DejaVu Sans"));
    return RUN_ALL_TESTS();
}
