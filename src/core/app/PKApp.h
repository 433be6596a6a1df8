#pragma once

#include "core/app/PKDevice.h"
#include "core/app/PKFileAttributes.h"
#include "core/documents/PKDocumentBase.h"
#include "core/graphics/PKColor.h"
#include "core/graphics/PKRect.h"
#include "core/network/PKAddresses.h"
#include "core/objects/PKActionTarget.h"
#include "core/objects/PKThread.h"
#include "core/text/formatString.h"
#include "core/time/PKDateTime.h"
#include "core/units/PKAllUnits.h"

#include <cstdio>
#include <functional>
#include <map>
#include <optional>
#include <vector>

class PKFont;
class PKFontFactory;
class PKHomeDocument;
class PKHomeDocumentBase;
class PKProgressHint;
class PKRootWidget;
class PKSettingsDocument;
class PKSettingsDocumentBase;
class PKWidgetBase;

inline constexpr std::string_view workoutExtension = "zeq4";
inline constexpr std::string_view chartExtension = "zeq4chart";
inline constexpr std::string_view athleteExtension = "zeq4athlete";
inline constexpr std::string_view homeExtension = "zeq4home";
inline constexpr std::string_view settingsExtension = "zeq4settings";
inline constexpr std::string_view cacheExtension = "zeq4cache";
inline constexpr std::string_view homeFileName = "ZEQ4.zeq4home";

struct PKProxySettings {
    struct Server {
        bool enabled = false;
        std::string host;
        int port = 0;
    };
    Server http;
    Server https;
};

enum class ListKinds : unsigned { Files = 1, Folders = 2, Both = 3 };

// The one application object. The engine reaches everything outside itself through it: files, documents, the
// user's language, threads, timers, notices and dialogs. The core implements what needs no platform; the rest
// is pure here and lives in src/platform, except what needs a window: that answers "nothing" until there is
// one.
class PKApp : public PKActionTarget {
public:
    PKApp();
    ~PKApp() override;
    // Null before an application is initialised, and after it has gone.
    static PKApp* current();
    virtual void initialize();

    // Start-up and shut-down (lifecycle.cpp)
    PKSettingsDocumentBase* openSettingsDocument();
    PKHomeDocumentBase* openHomeDocument();
    void setHomeDocument(PKHomeDocumentBase*, std::string_view handle);
    virtual void programReady();
    void startChartExchange();
    bool quitBackgroundThreads(); // true when none is left
    bool stopDocumentThreads(); // true when none is left
    void closeHomeDocument();
    void closeSettingsDocument();
    PKSettingsDocumentBase* settingsBase() const { return _settingsDocument; }
    PKHomeDocumentBase* homeBase() const { return _homeDocument; }
    // The same documents, defined in the athlete room, which knows their classes.
    PKSettingsDocument* settingsDocument() const;
    PKHomeDocument* homeDocument() const;

    // The queue of long jobs: one runs at a time (threadQueue.cpp)
    void queueThread(std::unique_ptr<PKThread>);
    void threadFinished(PKThread*); // starts the next job; bodies need not call it, their threads do
    bool hasQueuedThreads() const;
    // A scan, an import or a sync that runs lets go of what it has open, and begins anew.
    void restartRunningJob();
    // A short errand beside the queue, a download for instance. The exit asks it to quit and waits for it.
    void runInBackground(std::string_view name, std::function<void(PKThread&)> body);

    // The log (log.cpp)
    template <class... Values> void log(std::string_view format, const Values&... values)
    {
        logText(formatString(format, values...));
    }
    void logText(std::string_view message);
    void logUnlocked(std::string_view message); // when the log mutex must not be touched

    // Devices (devices.cpp)
    void volumeMounted(std::string_view mountPath);
    void volumeUnmounted(std::string_view mountPath);
    // The caller holds the devices mutex.
    const PKDevice* findDevice(
        std::string_view manufacturer, std::string_view model, std::string_view serialNumber);
    std::map<std::string, PKDevice> mountedDevices() const; // by mount path
    bool workoutDateTimeFromFile(std::string_view path, PKDateTime&) const;

    // Colours and fonts (colors.cpp)
    virtual void loadColorScheme(int scheme);
    PKColor paletteColor(int index) const; // out of range: black
    virtual bool nativeColor(int /*index*/, std::string& /*name*/, PKColor&) const { return false; }
    virtual const PKFont* headingFont(std::string_view /*style*/) const { return nullptr; }
    virtual const PKFont* font(float /*percent*/, bool /*bold*/, bool /*italic*/, bool /*monospaced*/) const
    {
        return nullptr;
    }
    const PKFont* standardFont() const { return font(100, false, false, false); }
    virtual void showNativeColors() { }

