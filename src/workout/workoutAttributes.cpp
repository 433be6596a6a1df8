/*
 * Finds, by name, the function that reads one attribute out of a workout's facts. Names and
 * functions stand in one constant table, so a caller can look up the reader first and gather the
 * facts only when there is one. A single value comes back as a number or as one text, a set as one
 * text for each member.
 */
#include "workout/workoutAttributes.h"

#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <cstdlib>

namespace {
using Facts = PKWorkoutFacts;
using Result = PKWorkoutAttribute;
using Texts = std::vector<std::string>;

// Copies the texts, so the result outlives the facts, which only refer to them.
template <class Container> Result members(const Container& texts)
{
    return Texts(texts.begin(), texts.end());
}

Result description(const Facts& workout)
{
    return Texts { workout.fields.description };
}

// The lambdas capture nothing, which lets them become plain function pointers. Where a body yields
// a double or Texts, the return type is spelled out, as the pointer type has to match exactly.
constexpr std::pair<std::string_view, PKWorkoutAttributeReader> readers[] = {
    { Attribute::date, [](const Facts& w) -> Result { return w.fields.start.fractionalDayNumber(); } },
    { Attribute::cranklength, [](const Facts& w) -> Result { return w.fields.crankLength; } },
    { Attribute::channels, [](const Facts& w) { return members(w.channels); } },
    { Attribute::devices, [](const Facts& w) { return members(w.fields.devices); } },
    { Attribute::tags, [](const Facts& w) { return members(w.fields.tags); } },
    { Attribute::notes, [](const Facts& w) { return members(w.notes); } },
    { Attribute::desc, description },
    { Attribute::description, description },
    { Attribute::sport, [](const Facts& w) -> Result { return Texts { w.fields.sport }; } },
    { Attribute::subsport, [](const Facts& w) -> Result { return Texts { w.fields.subsport }; } },
    { Attribute::code, [](const Facts& w) -> Result { return Texts { w.fields.code }; } },
    { Attribute::title, [](const Facts& w) -> Result { return Texts { w.fields.title }; } },
    { Attribute::filepath, [](const Facts& w) -> Result { return Texts { std::string(w.path) }; } },
    // "381 BETA" is build 381.
    { Attribute::createdbybuild,
        [](const Facts& w) -> Result { return std::atof(std::string(w.createdBuild).c_str()); } },
    { Attribute::qmworkoutid, [](const Facts& w) -> Result { return double(w.fields.serviceWorkoutId); } },
};
} // namespace

PKWorkoutAttributeReader workoutAttributeReader(std::string_view name)
{
    // Case counts here; the expression parser passes names in lower case.
    const auto* row
        = std::ranges::find(readers, name, &std::pair<std::string_view, PKWorkoutAttributeReader>::first);
    return row == std::end(readers) ? nullptr : row->second;
}
