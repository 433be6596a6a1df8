/*
 * Checks the order comparePaths gives to file paths, and which paths count as the same existing
 * file.
 */
#include "core/app/PKApp.h"

#include <gtest/gtest.h>

TEST(Paths, FoldersSortBeforeNamesAndCaseDoesNotCount)
{
    const PKApp& app = *PKApp::current();
    const std::vector<std::string> sorted { "/a/z.fit", "/a/b/a.fit", "/a/b/A.pwx", "/a/b/a-1.fit",
        "/a/B/c/a.fit", "/b/a.fit" };
    for (size_t i = 0; i < sorted.size(); ++i)
        for (size_t j = 0; j < sorted.size(); ++j) {
            const int order = app.comparePaths(sorted[i], sorted[j]);
            // Only the sign counts, and each pair is tried both ways and with itself.
            EXPECT_EQ((order > 0) - (order < 0), (i > j) - (i < j)) << sorted[i] << ' ' << sorted[j];
        }
    EXPECT_EQ(app.comparePaths("/data/Ann/../Ben/", "/DATA/ben"), 0);
    EXPECT_TRUE(app.isSameExistingPath("/PROC/Self", "/proc/self"));
    EXPECT_FALSE(app.isSameExistingPath("/absent", "/absent"));
}
