/*
 * Fills a workout from a file, through the reader registered for its type or through the program's
 * own format, and tells a type from a file's bytes. loadDocument clears the document first, then
 * looks the type up in the table that registerWorkoutReader fills, so registration must come
 * before loading. Foreign formats get their rows repaired and a range over the entire workout
 * afterwards; the native one returns before that.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/repairFrames.h"

namespace {

std::map<std::string, PKWorkoutReader, std::less<>>& readers()
{
    // A local static is built on first use, so other files may register during their own start-up.
    // Nothing locks the map: registration has to be over before threads load.
    static std::map<std::string, PKWorkoutReader, std::less<>> readers;
    return readers;
}

} // namespace

void registerWorkoutReader(std::string_view fileType, PKWorkoutReader reader)
{
    readers().emplace(fileType, std::move(reader));
}

PKWorkoutDocument::PKWorkoutDocument()
{
    PKWorkoutDocument::clearDocument();
}

PKWorkoutDocument::~PKWorkoutDocument() = default;

void PKWorkoutDocument::clearDocument()
{
    PKUniqueLock lock("PKWorkoutDocument::clearDocument", updateMutex());
    PKDocumentBase::clearDocument();
    _fields = {};
    _frames = std::make_shared<PKDataFrameList>();
    _ranges.clear();
    _transientRange.reset();
    _notes.clear();
    _originalFileType.clear();
    _originalFile.clear();
    _createdBuild = PKApp::current()->versionString();
    _nextRangeNumber = firstRangeNumber;
    _hiddenChannelStamp.clear();
    _computedRangeStamp.clear();
    _levelsBehindRanges.reset();
    _words.clear();
}

bool PKWorkoutDocument::loadDocument(PKReader& reader, std::string_view fileType, std::string& error)
{
    clearDocument();
    // The lookup is in lower case, so a reader registered as "FIT" would not be found.
    const std::string type = toLowerCase(
        fileType.empty() ? PKApp::current()->fileExtension(reader.path()) : std::string(fileType));
    if (type == workoutExtension)
        return loadNative(reader, error);
    const auto found = readers().find(type);
    if (found == readers().end()) {
        error = "Unknown document type.";
        return false;
    }
    try {
        if (!found->second(*this, reader, error))
            return false;
    } catch (const std::exception& exception) { // no memory for what a damaged file asks for
        clearDocument();
        error = exception.what();
        return false;
    }
    // A watch that set its clock while it recorded leaves rows out of order.
    editFrames([](PKDataFrameList& frames) {
        for (const auto& frame : frames.frames())
            repairFrame(*frame);
    });
    addEntireWorkoutRange();
    return true;
}

std::string workoutFileTypeFromData(std::string_view bytes)
{
    constexpr size_t fitWord = 8; // after the lengths and versions of the header
    struct Sign {
        size_t at;
        std::string_view bytes;
        std::string_view type;
    };
    constexpr Sign signs[] = {
        { 0, "zeq4\x1A", workoutExtension },
        { 0, "ZEQ\x1A", "zeq" },
        { 0, "SRM", "srm" },
        { 0, "\x1C\x62\x66\x31", "log" },
        { fitWord, ".FIT", "fit" },
    };
    // The length is tested first because substr throws when its start lies beyond the end, as 8
    // does in a file of 5 bytes.
    for (const auto& [at, sign, type] : signs)
        if (bytes.size() >= at + sign.size() && bytes.substr(at, sign.size()) == sign)
            return std::string(type);
    if (containsTag("pwx", bytes))
        return "pwx";
    if (containsTag("TrainingCenterDatabase", bytes))
        return "tcx";
    // Skips a byte-order mark and blanks; text that then opens with anything but a brace gives an
    // empty type.
    const size_t first = bytes.find_first_not_of("\xEF\xBB\xBF \t\r\n");
    return first != bytes.npos && bytes[first] == '{' ? "json" : "";
}
