/*
 * Turns a scheme's fractions into the bounds of levels, finds the level of a value and prints the
 * levels as a table. Names and descriptions are read from the scheme and need no build, whereas
 * findLevel and levelsText read what the last build left in _levels, highest intensity first. A
 * build must also set _units, because levelsText dereferences it as soon as there are levels.
 */
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include "core/app/PKApp.h"
#include "core/documents/PKDocumentBase.h"

#include <algorithm>

std::string_view PKTrainingLevelCalculatorBase::levelName(unsigned index) const
{
    return index < levelCount() ? _scheme.rows[index].name : std::string_view();
}

std::string_view PKTrainingLevelCalculatorBase::levelDescription(unsigned index) const
{
    return index < levelCount() ? _scheme.rows[index].description : std::string_view();
}

const PKUnits& PKTrainingLevelCalculatorBase::units(const PKDocumentBase* document) const
{
    constexpr unsigned metric = 1;
    return document
        ? document->unitsForVariable(_scheme.variable)
        : PKApp::current()->allUnits().defaultUnitsByVariable(metric).unitsForVariable(_scheme.variable);
}

void PKTrainingLevelCalculatorBase::divideThreshold(double threshold)
{
    auto share = [=](double fraction) {
        // A missing fraction must stay missing, as a product with it would look like a real bound.
        return isMissingValue(threshold) || isMissingValue(fraction) ? missingValue : threshold * fraction;
    };
    _levels.clear();
    double higherFraction = _scheme.highestFraction;
    for (const PKTrainingLevelScheme::Row& row : _scheme.rows) {
        _levels.push_back({ row.name, row.description, share(row.fromFraction), share(higherFraction),
            row.fromFraction, higherFraction });
        // Each row ends where the one above begins, so there are no gaps. With a threshold of 250
        // and fractions 1.06 and 0.91, the second level reaches from 227.5 to 265.
        higherFraction = row.fromFraction;
    }
}

const PKTrainingLevel* PKTrainingLevelCalculatorBase::findLevel(double value) const
{
    // Intervals include their smaller bound only: with power, a value on a shared bound belongs to
    // the higher level. The pointer leads into _levels and is invalid after the next build.
    const auto found
        = std::ranges::find_if(_levels, [=](const PKTrainingLevel& level) { return level.contains(value); });
    return found == _levels.end() ? nullptr : &*found;
}

std::string PKTrainingLevelCalculatorBase::levelsText() const
{
    if (_levels.empty())
        return {};
    const PKUnits& percent = PKApp::current()->unitsByName(UnitsKey::percent);
    const PKUnits& duration = PKApp::current()->unitsByName(UnitsKey::mmss);

    // A level reaches from its own bound to that of the next higher one; the outer two are open.
    auto range = [&](size_t i, double PKTrainingLevel::*bound, auto plain, auto labelled) {
        const double own = _levels[i].*bound;
        // The top level has no higher neighbour, so it looks at the one below, just to learn in
        // which direction the numbers run.
        const double next = _levels[i ? i - 1 : 1].*bound;
        if (i && i + 1 < _levels.size())
            return plain(own) + " to " + labelled(next);
        // With power bounds of 265, 228 and 0 from the top, the rows read "265 or more", "228 to
        // 265" and "228 or less", plus units. For a pace the numbers grow downwards, and the two
        // endings swap.
        return labelled(i ? next : own) + (next > own ? " or less" : " or more");
    };
    auto isKnown = [&](size_t i, double PKTrainingLevel::*bound) {
        // A row prints its neighbour's bound too, so both must be known; the top row needs its own
        // alone.
        return !isMissingValue(_levels[i].*bound) && !(i && isMissingValue(_levels[i - 1].*bound));
    };

    std::string rows;
    bool hasDurations = false;
    for (size_t i = _levels.size(); i-- > 0;) {
        const PKTrainingLevel& level = _levels[i];
        if (!rows.empty())
            rows += '\n';
        rows += (_levels.size() - i) % 2 ? "\033A" : "\033N"; // every other row is shaded
        rows.append(level.name).append("\t").append(level.description).append("\t");
        rows += range(
            i, &PKTrainingLevel::from, [&](double value) { return _units->format(value); },
            [&](double value) { return _units->formatWithLabel(value); });
        // Written even when no percentage follows, so that a duration stays in its own column.
        rows += '\t';
        if (isKnown(i, &PKTrainingLevel::fromFraction))
            rows += range(
                i, &PKTrainingLevel::fromFraction,
                [&](double value) { return percent.formatDisplay(value, 0); },
                [&](double value) { return percent.formatDisplayWithLabel(value, 0); });
        if (isMissingValue(level.fromDuration))
            continue;
        rows += '\t';
        if (isKnown(i, &PKTrainingLevel::fromDuration)) {
            auto format = [&](double value) { return duration.formatDisplay(value); };
            rows += range(i, &PKTrainingLevel::fromDuration, format, format);
            hasDurations = true;
        }
    }
    // The heading comes last because only the finished rows tell whether a Duration column is
    // needed.
    return formatString(
               "\033HLevel\tDescription\t%s\tPercent%s\n", _scheme.column, hasDurations ? "\tDuration" : "")
        + rows;
}
