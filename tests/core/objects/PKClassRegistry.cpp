/*
 * Registers classes under names and creates objects by them, including some that the program
 * registers itself.
 */
#include "core/objects/PKClassRegistry.h"

#include "core/documents/PKDocumentBase.h"

#include <gtest/gtest.h>

namespace {

struct First : PKObject { };
struct Second : PKObject { };

TEST(ClassRegistry, TheFirstRegistrationStays)
{
    registerClass<First>("Registered");
    registerClass<Second>("Registered");
    registerClass("WithoutCreator", nullptr);

    EXPECT_TRUE(createByName<First>("Registered"));
    // The name still creates a First, which is not the type asked for, so the result is null.
    EXPECT_FALSE(createByName<Second>("Registered"));
    EXPECT_FALSE(createObjectByName("registered"));
    EXPECT_FALSE(createObjectByName("WithoutCreator"));
    EXPECT_TRUE(createByName<PKMutex>("PAMutex"));
    EXPECT_TRUE(createByName<PKDocumentBase>("PAChartDocument"));
}

TEST(ClassRegistryDeathTest, NothingIsFoundAfterItsRelease)
{
    // Releasing affects the whole process, hence the child process, which reports through its exit
    // code.
    const auto releaseAndLookUp = [] {
        releaseClassRegistry();
        registerClass<First>("Late");
        std::exit(createObjectByName("PAMutex") || createObjectByName("Late") ? 1 : 0);
    };
    EXPECT_EXIT(releaseAndLookUp(), testing::ExitedWithCode(0), "");
}

} // namespace
