#pragma once

#include <string>
#include <string_view>

// One element of a "link" channel: the stretch of a document that a value was computed from. Four fields
// between tabs; start and length are seconds of a workout or days of an athlete, both 0 for a whole workout.
struct PKLinkText {
    std::string path; // uniform, relative to the parent document's folder
    std::string name;
    double start = 0;
    double length = 0;

    std::string text() const;
};
