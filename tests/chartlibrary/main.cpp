/*
 * Takes GoogleTest's flags out of argv, starts the app, then runs the tests.
 */
#include "registerRooms.h"
#include "support/TestWindowApp.h"

#include <gtest/gtest.h>

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    const TestWindowApp app(argc, argv);
    registerRooms();
    return RUN_ALL_TESTS();
}
