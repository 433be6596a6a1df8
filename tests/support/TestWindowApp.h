#pragma once

#include "platform/app/PAApp.h"
#include "support/TestApp.h"
#include "widgets/PKCustomWidget.h"

#include <QApplication>

// The application object with windows, on a screen that nobody sees: one pixel is one pixel, at 96 to the
// inch, and texts have the same typeface on every machine. Rooms whose widgets stand on real windows start
// with it:
//
//     int main(int argc, char** argv) { return runWindowTests(argc, argv); }
class TestWindowApp {
public:
    TestWindowApp(int& argc, char** argv);

private:
    struct Typeface {
        Typeface();
    };
    TestApp::Home _home;
    QApplication _qtApp;
    Typeface _typeface;
    PAApp _app;
};

int runWindowTests(int argc, char** argv);

// Qt's invisible screen says at every step what it can't do.
bool isOfInvisibleScreen(const QString& message);

// A window on that screen, for the widgets under test. It keeps every action that reaches it: "ok clicked",
// "name changed Ann".
class ShownWindow : public PKCustomWidget {
public:
    explicit ShownWindow(PKSize = { 400, 300 });
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void refresh() override;

    std::vector<std::string> actions;
};

// Lays out the dialog pages that are made in the window, in English and in German: the frames are the same
// ones, and no label or button title is larger than its own. Once a test, with all pages of a room:
//
//     checkPageLayouts([](ShownWindow& window) { window.make<PKAboutDialog>("about"); });
void checkPageLayouts(const std::function<void(ShownWindow&)>& makePages);

// A notch is 120 to the toolkit, and negative towards the end of a page.
void turnWheel(QWidget&, int delta, int sideways = 0);

// What is painted at that point of the widget, as "#rrggbb".
std::string colorAt(const PKWidgetBase&, PKPoint);

// Writes how something looks in the dark and in the light appearance to gallery/NAME.png in the build folder,
// and fails where that is nothing.
void writeGalleryPicture(const std::string& name, const std::function<QPixmap()>& show);
void writeGalleryPicture(
    const std::string& name, PKSize, const std::function<void(ShownWindow&)>& placeWidgets);
