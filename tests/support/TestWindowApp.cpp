/*
 * Runs widget tests on an application with a fixed typeface and color scheme, and offers ways to
 * look at the result: recorded actions, single pixels, page layouts and gallery pictures.
 * ShownWindow is the base for these; layout checks and pictures make their own and have the caller
 * fill it. The helpers rely on the current application object, so they need the one that
 * runWindowTests sets up.
 */
#include "support/TestWindowApp.h"

#include "core/text/formatString.h"
#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKStaticWidget.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QPainter>
#include <QTest>
#include <QWheelEvent>

// This member stands between the Qt application and PAApp, so the font is set once Qt exists and
// before PAApp is constructed.
TestWindowApp::Typeface::Typeface()
{
    QApplication::setFont(QFont("DejaVu Sans"));
}

TestWindowApp::TestWindowApp(int& argc, char** argv)
    : _qtApp(argc, argv)
{
    _app.loadColorScheme(0);
}

int runWindowTests(int argc, char** argv)
{
    // Google Test takes its own options out of argc and argv, so Qt gets what remains.
    testing::InitGoogleTest(&argc, argv);
    TestWindowApp app(argc, argv);
    const int result = RUN_ALL_TESTS();
    // Closed windows go with the next turn of a loop that no longer comes, and only then do their requests
    // end: a thread of the network that still runs when the process lets go of its libraries can crash it.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return result;
}

bool isOfInvisibleScreen(const QString& message)
{
    return message.startsWith("This plugin does not support");
}

ShownWindow::ShownWindow(PKSize size)
    : PKCustomWidget("PANativeModelessDialogWidget", nullptr)
{
    setName("window");
    // The content has to be there before refresh() below, which sets its fill color.
    setRootContent(std::make_unique<PKContent>());
    setFrame({ {}, size });
    setVisible(true);
    refresh();
    nativeWidget()->activate();
}

bool ShownWindow::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    std::string text = std::string(sender) + ' ' + std::string(action);
    if (!argument.empty())
        text += ' ' + std::string(argument);
    // Noted before the base class handles it, so actions that this one leads to come later in the
    // list.
    actions.push_back(text);
    return PKCustomWidget::sendAction(sender, action, argument);
}

void ShownWindow::refresh()
{
    rootContent()->setFillColor(PKApp::current()->paletteColor(InterfaceColor::dialog));
    PKCustomWidget::refresh();
}

namespace {
std::string layoutOf(PKDialogPageBase& page)
{
    page.create();
    std::string frames;
    for (const PKWidgetBase* child : page.children()) {
        const PKRect frame = child->frame();
        const QRect pixels = pixelRect(frame);
        // One line for each child: "ok" at 10, 20 with 80 by 24 pixels on page "about" gives
        // "about/ok: 10 20 80 24". Names are included, so a renamed or reordered child also makes
        // the comparison fail.
        frames += formatString("%s/%s: %d %d %d %d\n", page.name(), child->name(), pixels.x(), pixels.y(),
            pixels.width(), pixels.height());
        // Stays zero for other kinds of widgets and for a button without a native widget, so these
        // pass the size check.
        PKSize needed;
        if (const auto* label = dynamic_cast<const PKStaticWidget*>(child))
            needed = label->rootContent()->titleSize(frame.size()).size();
        else if (const auto* button = dynamic_cast<const PKButtonWidget*>(child);
                 button && button->nativeWidget())
            needed = PKApp::current()->measureText(button->text(), button->nativeWidget()->font(), {}).size();
        EXPECT_TRUE(needed.width <= frame.width && needed.height <= frame.height)
            << page.name() << ": \"" << child->text() << "\" needs " << needed.width << " x " << needed.height
            << " of " << frame.width << " x " << frame.height;
    }
    return frames;
}
} // namespace

void checkPageLayouts(const std::function<void(ShownWindow&)>& makePages)
{
    ShownWindow window;
    makePages(window);
    std::string frames;
    for (PKWidgetBase* child : window.children())
        frames += layoutOf(dynamic_cast<PKDialogPageBase&>(*child));

    constexpr const char* englishFrames = "ZEQ_TEST_FRAMES";
    // The variable tells the two turns apart and carries the English frames to the German one.
    // When it is set, the frames are compared and the function returns, so no further turn is
    // started.
    if (qEnvironmentVariableIsSet(englishFrames)) {
        EXPECT_EQ(frames, qgetenv(englishFrames).toStdString());
        return;
    }
    qputenv(englishFrames, QByteArray::fromStdString(frames));
    inPlace("de_DE.UTF-8");
    // Removed so that a later call in this process starts with the English turn again.
    qunsetenv(englishFrames);
}

void turnWheel(QWidget& window, int delta, int sideways)
{
    const QPointF place(10, 10);
    QWheelEvent event(place, window.mapToGlobal(place), {}, { sideways, delta }, Qt::NoButton, Qt::NoModifier,
        Qt::NoScrollPhase, false);
    QSpontaneKeyEvent::setSpontaneous(&event); // others are not passed on to parents
    // notify delivers at once, so a test can check the effect right after this call.
    qApp->notify(&window, &event);
}

std::string colorAt(const PKWidgetBase& widget, PKPoint point)
{
    QWidget* const window = windowOf(widget);
    // The point is cut to whole pixels, 3.7 to 3, and mapped to the top-level window. That is
    // painted as a whole, so backgrounds of parents count as well.
    const QPoint place = window->mapTo(window->window(), QPoint(int(point.x), int(point.y)));
    return window->window()->grab().toImage().pixelColor(place).name().toStdString();
}

// Compares with the top left pixel. A picture without pixels also counts as one color and so fails
// the gallery check.
static bool hasOneColor(const QImage& picture)
{
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) != picture.pixel(0, 0))
                return false;
    return true;
}

void writeGalleryPicture(const std::string& name, const std::function<QPixmap()>& show)
{
    PKApp& app = *PKApp::current();
    // Light comes first so that scheme 0, the one TestWindowApp starts with, is loaded again when
    // the tests go on.
    app.loadColorScheme(1);
    const QPixmap light = show();
    app.loadColorScheme(0);
    const QPixmap dark = show();
    for (const QPixmap& picture : { dark, light })
        EXPECT_FALSE(hasOneColor(picture.toImage())) << name << " shows nothing";
    // Dark stands left and light right: 300 and 300 pixels make 600. Where one is lower than the
    // other, the rest stays white.
    QImage both(dark.width() + light.width(), std::max(dark.height(), light.height()), QImage::Format_RGB32);
    both.fill(Qt::white);
    QPainter painter(&both);
    painter.drawPixmap(0, 0, dark);
    painter.drawPixmap(dark.width(), 0, light);
    // Saving an image does not create folders, so the path is made first.
    QDir().mkpath(ZEQ_GALLERY);
    EXPECT_TRUE(both.save(QDir(ZEQ_GALLERY).filePath(toQString(name) + ".png")));
}

void writeGalleryPicture(
    const std::string& name, PKSize size, const std::function<void(ShownWindow&)>& placeWidgets)
{
    // The window is made anew for each scheme, so placeWidgets runs twice and its widgets are
    // created under the colors they are shown in. The picture is taken before the window goes at
    // the end of the function.
    writeGalleryPicture(name, [&] {
        ShownWindow window(size);
        placeWidgets(window);
        window.relayout();
        window.refresh();
        QCoreApplication::processEvents();
        return windowOf(window)->grab();
    });
}
