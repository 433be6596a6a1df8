#pragma once

#include <string>
#include <string_view>

// The service keeps a description and the coach's comments apart; a workout here has one text for both.
struct DescriptionParts {
    std::string description;
    std::string coachComments;

    std::string joined() const;
    bool operator==(const DescriptionParts&) const = default;
};

// Finds the seam by the two texts as they were last synchronised. Both parts come trimmed.
DescriptionParts splitDescription(
    std::string_view description, const DescriptionParts& snapshot, std::string_view serviceCoachComments);
