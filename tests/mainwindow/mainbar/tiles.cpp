/*
 * Checks the athlete's tiles in the main bar and the dialogs that set their limits and constants.
 * The first tests call the plain rules for states and accepted values; the others use a fixture
 * with a bar in a shown window, reading the tiles through shownTiles and working the dialogs
 * through inDialog. There, type and enter press keys in a field, the page corrects or keeps the
 * entry, and the test then looks at the athlete's stored fields. Dialogs are modal, so their edits
 * must be queued before they open.
 */
#include "mainwindow/mainbar/PKAthleteInfoWidget.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/mainbar/PKTileDialogPage.h"
#include "mainwindow/mainbar/tileDialogs.h"
#include "mainwindow/mainbar/tileSettings.h"
#include "mainwindow/TestExplorer.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <QImage>
#include <QTimer>
#include <set>

namespace {
class Tiles : public testing::Test {
protected:
    Tiles()
    {
        // The bar needs its size before the relayout, which places the tiles that the tests
        // measure and press.
        bar.setFrame({ 0, 0, 1280, 60 });
        window.relayout();
    }
    using RunDialog = void (*)(PKCustomWidget*, PKAthleteDocument&);
    // The dialog is closed as soon as that is done.
    void inDialog(RunDialog run, const std::function<void(PKDialogPageBase&)>& edit)
    {
        // Queued first, because run() returns only when the dialog has closed; the timer fires in
        // the dialog's own event loop. Capturing by reference works for the same reason.
        QTimer::singleShot(0, qApp, [&] {
            // The open dialog is the window's last child; the cast throws if it is anything else.
            auto& dialog = dynamic_cast<PKModalDialog&>(*window.children().back());
            edit(*dialog.currentPage());
            // Closing through "cancel" does not undo the edits: the tests below find them stored.
            dialog.currentPage()->childNamed("cancel")->raise("clicked");
        });
        run(&window, ann);
    }
    // Hidden tiles are left out, so a text looks like "250 sFTP" and the count shrinks with the
    // bar.
    Texts shownTiles() const
    {
        Texts texts;
        for (const auto& tile : info.tiles()) {
            if (tile.value->isVisible())
                texts.push_back(tile.value->title() + ' ' + tile.caption->title());
        }
        return texts;
    }

    // The order of these members matters, since ann, bar and info are each initialized from one
    // declared above.
    TestLibrary library;
    PKAthleteDocument& ann = *library.addAthlete("Smith", "Ann");
    ShownWindow window { { 1280, 60 } };
    PKMainBarWidget& bar = window.make<PKMainBarWidget>("maintoolbar");
    PKAthleteInfoWidget& info = dynamic_cast<PKAthleteInfoWidget&>(*bar.childNamed("athleteinfo"));
};

// Presses real keys. With replace false the text goes on from what is already there, as when
// someone pauses while typing.
void type(PKDialogPageBase& page, std::string_view field, const char* text, bool replace = true)
{
    auto* const entry = dynamic_cast<QLineEdit*>(windowOf(*page.childNamed(field)));
    if (replace) {
        // Deleting first means that an empty text clears the field.
        entry->selectAll();
        QTest::keyClick(entry, Qt::Key_Delete);
    }
    QTest::keyClicks(entry, text);
}

// Types, commits at once and returns what the field then shows, which may be a corrected value: 90
// comes back as "84" for the CTL constant.
std::string enter(PKDialogPageBase& page, std::string_view field, const char* text)
{
    type(page, field, text);
    page.commitPending();
    return page.textForName(field);
}
} // namespace

TEST(TileState, IsFlaggedOnlyBeyondALimit)
{
    const PKAlertLimits limits = PKAthleteFields().ctlLimits;
    using enum TileState;
    // A limit itself still belongs to the milder state: 130 is normal and 131 a warning, 145 a
    // warning and 146 an alert, and likewise 25 and 24.9 at the low end. A missing value is never
    // flagged.
    const std::pair<double, TileState> cases[] = { { 130, Normal }, { 131, Warning }, { 145, Warning },
        { 146, Alert }, { 40, Normal }, { 25, Warning }, { 24.9, Alert }, { missingValue, Normal } };
    for (const auto& [value, expected] : cases)
        EXPECT_EQ(tileState(value, limits), expected) << value;
    // Without limits, even an extreme value is normal.
    EXPECT_EQ(tileState(-1000, {}), Normal);
}

