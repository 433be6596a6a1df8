#pragma once

#include "platform/app/PACoreApp.h"
#include "platform/drawing/PAFont.h"
#include "platform/window/PAClickFilter.h"
#include "platform/window/PADragFilter.h"
#include "platform/window/PAExposureFilter.h"
#include "platform/window/PAFileDialogFilter.h"
#include "platform/window/PAFrontFilter.h"
#include "platform/window/PAHeldKeyFilter.h"

#include <deque>
#include <QObject>

class PAMainWindow;

// The application object of the program with windows. It wants a QApplication to exist.
class PAApp : public PACoreApp {
public:
    PAApp();
    ~PAApp() override;
    static PAApp* current() { return dynamic_cast<PAApp*>(PKApp::current()); }

    void loadColorScheme(int scheme) override;
    const PKFont* headingFont(std::string_view style) const override;
    const PKFont* font(float percent, bool bold, bool italic, bool monospaced) const override;
    PKRect measureText(std::string_view text, const PKFont*, PKSize maximum) const override;
    float standardControlHeight() const override;

    void refreshAllViews() override;
    PKPoint cursorPosition(const PKWidgetBase*) const override;

    // mainWindow.cpp
    PKRootWidget* rootWidget() const override; // null on other threads
    void newMainWindow() override;
    void raiseWindow(); // the main window and its dialog, or the wizard
    void wakeMainWindow() override;
    bool isDialogOpen() const override;
    void checkForUpdatesWithUI() override;
    // Opens paths and links to charts, as soon as the window is free.
    void openArguments(std::vector<std::string>);
    // Makes the calls in order, once there is a main window, no dialog or menu is open and nobody types. What
    // they show comes by itself, so a PATypingFilter keeps the keys from it.
    void whenWindowIsFree(std::function<void()>);
    void callWhenNobodyTypes(std::function<void()>) override;
    void forwardToRootWidget(
        std::string_view sender, std::string_view action, std::string_view argument) override;
    void broadcastNotification(int flags, const PKObject*) override;
    void postNotification(int flags, std::unique_ptr<PKObject>) override;
    void quitApplication() override;
    void closeWindows(); // after the event loop, while the documents are still open

    // dialogs.cpp
    // Whether anybody would click a box away. Otherwise its text goes to the terminal and the log.
    void setAttended(bool isAttended) { _isAttended = isAttended; }
    bool isAttended() const override { return _isAttended; }
    void showError(std::string_view text) override;
    int alert(std::string_view title, std::string_view text, std::string_view buttons) override;
    std::string fileDialog(
        bool save, std::string_view title, std::string_view filter, std::string_view path) override;
    std::string folderDialog(std::string_view title, std::string_view path) override;
    void openUrl(std::string_view) override;
    void runDeviceAgent() override;
    void copyTextToClipboard(std::string_view) override;
    PKWidgetBase* findDialog(std::string_view name) const override;
    void showNativeColors() override;

private:
    struct WaitingCall {
        std::function<void()> call;
        bool needsWindow; // any other is made at the exit, too
    };

    void keepStyle();
    void setInterfacePalette();
    void addWaitingCall(WaitingCall);
    void runWaitingCall();
    void announceChange(const std::string& path);

    mutable PAFontFactory _fonts;
    PADragFilter _drags;
    PAExposureFilter _exposures;
    PAFrontFilter _windowsInFront;
    PAFileDialogFilter _fileDialogs;
    PAHeldKeyFilter _heldKeys;
    PAClickFilter _clicks;
    std::unique_ptr<PAMainWindow> _mainWindow;
    bool _isWindowReady = false;
    bool _isAttended = true;
    std::deque<WaitingCall> _waitingCalls;
    std::map<std::string, bool> _changedAgain; // by path, of the documents that were announced a moment ago
    QObject _timerContext;
};

// Registers the classes that the engine makes by name and that need a screen. PAApp calls this; a test that
// records what widgets ask of their windows registers its own instead.
void registerWindowClasses();
