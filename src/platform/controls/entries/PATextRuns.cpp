/*
 * Splits markup into plain characters and a list of runs that remember style and tag, then keeps
 * these runs in place while the text is edited. Positions count characters of the text without its
 * escape sequences. An edit is first narrowed down by changeBetween(), then moves every run, and
 * lookups rely on the runs still being in order afterwards.
 */
#include "platform/controls/entries/PATextRuns.h"

#include "platform/qtTexts.h"

#include <algorithm>

namespace {
constexpr char escape = 27;
}

PATextChange changeBetween(QStringView before, QStringView after, int position)
{
    const auto hasBoth = [&] { return !before.isEmpty() && !after.isEmpty(); };
    // The end is compared first, so among equal letters the change lands in front: "aa" becoming
    // "aaa" at 5 gives position 5, 0 removed, 1 added.
    while (hasBoth() && before.back() == after.back()) {
        before.chop(1);
        after.chop(1);
    }
    while (hasBoth() && before.front() == after.front()) {
        before = before.mid(1);
        after = after.mid(1);
        ++position;
    }
    return { position, int(before.size()), int(after.size()) };
}

bool PATextSpan::follow(const PATextChange& change, bool growsAtEdges)
{
    // An edge within the removed characters falls back to where they began. Removing 3 characters
    // at 3 turns 5 to 10 into 3 to 7.
    for (int* const edge : { &start, &end }) {
        if (*edge >= change.position + change.removed)
            *edge -= change.removed;
        else
            *edge = std::min(*edge, change.position);
    }
    // This looks at the span after the removal. One that was emptied can still take the new text
    // if it grows at its edges, so replacing all of a run keeps its style.
    const bool takes = growsAtEdges ? start <= change.position && change.position <= end
                                    : start < change.position && change.position < end;
    if (takes)
        end += change.added;
    else if (start >= change.position) {
        start += change.added;
        end += change.added;
    }
    return takes;
}

int PATextSpan::overlap(int otherStart, int otherEnd) const
{
    return std::max(0, std::min(end, otherEnd) - std::max(start, otherStart));
}

QString PATextRuns::append(std::string_view markup, int position)
{
    QString text;
    for (;;) {
        const size_t length = std::min(markup.find(escape), markup.size());
        const int start = position + int(text.size());
        // Line ends are converted before the run is measured, so that "\r\n" counts as one
        // character, as in the text.
        text += toQString(markup.substr(0, length)).replace("\r\n", "\n").replace('\r', '\n');
        if (length > 0 && (_style != PATextRun::normal || !_tag.empty()))
            _runs.push_back({ { start, position + int(text.size()) }, _style, _tag });

        markup.remove_prefix(length);
        // What is left is empty or begins with an escape. A single escape at the end is dropped.
        if (markup.size() < 2)
            return text;
        if (markup[1] != '<') {
            _style = markup[1];
            markup.remove_prefix(2);
            continue;
        }
        const size_t end = markup.find('>');
        if (end == markup.npos)
            return text;
        // In an escape followed by "<ab>", the bracket closes at 4, which leaves 2 characters from
        // 2 on. Empty brackets end the tag.
        _tag = markup.substr(2, end - 2);
        markup.remove_prefix(end + 1);
    }
}

// What is typed between two runs belongs to one of them at most.
void PATextRuns::follow(const PATextChange& change)
{
    bool isTaken = false;
    // Each run has to move, even after one has taken the text. With runs 0 to 3 and 3 to 6, a
    // letter typed at 3 gives 0 to 4 and 4 to 7.
    for (PATextRun& run : _runs)
        isTaken |= run.span.follow(change, !isTaken && !run.isProtected());
}

std::vector<PATextRun>::const_iterator PATextRuns::from(int position) const
{
    return std::ranges::partition_point(
        _runs, [&](const PATextRun& run) { return run.span.end <= position; });
}

bool PATextRuns::isProtected(int start, int end) const
{
    // A caret at the edge of a protected run may type there, as such a run doesn't grow.
    return std::ranges::any_of(_runs, [&](const PATextRun& run) {
        return run.isProtected()
            && (start == end ? run.span.start < start && start < run.span.end
                             : run.span.overlap(start, end) > 0);
    });
}

std::vector<PKTextSegment> PATextRuns::segments(const QString& text) const
{
    std::vector<PKTextSegment> segments;
    int position = 0;
    const auto add = [&](const std::string& tag, int end) {
        segments.push_back({ tag, text.mid(position, end - position).toStdString() });
        position = end;
    };
    for (const PATextRun& run : _runs) {
        if (run.tag.empty())
            continue;
        // Two tagged runs that touch get an empty segment between them, but a run at the very
        // beginning gets none before it.
        if (run.span.start > 0)
            add({}, run.span.start);
        add(run.tag, run.span.end);
    }
    add({}, int(text.size()));
    return segments;
}
