/*
 * Drives the page of the dialog that edits one series, and compares what its controls show with
 * what ends up in the chart's configuration. Most tests add a chart, open a series with configure,
 * act on the controls as a user would, and read the result through graph(). The athlete or ride
 * shown by root decides which expressions and units apply, so it is chosen before the dialog
 * opens. Helpers read the colors and underlines of the editor, and build a ride whose results can
 * be worked out by hand.
 */
#include "chartlibrary/config/ConfigDialogTest.h"
#include "chartlibrary/config/series/checkExpression.h"
#include "chartlibrary/config/series/expressionPresets.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/app/PKNotices.h"
#include "widgets/contents/PKFont.h"
#include "widgets/entries/PKColorPickerWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <QClipboard>
#include <QTextBlock>
#include <QTextEdit>

#include <numeric>
#include <span>

namespace {

struct SeriesPage : ConfigDialogTest {
    QTextEdit& editor() const { return dynamic_cast<QTextEdit&>(*windowOf(widget("expr"))); }
    // Reads the formats laid over the text by its layout, which are not part of the document's own
    // character formats. Pending events are settled first so that the coloring is up to date. A
    // range covers its start but not its end, and a position outside all ranges gets a default
    // format, whose color is black.
    QTextCharFormat lookAt(int position) const // in the first line
    {
        TestRoot::settle();
        for (const auto& range : editor().document()->firstBlock().layout()->formats())
            if (range.start <= position && position < range.start + range.length)
                return range.format;
        return {};
    }
    std::string colorOfText(int position) const
    {
        return lookAt(position).foreground().color().name().toStdString();
    }
    // Positions run over the whole text but lookAt knows only the first line, so this suits
    // expressions of a single line.
    std::vector<int> underlined() const
    {
        std::vector<int> positions;
        for (int position = 0; position < editor().toPlainText().size(); ++position)
            if (lookAt(position).fontUnderline())
                positions.push_back(position);
        return positions;
    }
    // Goes through the clipboard and the keyboard shortcut so that the editor's own handling of
    // pasted text takes part. This replaces whatever the clipboard held.
    void paste(const QString& text) const
    {
        QApplication::clipboard()->setText(text);
        QTest::keyClick(enter("expr"), Qt::Key_V, Qt::ControlModifier);
    }
};

// Walks the menu depth first and appends to presets without clearing it, so the caller passes an
// empty list to get an exact count.
void collectPresets(const std::vector<PKMenuItem>& items, std::vector<PKMenuItem>& presets)
{
    for (const PKMenuItem& item : items) {
        if (item.key.starts_with(presetKeyPrefix))
            presets.push_back(item);
        collectPresets(item.subItems, presets);
    }
}

// An hour at 200 W and one at 300 W, at 36 km/h and 90 rpm
std::string addSteppedRide(PKAthleteDocument& athlete)
{
    constexpr uint32_t seconds = 7200;
    std::vector<double> time(seconds), power(seconds, 200);
    // Time counts from 1 to 7200, one value a second, and the second half of the power values is
    // raised to 300.
    std::iota(time.begin(), time.end(), 1);
    std::fill(power.begin() + seconds / 2, power.end(), 300);
    auto frame = std::make_unique<PKDataFrame>();
    frame->createVector(Channel::elapsedtime, seconds, seconds)->setValues(time);
    std::vector<double> distance(seconds);
    // 36 km/h is 0.01 km a second, so the distance after 7200 seconds is 72 km.
    std::ranges::transform(time, distance.begin(), [](double second) { return second / 100; });
    frame->createVector(Channel::elapseddistance, seconds, seconds)->setValues(distance);
    frame->createVector(Channel::power, seconds, seconds)->setValues(power);
    frame->createVector(Channel::speed, seconds, seconds)->setValues(std::vector<double>(seconds, 36));
    frame->createVector(Channel::cadence, seconds, seconds)->setValues(std::vector<double>(seconds, 90));
    PKWorkoutDocument* const ride = athlete.newWorkoutDocument({ PKDate::today() - 3, { 9, 0, 0 } });
    ride->setSportType(Sport::roadBike);
    EXPECT_TRUE(ride->addDataFrame(std::move(frame)));
    ride->updateDocument(nullptr);
    std::string handle;
    EXPECT_TRUE(ride->saveDocumentAsNew(handle));
    // Copied before the document is closed, so that the result does not depend on the ride after
    // that.
    const std::string path = ride->path();
    ride->closeDocument(handle);
    waitUntilIdle();
    return path;
}

} // namespace

