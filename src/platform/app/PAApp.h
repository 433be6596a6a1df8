#pragma once

#include "platform/app/PACoreApp.h"
#include "platform/drawing/PAFont.h"

// The application object of the program with windows. It wants a QApplication to exist.
class PAApp : public PACoreApp {
public:
    PAApp();
    ~PAApp() override { endWork(); }
    static PAApp* current() { return dynamic_cast<PAApp*>(PKApp::current()); }

    void loadColorScheme(int scheme) override;
    const PKFont* headingFont(std::string_view style) const override;
    const PKFont* font(float percent, bool bold, bool italic, bool monospaced) const override;
    PKRect measureText(std::string_view text, const PKFont*, PKSize maximum) const override;
    float standardControlHeight() const override;

    void refreshAllViews() override;
    PKPoint cursorPosition(const PKWidgetBase*) const override;

    // dialogs.cpp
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
    mutable PAFontFactory _fonts;
};

// Everything that the engine makes by name and that needs a screen. PAApp calls it; a test that records what
// widgets ask of their windows registers its own classes instead.
void registerWindowClasses();
