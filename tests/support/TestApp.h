#pragma once

#include "platform/PACoreApp.h"

#include <QCoreApplication>
#include <QTemporaryDir>

// The real application object on a data folder of its own, which goes when the test program ends.
class TestApp {
public:
    TestApp(int& argc, char** argv)
        : _qtApp((qputenv("XDG_DATA_HOME", _folder.path().toUtf8()), argc), argv)
    {
    }

private:
    QTemporaryDir _folder;
    QCoreApplication _qtApp;
    PACoreApp _app;
};
