/*
 * Checks that an athlete's cached results equal those computed without a cache, after one change
 * to her data after another. The fixture gathers expressions, makes and edits rides, and turns
 * answers into text that can be compared exactly. After a change, expectWhatAnEmptyCacheGives()
 * copies the athlete's folder without its cache, opens the copy and puts the same questions to
 * both. The changes build on each other within a single test, so their order matters.
 */
#include "athlete/support.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/documents/OpenedDocument.h"
#include "support/BuiltChart.h"

#include <filesystem>
#include <set>

namespace {

// Whatever an answer may depend on, beside what the default charts ask.
constexpr std::string_view ownExpressions[] = {
    "avg(power)",
    "max(power/weight)",
    "max(power/sftp)",
    "max(heartrate/thr)",
    "max(power/age)",
    "max(power*tss)",
    "max(power*if)",
    "max(power*np)",
    "sum(delta(elapsedtime))",
    "sum(sum(power),\"week\")",
    "max(avg(power),\"month\")",
    "max(power*(today-date))",
    "max(power*(lastworkoutdate-date))",
    "max(power*(date-firstworkoutdate))",
    "max(power*ctlconstant)",
    "max(power*(gender=\"female\"))",
    "max(power*(bikegender=\"female\"))",
    "max(if(sport=\"Road Bike\",power))",
    "max(power*max(pdcurve(\"moderate\")))",
    "max(power*max(PDCurve(3)))",
    "max(power*max(pdcurve(\"good\",\"male\")))",
    "max(power*max(pdcurve(\"good\",gender)))",
    "max(power*max(pdprofile(meanmax(power/weight))))",
    "max(pdprofile(meanmax(bikepower/weight)))",
    "pdprofile(meanmax(bikepower/weight))",
    "pdcurve(\"moderate\")",
    "bin(power,50)",
    "bin(power,{100,200,300})",
    "bin(power,\"vantrelclassic\")",
    "bin(bikepower,\"vantreloptimized\")",
    "bin(bikepower+0,\"VantrelOptimized\")",
    "bin(power,\"ilevels\")",
    "max(bin(power,\"vantreloptimized\"))",
    "max(power*levelfrom(\"vantrelclassic\",3))",
    "max(power*levelfrom(\"vantreloptimized\",4))",
    "max(power*max(levelto(\"iLevels\",{1:4},date)))",
    "max(power*levelfrom(\"vantrelclassic\",3,today))",
    "max(power*levelfrom(\"vantreloptimized\",4,today))",
    "max(power*count(levelname(\"vantreloptimized\",{0:8})))",
    "athleterange(today-30,today,levelfrom(\"vantreloptimized\",4))",
    "levelto(\"vantrelclassic\",4)",
    "count(findintervals(power))",
    "sum(findintervals(bikepower))",
    "max(ewma(power,30))",
    "max(power*athleterange(date-30,date,sum(tss)))",
    "max(power*athleterange(date-30,date,max(max(power))))",
    "max(power*athleterange(date-90,date,max(np/sftp)))",
    "max(power*athleterange(date-90,date,max(weight)))",
    "max(power*athleterange(date-90,date,count(title=\"Hill\")))",
    "meanmax(power)",
    "max(meanmax(power,60),\"week\")",
    "ftp(meanmax(bikepower),90)",
    "ftp(meanmax(bikepower/weight),90)",
    "frc(meanmax(bikepower*sftp),42)",
    "ftp(meanmax((bikepower*max(pdcurve(\"good\"))/20)\"W\"),90)",
    "ftp(meanmax(bikepower*levelfrom(\"vantreloptimized\",4)),5)",
    "vo2max(meanmax(bikepower))",
    "tl(tss,42)",
    "tss*if",
    "max(power*(1+dayofweek(today)))",
    "max(power*weekval(today))",
    "max(power*(today-date(6500 \"week\")))",
    "max(power*athleterange(date-90,date,max(sum(tss,\"week\"))))",
};

// Holds the expressions to ask and the answers of the previous step. Expressions from default
// charts whose path starts with "Athlete" are put to the athlete, the others to single workouts;
// the sets drop repetitions.
struct KeptResults : AthleteTest {
    KeptResults()
    {
        for (const auto& [path, bytes] : defaultChartFiles()) {
            const auto definition = chartFromBytes(bytes);
            if (const auto* chart = dynamic_cast<const PKGraphConfig*>(definition.get()))
                for (const PKDataSeriesConfig& series : chart->series)
                    (path.starts_with("Athlete") ? ofAthlete : ofWorkout).insert(series.expression);
        }
        // Counted before ownExpressions are added, so that default charts which fail to load
        // cannot go unnoticed and leave little to compare.
        EXPECT_GT(ofAthlete.size(), 40u);
        EXPECT_GT(ofWorkout.size(), 30u);
        ofAthlete.insert(std::begin(ownExpressions), std::end(ownExpressions));
    }

