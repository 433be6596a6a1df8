#include "platform/drawing/PAFont.h"

#include "core/app/PKApp.h"
#include "platform/qtTexts.h"

#include <QFontDatabase>
#include <QGlyphRun>
#include <QGuiApplication>
#include <QRawFont>
#include <QtEndian>
#include <QTextLayout>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <unordered_map>

namespace {
constexpr auto boldOfVariableFont = QFont::Weight(QFont::Bold - 1);

// Whether a text has letters whose file is neither variable nor bold. Only those beyond Latin, Greek and
// Cyrillic are looked at: that takes longer than drawing them, and an emoji needs no bold.
bool hasLettersWithoutBold(QString text, const QFont& font)
{
    constexpr int weightInTable = 4, semibold = 600;
    text.removeIf([](QChar character) { return character.script() <= QChar::Script_Cyrillic; });
    if (text.isEmpty())
        return false;
    QTextLayout layout(text, font);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    return std::ranges::any_of(layout.glyphRuns(), [](const QGlyphRun& run) {
        const QByteArray table = run.rawFont().fontTable("OS/2");
        return run.rawFont().fontTable("fvar").isEmpty() && table.size() > weightInTable + 1
            && qFromBigEndian<quint16>(table.constData() + weightInTable) < semibold;
    });
}
} // namespace

PAFont::PAFont(const QFont& font)
    : _description(font.toString())
    , _number([] {
        static std::atomic<uint64_t> last { 0 };
        return ++last;
    }())
{
    const QFontMetricsF& metrics = typeface().metrics;
    _averageCharacterWidth = float(std::ceil(1.1 * characterWidth(metrics)));
    _ascent = float(std::round(metrics.ascent()));
    _lineHeight = _ascent + float(std::round(metrics.descent()));
    if (font.weight() == boldOfVariableFont) {
        QFont thickened = font;
        thickened.setBold(true);
        _thickened = std::make_unique<PAFont>(thickened);
    }
}

const PAFont& PAFont::forText(std::string_view text) const
{
    return _thickened && hasLettersWithoutBold(toQString(text), typeface().font) ? *_thickened : *this;
}

const PAFont::Typeface& PAFont::typeface() const
{
    thread_local std::unordered_map<uint64_t, Typeface> typefaces;
    const auto [entry, isNew] = typefaces.try_emplace(_number);
    if (isNew) {
        QFont font;
        font.fromString(_description);
        entry->second = Typeface { font };
    }
    return entry->second;
}

double characterWidth(const QFontMetricsF& metrics)
{
    // The layouts were made with DejaVu Sans, whose average is a little narrower than its labels.
    const QString label("Threshold Heart Rate");
    return std::min(metrics.averageCharWidth(), metrics.horizontalAdvance(label) / double(label.size()));
}

// Qt thickens letters from QFont::Bold on, unless their file says that it is a bold one. The file of a
// variable font holds all weights and never says so: its bold letters would be thickened once more, and run
// together.
QFont::Weight boldWeight(QFont font)
{
    font.setBold(true);
    const bool isVariable = !QRawFont::fromFont(font).fontTable("fvar").isEmpty();
    return isVariable ? boldOfVariableFont : QFont::Bold;
}

const PAFont& platformFont(const PKFont* font)
{
    if (!font)
        font = PKApp::current()->standardFont();
    return static_cast<const PAFont&>(*font);
}

QFont qtFont(const PKFont* font)
{
    return platformFont(font).typeface().font;
}

// Only Plasma lets people choose a fixed font. Once Qt's theme for GTK desktops has been asked for one, it
// gives that for all others, too, such as those of titles.
PAFontFactory::PAFontFactory()
    : _monospaced(qgetenv("XDG_CURRENT_DESKTOP") == "KDE"
            ? QFontDatabase::systemFont(QFontDatabase::FixedFont).family()
            : QString("monospace"))
{
}

std::unique_ptr<PKFont> PAFontFactory::createFont(float percent, bool bold, bool italic, bool monospaced)
{
    const QFont interface = QGuiApplication::font();
    QFont font = monospaced ? QFont(_monospaced) : interface;
    font.setPointSizeF(interface.pointSizeF() * double(percent) / 100);
    font.setWeight(bold ? boldWeight(font) : QFont::Normal);
    font.setItalic(italic);
    return std::make_unique<PAFont>(font);
}
