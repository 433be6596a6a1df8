/*
 * Reads the crash file and builds the web form on the calling thread, then posts the form from a
 * background job. Only the status 200 deletes the file; after any other it stays for another try.
 * Without an address, or a file that can be read, no job is started.
 */
#include "platform/app/sendCrashReport.h"

#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/network/PKAddresses.h"
#include "core/network/PKEasyWeb.h"

#include <cstdlib>

static std::string crashReportForm(const std::string& report)
{
    constexpr int privateChannel = 88; // of the builds that only their makers run
    auto& app = *PKApp::current();
    std::string form;
    const auto add = [&form](std::string_view name, std::string_view value) {
        // The first field goes without "&": "AppName=ZEQ4", then "&AppVersion=" and so on. Values
        // are encoded, so that an "&" in a report starts no new field.
        form += formatString("%s%s=%s", form.empty() ? "" : "&", name, PKEasyWeb::urlEncode(value));
    };
    add("AppName", "ZEQ4");
    add("AppVersion", app.versionString());
    add("Report", report);
    if (app.updateChannel() == privateChannel) {
        if (const char* user = std::getenv("USER"))
            add("FullUserName", user);
        add("SettingsPath", app.settingsFilePath());
        if (const auto* settings = app.settingsDocument())
            add("HomePath", settings->dataLocation());
    }
    return form;
}

void sendCrashReport(const std::string& path)
{
    auto& app = *PKApp::current();
    const std::string address = app.addresses().crashReports;
    std::string report, error;
    if (address.empty() || !app.fileExists(path) || !app.readFile(path, report, error))
        return;
    // The form is complete before the job starts, and the job owns its copy. It holds the app by
    // reference, so it must end before the app goes.
    app.runInBackground(
        "crashreport", [&app, path, address, form = crashReportForm(report)](PKThread& thread) {
            const auto web = PKEasyWeb::make();
            web->abortWith(thread);
            const std::string answer = web->postForm(address, form);
            std::string error;
            if (web->lastStatus() != 200)
                app.log("The crash report was not sent, and stays for the next start. %s", answer);
            else if (!app.deleteFile(path, error))
                app.log("Unable to delete %s. %s", path, error);
        });
}
