/*
 * Drives a whole root widget over a test library and answers the message boxes that come up
 * meanwhile. Athletes, rides and charts are put in the library first; open() then makes the
 * widget, and the show methods explore to a document, deliver posted events and check that it is
 * the one shown. Closing takes the widget down before the library closes its documents.
 */
#include "support/TestRoot.h"

#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKWriter.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "season/madeUpWorkouts.h"
#include "support/waitUntil.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>

namespace {
// A null view gives an empty list, as the loop condition tests it before asking for tabs.
std::vector<std::string> tabLabelsOf(const PKViewWidget* view)
{
    std::vector<std::string> labels;
    for (int index = 0; view && index < view->menubar().tabCount(); ++index)
        labels.push_back(view->menubar().titleForKey(view->menubar().keyAt(index)));
    return labels;
}
} // namespace

TestAnswers::TestAnswers()
{
    // A modal box runs an event loop of its own, so this timer keeps firing while the code that
    // opened the box waits for an answer.
    _timer.callOnTimeout([this] { answer(); });
    _timer.start(5);
}

void TestAnswers::answer()
{
    auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    if (!box)
        return;
    const QString detail = box->informativeText();
    // Without informative text a box is noted as "title: text", with it as "text: informative
    // text".
    _asked.push_back(
        (detail.isEmpty() ? box->windowTitle() + ": " + box->text() : box->text() + ": " + detail)
            .toStdString());
    // Emptied before the call, so it runs once even if it turns the event loop and answer() is
    // entered again.
    if (const auto meanwhile = std::exchange(whileAsking, {}))
        meanwhile();
    // Only the front title is compared. With "Save" and "OK" queued, a box that offers OK and
    // Cancel but no Save gets its escape button, and both titles stay queued for later boxes.
    QAbstractButton* choice = box->escapeButton();
    for (QAbstractButton* button : box->buttons()) {
        if (!buttons.empty() && button->text().toStdString() == buttons.front()) {
            choice = button;
            buttons.pop_front();
            break;
        }
    }
    choice->click();
}

TestRoot::TestRoot(Charts charts)
{
    if (charts == Charts::Default)
        library.home->fillEmptyChartLibrary();
}

TestRoot::~TestRoot()
{
    close();
}

void TestRoot::addLibraryChart(std::string_view kind, std::string_view title, const PKPanelConfig& definition)
{
    PKChartDocument chart;
    chart.setDocumentType(kind);
    chart.setConfiguration(definition.clone());
    PKMemoryWriter writer;
    const std::string path = formatString("%s/%s.zeq4chart", library.home->chartLibraryFolder(kind), title);
    std::string error;
    EXPECT_TRUE(chart.writeDocument(writer) && PKApp::current()->writeFile(path, writer.bytes(), error))
        << error;
}

PKAthleteDocument& TestRoot::addAthlete(std::string_view firstName)
{
    return *library.addAthlete("Smith", firstName);
}

std::string TestRoot::addRide(PKAthleteDocument& athlete, int daysAgo, unsigned seconds)
{
    // 0.375 of a day is nine o'clock, so daysAgo 1 means yesterday at 9:00.
    const PKDateTime morning = PKDateTime(PKApp::current()->now().date, {}) + 0.375;
    PKWorkoutDocument* const ride = athlete.newWorkoutDocument(morning - daysAgo);
    makeUpRide(*ride, { { seconds, 0.8 } }, 250, unsigned(daysAgo));
    ride->updateDocument(nullptr);
    std::string handle;
    EXPECT_TRUE(ride->saveDocumentAsNew(handle));
    // Both paths are copied while the ride is open; its pointer is not to be used after
    // closeDocument.
    const std::string path = ride->path(), relativePath = ride->relativePath();
    ride->closeDocument(handle);
    // Being listed is not enough: the athlete may still be updating, and the test would go on in
    // the middle of that.
    EXPECT_TRUE(waitUntil([&] { return athlete.findWorkoutByPath(relativePath) && !athlete.isUpdating(); }));
    return path;
}

void TestRoot::open(PKSize size)
{
    _root = std::make_unique<PKRootWidget>();
    windowOf(*_root)->resize(int(size.width), int(size.height));
    windowOf(*_root)->show();
    settle();
}

void TestRoot::close()
{
    // The check lets a test call close() itself, with the destructor calling it again.
    if (_root)
        _root->exploreTo({});
    _root.reset();
}

void TestRoot::restart()
{
    // The widget has to go first, since the library closes the documents it may be showing.
    // Athletes returned by addAthlete are closed too, so their references end here.
    close();
    library.restart();
    open();
}

void TestRoot::settle()
{
    // Exploring posts the opening of a document, and that posts notices.
    for (int round = 0; round < 3; ++round)
        QCoreApplication::processEvents();
}

void TestRoot::showAthlete(const PKAthleteDocument& athlete)
{
    const auto& app = *PKApp::current();
    // The address is the home document's path and the athlete's relative path, both in uniform
    // form, with a tab between them.
    _root->exploreTo(
        app.toUniformPath(library.home->path()) + '\t' + app.toUniformPath(athlete.relativePath()));
    settle();
    EXPECT_EQ(shownPath(), athlete.path());
}

void TestRoot::showWorkout(std::string_view path)
{
    _root->exploreToWorkout(path);
    settle();
    EXPECT_EQ(shownPath(), path);
}

std::string TestRoot::shownPath() const
{
    return _root->document() ? _root->document()->path() : std::string();
}

std::string TestRoot::message() const
{
    const PKWidgetBase& text = *_root->descendantNamed("messagetext");
    // A hidden message counts as none, whatever text it still holds.
    return text.isVisible() ? text.text() : std::string();
}

std::vector<std::string> TestRoot::tabs() const
{
    return tabLabelsOf(_root->mainView());
}

std::vector<std::string> TestRoot::lowerTabs() const
{
    return tabLabelsOf(_root->lowerView());
}
