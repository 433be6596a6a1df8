#pragma once

#include <string>

// The page that Help opens: every built-in function as the program knows it.
std::string expressionReferenceHtml();
