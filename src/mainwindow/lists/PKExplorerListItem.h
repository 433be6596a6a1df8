#pragma once

#include "core/objects/PKObject.h"

class RowCard;

// What a list keeps of one row: cheap to make, as there may be thousands, and never changed. The name is the
// key by which the row is selected: a relative path or a range's identifier.
class PKExplorerListItem : public PKObject {
public:
    using PKObject::PKObject;

    const std::string& key() const { return name(); }
    virtual std::string displayName() const = 0;
    virtual void fillCard(RowCard&) const = 0;
    // The cards of one class are equally high, so that one of each is enough to measure.
    virtual int heightClass() const = 0;
};
