/*
 * Runs the linked GoogleTest tests while one TestApp exists around them.
 */
#include "support/TestApp.h"

#include <gtest/gtest.h>

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    TestApp app(argc, argv);
    return RUN_ALL_TESTS();
}