    // Documents, by path and handle (the store is in src/platform/documents)
    // On failure the handle holds the reason, if there is one.
    virtual PKDocumentBase* openDocument(std::string_view path, std::string& handle, const PKOpener& = {})
        = 0;
    virtual PKDocumentBase* newDocument(std::string_view extension)
        = 0; // blank, modified, without path and handle
    virtual bool isDocumentOpen(const PKDocumentBase&) const = 0;
    virtual PKDocumentBase* findOpenDocument(std::string_view path) const = 0;
    virtual std::vector<PKDocumentBase*> openDocuments() const = 0; // settings, home, athletes, workouts
    virtual bool hasPendingSaves() const = 0; // of documents of every kind
    // For the exit: waits for running saves, tries failed ones again, and keeps copies in the data folder of
    // what still fails. Afterwards every change is on the disk or reported lost.
    virtual void finishSaves() = 0;
    std::string athleteDocumentPath(std::string_view path) const;
    std::string homeFilePath(const PKSettingsDocumentBase&) const;
    void openChartLink(std::string_view link); // returns at once; the chart opens when it has come

    // Paths (paths.cpp)
    int comparePaths(std::string_view a, std::string_view b) const;
    bool isSameExistingPath(std::string_view a, std::string_view b) const;
    virtual std::string fullPath(std::string_view path) const = 0;
    virtual std::string joinPath(std::string_view folder, std::string_view name) const = 0;
    virtual std::string parentFolder(std::string_view path) const = 0;
    virtual std::string fileName(std::string_view path) const = 0;
    virtual std::vector<std::string> pathComponents(std::string_view path) const = 0;
    virtual std::string removeExtension(std::string_view path) const = 0;
    virtual std::string fileExtension(std::string_view path) const = 0; // without the dot
    virtual std::string relativePath(std::string_view path, std::string_view folder) const = 0;
    virtual bool isPathInFolder(std::string_view path, std::string_view folder) const = 0;
    virtual std::string toUniformPath(std::string_view path) const = 0;
    virtual std::string fromUniformPath(std::string_view text) const = 0;

    // Files
    virtual bool fileAttributes(std::string_view path, PKFileAttributes&) const = 0;
    bool fileExists(std::string_view path) const;
    // Whether there is surely nothing at the path. A file on a disk that does not answer, or behind a broken
    // link, is not missing.
    virtual bool isMissing(std::string_view path) const = 0;
    virtual std::vector<PKFileAttributes> listFolder(std::string_view folder, std::string_view extension,
        unsigned depth, ListKinds, const PKThread* = nullptr) const = 0;
    // False for an unreadable folder, which listFolder takes for an empty one.
    virtual bool canListFolder(std::string_view folder, std::string& error) const = 0;
    [[nodiscard]] virtual bool makeFolder(std::string_view path, std::string& error) const = 0;
    [[nodiscard]] virtual bool copyFile(
        std::string_view from, std::string_view to, std::string& error) const = 0;
    [[nodiscard]] virtual bool moveFile(
        std::string_view from, std::string_view to, std::string& error) const = 0;
    virtual bool deleteFile(std::string_view path, std::string& error) const = 0;
    [[nodiscard]] bool trashFile(std::string_view path, std::string& error) const;
    virtual bool setFileAttributes(std::string_view path, bool readOnly) const = 0;
    virtual std::FILE* openFile(std::string_view path, std::string_view mode) const = 0;
    [[nodiscard]] virtual bool readFile(
        std::string_view path, std::string& bytes, std::string& error) const = 0;
    [[nodiscard]] virtual bool writeFile(
        std::string_view path, std::string_view bytes, std::string& error) const = 0;
    virtual std::vector<std::string> mountedVolumes() const = 0;

    // Folders and version
    virtual std::string dataFolder() const = 0;
    virtual std::string desktopFolder() const = 0;
    virtual std::string programDataFolder() const = 0; // default charts, images
    virtual std::string settingsFilePath() const = 0;
    virtual std::string newLibraryFolder() const = 0;
    virtual std::string olderProductDataFolder() const { return {}; }
    virtual std::string executablePath() const = 0;
    virtual std::string versionString() const = 0; // the build that documents store
    virtual std::string buildText() const = 0;
    virtual int updateChannel() const { return 0; }

