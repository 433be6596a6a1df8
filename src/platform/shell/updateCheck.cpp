/*
 * Asks the server's feed whether a newer build exists and tells the user. A check that is due or
 * asked for gets the feed's address, notes the time, and downloads and reads the feed in a
 * background thread. The result goes back through callLater and is shown once a window is free.
 * The Answer that travels along decides whether a failure or the lack of news is told as well.
 */
#include "platform/shell/updateCheck.h"

#include "athlete/library/PKSettingsDocument.h"
#include "core/network/downloadFile.h"
#include "platform/app/PAApp.h"

#include <QXmlStreamReader>

namespace {

enum class Answer { OnlyNews, Always };

// Empty when no site is set or the channel has no feed; both callers then do nothing.
std::string feedAddress()
{
    constexpr int releaseChannel = 90, privateChannel = 88;
    const int channel = PKApp::current()->updateChannel();
    const std::string site = PKApp::current()->addresses().updateFeed;
    if (site.empty() || (channel != releaseChannel && channel != privateChannel))
        return {};
    return site + (channel == releaseChannel ? "/zeq4release" : "/zeq4private") + "/zeq4_win_appcast.xml";
}

OfferedBuild readFeedItem(QXmlStreamReader& xml)
{
    OfferedBuild build;
    // Text that is no number counts as 0, so it cannot replace a number found before.
    const auto takeNumber
        = [&](QStringView text) { build.number = std::max(build.number, text.trimmed().toUInt()); };
    while (xml.readNextStartElement()) {
        // Copied, as readElementText moves the reader on. The attributes must be read before it,
        // too.
        const QString name = xml.name().toString();
        for (const QXmlStreamAttribute& attribute : xml.attributes()) {
            if (name == u"enclosure" && attribute.name() == u"version")
                takeNumber(attribute.value());
        }
        // The qualified name leaves out links with a prefix, such as "atom:link", while "version"
        // counts with any prefix.
        const bool isPage = xml.qualifiedName() == u"link";
        const QString text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (name == u"version")
            takeNumber(text);
        else if (isPage)
            build.page = text.trimmed().toStdString();
    }
    return build;
}

void tellOfBuild(const std::optional<OfferedBuild>& build, std::string_view error, Answer answer)
{
    PKApp& app = *PKApp::current();
    const auto ours = unsigned(std::stoul(app.versionString()));
    if (build && build->number > ours) {
        const auto text = formatString("ZEQ4 Build %u is available. You have Build %u.", build->number, ours);
        if (app.alert("ZEQ4", text, "Open Download Page|Later") == 0)
            app.openUrl(build->page);
    } else if (answer == Answer::Always) {
        app.showError(build ? "ZEQ4 is up to date." : formatString("Unable to check for updates. %s", error));
    }
}

void checkFeed(const std::string& address, Answer answer)
{
    PAApp& app = *PAApp::current();
    // Noted before the download, so that checkForUpdatesWhenDue does not repeat a failed check
    // within the hour either.
    app.settingsDocument()->setLastUpdateCheck(app.utcNow());
    app.runInBackground("updatecheck", [&app, address, answer](PKThread& thread) {
        std::string feed, error;
        const auto build
            = downloadFile(address, thread, feed, error) ? newestBuildInFeed(feed, error) : std::nullopt;
        if (thread.shouldQuit())
            return;
        if (!build)
            app.log("[UPDATER]Unable to check for updates. %s", error);
        // Copies what it shows, as the thread's variables are gone by then.
        app.callLater([=, &app] { app.whenWindowIsFree([=] { tellOfBuild(build, error, answer); }); });
    });
}

} // namespace

std::optional<OfferedBuild> newestBuildInFeed(std::string_view feed, std::string& error)
{
    QXmlStreamReader xml(QByteArray(feed.data(), qsizetype(feed.size())));
    const bool isRss = xml.readNextStartElement() && xml.name() == u"rss";
    OfferedBuild newest;
    while (isRss && !xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != u"item")
            continue;
        if (OfferedBuild build = readFeedItem(xml); build.number > newest.number)
            newest = std::move(build);
    }
    // A feed that breaks off midway sets an error, so builds already read from it are not offered.
    // A whole feed without items gives the default build, not an empty answer.
    if (isRss && !xml.hasError())
        return newest;
    error = "The server's list of builds is damaged.";
    return {};
}

void checkForUpdatesWhenDue()
{
    const std::string address = feedAddress();
    if (address.empty())
        return;
    PKApp& app = *PKApp::current();
    constexpr double millisecondsPerHour = 3600 * 1000;
    const PKDateTime last
        = std::max(app.settingsDocument()->lastUpdateCheck(), PKDateTime(1970, 1, 1, 0, 0, 0));
    // 5,400,000 ms since the last check are 1.5 hours and due; 1,800,000 ms are 0.5 and not.
    const double hours
        = double(app.utcNow().millisecondsSinceStart() - last.millisecondsSinceStart()) / millisecondsPerHour;
    const bool isDue = hours >= 1 || hours < 0; // a clock that was once far ahead must not end all checks
    app.log("[UPDATER]Last check was %s GMT, which was %'.1f hours ago. %s", last.longDateTimeString(), hours,
        isDue ? "Checking for a new update." : "Skipping check for a new update.");
    if (isDue)
        checkFeed(address, Answer::OnlyNews);
}

void checkForUpdatesNow()
{
    if (const std::string address = feedAddress(); !address.empty())
        checkFeed(address, Answer::Always);
}
