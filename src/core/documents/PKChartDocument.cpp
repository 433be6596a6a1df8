/*
 * Loads, holds, compares and writes one chart panel per file. Loading checks the magic, decodes
 * the root record into a panel of the class that the record names, and enters the chart's tags in
 * the home document; writing encodes the same fields and enters the tags again. The snapshot is a
 * separate copy of the panel, and the chart counts as modified by comparison with it. The update
 * mutex keeps a save from encoding a panel while adaptTo replaces it.
 */
#include "core/documents/PKChartDocument.h"

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "core/encoding/PKZipFile.h"
#include "core/keys.h"

#include <algorithm>

namespace {

// Old files name only the base class of all charts: the folder shows which class is meant, or else the kind
// of document that the chart is for.
std::string classNameFor(std::string_view stored, std::string_view filePath, std::string_view documentType)
{
    // A specific class name passes unchanged. For the base class the folder is asked before the
    // document type: a file below "/Library/Workout/" becomes a workout chart even if its type
    // says athlete. If neither decides, the base name itself is returned.
    if (stored != "PKGraphConfig")
        return std::string(stored);
    constexpr std::string_view athleteChart = "PKAthleteGraphConfig";
    constexpr std::string_view workoutChart = "PKWorkoutGraphConfig";
    // The slashes at both ends make this match whole folder names, at any depth of the path.
    auto isBelow = [&](std::string_view folder) { return filePath.find(folder) != std::string_view::npos; };
    if (isBelow("/Library/Athlete/") || isBelow("/Views/Athlete/"))
        return std::string(athleteChart);
    if (isBelow("/Library/Workout/") || isBelow("/Views/Workout/"))
        return std::string(workoutChart);
    if (documentType == DocumentKind::athlete)
        return std::string(athleteChart);
    return std::string(documentType == DocumentKind::workout ? workoutChart : stored);
}

} // namespace

PKChartDocument::PKChartDocument()
{
    PKChartDocument::clearDocument();
}

void PKChartDocument::setConfiguration(std::unique_ptr<PKPanelConfig> configuration)
{
    _configuration = std::move(configuration);
}

void PKChartDocument::takeSnapshot(const PKPanelConfig& configuration)
{
    _snapshot = configuration.clone();
}

bool PKChartDocument::isChartModified() const
{
    // Loading clears the snapshot and sets none, so a chart counts as modified until takeSnapshot
    // has been called. This is independent of isModified, which asks the host.
    return !_configuration || !_snapshot || !objectsEqual(*_configuration, *_snapshot);
}

void PKChartDocument::adaptTo(PKDocumentBase* shown)
{
    // Works on a clone, so the members stay whole and can still be saved while the expressions are
    // evaluated.
    const auto adapted = [shown](const std::unique_ptr<PKPanelConfig>& definition) {
        auto copy = definition ? definition->clone() : nullptr;
        if (copy)
            copy->updateFromDocument(shown); // evaluates expressions, so not under the lock
        return copy;
    };
    auto configuration = adapted(_configuration);
    auto snapshot = adapted(_snapshot);
    PKUniqueLock lock("PKChartDocument::adaptTo", updateMutex());
    // The assignments destroy the old panels: a pointer taken from configuration() before this
    // call must not be used after it.
    _configuration = std::move(configuration);
    _snapshot = std::move(snapshot);
}

std::vector<std::string>* PKChartDocument::chartNames(std::string_view, std::string_view)
{
    return _configuration ? &_configuration->linkedCharts() : nullptr;
}

bool PKChartDocument::compareObjects(const PKObject& other) const
{
    const auto* chart = castForCompare<PKChartDocument>(other, "PKChartDocument");
    // Two charts without a configuration are not equal. Snapshots and builds play no part.
    return chart && _documentType == chart->_documentType && _configuration && chart->_configuration
        && objectsEqual(*_configuration, *chart->_configuration);
}

void PKChartDocument::clearDocument()
{
    PKDocumentBase::clearDocument();
    _documentType = DocumentKind::invalid;
    _configuration.reset();
    _snapshot.reset();
    // A new chart is created by the running build. Loading overwrites both values if the file has
    // them.
    _createdBuild = _writtenBuild = PKApp::current()->versionString();
}

bool PKChartDocument::loadDocument(PKReader& reader, std::string_view, std::string& error)
{
    auto& app = *PKApp::current();
    clearDocument();
    bool loaded = false;
    PKDecoder file(reader);
    // Evaluated from left to right: the magic has to be consumed before the decoder asks for the
    // first field. Only that first field is read; what follows the root record is ignored.
    if (readMagic(reader, chartExtension) && file.readNext() && file.fieldNumber() == Field::chartRoot
        && file.wireType() == WireType::Record)
        loaded = readRecord(file.valueSpan(), reader.path(), error);
    else
        error = "Invalid chart file.";

    const std::string path = this->path();
    auto* home = app.homeBase();
    // Set after a failed load, too, and reset to false for charts outside the library or without a
    // path.
    setReadOnly(home && !path.empty() && app.isPathInFolder(path, home->chartLibraryFolder({})));
    if (loaded)
        indexTags();
    return loaded;
}

