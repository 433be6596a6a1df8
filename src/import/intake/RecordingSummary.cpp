#include "import/intake/RecordingSummary.h"

#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/intake/Recording.h"
#include "import/intake/WaitingRecording.h"
#include "workout/rows.h"

#include <cmath>

namespace {

bool isOfType(std::string_view name, std::string_view type)
{
    return equalsIgnoreCase(PKApp::current()->fileExtension(name), type);
}

// What stands in an element, given where its tag begins.
std::string contentAt(size_t place, std::string_view tag, const std::string& text)
{
    const size_t begin = place + tag.size();
    return text.substr(begin, text.find('<', begin) - begin);
}

double secondsOf(const std::string& time, bool isTcx)
{
    if (!isTcx)
        return parseDouble(time);
    PKDateTime moment;
    return moment.parseISO8601Utc(time) ? toSeconds(moment.millisecondsSinceStart()) : 0;
}

// Whether an element, wherever in the file it stands, goes on as asked. The first or the last one would not
// do: a lap has notes of its own, mostly empty, and some end with a lap of no metres.
template <class Question> bool hasElement(std::string_view text, std::string_view tag, Question isFilled)
{
    size_t place = text.find(tag);
    while (place != text.npos && !isFilled(text.substr(place + tag.size())))
        place = text.find(tag, place + tag.size());
    return place != text.npos;
}

// A TCX or PWX file is only searched: to open it takes as long as to import it.
void searchText(const std::string& text, RecordingSummary& summary)
{
    const bool isTcx = summary.isTcx;
    const std::string_view time = isTcx ? "<Time>" : "<timeoffset>";
    const size_t first = text.find(time);
    if (first == text.npos)
        return;
    summary.length = secondsOf(contentAt(text.rfind(time), time, text), isTcx)
        - secondsOf(contentAt(first, time, text), isTcx);
    const auto isMeasured = [](std::string_view content) { return parseDouble(content) > 0; };
    summary.hasPower = hasElement(text, isTcx ? "Watts>" : "<pwr>", isMeasured);
    summary.hasDistance = hasElement(text, isTcx ? "<DistanceMeters>" : "<dist>", isMeasured);
    summary.hasNotes
        = hasElement(text, "<Notes>", [](std::string_view content) { return !content.starts_with("</"); });
}

bool hasDistance(const PKWorkoutDocument& workout)
{
    const auto frames = workout.frames();
    const PKDataFrame* frame = findRecorded(*frames, Channel::elapseddistance);
    return frame && frame->findVector(Channel::elapseddistance)->lastValid().valueAt(0) > 0;
}

} // namespace

RecordingSummary::RecordingSummary(const std::string& path)
    : isFit(isOfType(path, "fit"))
    , isTcx(isOfType(path, "tcx"))
{
    if (isXmlRecording(path)) {
        if (std::string text, error; PKApp::current()->readFile(path, text, error))
            searchText(text, *this);
    } else if (const WaitingRecording recording(path); recording) {
        length = recording->recordedLength();
        hasPower = ::hasPower(Recording(*recording));
        hasDistance = ::hasDistance(*recording);
    }
}

bool tellsMore(const RecordingSummary& file, const RecordingSummary& other)
{
    constexpr double mostOfTwoDevices = 300, mostOfCopies = 10; // s; between the lengths
    const double apart = std::abs(file.length - other.length);
    if (isMissingValue(file.length) || apart >= mostOfTwoDevices)
        return false;
    if (file.hasPower != other.hasPower)
        return file.hasPower;
    if (file.hasDistance != other.hasDistance)
        return file.hasDistance;
    return file.isFit && file.hasDistance && other.isTcx && !other.hasPower && !other.hasNotes
        && apart <= mostOfCopies;
}

bool isXmlRecording(std::string_view name)
{
    return isOfType(name, "tcx") || isOfType(name, "pwx");
}
