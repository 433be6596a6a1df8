#pragma once

#include "widgets/PKNativeWidgets.h"

#include <QString>

// Characters were removed and added at one place.
struct PATextChange {
    int position = 0;
    int removed = 0;
    int added = 0;
};

// What really changed: Qt also counts characters that only look new, as all of a paragraph that was pasted
// into, or the one after a letter that is being composed. The runs would lose them.
PATextChange changeBetween(QStringView before, QStringView after, int position);

// A stretch of a text that stays with its characters while the user edits around and in it.
struct PATextSpan {
    int start = 0;
    int end = 0; // not included

    // True when the new text has become part of it: always inside, at its edges if it grows there.
    bool follow(const PATextChange&, bool growsAtEdges);
    int overlap(int otherStart, int otherEnd) const;
};

// Text that was written with a style or a tag. All other text needs no run.
struct PATextRun {
    static constexpr char normal = 'N';
    static constexpr char heading = 'H';
    static constexpr char accent = 'A';
    static constexpr char readOnly = 'R';

    PATextSpan span;
    char style = normal;
    std::string tag;

    bool isProtected() const { return style == readOnly; }
};

// In the order of the text, without overlaps.
class PATextRuns {
public:
    // Reads markup that goes to that place, the end of the text, and gives its characters. Style and tag stay
    // in force for the next call.
    QString append(std::string_view markup, int position);
    void clear() { *this = {}; } // style and tag too
    void follow(const PATextChange&);

    // The first run that reaches beyond the position.
    std::vector<PATextRun>::const_iterator from(int position) const;
    std::vector<PATextRun>::const_iterator end() const { return _runs.end(); }
    // Whether a change there, or with no length a typed character, would touch protected text.
    bool isProtected(int start, int end) const;
    // What lies between tagged runs comes without a tag, and so does the rest, however short.
    std::vector<PKTextSegment> segments(const QString& text) const;

private:
    std::vector<PATextRun> _runs;
    char _style = PATextRun::normal;
    std::string _tag;
};
