#include "Monkey.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "mainwindow/root/PKRootWidget.h"
#include "platform/app/PAApp.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "support/makeFitRide.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDesktopServices>
#include <QFileDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTest>
#include <QTextEdit>
#include <QUrl>

#include <fstream>

namespace {

constexpr const char* schemes[] = { "file", "http", "https", "mailto" };

void tell(const char* deed, const QString& what)
{
    std::printf("%s %s\n", deed, qPrintable(what));
    std::fflush(stdout);
}

QString nameOf(const QWidget& widget)
{
    QString name = widget.metaObject()->className();
    if (auto* button = qobject_cast<const QAbstractButton*>(&widget))
        name += ' ' + button->text();
    for (const QWidget* outer = &widget; outer; outer = outer->parentWidget())
        if (auto* drawn = dynamic_cast<const PACustomWindow*>(outer); drawn && drawn->owner())
            return name + " in " + QString::fromStdString(drawn->owner()->name());
    return name;
}

bool takesText(const QWidget* widget)
{
    return qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QTextEdit*>(widget)
        || qobject_cast<const QPlainTextEdit*>(widget);
}

QWidget* frontWindow()
{
    if (QWidget* const popup = QApplication::activePopupWidget())
        return popup;
    if (QWidget* const modal = QApplication::activeModalWidget())
        return modal;
    QWidget* front = nullptr;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() != Qt::ToolTip
            && (!front || qobject_cast<QMainWindow*>(front)))
            front = window;
    return front;
}

// Through the window system's queue, as real input comes: focus, grabs and popups then behave as they do for
// a person.
void click(
    QWidget& widget, QPoint point, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
{
    QTest::mouseClick(widget.window()->windowHandle(), button, keys, widget.mapTo(widget.window(), point));
}

void press(QWidget& widget, Qt::Key key, Qt::KeyboardModifiers keys = {})
{
    QTest::keyClick(widget.window()->windowHandle(), key, keys);
}

} // namespace

Monkey::Monkey(unsigned seed)
    : _random(seed)
{
    for (const char* scheme : schemes)
        QDesktopServices::setUrlHandler(scheme, this, "ignoreUrl");
}

Monkey::~Monkey()
{
    for (const char* scheme : schemes)
        QDesktopServices::unsetUrlHandler(scheme);
}

QPoint Monkey::pointIn(const QWidget& widget)
{
    const QRect shown = widget.visibleRegion().boundingRect();
    // Rows and tabs fill their widgets from the top left.
    const int share = happensOnceIn(2) ? 3 : 1;
    return shown.topLeft() + QPoint(below(shown.width() / share), below(shown.height() / share));
}

// Half of the time a large widget is as likely as its area, else no likelier than a button.
QWidget* Monkey::anyWidgetIn(QWidget& window)
{
    if (QWidget* const hit = happensOnceIn(2) ? window.childAt(pointIn(window)) : nullptr)
        return hit;
    auto widgets = window.findChildren<QWidget*>();
    widgets.removeIf([&](const QWidget* widget) {
        return widget->window() != &window || !widget->isEnabled() || widget->visibleRegion().isEmpty()
            || window.childAt(widget->mapTo(&window, widget->visibleRegion().boundingRect().center()))
            != widget;
    });
    return widgets.isEmpty() ? &window : oneOf(widgets);
}

QString Monkey::anyText()
{
    const QString texts[] = { "", "0", "-1", "1e9", "1:30:00", "today-30", "power", "meanmax(power)", "tss",
        "avg(heartrate", "a/b\\..", "<b>&%s", QString::number(below(400)), QString::number(below(400)),
        QString("Word %1").arg(below(100000)), QString("Word %1").arg(below(100000)) };
    return oneOf(texts);
}

void Monkey::step()
{
    QWidget* const window = frontWindow();
    if (!window)
        return;
    if (auto* files = qobject_cast<QFileDialog*>(window))
        return files->reject();
    if (auto* box = qobject_cast<QMessageBox*>(window)) {
        const QString text = box->text() + ' ' + box->informativeText();
        const bool isSpared = text.contains("including all workouts") && !text.contains("Athlete");
        QAbstractButton* const button = isSpared ? box->escapeButton() : oneOf(box->buttons());
        tell("answer", button->text() + " to " + text.simplified());
        return button->click();
    }
    if (auto* menu = qobject_cast<QMenu*>(window))
        return useMenu(*menu);
    useWindow(*window);
}

void Monkey::useMenu(QMenu& menu)
{
    QAction* const action = menu.isEmpty() ? nullptr : oneOf(menu.actions());
    if (!action || action->text() == "E&xit" || happensOnceIn(10))
        return void(menu.close());
    tell("choose", action->text());
    menu.setActiveAction(action);
    press(menu, Qt::Key_Return);
}

