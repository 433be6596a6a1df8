/*
 * Runs the window tests after asking for shared OpenGL contexts, which Qt wants before its
 * application exists.
 */
#include "support/TestWindowApp.h"

int main(int argc, char** argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    return runWindowTests(argc, argv);
}