TEST(TileSettings, KeepLimitsInOrderAndWithinBounds)
{
    using Limits = PKAlertLimits;
    const PKAthleteFields athlete;
    // A typed limit stops at its neighbour or at the outer bound of its tile: a low alert of 50
    // becomes 40, the low warning, and a high alert of 900 becomes 500. It is also rounded, to
    // whole numbers for ATL (80.5 to 81) and to tenths for the ramp (-0.25 to -0.3).
    const std::tuple<const TileSettings&, double Limits::*, double, double> cases[] = {
        { ctlSettings, &Limits::alertLow, 50, 40 },
        { ctlSettings, &Limits::alertLow, -5, 0 },
        { ctlSettings, &Limits::alertHigh, 1, 130 },
        { ctlSettings, &Limits::alertHigh, 900, 500 },
        { ctlSettings, &Limits::warningLow, 10, 25 },
        { atlSettings, &Limits::warningLow, 95, 90 },
        { atlSettings, &Limits::warningHigh, 80.5, 81 },
        { tsbSettings, &Limits::alertLow, -600, -500 },
        { tsbSettings, &Limits::warningHigh, -5, 0 },
        { rampSettings, &Limits::warningHigh, 60, 5 },
        { rampSettings, &Limits::alertHigh, 60, 50 },
        { rampSettings, &Limits::alertLow, -0.25, -0.3 },
    };
    // Two member pointers are at work: tile.limits picks the tile's set of limits, and limit picks
    // the one being typed.
    for (const auto& [tile, limit, typed, expected] : cases)
        EXPECT_DOUBLE_EQ(acceptedLimit(tile, athlete.*tile.limits, limit, typed), expected) << typed;

    EXPECT_EQ(acceptedConstant(ctlSettings, athlete, 10), 24);
    EXPECT_EQ(acceptedConstant(atlSettings, athlete, 30), 24);
    EXPECT_EQ(acceptedConstant(rampSettings, athlete, 0), 7);
    // When the stored constants are the wrong way round, each one bounds the other: CTL cannot go
    // below the ATL constant of 30, nor ATL above the CTL constant of 20.
    PKAthleteFields odd;
    odd.ctlConstant = 20;
    odd.atlConstant = 30;
    EXPECT_EQ(acceptedConstant(ctlSettings, odd, 10), 30);
    EXPECT_EQ(acceptedConstant(atlSettings, odd, 22), 20);
}

TEST_F(Tiles, ShowTheAthleteAndFollowHer)
{
    bar.setDocument(&ann, true);
    EXPECT_TRUE(bar.childNamed("backbutton")->isVisible());
    EXPECT_EQ(shownTiles().at(4), "-- PMAX");
    EXPECT_EQ(shownTiles().back(), "250 sFTP");

    ann.setDatedValue(265, AthleteSetting::sftp, PKDate::today());
    // The notice carries a document's path. One for another document must leave the old 250 in
    // place, although the athlete already has 265.
    const PKStringObject other("other"), hers(ann.path());
    bar.onUpdate(Notice::documentChanged, &other);
    EXPECT_EQ(shownTiles().back(), "250 sFTP");
    bar.onUpdate(Notice::documentChanged, &hers);
    EXPECT_EQ(shownTiles().back(), "265 sFTP");

    // At each width a tile is shown only if its caption ends inside the widget, and value and
    // caption come and go together.
    for (float width = 800; width >= 640; width -= 20) {
        bar.setFrame({ 0, 0, width, 60 });
        bar.relayout();
        for (const auto& tile : info.tiles()) {
            EXPECT_EQ(tile.value->isVisible(), tile.caption->frame().right() <= info.size().width);
            EXPECT_EQ(tile.value->isVisible(), tile.caption->isVisible());
        }
    }
    EXPECT_LT(shownTiles().size(), 5u);

    bar.setDocument(nullptr, true);
    EXPECT_EQ(shownTiles(), Texts());
    EXPECT_FALSE(bar.childNamed("backbutton")->isVisible());
}

TEST_F(Tiles, AWarningStandsOutFromTheBarInBothSchemes)
{
    addWorkout(ann, PKDate::today() - 1, "Ride");
    // One ride leaves the fitness very low. With the low alert at 0 it counts as a warning instead
    // of an alert.
    ann.editFields([](PKAthleteFields& fields) { fields.ctlLimits.alertLow = 0; });
    for (const int scheme : { 1, 0 }) {
        PKApp::current()->loadColorScheme(scheme);
        bar.refresh();
        bar.setDocument(&ann, false);
        const auto& fitness = info.tiles().front();
        EXPECT_EQ(fitness.state, TileState::Warning);

        const PKRect text = fitness.caption->frame();
        // The caption's frame counts from the info widget, so that widget's x is added to find it
        // in the bar.
        const QImage picture
            = windowOf(bar)
                  ->grab(QRectF(info.frame().x + text.x, text.y, text.width, text.height).toRect())
                  .toImage();
        std::set<int> greys;
        // One index runs over all pixels: the remainder is the column, the quotient the row.
        for (int pixel = 0; pixel < picture.width() * picture.height(); ++pixel)
            greys.insert(qGray(picture.pixel(pixel % picture.width(), pixel / picture.width())));
        // The lightest and darkest grey must differ by more than 80 of 255; an empty picture
        // counts as 0 and fails.
        EXPECT_GT(greys.empty() ? 0 : *greys.rbegin() - *greys.begin(), 80) << scheme;
    }
}

