#pragma once

class QScrollBar;

// Moves pages and lists by lines of text, three for a notch of the wheel. Small steps add up to the same way:
// what is less than a pixel counts with the next one.
class PALineScroller {
public:
    static constexpr int notch = 120; // as the toolkit counts

    bool scroll(QScrollBar&, int turned); // false where the bar is at that end already

private:
    double _rest = 0; // less than a pixel
};
