/*
 * Replaces fonts, images and the drawing context by classes with fixed, simple measures, so that
 * layout and drawing can be checked as numbers and text. The factory makes fonts that scale with
 * their percentage, and the context measures with the font it was last given. Drawing calls are
 * kept in order as strings, while colors and line width are kept as the latest value only and do
 * not show up in those strings.
 */
#pragma once

#include "widgets/contents/PKDrawingContext.h"
#include "widgets/contents/PKFontFactory.h"
#include "widgets/contents/PKImage.h"

#include <atomic>
#include <string>

// Drawing without a screen. At 100 percent every character is 8 wide and 16 high, so that layouts can be
// worked out in the head.

class RecordingFont : public PKFont {
public:
    explicit RecordingFont(float percent)
        : _scale(percent / 100)
    {
    }
    float averageCharacterWidth() const override { return 8 * _scale; }
    float lineHeight() const override { return 16 * _scale; }
    float ascent() const override { return 12 * _scale; }

private:
    float _scale;
};

// The three flags are ignored, so that fonts of one percentage measure alike whatever their style.
class RecordingFontFactory : public PKFontFactory {
    std::unique_ptr<PKFont> createFont(float percent, bool, bool, bool) override
    {
        return std::make_unique<RecordingFont>(percent);
    }
};

// Every picture is 32 x 16; only the name "missing" cannot be loaded.
class RecordingImage : public PKImage {
public:
    // An empty name marks a picture that did not load, and such a picture takes no room.
    float width() const override { return name().empty() ? 0 : 32; }
    float height() const override { return name().empty() ? 0 : 16; }
    std::unique_ptr<PKImage> clone() const override { return std::make_unique<RecordingImage>(*this); }
    bool loadNamedImage(std::string_view name, const PKColor&) override { return load(name); }
    bool load(std::string_view path) override
    {
        // A failed load also clears the name of a picture loaded before, so the old size does not
        // linger.
        setName(path == "missing" ? "" : path);
        return path != "missing";
    }
    bool loadBytes(std::string_view file) override { return load(file); }
    void renderContent(PKContent&) override { setName("content"); }
    // The asked size is ignored: the copy still measures 32 x 16, as does one from ellipseCropped.
    std::unique_ptr<PKImage> scaledToFit(PKSize) const override { return clone(); }
    std::unique_ptr<PKImage> ellipseCropped(PKSize) const override { return clone(); }
};

// Notes what it is asked to draw, in the coordinates of the device: "fillRect 0 0 10 20", "drawText 4 2 50 16
// Hello".
class RecordingDrawingContext : public PKDrawingContext {
public:
    // Counts in made, which the constructor with an area leaves alone. The count is shared by the
    // whole process and is not reset here, so a test has to compare it with the value from before.
    RecordingDrawingContext() { ++made; } // measures only
    explicit RecordingDrawingContext(const PKRect& area);

    static inline std::atomic<int> made; // how often a text had to be measured, on any thread
    std::vector<std::string> calls;

    PKRect measureText(PKSize maximum, std::string_view text) override;
    void drawText(const PKRect&, std::string_view text, float angle) override;
    void drawLine(float x1, float y1, float x2, float y2) override;
    void drawPolyline(const std::vector<PKPoint>&, float base) override;
    void fillRect(float x, float y, float width, float height) override;
    void strokeRect(float x, float y, float width, float height) override;
    void drawRoundRect(float x, float y, float width, float height, float, float, float, float) override;
    void fillCircle(float x, float y, float radius) override;
    void fillSquare(float x, float y, float s) override;
    void fillTriangle(float x, float y, float radius) override;
    void drawImage(const PKImage&, float x, float y, float width, float height) override;

    void setFillColor(const PKColor& color) override { fillColor = color; }
    // Of a gradient only the start color is kept, in the same field as a plain fill.
    void setGradient(const PKColor& start, const PKColor&, float) override { fillColor = start; }
    void setStrokeColor(const PKColor& color) override { strokeColor = color; }
    void setTextColor(const PKColor& color) override { textColor = color; }
    void setLineWidth(float width) override { lineWidth = width; }
    void setLineStyle(LineStyle) override { }
    void setHorizontalTextAlignment(HorizontalAlignment) override { }
    void setVerticalTextAlignment(VerticalAlignment) override { }
    // Keeps the pointer and no copy, so the font must outlive its use by measureText.
    void setFont(const PKFont* font) override { _font = font; }
    void setTextWrap(TextWrap wrap) override { _wrap = wrap; }
    const PKFont* font() const override { return _font; }

    PKColor fillColor;
    PKColor strokeColor;
    PKColor textColor;
    float lineWidth = 1;

private:
    void note(std::string_view call, float x, float y, float a, float b, std::string_view text = {});

    const PKFont* _font = nullptr;
    // Only TextWrap::Words changes what measureText does; other modes measure the text as one
    // line.
    TextWrap _wrap = TextWrap::SingleLine;
};

void registerRecordingDrawing();