    // A point every 20 s, and the work of that time.
    void addRide(unsigned daysAgo, double scale)
    {
        const auto everySecond = everythingOfARider(scale);
        std::vector<double> time, power;
        // Each point is the mean of 20 samples and is stamped with the end of its block; an
        // incomplete block at the end is dropped. From 50 samples come two points, at 20 and 40.
        for (size_t second = 0; second + 20 <= everySecond.size(); second += 20) {
            time.push_back(double(second) + 20);
            power.push_back(std::accumulate(everySecond.begin() + ptrdiff_t(second),
                                everySecond.begin() + ptrdiff_t(second) + 20, 0.0)
                / 20);
        }
        auto* ride = athlete->newWorkoutDocument(dayBefore(daysAgo));
        ride->setSportType(Sport::roadBike);
        auto frame = std::make_unique<PKDataFrame>();
        const auto count = uint32_t(time.size());
        frame->createVector(Channel::elapsedtime, count, count)->setValues(time);
        frame->createVector(Channel::power, count, count)->setValues(power);
        ASSERT_TRUE(ride->addDataFrame(std::move(frame)));
        ride->updateDocument(nullptr);
        std::string handle;
        // On success the string holds the handle needed to close the document; on failure it is
        // printed as the explanation.
        ASSERT_TRUE(ride->saveDocumentAsNew(handle)) << handle;
        ride->closeDocument(handle);
    }
    // Serves as the key of a ride as well as its start: addRide() and edit() reach the same
    // workout by the same number of days, because the hour is always 8:00.
    static PKDateTime dayBefore(unsigned daysAgo)
    {
        static const PKDate today = PKDate::today(); // the test may go on past midnight
        return PKDateTime(today - daysAgo, PKTime(8, 0, 0));
    }
    void edit(unsigned daysAgo, const std::function<void(PKWorkoutDocument&)>& change)
    {
        const auto item = athlete->findWorkoutByDateTime(dayBefore(daysAgo));
        ASSERT_TRUE(item);
        // The item is needed only for its path, since the change may move the ride to another date
        // under which dayBefore(daysAgo) no longer finds it.
        const OpenedDocument<PKWorkoutDocument> ride(athlete->folderPath() + '/' + item->path);
        ASSERT_TRUE(ride);
        change(*ride);
        ride->updateDocument(nullptr);
        std::string error;
        ASSERT_TRUE(ride->saveDocumentNow(error)) << error;
    }

    // Evaluates the text over the whole document and writes a line for each channel of the result.
    // Seventeen significant digits tell any two different doubles apart, and as text even two NaNs
    // compare equal. An expression without an answer gives an empty string.
    static std::string answer(PKDocumentBase& document, const std::string& text)
    {
        const auto range = document.findRange(RangeId::all);
        const auto value = document.evaluateExpression(nullptr, range.get(), {}, text);
        std::string elements;
        if (value)
            for (const auto& [channel, vector] : value->channels()) {
                elements += "\n" + channel + ':';
                for (uint32_t i = 0; i < vector.count(); ++i)
                    elements += ' '
                        + (vector.isText() ? vector.textAt(i)
                                           : formatStringLocale("%.17g", vector.valueAt(i)));
            }
        return elements;
    }
    std::map<std::string, std::string> answers(PKAthleteDocument& owner) const
    {
        std::map<std::string, std::string> all;
        for (const std::string& text : ofAthlete)
            all["athlete: " + text] = answer(owner, text);
        // Two workouts stand for all, the first and the last in the list, so the athlete must have
        // at least one. The paths in the keys are relative to the folder, which lets the answers
        // of a copy be matched with those of the original.
        for (const auto& item : { owner.workouts()[0], owner.workouts()[owner.countWorkouts() - 1] }) {
            const OpenedDocument<PKWorkoutDocument> ride(owner.folderPath() + '/' + item->path);
            for (const std::string& text : ofWorkout)
                all[item->path + ": " + text] = answer(*ride, text);
        }
        return all;
    }
    // Compares the open athlete, with whatever she has cached, to a copy that has to compute
    // everything anew. The text names the copied folder too, so each call needs a different one.
    void expectWhatAnEmptyCacheGives(const std::string& change)
    {
        SCOPED_TRACE(change);
        athlete->startUpdateDocument();
        // Background work has to end first, or the folder would be copied while its files are
        // still being written.
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
        // A folder is an athlete's when her file has its name.
        const std::string name = "After " + change;
        const std::filesystem::path original = athlete->folderPath(), copy = library.path(name);
        std::filesystem::copy(original, copy, std::filesystem::copy_options::recursive);
        // Only the copy loses its cache; the original keeps the results under test.
        std::filesystem::remove_all(copy / "Cache");
        const std::filesystem::path file = copy / (name + ".zeq4athlete");
        std::filesystem::rename(copy / "Ann.zeq4athlete", file);
        const OpenedDocument<PKAthleteDocument> fresh(file.string());
        ASSERT_TRUE(fresh);
        const auto expected = answers(*fresh);
        const auto found = answers(*athlete);
        ASSERT_EQ(found.size(), expected.size());
        for (const auto& [text, elements] : expected)
            EXPECT_EQ(found.at(text), elements) << text;
        // Counts the steps whose answers differ from those of the step before. The first step
        // counts as well, because last starts empty.
        differing += found != last;
        last = found;
    }

