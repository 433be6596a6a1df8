/*
 * Lists the training level schemes that suit the page's rows, remembers the user's choice and
 * shows the levels it yields. A choice or a refresh leads to calculateLevels, which starts a
 * thread under a new request number. The thread's answer comes back through the mailbox as the
 * action "completed" of "levels", and showLevels accepts it only if no newer request was made.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/PKCalculateLevelsThread.h"
#include "core/app/PKApp.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"
#include "panels/details/PKDetailsPage.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/PKMailbox.h"

#include <algorithm>

namespace {
constexpr std::string_view levelsSettings = "zonesgroup";
// Listed and stored like a scheme, so that hiding the levels is remembered in the same way.
constexpr std::string_view noLevels = "hidezones";

// A scheme is offered where the page has a row, with levels, for the threshold that it divides.
constexpr std::pair<std::string_view, std::string_view> levelSchemes[] = {
    { "vantreloptimized", AthleteSetting::sftp },
    { "vantrelclassic", AthleteSetting::sftp },
    { "pzipace", AthleteSetting::tpace },
    { "kesbypace", AthleteSetting::tpace },
    { "vantrelhr", AthleteSetting::thr },
    { "kesbyhr", AthleteSetting::thr },
    { "usachr", AthleteSetting::mhr },
    { "bcfhr", AthleteSetting::mhr },
};

std::string trainingLevelSchemeName(std::string_view key)
{
    const auto calculator = createTrainingLevelCalculator(key);
    return calculator ? std::string(calculator->displayName()) : std::string();
}

// An answer begins with the number of its request: a thread may have posted before it was replaced.
std::string requestPrefix(unsigned request)
{
    // The colon keeps request 1 from matching an answer to request 12, as "12:" does not start
    // with "1:".
    return std::to_string(request) + ':';
}
} // namespace

void PKDetailsPage::showLevelsSchemes()
{
    if (!athlete())
        return;
    const std::string key = schemeSettingKey();
    // With the same key the list stays as it is, but the values behind the levels may have
    // changed.
    if (std::exchange(_listedSchemesKey, key) == key)
        return calculateLevels();

    auto& list = widgetNamed<PKPullDownWidget>("zonespulldown");
    list.removeAllItems();
    const std::vector<PKAthleteMetric> metrics = buildMetricRows();
    for (const auto& [scheme, threshold] : levelSchemes) {
        const auto row = std::ranges::find(metrics, threshold, &PKAthleteMetric::key);
        // A row alone is not enough: for a rower who never rides, the one for sftp has no levels,
        // and both its schemes are left out.
        if (row != metrics.end() && row->hasLevels)
            list.addItem(scheme, trainingLevelSchemeName(scheme));
    }
    list.addItem(noLevels, "Hide Training Levels");
    list.selectValue(storedViewSetting(levelsSettings, key)); // else the first one stays selected
    // Called directly, because sendAction drops "changed" while the page is being filled.
    chooseLevelsScheme(list.text());
}

void PKDetailsPage::chooseLevelsScheme(std::string_view scheme)
{
    // Uses the key that the list was filled for, as the choice was made from that list.
    storeViewSetting(levelsSettings, _listedSchemesKey, scheme);
    setLevelsVisible(scheme != noLevels);
    calculateLevels();
}

void PKDetailsPage::setLevelsVisible(bool visible)
{
    widgetNamed<PKTextEditWidget>("zones").setVisible(visible);
    placeWidgets();
}

void PKDetailsPage::calculateLevels()
{
    _levelsThread.reset();
    // Counted up before the check below, so that a late answer is outdated even when the levels
    // have just been hidden.
    const std::string prefix = requestPrefix(++_levelsRequest);
    const std::string scheme = textForName("zonespulldown");
    if (!athlete() || scheme == noLevels)
        return;
    setTextForName("zones", "\nCalculating training levels...");
    // Holds the mailbox and the prefix but not the page, since the thread may call it at any
    // moment.
    const auto post = [mailbox = mailbox(), prefix](std::string_view text) {
        mailbox->post("levels", "completed", prefix + std::string(text));
    };
    _levelsThread.reset(std::make_unique<PKCalculateLevelsThread>(
        post, athlete()->relativeDirectory(), scheme, levelsDay(), false)
                            .release());
    _levelsThread->start();
}

void PKDetailsPage::showLevels(std::string_view answer)
{
    const std::string prefix = requestPrefix(_levelsRequest);
    if (!answer.starts_with(prefix))
        return;
    answer.remove_prefix(prefix.size());
    // Nothing after the prefix means that the calculation failed.
    setTextForName("zones", answer.empty() ? "\nUnable to calculate training levels." : answer);
    sizeToContent("zones", _look.levels);
}
