#include "platform/drawing/PAFont.h"

#include "core/app/PKApp.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <QRawFont>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <unordered_map>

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

// Qt thickens letters from QFont::Bold on, unless their file says that it is a bold one. A Chinese font often
// has no others, and needs it. The file of a variable font holds all weights and never says so: its bold
// letters would be thickened once more, and run together.
QFont::Weight boldWeight(QFont font)
{
    font.setBold(true);
    const bool isVariable = !QRawFont::fromFont(font).fontTable("fvar").isEmpty();
    return isVariable ? QFont::Weight(QFont::Bold - 1) : QFont::Bold;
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
