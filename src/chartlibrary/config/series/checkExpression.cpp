#include "chartlibrary/config/series/checkExpression.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "charts/definitions/PKDataSeriesConfig.h"
#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "expression/values.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <algorithm>

namespace {

ExpressionCheck checkWith(PKExpressionParser&& parser, std::string_view text, PKDocumentBase& document)
{
    ExpressionCheck check;
    const auto whole = document.findRange(RangeId::all);
    const auto result = parser.evaluateUnits(text, &document, whole.get());
    if (!parser.errorText().empty())
        check.error = parser.errorText();
    else if (!result)
        check.error = "Unspecified error.";
    else
        check.units = { unitsText(*result, "unitsx"), unitsText(*result, "unitsy") };

    const std::vector<int> offsets = utf16Offsets(text);
    const auto offset
        = [&](int position) { return offsets[std::clamp(position, 0, int(offsets.size()) - 1)]; };
    for (const PKExpressionToken& token : parser.spans())
        check.tokens.emplace_back(token.name(), offset(token.first), offset(token.last + 1) - 1);
    for (const auto& [open, close] : parser.bracketPairs())
        check.bracketPairs.emplace_back(offset(open), offset(close));
    return check;
}

std::string unitsKeyAfter(const std::string& stored, const std::string& answered)
{
    const PKApp& app = *PKApp::current();
    const bool hasUnits = !answered.empty() && answered != UnitsKey::none;
    if (hasUnits && !app.unitsByName(stored).hasSameKey(app.unitsByName(answered)))
        return app.unitsByName(answered).name();
    return stored.empty() ? std::string(UnitsKey::none) : stored;
}

} // namespace

std::vector<int> utf16Offsets(std::string_view text)
{
    constexpr unsigned char firstOfFourBytes = 0xF0;
    std::vector<int> offsets { 0 };
    for (const unsigned char byte : text)
        if ((byte & 0xC0) != 0x80)
            offsets.push_back(offsets.back() + (byte >= firstOfFourBytes ? 2 : 1));
    return offsets;
}

std::optional<ExpressionCheck> checkExpression(std::string_view text, PKDocumentBase* document)
{
    if (document && document->documentType() == DocumentKind::workout)
        return checkWith(PKWorkoutExpressionParser(), text, *document);
    if (document && document->documentType() == DocumentKind::athlete)
        return checkWith(PKAthleteExpressionParser(), text, *document);
    return std::nullopt;
}

void takeUnits(PKDataSeriesConfig& series, const SeriesUnits& answered)
{
    const PKApp& app = *PKApp::current();
    const bool hadLabel = !app.unitsByName(series.unitsY()).label().empty();
    series.setUnitsX(unitsKeyAfter(series.unitsX(), answered.x));
    series.setUnitsY(unitsKeyAfter(series.unitsY(), answered.y));
    if (const PKUnits& units = app.unitsByName(series.unitsY()); !hadLabel && !units.label().empty())
        series.rounding = units.precision();
}
