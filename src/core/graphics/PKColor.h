#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>

// Red, green, blue and alpha from 0 to 1, with hue, saturation and value derived from them.
class PKColor : public PKObject {
public:
    PKColor() = default; // opaque black
    PKColor(float red, float green, float blue, float alpha);
    static PKColor fromBytes(uint8_t red, uint8_t green, uint8_t blue);
    static PKColor fromHex(std::string_view text, float alpha = 1); // "#E6CE3F"; anything else is black
    static PKColor fromHSV(float hue, float saturation, float value, float alpha = 1);

    float red() const { return _red; }
    float green() const { return _green; }
    float blue() const { return _blue; }
    float alpha() const { return _alpha; }
    float hue() const { return _hue; }
    float saturation() const { return _saturation; }
    float value() const { return _value; }

    // The clear colour stands for "no colour".
    bool isSet() const;

    bool compareObjects(const PKObject& other) const override;
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    void updateHSV();

    float _red = 0;
    float _green = 0;
    float _blue = 0;
    float _alpha = 1;
    float _hue = 0;
    float _saturation = 0;
    float _value = 0;
};
