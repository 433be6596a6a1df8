#include "support/TestApp.h"

#include <clocale>
#include <ctime>
#include <gtest/gtest.h>
#include <QLocale>

TEST(Support, ATestCanRunInAnotherPlace)
{
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    const std::time_t start = 0;
    EXPECT_EQ(std::localtime(&start)->tm_hour, 1);
    EXPECT_EQ(QLocale::system().toString(0.5), "0,5");
    // The C library knows the locale too, so a number that it writes by mistake shows.
    EXPECT_STRNE(std::setlocale(LC_ALL, "de_DE.UTF-8"), nullptr);
}
