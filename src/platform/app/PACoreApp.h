/*
 * Gives the engine its system services on top of QtCore, from documents, files and formats to
 * timers, threads and passwords. The constructor builds the private state first, then changes
 * settings of the whole process (number locale, signals, file mask), registers classes and hooks,
 * and calls initialize() last, when the rest is in place. At the end a subclass calls endWork()
 * while its overrides still exist, and the destructor here calls it again before it lets the
 * network thread go. PAApp builds on this and replaces, among others, the notifications and
 * isAttended().
 */
#pragma once

#include "core/app/PKApp.h"

#include <chrono>
#include <functional>
#include <memory>

class PADocumentStore;
class PANetworkThread;
class QObject;

// The application object as far as it needs no window: QtCore only, so that tests and the command line run on
// the real thing. One source file per trade: paths, files, documents, formats, texts, clock, threads, system.
class PACoreApp : public PKApp {
public:
    // Create the Qt application object first: it sets the C locale to the user's language, and
    // this constructor then puts LC_NUMERIC back to "C". It also sets the umask of the process to
    // 077 and keeps the former one for exports outside the library: 022 gives them 0666 & ~022 =
    // 0644.
    PACoreApp();
    // Calls endWork() even if a subclass has done so, so a second call must do no harm.
    ~PACoreApp() override;
    // Unchecked, unlike PAApp::current(): the running application object has to be a PACoreApp.
    static PACoreApp* current() { return static_cast<PACoreApp*>(PKApp::current()); }

    void programReady() override; // from then on volumes that come and go are reported, too

    PKDocumentBase* openDocument(std::string_view path, std::string& handle, const PKOpener& = {}) override;
    PKDocumentBase* newDocument(std::string_view extension) override;
    bool isDocumentOpen(const PKDocumentBase&) const override;
    PKDocumentBase* findOpenDocument(std::string_view path) const override;
    // The pointers are bare, so PASession holds a shared lock on documentMutex() while it walks
    // through them.
    std::vector<PKDocumentBase*> openDocuments() const override;
    bool hasPendingSaves() const override;
    // PASession calls this before it waits for the last documents, then once after closing home
    // and once after closing the settings, so that each is written before the next step.
    void finishSaves() override;

    std::string fullPath(std::string_view path) const override;
    std::string joinPath(std::string_view folder, std::string_view name) const override;
    std::string parentFolder(std::string_view path) const override;
    std::string fileName(std::string_view path) const override;
    std::vector<std::string> pathComponents(std::string_view path) const override;
    std::string removeExtension(std::string_view path) const override;
    std::string fileExtension(std::string_view path) const override;
    std::string relativePath(std::string_view path, std::string_view folder) const override;
    bool isPathInFolder(std::string_view path, std::string_view folder) const override;
    std::string toUniformPath(std::string_view path) const override;
    std::string fromUniformPath(std::string_view text) const override;

    bool fileAttributes(std::string_view path, PKFileAttributes&) const override;
    bool isMissing(std::string_view path) const override;
    std::vector<PKFileAttributes> listFolder(std::string_view folder, std::string_view extension,
        unsigned depth, ListKinds, const PKThread* = nullptr) const override;
    bool canListFolder(std::string_view folder, std::string& error) const override;
    // A folder that exists already has to count as success: PASession::takeLock calls this for the
    // data folder at each start and gives up on false.
    bool makeFolder(std::string_view path, std::string& error) const override;
    bool copyFile(std::string_view from, std::string_view to, std::string& error) const override;
    bool moveFile(std::string_view from, std::string_view to, std::string& error) const override;
    bool deleteFile(std::string_view path, std::string& error) const override;
    bool setFileAttributes(std::string_view path, bool readOnly) const override;
    std::FILE* openFile(std::string_view path, std::string_view mode) const override;
    bool readFile(std::string_view path, std::string& bytes, std::string& error) const override;
    bool writeFile(std::string_view path, std::string_view bytes, std::string& error) const override;
    std::vector<std::string> mountedVolumes() const override;

    std::string dataFolder() const override;
    std::string desktopFolder() const override;
    std::string programDataFolder() const override;
    std::string settingsFilePath() const override;
    std::string newLibraryFolder() const override;
    std::string olderProductDataFolder() const override;
    std::string executablePath() const override;
    std::string versionString() const override;
    std::string buildText() const override;
    int updateChannel() const override { return 90; }

    std::string friendlyDateText(const PKDate&) const override;
    std::string longDateText(const PKDate&) const override;
    std::string shortDateText(const PKDate&) const override;
    std::string longTimeText(const PKTime&) const override;
    std::string shortTimeText(const PKTime&) const override;
    std::string dayName(const PKDate&, bool abbreviated) const override;
    std::string monthName(const PKDate&, bool abbreviated) const override;
    PKDate parseDate(std::string_view text) const override;
    // Needed beside the C library's functions, which are held to the "C" locale: strtod reads
    // "1,5" as 1 whatever the user's language.
    double parseLocalDouble(std::string_view text) const override;
    std::string formatNumber(
        double value, int places, bool plus, bool grouped, bool blankZeros) const override;
    std::string trimNumberZeros(std::string_view number) const override;
    std::string decimalPoint() const override;
    std::string thousandsSeparator() const override;