TEST_F(SeriesPage, EveryPresetEvaluatesInBothSystems)
{
    root.showWorkout(addSteppedRide(*ann));
    const auto chooseAll
        = [&](const std::vector<PKMenuItem>& menu, const PKGraphConfig& chart, size_t count) {
              std::vector<PKMenuItem> presets;
              collectPresets(menu, presets);
              // The exact count makes a preset that is added or lost show up here, and keeps the
              // loop below from passing on an empty menu.
              EXPECT_EQ(presets.size(), count);
              addChart("Presets", chart);
              configure("series0");
              for (const int system : { 0, 1 })
                  for (const PKMenuItem& preset : presets) {
                      root.library.home->setDefaultUnitsSystem(system);
                      // With everything selected the preset replaces the previous expression
                      // instead of being inserted into it.
                      editor().selectAll();
                      mainPage().selectedPage()->sendAction("expressionmenu", "clicked", preset.key);
                      // A preset's key is the prefix followed by its expression, so putting the
                      // prefix before the stored expression must give the key again.
                      EXPECT_EQ(std::string(presetKeyPrefix) + graph().series[0].expression, preset.key);
                      EXPECT_EQ(text("exprerror"), "") << preset.title;
                      if (preset.title == "Mean maximal curve") {
                          EXPECT_EQ(text("unitsx"), "hms");
                      }
                  }
              return presets;
          };
    const auto presets = chooseAll(workoutExpressionMenu(), powerChart(), 36);

    // Evaluates a preset directly on the ride, without the dialog, and takes the last y value. A
    // failed evaluation gives missingValue, which the comparisons below would not accept.
    const auto lastValue = [&](std::string_view title) {
        PKDocumentBase& workout = *root->document();
        const std::string expression
            = std::ranges::find(presets, title, &PKMenuItem::title)->key.substr(presetKeyPrefix.size());
        const auto result
            = PKWorkoutExpressionParser().evaluate(expression, &workout, workout.findRange("all").get());
        const PKVector* const values = result ? result->findVector("y") : nullptr;
        return values ? values->valueAt(values->count() - 1) : missingValue;
    };
    EXPECT_NEAR(lastValue("Mean maximal 1 hour power"), 300, 0.01);
    // At 36 km/h, 40 km take 4000 seconds. The best stretch has 3600 of them at 300 W and 400 at
    // 200 W: (1080000 + 80000) / 4000 = 290.
    EXPECT_NEAR(lastValue("Mean maximal 40km power"), 290, 0.1);
    // 90 rpm is 9.425 radians a second, and 300 W divided by that is 31.83.
    EXPECT_NEAR(lastValue("Crank Torque"), 31.83, 0.005);
    for (const auto& [system, pace] :
        { std::pair(1, "1:40\u2009min/km"), std::pair(0, "2:41\u2009min/mi") }) {
        // The units are asked for after the system is set, because their label follows it. At 100
        // seconds a kilometer the pace is 1:40, and a mile of 1.609 km takes 161 seconds, or 2:41.
        root.library.home->setDefaultUnitsSystem(system);
        const std::string key = checkExpression("duration/distance", root->document())->units.y;
        EXPECT_EQ(PKApp::current()->unitsByName(key).formatWithLabel(lastValue("Average pace")), pace);
    }

    root.showAthlete(*ann);
    PKAthleteGraphConfig ofAthlete;
    ofAthlete.addSeries();
    chooseAll(athleteExpressionMenu(true), ofAthlete, 9);
}

TEST_F(SeriesPage, ColorsAnExpressionAndTellsItsError)
{
    addChart("Power", powerChart());
    configure("series0");
    type("expr", "avg(meanmax(power, 3600)");
    pause();
    EXPECT_EQ(text("exprerror"), "Expected ',' or ')'.");
    EXPECT_TRUE(widget("exprerror").isVisible());
    EXPECT_EQ(graph().series[0].unitsX(), "");
    // The cursor stands at the end, inside only the first bracket, which has no partner to
    // underline.
    EXPECT_THAT(underlined(), testing::IsEmpty());
    for (int step = 0; step < 10; ++step)
        QTest::keyClick(&editor(), Qt::Key_Left);
    // Ten steps back from 24 put the cursor at 14, within "power", so the brackets around it at 11
    // and 23 are marked. Position 19, checked next, is the first digit of 3600.
    EXPECT_THAT(underlined(), testing::ElementsAre(11, 23));
    EXPECT_EQ(colorOfText(19), "#ff9900");
    root.library.settings->setAppearance(1);
    dialog->refresh();
    EXPECT_EQ(colorOfText(19), "#d98200");
    chooseFromMenu({ "Syntax Coloring" });
    EXPECT_EQ(colorOfText(19), colorOfText(0));
    EXPECT_THAT(underlined(), testing::ElementsAre(11, 23));
    // Turned on again, since the color of a number is checked once more below.
    chooseFromMenu({ "Syntax Coloring" });

    type("expr", "");
    paste(" “🚴” + 7 ");
    // Curly quotes arrive as straight ones. The cyclist takes two UTF-16 units, so the text is 10
    // long and its 7 stands at position 8.
    EXPECT_EQ(text("expr"), " \"🚴\" + 7 ");
    EXPECT_EQ(editor().textCursor().position(), 10);
    EXPECT_EQ(colorOfText(8), "#d98200");

    const float oneLine = widget("expr").frame().height;
    paste(QString("+1\n").repeated(30));
    // The field grows with its text but stops at ten lines, though thirty were pasted. A single
    // line brings it back to its first height.
    EXPECT_NEAR(widget("expr").frame().height,
        10 * PKApp::current()->font(100, false, false, false)->lineHeight(), 1);
    put("expr", "power");
    EXPECT_EQ(widget("expr").frame().height, oneLine);
    EXPECT_FALSE(widget("exprerror").isVisible());
}

