/*
 * Breaks a label by trying each space as the end of the first line and keeping the break whose
 * wider line is shortest. An empty label gives no lines.
 */
#include "platform/controls/menus/PATabLabel.h"

#include <algorithm>
#include <limits>

namespace {
constexpr int widestLine = 144;
constexpr QChar ellipsis(0x2026);

QString shortened(QString line, const QFontMetrics& metrics)
{
    if (metrics.horizontalAdvance(line) <= widestLine)
        return line;
    // Spaces go together with the letters before them, so the ellipsis follows a word directly.
    while (!line.isEmpty() && metrics.horizontalAdvance(line + ellipsis) > widestLine) {
        line.chop(1);
        while (!line.isEmpty() && line.back().isSpace())
            line.chop(1);
    }
    return line + ellipsis;
}
} // namespace

QStringList breakTabLabel(const QString& text, const QFontMetrics& metrics)
{
    const QString label = text.simplified();
    QStringList lines;
    int widest = std::numeric_limits<int>::max();
    const auto breakAt = [&](qsizetype end) {
        const QString first = label.left(end);
        const QString second = label.mid(end).trimmed();
        const int width = std::max(metrics.horizontalAdvance(first), metrics.horizontalAdvance(second));
        // On a tie the earlier break stays. At 10 pixels a letter, "Power Curve Best" gives 100
        // for a break after "Power" and 110 after "Curve", so the first one wins.
        if (width >= widest)
            return;
        widest = width;
        lines = { first };
        if (!second.isEmpty())
            lines.append(shortened(second, metrics));
    };
    // The bullet of a changed chart is no word: it stays with the first one.
    for (qsizetype end = label.startsWith(u"• ") ? 1 : 0; end < label.size();) {
        end = label.indexOf(' ', end + 1);
        if (end < 0)
            end = label.size();
        // A first word that is too long is cut.
        while (lines.isEmpty() && end > 1 && metrics.horizontalAdvance(label.left(end)) > widestLine)
            --end;
        breakAt(end);
    }
    return lines;
}