    std::string composed(std::string_view text) const override;
    int compareNoCase(std::string_view a, std::string_view b) const override;
    int compare(std::string_view a, std::string_view b) const override;
    int find(std::string_view text, std::string_view part) const override;
    int findNoCase(std::string_view text, std::string_view part) const override;
    int characterCount(std::string_view text) const override;
    std::string substring(std::string_view text, int start, int count) const override;
    std::vector<std::string> characters(std::string_view text) const override;
    std::string removeCharacters(std::string_view text, std::string_view characters) const override;
    void replace(std::string& text, std::string_view from, std::string_view to) const override;
    void trimLeft(std::string& text) const override;
    void trimRight(std::string& text) const override;
    bool isBlank(std::string_view text) const override;
    std::string lower(std::string_view text) const override;
    std::string upper(std::string_view text) const override;
    std::string textFromLegacyBytes(std::string_view bytes) const override;

    // Counts whole seconds, so the milliseconds are 0. The result is unset if the system cannot
    // convert the time.
    PKDateTime now() const override;
    PKDateTime utcNow() const override;
    // Keeps the milliseconds, which the C calendar cannot hold. An unset moment, or one that
    // cannot be converted, comes back unchanged, so the result does not tell of a failure.
    PKDateTime utcToLocal(const PKDateTime&) const override;
    // Tries the offset of a day before, then that of a day after. If clocks go back from UTC+2 to
    // UTC+1 at 3:00, 2:30 happens twice and becomes 0:30 UTC, the first. If they skip from 2:00 to
    // 3:00, neither offset fits 2:30, and the earlier one, UTC+1, makes it 1:30 UTC.
    PKDateTime localToUtc(const PKDateTime&) const override;
    int rand() const override;
    std::string newUUID() const override;
    std::string digest(std::string_view bytes) const override;

    void startThread(void (*entry)(void*), void* argument) override;
    bool isMainThread() const override;
    void sleepSeconds(float seconds) const override;
    void waitSeconds(float seconds) const override;
    void callLater(std::function<void()>) override;
    void startTimer(std::string_view name, PKActionTarget&, float seconds, bool repeat) override;
    void stopTimer(std::string_view name, const PKActionTarget* target = nullptr) override;
    void stopTimersOf(const PKActionTarget&) override;
    void fireTimer(std::string_view name) override;
    void postNotification(int flags, std::unique_ptr<PKObject>) override;
    void broadcastNotification(int flags, const PKObject*) override;
    int keepAwake(bool allowSleep) override;

    void storePassword(std::string_view userName, std::string_view password) override;
    std::string storedPassword(std::string_view userName, const PKThread& asker) override;
    // Valid until the destructor has run endWork(); after that the pointer behind it is null.
    PANetworkThread& networkThread() const { return *_networkThread; }

    // The network thread asks for these, which is why it must end before this object does.
    PKProxySettings proxySettings() const override;
    std::string systemVersion() const override;
    virtual bool isAttended() const { return false; } // whether anybody is there to answer

protected:
    // Waits for threads and saves, and destroys the documents. Every subclass calls this in its destructor,
    // as what runs may still call its overrides.
    void endWork();
    // Nothing begins by itself any more: no timer fires, and no volume is reported.
    void stopTimersAndWatchers();

private:
    void joinThreads();
    void destroyDocuments();
    void armTimer(const std::string& name, uint64_t id, std::chrono::milliseconds interval);

    // Each trade keeps its own state, defined in its source file together with the function that makes it.
    // The constructor calls these; what they return knows how to destroy itself.
    struct Passwords;
    // Incomplete types are enough here because a shared_ptr remembers how to destroy its object
    // from where it was made. A unique_ptr would need the full definition wherever it is
    // destroyed.
    struct Threads;
    struct Timers;
    struct WakeLock;
    // Receives the application while it is still being constructed: the wake lock, passwords and
    // network thread do not exist yet, so it must not use them.
    static std::shared_ptr<PADocumentStore> makeDocumentStore(PACoreApp&); // documents.cpp
    static std::shared_ptr<QObject> makeMainThread(); // notices.cpp
    static std::shared_ptr<Passwords> makePasswords(); // passwords.cpp
    static std::shared_ptr<Threads> makeThreads(); // threads.cpp
    static std::shared_ptr<Timers> makeTimers(); // timers.cpp
    static std::shared_ptr<WakeLock> makeWakeLock(); // wakeLock.cpp
    // First in the list, so it is made before the members below and destroyed after them. A
    // QObject belongs to the thread that creates it, so construct the application on the main
    // thread.
    std::shared_ptr<QObject> _mainThread; // lives there; queued calls go through it
    std::shared_ptr<Threads> _threads;
    std::shared_ptr<Timers> _timers;
    std::shared_ptr<PADocumentStore> _documents;
    std::shared_ptr<WakeLock> _wakeLock;
    std::shared_ptr<Passwords> _passwords;
    std::shared_ptr<PANetworkThread> _networkThread;
    // The constructor's initializer list leaves this one null, so check it before use.
    std::shared_ptr<QObject> _volumeWatcher;
};

// The classes that the engine makes by name.
void registerPlatformClasses();