TEST_F(SeriesPage, FindsCharactersWhereTheyWereTyped)
{
    // One of them with its accent apart, one with two of them in another order than the composed one.
    const char* text = "\"e\u0301\" 🚴e\u0301\u0323+";
    // Offsets count UTF-16 units of the text as typed. The first e and its accent share one entry,
    // so 1 is followed by 3; the cyclist is a surrogate pair, from 5 to 7; the e with two marks
    // gives 7 and 9. The last entry, 11, is the end of the text.
    EXPECT_THAT(utf16Offsets(text), testing::ElementsAre(0, 1, 3, 4, 5, 7, 9, 10, 11));
}

// A step is an expression that she types, units that she chooses, or the dialog closed and opened again.
TEST_F(SeriesPage, UnitsGoWithTheirExpressionUnlessSheChoseThem)
{
    struct Case {
        std::vector<std::string> steps;
        const char *x, *y;
        int rounding;
    };
    // Units and rounding follow the expression until others are chosen: "np" then "if" goes from
    // WATTS to NONE, but with bpm chosen in between BPM stays. Choosing W again, which "np" has by
    // itself, lets them follow once more. A unit the page does not know is stored as CUSTOM and
    // its text, and outlasts reopening.
    const Case ofAthlete[] = {
        { { "np", "if" }, "DATE", "NONE", automaticPrecision },
        { { "np", "REOPEN", "if" }, "DATE", "NONE", automaticPrecision },
        { { "np", "if", "np" }, "DATE", "WATTS", 0 },
        { { "tss", "distance" }, "DATE", "KM", -1 },
        { { "tss", "sum(tss, dayofweek(date))" }, "NONE", "TSS", 0 },
        { { "tss", "sum(tss)" }, "DATE", "TSS", 0 },
        { { "tss", "sum(tss)", "REOPEN", "sum(tss, sport)" }, "NONE", "TSS", 0 },
        { { "sftp", "200", "REOPEN", "210" }, "DATE", "TSS", 0 },
        { { "meanmax(power)", "20000/x + 250" }, "HMSSHORT", "WATTS", 0 },
        { { "np", "200", "nps", "if" }, "DATE", "NONE", automaticPrecision },
        { { "np", "nps", "REOPEN", "if" }, "DATE", "NONE", automaticPrecision },
        { { "np", "Y bpm", "if", "ef" }, "DATE", "BPM", 0 },
        { { "np", "Y bpm", "nps", "if", "tss" }, "DATE", "TSS", 0 },
        { { "np", "Y bpm", "Y W", "if" }, "DATE", "NONE", automaticPrecision },
        { { "200", "Y W", "if" }, "DATE", "WATTS", 0 },
        { { "ef", "Y watts a beat", "e", "REOPEN", "ef * 2", "np" }, "DATE", "CUSTOMwatts a beat",
            automaticPrecision },
        { { "sum(tss, sport)", "X sports", "REOPEN", "sum(work, sport)" }, "CUSTOMsports", "KJ", 0 },
    };
    // Half-typed words such as "sft" must not upset the units that the finished expression gets,
    // even when the dialog is reopened in between.
    const Case ofRide[] = {
        { { "power", "np", "if" }, "HHMMSS", "NONE", automaticPrecision },
        { { "power", "sft", "sftp" }, "HHMMSS", "WATTS", 0 },
        { { "power", "sft", "REOPEN", "sftp" }, "HHMMSS", "WATTS", 0 },
        { { "power", "sftp", "bin(heartrate, \"heartrate\")" }, "NONE", "HHMMSS", automaticPrecision },
        { { "power", "Y bpm", "p", "Y rpm", "po", "if" }, "HHMMSS", "RPM", 0 },
    };
    const auto expectAll = [&](std::span<const Case> cases, const PKGraphConfig& chart) {
        for (const Case& test : cases) {
            addChart("Own", chart);
            configure("series1");
            // Collects the steps taken, such as " > np > Y bpm > if", so that a failure names its
            // case.
            std::string done;
            for (const std::string& step : test.steps) {
                done += " > " + step;
                // The marker and its space are two characters, so "Y bpm" passes on "bpm".
                if (step.starts_with("Y "))
                    put("unitsy", &step[2]);
                else if (step.starts_with("X "))
                    put("unitsx", &step[2]);
                else if (step != "REOPEN")
                    put("expr", step.c_str());
                else {
                    // A newly opened page has to work out from the stored series whether its units
                    // were chosen.
                    close();
                    configure("series1");
                }
            }
            const PKDataSeriesConfig& series = graph().series.at(1);
            EXPECT_EQ(series.unitsX(), test.x) << done;
            EXPECT_EQ(series.unitsY(), test.y) << done;
            EXPECT_EQ(series.rounding, test.rounding) << done;
            close();
        }
    };
    // The second series is the one under test. It starts with units along x only, next to a
    // complete first one.
    PKWorkoutGraphConfig beside = powerChart();
    beside.addSeries().setUnitsX("HHMMSS");
    // These cases need the ride on show, so they run before root turns to the athlete.
    expectAll(ofRide, beside);
    root.showAthlete(*ann);
    PKAthleteGraphConfig dated;
    addSeries(dated, "tss", "DATE", "TSS");
    dated.addSeries().setUnitsX("DATE");
    expectAll(ofAthlete, dated);
}

