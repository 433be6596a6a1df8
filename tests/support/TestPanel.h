/*
 * A panel configuration whose whole state is one text, which comparing, encoding, cloning and tags
 * all rest on.
 */
#pragma once

#include "core/documents/PKPanelConfig.h"
#include "core/encoding/PKDecoder.h"

// A panel as small as one can be.
class TestPanel final : public PKPanelConfig {
public:
    bool compareObjects(const PKObject& other) const override
    {
        const auto* panel = castForCompare<TestPanel>(other, "TestPanel");
        return panel && text == panel->text;
    }
    void encode(PKEncoder& encoder) const override { encoder.encodeString(1, text); }
    // Accepts the first field whatever its number and ignores any further ones. Without a field
    // the result is false.
    bool decode(std::string_view bytes) override
    {
        PKDecoder fields(bytes);
        const bool found = fields.readNext();
        text = fields.stringValue();
        return found;
    }
    std::unique_ptr<PKPanelConfig> clone() const override { return std::make_unique<TestPanel>(*this); }
    PKTagSet tagSet() const override { return { text }; }

    std::string text;
};