    std::set<std::string> ofAthlete, ofWorkout;
    std::map<std::string, std::string> last;
    unsigned differing = 0;
};

TEST_F(KeptResults, AreThoseOfAnEmptyCacheAfterEveryChange)
{
    // Dated before the earliest ride, so that each ride has a weight for the expressions that
    // divide by it. The birth date does the same for age.
    athlete->setDatedValue(70, AthleteSetting::weight, PKDate::today() - 200u);
    athlete->editFields([](PKAthleteFields& fields) { fields.birthDate = PKDate(1980, 1, 1); });
    athlete->addDefaultAthleteRanges();
    addRide(130, 0.9);
    addRide(20, 1);
    addRide(3, 0.8);
    expectWhatAnEmptyCacheGives("the first rides");
    addRide(40, 1.1);
    expectWhatAnEmptyCacheGives("an import");
    const auto trashed = athlete->findWorkoutByDateTime(dayBefore(20));
    std::string error;
    ASSERT_TRUE(PKApp::current()->deleteFile(athlete->folderPath() + '/' + trashed->path, error)) << error;
    // The file is deleted outside the athlete document, which then has to be told that the workout
    // is gone.
    athlete->safeRemoveWorkoutFromCache(trashed->path);
    expectWhatAnEmptyCacheGives("a deletion");
    edit(40, [](PKWorkoutDocument& ride) { ride.cutSamples(*ride.makeRange(0, 600), Channel::power); });
    expectWhatAnEmptyCacheGives("a cut");
    // From here on the ride is found at 120 days and no longer at 40, as the next edit shows.
    edit(40, [](PKWorkoutDocument& ride) { ride.setStartDateTime(dayBefore(120)); });
    expectWhatAnEmptyCacheGives("a new date");
    edit(120, [](PKWorkoutDocument& ride) { ride.setCompletedTotals({ .stress = 300 }); });
    expectWhatAnEmptyCacheGives("a typed TSS");
    athlete->setDatedValue(200, AthleteSetting::sftp, PKDate::today() - 100u);
    expectWhatAnEmptyCacheGives("a threshold");
    // The weight is 90 only from 60 to 50 days ago, when there is no ride: they are now 130, 120
    // and 3 days old. The latest can still notice it through
    // athleterange(date-90,date,max(weight)), whose days run from 93 to 3 days ago.
    athlete->setDatedValue(90, AthleteSetting::weight, PKDate::today() - 60u);
    athlete->setDatedValue(70, AthleteSetting::weight, PKDate::today() - 50u);
    expectWhatAnEmptyCacheGives("a weight between two rides");
    athlete->editFields([](PKAthleteFields& fields) { fields.gender = "female"; });
    expectWhatAnEmptyCacheGives("a change of gender");
    // The remainder keeps the day within 0 to 6, so 6 is followed by 0. Sums and maxima by "week"
    // then group the days differently.
    library.home->setWeekStart((library.home->weekStart() + 1) % 7);
    expectWhatAnEmptyCacheGives("another start of the week");
    // All ten changes must have altered some answer; a change without effect would prove nothing
    // about the cache.
    EXPECT_EQ(differing, 10u);
}

} // namespace
