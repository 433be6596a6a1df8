#pragma once

#include "platform/app/PACoreApp.h"

#include <QCoreApplication>
#include <QTemporaryDir>

// The real application object in a home of its own, which goes when the test program ends. Whatever the
// machine is set to, a test runs in plain English at Greenwich, unless it asks for another place with
// inPlace.
class TestApp {
public:
    TestApp(int& argc, char** argv);

    // Its data, documents and desktop all lie below this folder.
    static std::string home();
    // The core only asks whether there is a main window. Any address will do.
    static void setRootWidget(PKRootWidget* widget) { App::window = widget; }
    static const std::string& copiedText() { return App::clipboard; }
    // What windows would have heard since the last call: the notice and its text.
    using Notices = std::vector<std::pair<int, std::string>>;
    static Notices takeNotices();

    // For a test that plays another computer, with open documents of its own
    static inline std::function<bool(const PKDocumentBase&)> isOpenElsewhere;

    // The place where a test runs, set up before anything else is.
    struct Home {
        Home();
        QTemporaryDir folder;
    };

private:
    struct App : PACoreApp {
        ~App() override { endWork(); }
        PKRootWidget* rootWidget() const override { return window; }
        const PKFont* font(float percent, bool bold, bool italic, bool monospaced) const override;
        const PKFont* headingFont(std::string_view) const override { return font(100, false, false, false); }
        void copyTextToClipboard(std::string_view text) override { clipboard = text; }
        void broadcastNotification(int flags, const PKObject*) override;
        bool isDocumentOpen(const PKDocumentBase& document) const override
        {
            return PACoreApp::isDocumentOpen(document) || (isOpenElsewhere && isOpenElsewhere(document));
        }
        static inline PKRootWidget* window = nullptr;
        static inline std::string clipboard;
        static inline Notices notices;
    };
    Home _home;
    QCoreApplication _qtApp;
    App _app;
};

// An empty folder for the files of one test, gone with it.
class TestFolder {
public:
    ~TestFolder();
    std::string path() const { return _folder.path().toStdString(); }
    std::string operator/(std::string_view name) const { return path() + '/' + std::string(name); }

private:
    QTemporaryDir _folder;
};

// Runs the current test once more, in a process under that locale and time zone. True in that process; in the
// first one false, when the other has ended and its failures are reported:
//     if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
//         return;
bool inPlace(const char* locale, const char* timeZone = "UTC");
