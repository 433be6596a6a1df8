#pragma once

#include "widgets/contents/PKContent.h"

// A text in a corner of the plots ("topleft" … "bottomright"), or along the level of its value ("aboveleft" …
// "belowright"). One for which there is no place has an empty frame.
class PKAnnotationContent : public PKContent {
public:
    PKAnnotationContent(PKContent* parent, std::string_view position, std::string_view text, const PKColor&,
        double value, std::string_view unitsKey);

    const std::string& position() const { return _position; }
    bool isInCorner() const { return _position.starts_with("top") || _position.starts_with("bottom"); }
    bool isAlongLevel() const { return _position.starts_with("above") || _position.starts_with("below"); }
    double value() const { return _value; }
    const std::string& unitsKey() const { return _unitsKey; }

private:
    std::string _position;
    double _value;
    std::string _unitsKey;
};
