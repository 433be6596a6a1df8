#pragma once

#include "widgets/menus/PKMenuItem.h"

inline constexpr std::string_view syntaxColoringKey = "syntax";
inline constexpr std::string_view presetKeyPrefix = "expr|"; // before the expression to insert

// The menus of the label "Expression"
std::vector<PKMenuItem> athleteExpressionMenu(bool isColoring);
std::vector<PKMenuItem> workoutExpressionMenu();
