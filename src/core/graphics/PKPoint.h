#pragma once

// Single precision, y grows downwards. Plain values for drawing and layout.
struct PKPoint {
    float x = 0;
    float y = 0;
    friend bool operator==(const PKPoint&, const PKPoint&) = default;
};
