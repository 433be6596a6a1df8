/*
 * Describes the menu bar as a tree of MenuCommand values and then builds the Qt menus, actions and
 * shortcuts from it. The tree is temporary, so each action keeps its own copy of what it runs,
 * together with a reference to the one pane that the commands work on. That pane must therefore
 * outlive the actions and shortcuts. Editing commands take another way: they send a key press to
 * the focused control. Whether a command is enabled is worked out when the menus are built and
 * again when its menu opens.
 */
#include "platform/window/mainMenus.h"

#include "athlete/library/PKSettingsDocument.h"
#include "core/app/documentationPath.h"
#include "mainwindow/root/PKRootWidget.h"
#include "platform/app/PAApp.h"
#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"
#include "platform/window/showInFileManager.h"
#include "widgets/dialogs/PKDialogHooks.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QShortcut>
#include <QStandardPaths>

namespace {

// Without a title: a separator
struct MenuCommand {
    // A null title decides before anything else, then a submenu that is not empty. What remains is
    // an ordinary command and needs a run, since calling an empty std::function throws.
    const char* title = nullptr;
    const char* key = "";
    std::function<void(PKRootWidget&)> run = {};
    bool (*isEnabled)() = nullptr; // asked each time the menu opens
    std::vector<MenuCommand> submenu = {};
};

QStringList openFilters()
{
    const std::pair<const char*, QStringList> kinds[] = {
        { "All Workout Files", { "zeq4", "zeq", "fit", "pwx", "srm", "tcx" } },
        { "ZEQ4 Workout Files", { "zeq4" } },
        { "ZEQ+ Workout Files", { "zeq" } },
        { "FIT Data File", { "fit" } },
        { "PWX Data File", { "pwx" } },
        { "TCX Data File", { "tcx" } },
    };
    QStringList filters;
    for (const auto& [name, extensions] : kinds) {
        QStringList patterns;
        // For "fit" this adds "*.fit" and "*.FIT", which gives the filter "FIT Data File (*.fit
        // *.FIT)". File names may be case sensitive, so both spellings are needed.
        for (const QString& extension : extensions)
            patterns << "*." + extension << "*." + extension.toUpper(); // devices write capitals
        filters << QString("%1 (%2)").arg(name, patterns.join(' '));
    }
    return filters << "All Files (*)";
}

// Where she was last, at first her downloads. Qt would take the name of a missing folder for that of a file.
QString folderToOpenFrom()
{
    for (const QString& folder : { toQString(PKApp::current()->settingsDocument()->lastOpenFolder()),
             QStandardPaths::writableLocation(QStandardPaths::DownloadLocation) }) {
        if (QFileInfo(folder).isDir())
            return folder;
    }
    // Reached when neither folder exists, so the dialog still starts in a folder.
    return QDir::homePath();
}

void askForFiles(PKRootWidget& root)
{
    std::vector<std::string> paths;
    for (const QString& path : QFileDialog::getOpenFileNames(
             QApplication::activeWindow(), "Open", folderToOpenFrom(), openFilters().join(";;")))
        paths.push_back(path.toStdString());
    // A cancelled dialog gives no paths. Returning here keeps the remembered folder and makes
    // front() below valid.
    if (paths.empty())
        return;
    PKApp& app = *PKApp::current();
    // Remembered before the files are opened, so it does not depend on how the opening goes. The
    // first path decides.
    app.settingsDocument()->setLastOpenFolder(app.parentFolder(paths.front()));
    root.openDroppedFiles(paths);
}

void saveShownDocument(PKRootWidget& root)
{
    // Comes before the save, so that input which widgets still hold back can reach the document
    // first. The document is asked for only afterwards.
    root.commitPending();
    std::string error;
    if (PKDocumentBase* const document = root.document())
        document->saveDocument(error); // a save that fails tells the user itself
}

// Presses the key in the focused control: every control knows these keys, and what it must not let them do.
template <Qt::Key key> void pressWithControl(PKRootWidget&)
{
    // sendEvent() delivers at once and does not take ownership, so the event can live on the
    // stack. Without a focused control nothing happens.
    QKeyEvent press(QEvent::KeyPress, key, Qt::ControlModifier);
    if (QWidget* const control = QApplication::focusWidget())
        QCoreApplication::sendEvent(control, &press);
}

// Whether the focused control shows a text that can be changed, which may be a field of a web page. The pane
// is asked for the control, as the menu bar itself has the focus while somebody goes through the menus with
// the keys.
bool canEditText()
{
    const PKRootWidget* const root = PKApp::current()->rootWidget();
    QWidget* const control = root ? windowOf(*root)->focusWidget() : nullptr;
    // Where there is no control, or it does not answer, the values stay invalid. An invalid value
    // reads as false, so the result is then false.
    QInputMethodQueryEvent text(Qt::ImEnabled | Qt::ImReadOnly | Qt::ImCursorPosition);
    if (control)
        QCoreApplication::sendEvent(control, &text);
    // A list counts as enabled, too, but has no cursor. A web page always has one, but is enabled only in its
    // fields.
    return text.value(Qt::ImEnabled).toBool() && text.value(Qt::ImCursorPosition).isValid()
        && !text.value(Qt::ImReadOnly).toBool();
}

std::string userGuidePath()
{
    return documentationPath("ZEQ4 User Guide.html");
}

void openUserGuide(PKRootWidget&)
{
    // Prefers the web page and falls back to the installed guide. The menu item's own test follows
    // the same choice: it is enabled when there is a help site or the local file exists.
    const std::string site = PKApp::current()->addresses().helpSite;
    PKApp::current()->openUrl(site.empty() ? "file://" + userGuidePath()
                                           : site + "/hc/en-us/articles/204974514-ZEQ4-Userguide-Manual");
}

std::vector<MenuCommand> helpMenu()
{
    // The run functions may capture this pointer. The isEnabled tests are plain function pointers,
    // which cannot capture, so they ask for the application anew.
    PKApp* const app = PKApp::current();
    return {
        { "ZEQ4 &Help", "",
            [app](auto&) { app->openUrl(app->addresses().helpSite + "/hc/en-us/categories/200328634-ZEQ4"); },
            [] { return !PKApp::current()->addresses().helpSite.empty(); } },
        { "ZEQ4 &Education Center", "",
            [app](auto&) { app->openUrl(app->addresses().serviceSite + "/products/zeq4/zeq4-education-center"); },
            [] { return !PKApp::current()->addresses().serviceSite.empty(); } },
        { "User's &Guide", "F1", openUserGuide,
            [] { return !PKApp::current()->addresses().helpSite.empty() || PKApp::current()->fileExists(userGuidePath()); } },
        { "E&xpressions Guide", "",
            [app](auto&) { app->openUrl("file://" + documentationPath("ZEQ4 Expression Reference.html")); } },
        {},
        { "Check for &Updates", "", [app](auto&) { app->checkForUpdatesWithUI(); },
            [] { return !PKApp::current()->addresses().updateFeed.empty(); } },
        {},
        { .title = "&Locations",
            .submenu = {
                { "&Log File", "", [app](auto&) { showInFileManager(app->joinPath(app->dataFolder(), "zeq4.log")); } },
                { "&Data Store", "", [app](auto&) { showInFileManager(app->settingsDocument()->dataLocation()); } },
            } },
        {},
        { "&About ZEQ4...", "", [](PKRootWidget& root) { dialogHooks().runAboutDialog(&root); },
            [] { return bool(dialogHooks().runAboutDialog); } },
    };
}

std::vector<MenuCommand> menuBarCommands()
{
    const std::vector<MenuCommand> file = {
        { "&Open...", "Ctrl+O", askForFiles },
        {},
        { "E&xit", "Ctrl+Q", [](auto&) { PKApp::current()->quitApplication(); } },
    };
    // The text after the tab is merely shown in the shortcut column. The key itself stays empty: a
    // real shortcut would take the key press away from the control that should handle it. Copy has
    // no test, since text that is read-only can be copied too.
    const std::vector<MenuCommand> edit = {
        { "&Undo\tCtrl+Z", "", pressWithControl<Qt::Key_Z>, canEditText },
        {},
        { "Cu&t\tCtrl+X", "", pressWithControl<Qt::Key_X>, canEditText },
        { "&Copy\tCtrl+C", "", pressWithControl<Qt::Key_C> },
        { "&Paste\tCtrl+V", "", pressWithControl<Qt::Key_V>, canEditText },
    };
    const std::vector<MenuCommand> tools = {
        { "&Sync with CobaltMeadows", "",
            [](PKRootWidget& root) { root.sendAction("burgermenu", "clicked", "synccobaltmeadows"); },
            [] { return PKApp::current()->addresses().hasService(); } },
        {},
        { "&Preferences...", "",
            [](PKRootWidget& root) { root.sendAction("burgermenu", "clicked", "settings"); },
            [] { return bool(dialogHooks().runPreferencesDialog); } },
    };
    // The pane commands given as method pointers need no lambda: std::function calls such a method
    // on the pane it is passed.
    const std::vector<MenuCommand> window = {
        { "Toggle &Left Hand Explorer", "Ctrl+J", [](PKRootWidget& root) { root.onSplitLeft(); } },
        { "Toggle &Right Hand Explorer", "Ctrl+L", [](PKRootWidget& root) { root.onSplitRight(); } },
        {},
        { "Full Screen &Top Pane", "Ctrl+I", &PKRootWidget::showOnlyTopPane },
        { "Full Screen &Bottom Pane", "Ctrl+K", &PKRootWidget::showOnlyBottomPane },
        { "Restore &All Panes", "Ctrl+U", &PKRootWidget::restoreAllPanes },
    };
    return { { .title = "&File", .submenu = file }, { .title = "&Edit", .submenu = edit },
        { .title = "&Tools", .submenu = tools }, { .title = "&Window", .submenu = window },
        { .title = "&Help", .submenu = helpMenu() } };
}

// Calls itself for a submenu, so the tree can be of any depth. The tests of the entries in a
// submenu run when that submenu opens, not its parent.
void addCommands(QMenu& menu, const std::vector<MenuCommand>& commands, PKRootWidget& root)
{
    for (const MenuCommand& command : commands) {
        if (!command.title) {
            menu.addSeparator();
        } else if (!command.submenu.empty()) {
            addCommands(*menu.addMenu(command.title), command.submenu, root);
        } else {
            QAction* const action = menu.addAction(command.title);
            // An empty key makes an empty sequence, which leaves the action without a shortcut.
            action->setShortcut(QKeySequence(command.key));
            if (command.isEnabled) {
                const auto update
                    = [action, isEnabled = command.isEnabled] { action->setEnabled(isEnabled()); };
                // Needed now as well, since a shortcut can be pressed before the menu was ever
                // opened, and a disabled action ignores its shortcut.
                update();
                // The action is the context of the connection, so the update is no longer called
                // once the action is gone.
                QObject::connect(&menu, &QMenu::aboutToShow, action, update);
            }
            // Copies run, because the list of commands is gone after the menus are built.
            QObject::connect(action, &QAction::triggered, [&root, run = command.run] { run(root); });
        }
    }
}

} // namespace

void addMainMenus(QMainWindow& window, PKRootWidget& root)
{
    // At the top level only the title and the submenu are used.
    for (const MenuCommand& menu : menuBarCommands())
        addCommands(*window.menuBar()->addMenu(menu.title), menu.submenu, root);
    // Keys of no menu item: "Undo" stays disabled once its menu was opened over a list, and so would
    // Alt+Backspace.
    const std::pair<const char*, void (*)(PKRootWidget&)> keys[]
        = { { "Ctrl+S", saveShownDocument }, { "Alt+Backspace", pressWithControl<Qt::Key_Z> } };
    // The window is the parent of the shortcuts and deletes them.
    for (const auto& [key, run] : keys)
        QObject::connect(new QShortcut(QKeySequence(key), &window), &QShortcut::activated,
            [&root, run = run] { run(root); });
}
