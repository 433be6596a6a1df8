/*
 * Hands the command line to the window test runner and returns its exit code.
 */
#include "support/TestWindowApp.h"

int main(int argc, char** argv)
{
    return runWindowTests(argc, argv);
}
