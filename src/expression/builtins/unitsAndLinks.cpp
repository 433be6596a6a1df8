/*
 * Converts values between metric and English units, and reads back where values came from out of
 * their link channel. The two conversions share one routine that treats x and y alike. The four
 * link functions share another, which splits each link at its tabs and leaves it to a small lambda
 * to turn the fields into one element. The table at the end ties the handlers to the names and
 * help texts of the functions.
 */
#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "expression/builtins.h"
#include "expression/ChannelBuilder.h"
#include "expression/PKAthleteDocumentBase.h"

namespace {
struct UnitsPair {
    std::string_view metric;
    std::string_view english;
};
constexpr UnitsPair unitsPairs[] = {
    { UnitsKey::km, UnitsKey::mi },
    { UnitsKey::pacekm, UnitsKey::pacemi },
    { UnitsKey::meters, UnitsKey::ft },
    { UnitsKey::kg, UnitsKey::lb },
    { UnitsKey::n, UnitsKey::lbsforce },
    { UnitsKey::kph, UnitsKey::mph },
    { UnitsKey::celsius, UnitsKey::fahrenheit },
    { UnitsKey::cm, UnitsKey::in },
};

// The other system's unit, or the same one where there is no other.
std::string_view counterpart(std::string_view key, bool toEnglish)
{
    // The direction decides which column is searched. To English, km gives mi; mi itself is not
    // found in the metric column, so it falls through and comes back unchanged.
    for (const UnitsPair& pair : unitsPairs)
        if (key == (toEnglish ? pair.metric : pair.english))
            return toEnglish ? pair.english : pair.metric;
    return key;
}

PKExpressionValue convertUnits(const PKDataFrame& source, bool toEnglish)
{
    auto result = std::make_unique<PKDataFrame>();
    // Each channel is converted by its own units, so x may change while y stays. Other channels,
    // links among them, do not reach the result.
    for (auto [channel, unitsChannel] : { std::pair("x", "unitsx"), std::pair("y", "unitsy") }) {
        const PKVector* vector = source.findVector(channel);
        if (!vector)
            continue;
        const std::string key = unitsText(source, unitsChannel);
        // Text cannot be converted. Filling in missing values keeps the count, so the rows still
        // line up with the other channel.
        if (vector->isText()) {
            result->addVector(channel, PKVector::makeFilled(vector->count(), missingValue));
        } else if (key.empty()) {
            // Without units there is nothing to convert from, so the numbers pass through and no
            // units channel is added.
            result->addVector(channel, *vector);
        } else {
            // This may be a view into key, which therefore has to live until the units are stored
            // below.
            const std::string_view target = counterpart(key, toEnglish);
            const PKApp& app = *PKApp::current();
            // Conversion takes two steps, out of the old display units and into the new ones, so
            // 20 °C becomes 68 °F. Where the unit has no counterpart the numbers are copied
            // without that detour.
            result->addVector(channel,
                target == key
                    ? *vector
                    : vector->fromDisplayUnits(app.unitsByName(key)).toDisplayUnits(app.unitsByName(target)));
            result->addVector(unitsChannel, unitsVector(target));
        }
    }
    return result;
}

// One element for each link: what the append function makes of its fields.
PKExpressionValue readLinks(const PKExpressionParser& parser, const PKDataFrame& value,
    std::string_view unitsKey, bool isText,
    const std::function<void(ChannelBuilder&, const std::vector<std::string>& fields)>& append)
{
    const PKVector* links = value.findVector("link");
    // Even without links the result carries its units, and an empty x if the value had one with
    // units.
    if (parser.unitsOnly() || !links || links->isEmpty()) {
        auto result = makeValue({}, unitsKey);
        if (value.findVector("x") && value.findVector("unitsx")) {
            result->addEmptyVector("x");
            result->addVector("unitsx", *value.findVector("unitsx"));
        }
        return result;
    }
    ChannelBuilder y;
    y.start(isText);
    // The append function has to add exactly one element per link, also for a malformed one, or y
    // would no longer match the links and x copied below.
    for (const std::string& link : links->texts())
        append(y, splitString(link, '\t'));
    auto result = makeValue(y.take(), unitsKey);
    // Keeping the links lets the result be passed to another of these functions.
    result->addVector("link", *links);
    if (const PKVector* x = value.findVector("x")) {
        result->addVector("x", x->isText() ? PKVector::makeFilled(x->count(), missingValue) : *x);
        if (const PKVector* unitsx = value.findVector("unitsx"))
            result->addVector("unitsx", *unitsx);
    }
    return result;
}
} // namespace

PKExpressionValue PKExpressionParser::english(const PKDataFrame& value)
{
    return convertUnits(value, true);
}

PKExpressionValue PKExpressionParser::metric(const PKDataFrame& value)
{
    return convertUnits(value, false);
}

PKExpressionValue PKExpressionParser::from(const PKDataFrame& value)
{
    return readLinks(*this, value, UnitsKey::hhmmss, false, [](ChannelBuilder& y, const auto& fields) {
        // The fields are path, name, start and length, counted from 0. A link with fewer than four
        // gives a missing value.
        y.append(fields.size() < 4 ? missingValue : parseDouble(fields[2]));
    });
}

PKExpressionValue PKExpressionParser::to(const PKDataFrame& value)
{
    return readLinks(*this, value, UnitsKey::hhmmss, false, [](ChannelBuilder& y, const auto& fields) {
        // The end is start plus length: 600 and 300 give 900.
        y.append(fields.size() < 4 ? missingValue : parseDouble(fields[2]) + parseDouble(fields[3]));
    });
}

PKExpressionValue PKExpressionParser::filename(const PKDataFrame& value)
{
    const PKApp& app = *PKApp::current();
    const std::string athleteFolder = athleteDocument() ? athleteDocument()->folderPath() : std::string();
    return readLinks(*this, value, UnitsKey::none, true, [&](ChannelBuilder& y, const auto& fields) {
        std::string path;
        if (fields.size() >= 4) {
            path = app.fromUniformPath(fields[0]);
            // A relative path is completed with the athlete's folder, which is empty if there is
            // no athlete document.
            if (!path.starts_with('/'))
                path = app.joinPath(athleteFolder, path);
        }
        y.appendText(path);
    });
}

PKExpressionValue PKExpressionParser::displayname(const PKDataFrame& value)
{
    return readLinks(*this, value, UnitsKey::hhmmss, true, [](ChannelBuilder& y, const auto& fields) {
        y.appendText(fields.size() < 3 ? std::string() : fields[1]);
    });
}

namespace {
using P = PKExpressionParser;
// The units of the link functions repeat the keys that their handlers pass to readLinks, so change
// both together.
constexpr Builtin unitsAndLinksTable[] = {
    { "english", one(&P::english), derivedUnits, "The value in English units", "english(20 \"°C\")" },
    { "metric", one(&P::metric), derivedUnits, "The value in metric units", "metric(150 \"lb\")" },
    { "from", one(&P::from), UnitsKey::hhmmss, "Where the stretch behind a value starts",
        "from(meanmax(power, 300))" },
    { "to", one(&P::to), UnitsKey::hhmmss, "Where the stretch behind a value ends",
        "to(meanmax(power, 300))" },
    { "filename", one(&P::filename), UnitsKey::none, "The file of the workout behind a value",
        "filename(meanmax(power, 300))" },
    { "displayname", one(&P::displayname), UnitsKey::hhmmss,
        "The name of the workout or range behind a value", "displayname(meanmax(power, 300))" },
};
} // namespace
constinit const std::span<const Builtin> unitsAndLinkBuiltins = unitsAndLinksTable;
