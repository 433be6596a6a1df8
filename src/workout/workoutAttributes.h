#pragma once

#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

struct PKWorkoutFields;

// What a workout says of itself in expressions, read from its document or from an athlete's list alike.
struct PKWorkoutFacts {
    const PKWorkoutFields& fields;
    std::string_view path; // below the athlete's folder
    std::string_view createdBuild;
    std::span<const std::string> channels;
    std::span<const std::string> notes;
};

// A number in stored units, or texts: a set has one for each member.
using PKWorkoutAttribute = std::variant<double, std::vector<std::string>>;
using PKWorkoutAttributeReader = PKWorkoutAttribute (*)(const PKWorkoutFacts&);

// "title", "tags", "date" ...; null for other names.
PKWorkoutAttributeReader workoutAttributeReader(std::string_view name);
