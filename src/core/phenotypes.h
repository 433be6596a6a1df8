#pragma once

#include <iterator>
#include <string_view>

// The kind of rider, by the power curve; the numbers are the values of the "PHENOTYPE" units.
enum class Phenotype : unsigned { None = 0, AllRounder = 1, Sprinter = 2, TTer = 3, Pursuiter = 4 };

constexpr std::string_view phenotypeName(unsigned phenotype)
{
    constexpr std::string_view names[] = { "--", "All-rounder", "Sprinter", "TTer", "Pursuiter" };
    return phenotype < std::size(names) ? names[phenotype] : names[0];
}
