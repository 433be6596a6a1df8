#pragma once

#include "widgets/contents/PKFontFactory.h"

#include <QFont>
#include <QFontMetricsF>

// A size and look of the interface font. Chart threads measure with the same fonts as the screen, but a QFont
// remembers things while it is used, so each thread gets its own.
class PAFont : public PKFont {
public:
    explicit PAFont(const QFont&);
    float averageCharacterWidth() const override { return _averageCharacterWidth; }
    float lineHeight() const override { return _lineHeight; }
    float ascent() const override { return _ascent; }

    struct Typeface {
        QFont font;
        QFontMetricsF metrics { font };
    };
    const Typeface& typeface() const; // of the calling thread
    // The font in which this text is shown. Beside a variable font, a Chinese name for example is written in
    // another one, which often has no bold letters: they are bold only when Qt thickens the whole text.
    const PAFont& forText(std::string_view) const;

private:
    const QString _description;
    const uint64_t _number; // unlike its address never used again
    float _averageCharacterWidth;
    float _lineHeight;
    float _ascent;
    std::unique_ptr<PAFont> _thickened; // only for the bold letters of a variable font
};

// The unit of all layouts: how wide a letter of a label is. A font's own average counts the signs of all its
// scripts, most of which are wider, and twice as wide in a Chinese font.
double characterWidth(const QFontMetricsF&);

// The weight that shows a font's bold letters as they were designed. Use it in place of QFont::Bold.
QFont::Weight boldWeight(QFont);

// Null stands for the interface font.
const PAFont& platformFont(const PKFont*);
QFont qtFont(const PKFont*);

// Chart threads ask it for fonts as well.
class PAFontFactory : public PKFontFactory {
public:
    PAFontFactory();

protected:
    std::unique_ptr<PKFont> createFont(float percent, bool bold, bool italic, bool monospaced) override;

private:
    const QString _monospaced; // the family
};