TEST_F(Tiles, OnlyTheFirstFourCanBePressed)
{
    bar.setDocument(&ann, false);
    // The third and first tiles react, on caption or value alike; the fifth must stay silent.
    for (const PKContent* content :
        { info.tiles()[2].caption, info.tiles()[4].value, info.tiles()[0].value }) {
        const PKPoint point { content->frame().x + 2, content->frame().y + 2 };
        info.mouseDown(point, 0);
        info.mouseUp(point, 0);
    }
    // Clicks are delivered by the event loop and not within mouseUp, so nothing has arrived yet.
    EXPECT_EQ(window.actions, Texts());
    QCoreApplication::processEvents();
    EXPECT_EQ(window.actions, (Texts { "tsbbutton clicked", "ctlbutton clicked" }));
}

TEST_F(Tiles, DialogStoresNumbersAndNothingElse)
{
    addWorkout(ann, PKDate::today() - 1, "Ride");
    // Taken before the dialog, to compare with the value under the new constant.
    const double fitness = ann.metricValue(AthleteMetric::ctl);
    inDialog(runCtlPreferencesDialog, [&](PKDialogPageBase& page) {
        EXPECT_EQ(page.textForName("constant"), "42");
        // The letter makes this no number, so the old 42 returns.
        EXPECT_EQ(enter(page, "constant", "4o"), "42");
        EXPECT_EQ(enter(page, "constant", "90"), "84");
        EXPECT_EQ(enter(page, "alertlow", ""), "0");

        // The pause must not correct the "1" to the lowest allowed 130, or the next keys would
        // make 13050 instead of 150.
        type(page, "alerthigh", "1");
        page.childNamed("alerthigh")->raise("completed"); // as after a pause
        type(page, "alerthigh", "50", false);
    });
    EXPECT_EQ(ann.fields().ctlConstant, 84);
    EXPECT_EQ(ann.fields().ctlLimits.alertHigh, 150);
    // The metric is recalculated in its own time, hence the wait. Doubling the constant from 42 to
    // 84 about halves the effect of one ride, which 0.6 allows for.
    EXPECT_TRUE(waitUntil([&] { return ann.metricValue(AthleteMetric::ctl) < 0.6 * fitness; }));
}

TEST_F(Tiles, DialogKeepsWhatWasTypedJustBeforeClose)
{
    inDialog(runRampPreferencesDialog, [](PKDialogPageBase& page) {
        // Nothing commits this entry before the dialog closes, yet it must be stored, rounded to
        // 7.3.
        type(page, "alerthigh", PKApp::current()->decimalPoint() == "," ? "7,25" : "7.25");
    });
    EXPECT_DOUBLE_EQ(ann.fields().rampLimits.alertHigh, 7.3);
    EXPECT_TRUE(waitUntil([&] { return !ann.isModified(); })); // it is saved, too
    // The check of the decimal comma runs only if inPlace accepts the locale.
    if (!inPlace("de_DE.UTF-8"))
        return;
    inDialog(runRampPreferencesDialog,
        [](PKDialogPageBase& page) { EXPECT_EQ(page.textForName("alerthigh"), "7,3"); });
}

TEST_F(Tiles, DialogsFitTheirTexts)
{
    // All four pages go through the same layout check, as their texts differ.
    checkPageLayouts([&](ShownWindow& window) {
        for (const TileSettings* tile : { &ctlSettings, &atlSettings, &tsbSettings, &rampSettings })
            window.make<PKTileDialogPage>(tile->pageName, *tile, ann);
    });
}

TEST_F(Tiles, Gallery)
{
    for (int daysAgo : { 1, 2 })
        addWorkout(ann, PKDate::today() - daysAgo, "Ride");
    ann.editFields([](PKAthleteFields& fields) { fields.atlLimits.alertLow = 0; });
    writeGalleryPicture("mainBar", { 1100, 130 }, [&](ShownWindow& window) {
        // The same bar wide and narrow, one below the other, to show which tiles drop out.
        for (const PKRect& frame : { PKRect(0, 0, 1100, 60), PKRect(0, 70, 640, 60) }) {
            auto& shown = window.make<PKMainBarWidget>("maintoolbar");
            shown.setFrame(frame);
            shown.setDocument(&ann, true);
            shown.splitLeftButton().nativeWidget()->setChecked(true);
        }
    });
    writeGalleryPicture("tileDialogs", { 720, 380 }, [&](ShownWindow& window) {
        int place = 0;
        for (const TileSettings* tile : { &ctlSettings, &atlSettings, &tsbSettings, &rampSettings }) {
            auto& page = window.make<PKTileDialogPage>(tile->pageName, *tile, ann);
            page.create();
            // Places the pages two by two: page 3 goes to 360, 190. The size is read after
            // create().
            page.setFrame({ { 360.f * float(place % 2), 190.f * float(place / 2) }, page.size() });
            page.setVisible(true);
            ++place;
        }
    });
}