    // The user's language and formats
    virtual std::string friendlyDateText(const PKDate&) const = 0;
    virtual std::string longDateText(const PKDate&) const = 0;
    virtual std::string shortDateText(const PKDate&) const = 0;
    virtual std::string longTimeText(const PKTime&) const = 0;
    virtual std::string shortTimeText(const PKTime&) const = 0;
    virtual std::string dayName(const PKDate&, bool abbreviated) const = 0;
    virtual std::string monthName(const PKDate&, bool abbreviated) const = 0;
    virtual PKDate parseDate(std::string_view text) const = 0; // 1901-01-01 for other texts
    std::string formatDateTime(const PKDateTime&) const;
    virtual double parseLocalDouble(std::string_view text) const = 0;
    virtual std::string formatNumber(
        double value, int places, bool plus, bool grouped, bool blankZeros) const = 0;
    virtual std::string trimNumberZeros(std::string_view number) const = 0;
    virtual std::string decimalPoint() const = 0;
    virtual std::string thousandsSeparator() const = 0;

    // Characters. Counts and positions are those of the composed UTF-16 form.
    virtual std::string composed(std::string_view text) const = 0;
    virtual int compareNoCase(std::string_view a, std::string_view b) const = 0;
    virtual int compare(std::string_view a, std::string_view b) const = 0;
    virtual int find(std::string_view text, std::string_view part) const = 0; // -1 when absent
    virtual int findNoCase(
        std::string_view text, std::string_view part) const = 0; // -1 also for an empty part
    virtual int characterCount(std::string_view text) const = 0;
    virtual std::string substring(
        std::string_view text, int start, int count) const = 0; // negative: to the end
    virtual std::vector<std::string> characters(std::string_view text) const = 0;
    virtual std::string removeCharacters(std::string_view text, std::string_view characters) const = 0;
    virtual void replace(std::string& text, std::string_view from, std::string_view to) const = 0;
    virtual void trimLeft(std::string& text) const = 0;
    virtual void trimRight(std::string& text) const = 0;
    virtual bool isBlank(std::string_view text) const = 0;
    virtual std::string lower(std::string_view text) const = 0;
    virtual std::string upper(std::string_view text) const = 0;
    // Valid UTF-8 stays as it is; other bytes are Windows-1252.
    virtual std::string textFromLegacyBytes(std::string_view bytes) const = 0;

    // Clock, chance and digests
    virtual PKDateTime now() const = 0; // local, whole seconds
    virtual PKDateTime utcNow() const = 0;
    virtual PKDateTime utcToLocal(const PKDateTime&) const = 0;
    virtual PKDateTime localToUtc(const PKDateTime&) const = 0;
    virtual int rand() const = 0;
    virtual std::string newUUID() const = 0; // 32 lowercase hexadecimal digits
    virtual std::string digest(std::string_view bytes) const = 0; // 16 bytes, MD5

    // Threads, timers and notices
    virtual void startThread(void (*entry)(void*), void* argument) = 0;
    virtual bool isMainThread() const = 0;
    virtual void sleepSeconds(float seconds) const = 0;
    // On the main thread timers and posted calls go on meanwhile; clicks and keys wait.
    virtual void waitSeconds(float seconds) const = 0;
    // Queues a call for the main thread, from any thread. Calls still waiting when the application goes are
    // dropped.
    virtual void callLater(std::function<void()>) = 0;
    // The same for a call that shows what nobody has asked for, such as a failed save. In the main window it
    // waits until no dialog or menu is open and nobody types. What still waits at the exit is made then.
    virtual void callWhenNobodyTypes(std::function<void()> call) { callLater(std::move(call)); }
    // One timer per name in the whole program; it arrives as an action named after it.
    virtual void startTimer(std::string_view name, PKActionTarget&, float seconds, bool repeat) = 0;
    virtual void stopTimer(std::string_view name, const PKActionTarget* target = nullptr) = 0;
    virtual void stopTimersOf(const PKActionTarget&) = 0; // called by a target's destructor, on any thread
    virtual void fireTimer(std::string_view name) = 0;
    virtual void postNotification(int flags, std::unique_ptr<PKObject>) = 0;
    virtual void broadcastNotification(int flags, const PKObject*) = 0;
    void postStringNotification(int flags, std::string_view text);
    void sendStringNotification(int flags, std::string_view text);
    void postNotice(int flags) { postNotification(flags, nullptr); }
    void postProgressHint(const PKProgressHint&);
    // False starts a request that the computer stays awake, true releases it; requests nest.
    virtual int keepAwake(bool allowSleep) = 0;

