#include "athlete/PKAthleteDocument.h"
#include "athlete/PKAthleteExpressionParser.h"
#include "athlete/PKCalculateLevelsThread.h"
#include "athlete/PKHomeDocument.h"
#include "athlete/PKSettingsDocument.h"
#include "import/registerImport.h"
#include "platform/PACoreApp.h"
#include "workout/PKWorkoutDocument.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <QCommandLineParser>
#include <QCoreApplication>

int main(int argc, char** argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // for pages of the web
    QCoreApplication qtApp(argc, argv);
    PACoreApp app;
    registerSettingsDocumentKind();
    registerHomeDocumentKind();
    registerAthleteDocumentKind();
    registerWorkoutDocumentKind();
    registerWorkoutExpressions();
    registerAthleteExpressions();
    registerDeviceLevels();
    registerImport();
    QCoreApplication::setApplicationName("ZEQ4");
    QCoreApplication::setApplicationVersion(QString::fromStdString(app.versionString()));

    QCommandLineParser arguments;
    arguments.setApplicationDescription("Analyses the workouts of endurance athletes.");
    arguments.addVersionOption();
    arguments.addHelpOption();
    arguments.addPositionalArgument("FILE", "A workout or document to open.", "[FILE…]");
    arguments.process(qtApp);
    return 0;
}
