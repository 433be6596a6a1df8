#pragma once

#include "charts/contents/plots/PKPlotSamples.h"

class PKUnits;

// The names below an x axis, such as sports or "150 - 200", for all series along it. A series may have a name
// several times, such as two rides with one title. The last one then shares its place with the last of
// another series: the last 7 days and the last 90 have that ride in common.
class SharedNames {
public:
    // Names stay in the order that they have. New ones go in between: before the next name that both have,
    // and among others where their numbers or else the alphabet put them.
    void add(const PKVector& names, const PKUnits&);
    std::vector<std::string> texts() const;
    // One of the series that were added, with a gap at each name that it lacks.
    PKPlotSamples::Shared samples(const PKVector& names, const PKVector& y, const PKVector& link) const;

private:
    struct Name {
        std::string text;
        unsigned repetition; // from the last one, which has 0
        bool operator<(const Name&) const;
    };
    static std::vector<Name> numbered(const PKVector& names);

    std::vector<Name> _names;
    std::map<Name, size_t> _places;
};
