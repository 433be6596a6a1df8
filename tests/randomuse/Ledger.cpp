#include "Ledger.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKEncoder.h"
#include "workout/document/PKWorkoutDocument.h"

#include <QDateTime>

#include <algorithm>
#include <iomanip>

namespace {

constexpr const char* absent = "(none)";

std::string digestOf(const PKPanelConfig& chart)
{
    if (dynamic_cast<const PKRideGraphConfig*>(
            &chart)) // its series and axes follow the workout that is shown
        return chart.author() + chart.description();
    const auto definition = chart.clone();
    definition->setPreviewImage(nullptr);
    PKEncoder encoder(1);
    definition->encode(encoder);
    return std::to_string(std::hash<std::string>()(encoder.payload()));
}

std::string textOf(const PKDataFrame& frame)
{
    std::string text;
    for (const auto& [_, channel] : frame.channels())
        for (const double value : channel.values())
            text += formatString("%g ", value);
    return text;
}

std::string textOf(const PKTagSet& tags)
{
    return joinStrings("|", { tags.begin(), tags.end() });
}

std::string textOf(const PKWorkoutTotals& totals)
{
    return formatString("%g %g %g %g", totals.stress, totals.duration, totals.distance, totals.work);
}

Facts factsOfWorkout(const PKWorkoutDocument& workout)
{
    const PKWorkoutFields fields = workout.fields();
    Facts facts = { { "title", fields.title }, { "sport", fields.sport }, { "code", fields.code },
        { "description", fields.description }, { "tags", textOf(fields.tags) },
        { "start", formatString("%.5f", fields.start.fractionalDayNumber()) },
        { "planned", textOf(fields.planned) }, { "completed", textOf(fields.completed) } };
    for (const auto& note : workout.notes())
        facts["note " + note.name()] = note.text();
    for (const auto& range : workout.ranges())
        if (range->kind() == PKWorkoutRangeItem::Kind::User)
            facts["range " + range->name()] = range->displayName() + range->fromText() + range->toText();
    for (const auto& frame : workout.frames())
        for (const auto channel : { Channel::power, Channel::heartrate })
            if (const PKVector* samples = frame->findVector(channel))
                facts["gaps in " + std::string(channel)]
                    = std::to_string(std::ranges::count_if(samples->values(), isMissingValue));
    return facts;
}

Facts factsOfAthlete(PKAthleteDocument& athlete)
{
    const PKAthleteFields fields = athlete.fields();
    Facts facts = { { "name", athlete.athleteName() }, { "gender", fields.gender },
        { "born", std::to_string(fields.birthDate.dayNumber()) }, { "tags", textOf(fields.tags) },
        { "constants",
            formatString("%g %g %g", fields.ctlConstant, fields.atlConstant, fields.rampConstant) },
        { "tabs", joinStrings("|", *athlete.chartNames(DocumentKind::athlete, {})) } };
    for (const auto group : SportGroup::all)
        facts["tabs of " + std::string(group)]
            = joinStrings("|", *athlete.chartNames(DocumentKind::workout, group));
    for (const auto setting : AthleteSetting::dated)
        facts[std::string(setting)] = textOf(athlete.datedValues(setting));
    for (const auto& range : athlete.ranges())
        if (range->isUser())
            facts["range " + range->name()] = range->displayName() + range->fromText() + range->toText();
    for (const auto& workout : athlete.workouts())
        facts["workout " + workout->path] = "listed";
    return facts;
}

Facts factsOfLibrary(const PKHomeDocument& home)
{
    Facts facts = { { "units", std::to_string(home.unitSystem()) },
        { "week", std::to_string(home.weekStart()) }, { "sync", home.syncMode() } };
    for (const auto& athlete : home.athletes())
        facts["athlete " + athlete->relativePath] = "listed";
    return facts;
}

Facts factsOf(PKDocumentBase& document)
{
    if (auto* workout = dynamic_cast<PKWorkoutDocument*>(&document))
        return factsOfWorkout(*workout);
    if (auto* athlete = dynamic_cast<PKAthleteDocument*>(&document))
        return factsOfAthlete(*athlete);
    if (auto* home = dynamic_cast<PKHomeDocument*>(&document))
        return factsOfLibrary(*home);
    if (auto* chart = dynamic_cast<PKChartDocument*>(&document); chart && chart->configuration())
        return { { "definition", digestOf(*chart->configuration()) } };
    return {};
}

std::vector<std::string> filesUnder(const std::string& folder, std::string_view extension)
{
    const auto& app = *PKApp::current();
    std::vector<std::string> paths;
    for (const auto& file : app.listFolder(folder, extension, 4, ListKinds::Files))
        paths.push_back(app.joinPath(folder, file.path));
    return paths;
}

// Without a handle: its closing might be the one that saves.
std::map<std::string, Facts> factsOfOpenDocuments()
{
    auto& app = *PKApp::current();
    PKSharedLock lock("factsOfOpenDocuments", app.documentMutex());
    std::map<std::string, Facts> facts;
    for (PKDocumentBase* const document : app.openDocuments()) {
        facts[document->path()] = factsOf(*document);
        if (!dynamic_cast<PKAthleteDocument*>(document))
            continue;
        for (const auto& path : filesUnder(app.joinPath(document->folderPath(), "Charts"), chartExtension))
            if (PKDocumentBase* const chart = app.findOpenDocument(path))
                facts[path] = factsOf(*chart);
    }
    facts.erase("");
    return facts;
}

std::string valueIn(const Facts& facts, const std::string& name)
{
    const auto found = facts.find(name);
    return found == facts.end() ? absent : found->second;
}

struct Change {
    double time;
    std::string value;
};
using History = std::map<std::string, std::vector<Change>>; // by fact

std::map<std::string, History> readLedger(const std::string& path)
{
    std::map<std::string, History> histories;
    std::ifstream file(path);
    Change change;
    for (std::string document, name;
         file >> change.time >> std::quoted(document) >> std::quoted(name) >> std::quoted(change.value);)
        histories[document][name].push_back(change);
    return histories;
}

// A value that the ledger does not know is newer than its last line.
bool wasGone(const std::vector<Change>& changes, const std::string& value, double time)
{
    const auto last = std::ranges::find(changes.rbegin(), changes.rend(), value, &Change::value);
    return last != changes.rend() && last != changes.rbegin() && std::prev(last)->time <= time;
}

} // namespace