bool PKChartDocument::readRecord(std::string_view record, std::string_view filePath, std::string& error)
{
    std::string className;
    std::string_view panel;
    bool hasPanel = false;
    PKDecoder fields(record);
    while (fields.readNext()) {
        switch (fields.fieldNumber()) {
        case Field::chartClassName:
            // The first class name that isn't empty wins, while for the other fields the last one
            // does.
            if (className.empty())
                className = fields.stringValue();
            break;
        case Field::panelRecord:
            // Only a view into the record. Decoding waits until after the loop, because the class
            // may be named later than the panel.
            panel = fields.valueSpan();
            hasPanel = true;
            break;
        case Field::createdBuild:
            _createdBuild = fields.stringValue();
            break;
        case Field::writtenBuild:
            _writtenBuild = fields.stringValue();
            break;
        // The type comes as text, which is taken as it is, or as a number: 2 is an athlete, 3 a
        // workout, and any other number refuses the file.
        case Field::chartDocumentType:
            if (fields.wireType() == WireType::Text)
                _documentType = fields.stringValue();
            else if (fields.wireType() == WireType::Signed)
                _documentType = fields.intValue() == 2 ? DocumentKind::athlete
                    : fields.intValue() == 3           ? DocumentKind::workout
                                                       : DocumentKind::invalid;
            if (fields.wireType() == WireType::Signed && _documentType == DocumentKind::invalid) {
                error = "Invalid chart document type. Must be either athletedocument or workoutdocument.";
                return false;
            }
            break;
        }
    }
    if (className.empty()) {
        error = "Invalid chart document. Object name not specified.";
        return false;
    }
    className = classNameFor(className, filePath, _documentType);
    auto configuration = hasPanel ? createPanelConfig(className) : nullptr;
    // A missing panel, an unknown class and a panel that cannot be decoded all end here with the
    // same message.
    if (!configuration || !configuration->decode(panel)) {
        error = formatString("Invalid chart document. Object name '%s' not recognized.", className);
        return false;
    }
    // Set after decoding, so that the file's name wins over a name stored in the panel.
    configuration->setName(fileName());
    _configuration = std::move(configuration);
    return true;
}

bool PKChartDocument::writeDocument(PKWriter& writer)
{
    if (!writeMagic(writer, chartExtension))
        return false;
    PKUniqueLock lock("PKChartDocument::writeDocument", updateMutex());
    PKEncoder root(Field::chartRoot);
    root.encodeString(Field::chartDocumentType, _documentType);
    if (_configuration) {
        root.encodeString(Field::chartClassName, objectClassName(*_configuration));
        _configuration->encode(root.addObject(Field::panelRecord));
    }
    // The created build is written back as it was loaded; only the written build moves on to the
    // running program's.
    _writtenBuild = PKApp::current()->versionString();
    root.encodeString(Field::createdBuild, _createdBuild);
    root.encodeString(Field::writtenBuild, _writtenBuild);
    if (!root.writeTo(writer) || !PKEncoder(Field::chartEnd).writeTo(writer))
        return false;
    // The chart's update mutex is still held while indexTags takes the home document's. Code that
    // holds the home document's mutex must therefore not wait for a chart's.
    indexTags();
    return true;
}

// Lets the home document find charts by their tags without opening them.
void PKChartDocument::indexTags() const
{
    auto& app = *PKApp::current();
    const std::string path = this->path();
    auto* home = app.homeBase();
    if (!home || !_configuration || path.empty() || !app.isPathInFolder(path, home->folderPath()))
        return;
    PKUniqueLock lock("PKChartDocument::indexTags", home->updateMutex());
    home->setChartTags(_documentType, app.fileName(path), _configuration->tagSet());
}

bool isChartArchive(std::string_view path)
{
    auto& app = *PKApp::current();
    PKZipFile archive;
    // The extension is tested first, so that other files are not opened at all.
    if (app.compareNoCase(app.fileExtension(path), "zip") != 0 || !archive.openArchive(path))
        return false;
    bool hasCharts = false;
    // One foreign entry is enough to refuse: "a/" with one chart in it passes, and a "a/notes.txt"
    // beside it fails. An archive that is empty or holds only folders has no charts and fails,
    // too.
    for (const auto& [name, entry] : archive.entries()) {
        const bool isChart = app.compareNoCase(app.fileExtension(name), chartExtension) == 0;
        if (!isChart && !name.ends_with('/')) // the folder that the charts were packed with
            return false;
        hasCharts |= isChart;
    }
    return hasCharts;
}