TEST_F(SeriesPage, AnotherColorLeavesAnAreaTransparentAndMakesALineSolid)
{
    const PKColor faintGrey(0.5f, 0.5f, 0.5f, 0.25f), grey(0.5f, 0.5f, 0.5f, 1), red(1, 0, 0, 1);
    const std::pair<const char*, float> alphas[] = { { "area", 0.25f }, { "line", 1 } };
    for (const auto& [type, alpha] : alphas) {
        PKWorkoutGraphConfig chart = chartOf("elevation", "HHMMSS", "METERS");
        chart.series[0].chartType = type;
        chart.series[0].color = faintGrey;
        addChart("Heights", chart);
        configure("series0");
        auto& button = widget<PKColorPickerWidget>("color");
        // The button shows the color as solid although the series is stored with an alpha of 0.25.
        EXPECT_TRUE(objectsEqual(button.color(), grey));
        // Red is picked with an alpha of 1; the area keeps its own 0.25 and the line takes the 1.
        // Raising "changed" tells the page of a color set from code.
        button.nativeWidget()->setColor(red);
        button.raise("changed");
        EXPECT_TRUE(objectsEqual(graph().series[0].color, PKColor(1, 0, 0, alpha))) << type;
        close();
    }
}

TEST_F(SeriesPage, AScatteredSeriesIsShownAsALineAndKeepsItsWordUntilSheChoosesAnotherType)
{
    PKWorkoutGraphConfig older = powerChart();
    older.series[0].chartType = "scatter";
    older.series[0].lineStyle = "none";
    const std::string path = addChart("Older", older).path();
    // Waits first, so that a save still under way would be seen in the bytes.
    const auto fileBytes = [&] {
        waitUntilIdle();
        std::string bytes, error;
        EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << error;
        return bytes;
    };
    const std::string before = fileBytes();
    configure("series0");
    EXPECT_TRUE(dynamic_cast<PKButtonWidget&>(*widget("charttype").childNamed("line")).isChecked());
    // Line is already shown as chosen, so choosing it must not replace the stored "scatter". The
    // comparison of the file's bytes would reveal any rewriting.
    choose("charttype", "line");
    close();
    EXPECT_EQ(fileBytes(), before);

    configure("series0");
    choose("charttype", "bar");
    EXPECT_EQ(graph().series[0].chartType, "bar");
    document->setConfiguration(older.clone()); // which fills the controls anew
    // Makes the open dialog take up the configuration just set. Filling the controls shows "line"
    // but must not write it back, so the stored type is still "scatter".
    PKApp::current()->sendStringNotification(Notice::chartChanged, document->fileName());
    EXPECT_EQ(text("charttype"), "line");
    EXPECT_EQ(graph().series[0].chartType, "scatter");
}

TEST_F(SeriesPage, AChannelOfALayoutKeepsItsExpression)
{
    addChart("Lanes", PKWorkoutLanesPanelConfig());
    configure("series@power");
    EXPECT_FALSE(widget("expr").isEnabled());
    EXPECT_FALSE(mainPage().childNamed("griddelete")->isEnabled());
    // A stacked bar is not accepted for this channel and the type stays "line", while an area is
    // accepted.
    choose("charttype", "stackedbar");
    EXPECT_EQ(graph().findSeries("series@power")->chartType, "line");
    choose("charttype", "area");
    choose("linestyle", "none");
    EXPECT_EQ(graph().findSeries("series@power")->chartType, "area");
    // Without a line there is no weight to set, so its control is hidden.
    EXPECT_FALSE(widget("lineweight").isVisible());
}