Ledger::Ledger(const std::string& path)
    : _file(path)
{
    _file << std::fixed;
}

void Ledger::write(const std::string& document, const std::string& name, const std::string& value)
{
    _file << double(QDateTime::currentMSecsSinceEpoch()) / 1000 << ' ' << std::quoted(document) << ' '
          << std::quoted(name) << ' ' << std::quoted(value) << '\n';
}

bool Ledger::takeStock()
{
    bool isEdited = false;
    for (auto& [path, facts] : factsOfOpenDocuments()) {
        const auto [known, isNew] = _known.try_emplace(path, facts);
        if (isNew || known->second == facts)
            continue;
        Facts both = facts;
        both.insert(known->second.begin(), known->second.end());
        for (const auto& [name, _] : both) {
            const std::string before = valueIn(known->second, name), after = valueIn(facts, name);
            if (before != after) {
                write(path, name, before);
                write(path, name, after);
            }
        }
        known->second = std::move(facts);
        isEdited = true;
    }
    _file.flush();
    return isEdited;
}

bool checkLibrary(const std::string& ledgerPath, double secondsSince1970)
{
    auto& app = *PKApp::current();
    auto histories = readLedger(ledgerPath);
    std::vector<std::string> paths = { app.homeDocument()->path() };
    for (const auto& athlete : app.homeDocument()->athletes())
        for (const auto extension : { athleteExtension, chartExtension, workoutExtension })
            std::ranges::copy(
                filesUnder(app.parentFolder(athlete->path()), extension), std::back_inserter(paths));

    int faults = 0, edits = 0;
    for (const auto& path : paths) {
        const OpenedDocument<PKDocumentBase> document(path);
        if (!document) {
            std::printf("FAULT %s\n", document.error().c_str());
            ++faults;
            continue;
        }
        const Facts facts = factsOf(*document);
        for (const auto& [name, changes] : histories[path]) {
            edits += changes.front().time <= secondsSince1970;
            if (!wasGone(changes, valueIn(facts, name), secondsSince1970))
                continue;
            std::printf(
                "FAULT %s: %s is still \"%s\"\n", path.c_str(), name.c_str(), valueIn(facts, name).c_str());
            ++faults;
        }
    }
    std::printf("%zu files, %d edits\n", paths.size(), edits);
    return faults == 0;
}
