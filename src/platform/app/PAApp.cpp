#include "platform/app/PAApp.h"

#include "core/objects/PKClassRegistry.h"
#include "platform/controls/controls.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/controls/PANativeRootWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAImage.h"
#include "platform/qtTexts.h"
#include "platform/window/PAMainWindow.h"
#include "platform/window/PAWindowState.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKRootWidgetBase.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QScreen>

#include <algorithm>
#include <cmath>

namespace {
// Small letters leave room for charts, but grow where the desktop's are large.
double interfacePointSize(const QFont& ofDesktop)
{
    return std::max(0.75 * ofDesktop.pointSizeF(), 9.0);
}

struct HeadingStyle {
    std::string_view name;
    float percent;
    bool bold;
};
constexpr HeadingStyle headingStyles[] = {
    { "h1", 108.33333f, false },
    { "h2", 108.33333f, true },
    { "h3", 83.33333f, false },
    { "h4", 116.66667f, false },
    { "h5", 83.33333f, true },
    { "h6", 91.66667f, false },
};

// Fusion looks the same everywhere, and takes the program's own colours. When a desktop puts its own style in
// its place, Qt has that style prepare each widget that is marked as polished. Plasma's makes menus
// translucent for good, and Fusion would leave them invisible, so the marks go first.
class ProgramStyle : public QProxyStyle {
public:
    ProgramStyle()
        : QProxyStyle("Fusion")
    {
    }
    void unpolish(QWidget* widget) override { widget->setAttribute(Qt::WA_WState_Polished, false); }
    // Lets titles in menus and lists run as those that we draw.
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
        const QWidget* widget) const override
    {
        painter->setLayoutDirection(textDirection);
        QProxyStyle::drawControl(element, option, painter, widget);
    }
};
} // namespace

void registerWindowClasses()
{
    registerClass<PADrawingContext>("PADrawingContext");
    registerClass<PAFontFactory>("PAFontFactory");
    registerClass<PAImage>("PAImage");
    registerClass<PAWindowState>("PAWindowState");
    registerControls();
}

PAApp::PAApp()
{
    registerWindowClasses();
    // Tells Plasma to leave the colours alone. With this file it still paints the title bar as its own.
    qApp->setProperty("KDE_COLOR_SCHEME_PATH", "kdeglobals");
    keepStyle();
    // A copy of Qt's own font would measure at another resolution, as Qt made it before it knew the screens.
    const QFont ofDesktop = QApplication::font();
    QFont font(ofDesktop.families());
    font.setPointSizeF(interfacePointSize(ofDesktop));
    QApplication::setFont(font);
    // Plasma loads Qt's own texts in the user's language. Those in Arabic or Hebrew say that all runs from
    // the right, which our English pages don't.
    QApplication::setLayoutDirection(Qt::LeftToRight);
    // Runs on without a window: between two there may be none for a moment.
    QApplication::setQuitOnLastWindowClosed(false);
}

PAApp::~PAApp()
{
    _mainWindow.reset();
    endWork();
}

// Sets the program's style, and again each time that the desktop has replaced it by its own, as some do when
// their theme changes. Qt deletes a style that is replaced.
void PAApp::keepStyle()
{
    auto* const style = new ProgramStyle;
    QApplication::setStyle(style);
    const auto restore = [this] {
        keepStyle();
        QApplication::setFont(QApplication::font()); // Qt has given menus and others the desktop's fonts
        setInterfacePalette();
    };
    // Later, as a desktop sets its palette after its style.
    QObject::connect(style, &QObject::destroyed, &_timerContext, restore, Qt::QueuedConnection);
}

const PKFont* PAApp::font(float percent, bool bold, bool italic, bool monospaced) const
{
    return _fonts.font(percent, bold, italic, monospaced);
}

const PKFont* PAApp::headingFont(std::string_view style) const
{
    for (const HeadingStyle& heading : headingStyles) {
        if (heading.name == style)
            return font(heading.percent, heading.bold, false, false);
    }
    return standardFont();
}

void PAApp::loadColorScheme(int scheme)
{
    PACoreApp::loadColorScheme(scheme);
    setInterfacePalette();
    refreshAllViews();
}

// Gives its colours to what Qt paints by itself: menus, scroll bars, lists that drop down, message boxes.
void PAApp::setInterfacePalette()
{
    using namespace InterfaceColor;
    const auto color = [this](int index) { return qtColor(paletteColor(index)); };
    QPalette palette(color(dialog));
    for (const auto& [role, index] :
        { std::pair { QPalette::WindowText, text }, { QPalette::ButtonText, fieldText },
            { QPalette::Text, fieldText }, { QPalette::PlaceholderText, faintFieldText },
            { QPalette::Base, field }, { QPalette::AlternateBase, selectedField },
            { QPalette::ToolTipBase, field }, { QPalette::ToolTipText, fieldText }, { QPalette::Button, bar },
            { QPalette::Highlight, menuHighlight }, { QPalette::HighlightedText, selectedText } })
        palette.setColor(role, color(index));
    for (const QPalette::ColorRole role : { QPalette::WindowText, QPalette::ButtonText, QPalette::Text })
        palette.setColor(QPalette::Disabled, role, color(disabledText));
    palette.setColor(
        QPalette::Disabled, QPalette::Light, Qt::transparent); // a light shadow would blur disabled items
    QApplication::setPalette(palette);
}

void PAApp::refreshAllViews()
{
    for (PANativeRootWidget* const pane : PANativeRootWidget::all())
        pane->owner()->refresh();
    // Dialogs need not belong to a pane: the wizard has none.
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const drawn = dynamic_cast<PACustomWindow*>(window);
            drawn && window->windowType() == Qt::Dialog && drawn->owner())
            drawn->owner()->refresh();
}

PKRect PAApp::measureText(std::string_view text, const PKFont* font, PKSize) const
{
    if (text.empty() || !font)
        return {};
    const QFontMetricsF& metrics = platformFont(font).forText(text).typeface().metrics;
    const QRectF extent = metrics.boundingRect({}, Qt::AlignLeft, toQString(text));
    return { 0, 0, float(std::ceil(extent.width())), float(std::ceil(extent.height())) };
}

float PAApp::standardControlHeight() const
{
    constexpr float aroundText = 4;
    const QScreen* const screen = QGuiApplication::primaryScreen();
    return std::max(screen ? float(screen->logicalDotsPerInchY() / 24 * 5 + 3) : 23,
        standardFont()->lineHeight() + aroundText);
}

PKPoint PAApp::cursorPosition(const PKWidgetBase* widget) const
{
    if (!widget)
        return {};
    const QWidget* const window = windowOf(*widget);
    const QPoint position = window ? window->mapFromGlobal(QCursor::pos()) : QCursor::pos();
    return { float(position.x()), float(position.y()) };
}