void Monkey::useWindow(QWidget& window)
{
    const bool isMain = qobject_cast<QMainWindow*>(&window);
    if (!window.isActiveWindow() && window.windowType() != Qt::Popup)
        window.activateWindow();
    if (!isMain && happensOnceIn(window.windowType() == Qt::Popup ? 3 : 20)) {
        tell("leave", window.windowTitle());
        return press(window, happensOnceIn(2) ? Qt::Key_Return : Qt::Key_Escape);
    }
    if (isMain && happensOnceIn(100))
        return dropRide();
    if (isMain && happensOnceIn(40))
        return goAnywhere();
    if (isMain && happensOnceIn(30)) // hidden panes would soon leave it nothing to do
        return press(window, Qt::Key_U, Qt::ControlModifier);
    useWidget(*anyWidgetIn(window));
}

void Monkey::useWidget(QWidget& widget)
{
    if (takesText(&widget) || takesText(widget.parentWidget()))
        return typeInto(widget);
    const QPoint point = pointIn(widget);
    const QString where = QString("%1 at %2, %3").arg(nameOf(widget)).arg(point.x()).arg(point.y());
    QWindow* const window = widget.window()->windowHandle();
    const QPoint inWindow = widget.mapTo(widget.window(), point);
    constexpr Qt::Key keys[]
        = { Qt::Key_Down, Qt::Key_Up, Qt::Key_Tab, Qt::Key_Delete, Qt::Key_PageDown, Qt::Key_Right };
    switch (below(12)) {
    case 0:
        tell("double-click", where);
        return QTest::mouseDClick(window, Qt::LeftButton, {}, inWindow);
    case 1:
        tell("right-click", where);
        return click(widget, point, Qt::RightButton);
    case 2:
        tell("drag", where);
        return drag(widget);
    case 3:
        tell("hover", where);
        return QTest::mouseMove(window, inWindow);
    case 4:
        tell("key", where);
        return press(widget, oneOf(keys));
    default:
        tell("click", where);
        return click(widget, point, Qt::LeftButton, happensOnceIn(10) ? Qt::ControlModifier : Qt::NoModifier);
    }
}

void Monkey::typeInto(QWidget& widget)
{
    // A text in a filter hides all that there is to use.
    const QString text = nameOf(widget).contains("explorer") && !happensOnceIn(5) ? "" : anyText();
    tell("type", '"' + text + "\" into " + nameOf(widget));
    const QPointer<QWindow> window = widget.window()->windowHandle();
    click(widget, pointIn(widget));
    if (!window || !takesText(QApplication::focusWidget()))
        return;
    QTest::keyClick(window, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(window, Qt::Key_Backspace);
    for (const char character : text.toLatin1())
        if (window)
            QTest::keyClick(window, character);
    if (window)
        QTest::keyClick(window, happensOnceIn(2) ? Qt::Key_Return : Qt::Key_Tab);
}

void Monkey::drag(QWidget& widget)
{
    const QPointer<QWindow> window = widget.window()->windowHandle();
    const QPoint from = widget.mapTo(widget.window(), pointIn(widget));
    const QPoint to(std::clamp(from.x() + below(300) - 100, 1, window->width() - 1),
        std::clamp(from.y() + below(100) - 50, 1, window->height() - 1));
    QTest::mousePress(window, Qt::LeftButton, {}, from);
    for (const QPoint point : { (from + to) / 2, to })
        if (window)
            QTest::mouseMove(window, point);
    if (window)
        QTest::mouseRelease(window, Qt::LeftButton, {}, to);
}

// By clicks alone it would seldom get far from where it began.
void Monkey::goAnywhere()
{
    auto& app = *PAApp::current();
    const auto athletes = app.homeDocument()->athletes();
    if (athletes.empty())
        return;
    const OpenedDocument<PKAthleteDocument> athlete(oneOf(athletes)->path());
    std::vector<std::string> paths;
    for (const auto& workout : athlete ? athlete->workouts() : PKWorkouts())
        paths.push_back(app.joinPath(athlete->folderPath(), workout->path));
    if (paths.empty())
        return;
    const std::string path = oneOf(paths);
    tell("go to", QString::fromStdString(path));
    app.rootWidget()->exploreToWorkout(path);
}

void Monkey::dropRide()
{
    auto& app = *PAApp::current();
    const std::string path = app.joinPath(app.dataFolder(), formatString("ride %d.fit", below(1'000'000)));
    tell("open", QString::fromStdString(path));
    std::ofstream(path) << makeFitRide(
        app.now() - below(90 * 24) / 24.0, 600 + below(7200), 120 + below(150));
    app.openArguments({ path });
}
