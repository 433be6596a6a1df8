#pragma once

#include "widgets/contents/PKContent.h"

#include <list>

class PKFacetContent;
class PKRangeItemBase;

// Marks a range in every facet that shows some of it: a tint behind the plots, and its name above them.
class PKGraphSelection {
public:
    PKGraphSelection(const PKRangeItemBase&, const std::vector<PKFacetContent*>&);
    PKGraphSelection(const PKGraphSelection&) = delete;
    PKGraphSelection& operator=(const PKGraphSelection&) = delete;
    ~PKGraphSelection(); // takes tint and name out of the facets again

    const std::string& rangeKey() const { return _rangeKey; }
    std::vector<PKContent*> contents() const;

private:
    std::string _rangeKey;
    std::vector<PKWeakPointer<PKContent>> _contents;
};
using PKGraphSelections = std::list<PKGraphSelection>;

// Each name ends before the next one begins, and within the facet. That of the transient range stays whole,
// since it opens the menu that saves it.
void fitRangeLabels(PKFacetContent&);