    // The world outside (addresses.cpp). Until the addresses are loaded or set, there are none.
    PKAddresses addresses() const;
    void setAddresses(const PKAddresses&); // what is not acceptable counts as empty
    void loadAddresses(); // does nothing once they are loaded or set
    // Passwords of the service, by user name. Storing returns at once, and skips an empty one.
    virtual void storePassword(std::string_view userName, std::string_view password) = 0;
    // For worker threads: waits for the answer, or until the asker should quit. Empty when there is none.
    virtual std::string storedPassword(std::string_view userName, const PKThread& asker) = 0;

    // System
    virtual PKProxySettings proxySettings() const = 0;
    virtual bool isNetworkAvailable() const { return true; }
    std::map<std::string, std::string> usageRecord() const;
    virtual std::string systemVersion() const = 0; // "LINUX 6.1"

    // What needs a window. Without one, texts for the user go to the terminal.
    virtual void showError(std::string_view text);
    virtual int alert(
        std::string_view title, std::string_view text, std::string_view buttons); // index of the choice
    virtual std::string fileDialog(
        bool /*save*/, std::string_view /*title*/, std::string_view /*filter*/, std::string_view /*path*/)
    {
        return {};
    }
    virtual std::string folderDialog(std::string_view /*title*/, std::string_view /*path*/) { return {}; }
    virtual void openUrl(std::string_view) { }
    virtual void runDeviceAgent() { }
    virtual void copyTextToClipboard(std::string_view) { }
    virtual PKRootWidget* rootWidget() const { return nullptr; }
    virtual PKWidgetBase* findDialog(std::string_view /*name*/) const { return nullptr; }
    virtual PKPoint cursorPosition(const PKWidgetBase*) const { return {}; }
    virtual PKRect measureText(std::string_view /*text*/, const PKFont*, PKSize /*maximum*/) const
    {
        return {};
    }
    virtual float standardControlHeight() const { return 23; }
    virtual void forwardToRootWidget(
        std::string_view /*sender*/, std::string_view /*action*/, std::string_view /*argument*/)
    {
    }
    virtual void newMainWindow() { }
    virtual void refreshAllViews() { }
    virtual void wakeMainWindow() { }
    virtual bool isDialogOpen() const { return false; } // a modal one
    virtual void checkForUpdatesWithUI() { }
    virtual void quitApplication() {
    } // commits what is being typed; the program ends when the caller returns

    const PKAllUnits& allUnits() const;
    const PKUnits& unitsByName(std::string_view key) const { return allUnits().unitsForKey(key); }

    PKMutex* documentMutex() const { return &_documentMutex; }

    const PKActionMap& actionMap() const override;

protected:
    // Asks every background thread to quit and takes no new job. The subclass calls this first, then waits
    // for the threads while everything they use is still there.
    void releaseThreads();

private:
    struct MountedDevice {
        PKDevice device;
        PKRunningThread levelsThread;
    };
    MountedDevice* findMountedDevice(
        std::string_view manufacturer, std::string_view model, std::string_view serialNumber);

    PKDocumentBase* makeSettingsFile(std::string_view path, std::string& handle);
    void forgetCrashes(std::string_view);
    void openDownloadedChart(std::string_view link, std::string_view bytes);
    void openChartArchive(std::string_view name, std::string_view bytes);
    void openTagsHelp(std::string_view);
    void openServiceHelp(std::string_view);
    void startFrontThread();
    void archiveLog(const std::string& logPath);
    void connectFactorLogger(std::string_view mountPath);
    void connectGarminDevice(std::string_view mountPath);
    void connectDevice(std::string_view mountPath, const PKDevice&);
    void startLevelsThread(const PKDevice&);

    mutable PAMutex _documentMutex { "PKApp::_documentMutex" };
    mutable PAMutex _devicesMutex { "PKApp::_devicesMutex" };
    mutable PAMutex _logMutex { "PKApp::_logMutex" };
    mutable PAMutex _threadMutex { "PKApp::_threadMutex" };
    PKSettingsDocumentBase* _settingsDocument = nullptr;
    std::string _settingsHandle;
    PKHomeDocumentBase* _homeDocument = nullptr;
    std::string _homeHandle;
    mutable std::mutex _colorsMutex; // chart threads ask while the user changes the scheme
    std::vector<PKColor> _colors;
    mutable std::mutex _addressesMutex;
    std::optional<PKAddresses> _addresses;
    std::vector<PKRunningThread> _threadQueue; // the first one runs
    std::vector<PKRunningThread> _errands;
    bool _threadsReleased = false;
    PKRunningThread _chartExchangeThread;
    std::map<std::string, MountedDevice> _devices; // by mount path
    PKRunningThread _logArchiver;
};
