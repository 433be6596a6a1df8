/*
 * Gives tests a window with a ride in it and the moves of a user in the dialog that configures a
 * chart. addChart stores a chart and selects its tab, configure opens the dialog and remembers it
 * in dialog, and the helpers for clicking and typing then work on the page selected there. They
 * follow document and dialog without a check, so addChart and configure have to come first. stored
 * reads the file back to show what has really been saved.
 */
#pragma once

#include "chartlibrary/config/PKChartMainPage.h"
#include "core/app/waitUntilIdle.h"
#include "core/encoding/PKReader.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/ChartedRide.h"
#include "support/TestRoot.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <gmock/gmock.h>
#include <QMenu>
#include <QTest>

// A whole pane that shows a ride of Ann's, and a user at the dialog that configures one of its charts.
struct ConfigDialogTest : testing::Test {
    explicit ConfigDialogTest(TestRoot::Charts charts = TestRoot::Charts::None)
        : root(charts)
    {
        // Set before the window opens; tests that want miles switch to 0.
        root.library.home->setDefaultUnitsSystem(1);
        ann = &root.addAthlete("Ann");
        // Its 1800 seconds are where the time axis ends in the tests of limits.
        ride = root.addRide(*ann, 1, 1800);
        root.open();
        root.showWorkout(ride);
        lastWindow.show();
    }

    static PKWorkoutGraphConfig chartOf(std::string_view expression, std::string_view x, std::string_view y)
    {
        PKWorkoutGraphConfig chart;
        addSeries(chart, expression, x, y);
        return chart;
    }
    static PKWorkoutGraphConfig powerChart() { return chartOf("power", "HHMMSS", "WATTS"); }

    PKViewWidget& view() const { return *root->mainView(); }
    // As the selected tab
    PKChartDocument& addChart(std::string_view title, const PKPanelConfig& definition)
    {
        document = ann->addChartDocument(view().kind(), view().sportGroup(), title, definition, {});
        document->takeSnapshot(*document->configuration());
        view().rebuildTabs(document->fileName());
        waitForPanel();
        return *document;
    }
    void waitForPanel() const
    {
        // Computing goes on while events are handled, so each poll settles them first. A view
        // without a panel counts as ready.
        EXPECT_TRUE(waitUntil([&] {
            TestRoot::settle();
            return !view().currentPanel() || !view().currentPanel()->isBusy();
        }));
    }
    // Throws std::bad_cast if the document holds another kind of panel.
    const PKGraphConfig& graph() const { return dynamic_cast<PKGraphConfig&>(*document->configuration()); }
    PKGraphWidget& graphWidget() const { return dynamic_cast<PKGraphWidget&>(*view().currentPanel()); }
    // What a program that is killed now would find.
    static std::unique_ptr<PKPanelConfig> stored(const std::string& path)
    {
        // Saves may still be under way; reading earlier could find the old file.
        waitUntilIdle();
        std::string bytes, error;
        EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << error;
        PKMemoryReader reader(bytes);
        // A separate document, so edits that are only in the memory of the open one do not show.
        PKChartDocument chart;
        EXPECT_TRUE(chart.loadDocument(reader, {}, error)) << error;
        return chart.configuration()->clone();
    }

    void configure(std::string_view tag = {})
    {
        view().configureChart(view().selectedChartKey(), tag);
        findDialog(view());
    }
    void findDialog(const PKWidgetBase& owner)
    {
        // The dialog is registered under the name of its owner, which is the view or, for some
        // tiles, the dashboard.
        dialog
            = dynamic_cast<PKDialogFrameBase*>(PKApp::current()->findDialog("chartconfig|" + owner.name()));
        // A failure leaves this function but not the calling test.
        ASSERT_TRUE(dialog);
        TestRoot::settle();
    }
    // Ends with "cancel", yet edits are not taken back: tests find them in the file afterwards.
    void close() { dialog->endDialog("cancel"); }
    PKChartMainPage& mainPage() const { return dynamic_cast<PKChartMainPage&>(*dialog->currentPage()); }
    PKVirtualGridWidget& list() const
    {
        return dynamic_cast<PKVirtualGridWidget&>(*mainPage().childNamed("objectlist"));
    }
    std::vector<std::string> rows() const
    {
        std::vector<std::string> captions;
        for (int row = 0; row < list().shownRowCount(); ++row)
            captions.push_back(list().cellText(row, "object"));
        return captions;
    }
    void select(std::string_view tag) const { list().selectRow(list().dataSource()->rowForKey(tag), false); }
    static void click(const PKWidgetBase& target)
    {
        // Hits the target 8 pixels from its upper left corner.
        QTest::mouseClick(windowOf(target), Qt::LeftButton, {}, { 8, 8 });
    }
    void clickBelowList(std::string_view button) const { click(*mainPage().childNamed(button)); }

    // Looks on the selected page alone, so the right row has to be selected first. A widget of
    // another type than asked for throws.
    template <class Widget = PKWidgetBase> Widget& widget(std::string_view name) const
    {
        return dynamic_cast<Widget&>(*mainPage().selectedPage()->childNamed(name));
    }
    std::string text(std::string_view name) const { return widget(name).text(); }
    void choose(std::string_view segments, std::string_view choice) const
    {
        click(*widget(segments).childNamed(choice));
    }
    QWidget* enter(std::string_view name) const
    {
        // Qt gives the keyboard focus to widgets of the active window, so the window has to be
        // active first.
        windowOf(*dialog.get())->activateWindow();
        EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == windowOf(*dialog.get()); }));
        windowOf(widget(name))->setFocus();
        // May be a field inside the named widget, and it is the one that takes the keys.
        return QApplication::focusWidget();
    }
    // In the place of what is there; the edit goes on.
    void type(std::string_view name, const char* keys) const
    {
        QWidget* const field = enter(name);
        QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(field, Qt::Key_Delete);
        QTest::keyClicks(field, keys);
    }
    // Unlike type, it ends the edit by taking the focus away.
    void put(std::string_view name, const char* keys) const
    {
        type(name, keys);
        QApplication::focusWidget()->clearFocus();
    }
    // Fires the timer that follows typing at once, so no test has to wait for it.
    static void pause() { PKApp::current()->fireTimer("completetimer"); }

    // Opens the menu of expressions, and closes it after the visit.
    void inMenu(const std::function<void(QMenu&)>& visit) const
    {
        // The click below does not return while the menu is open, so the visit has to be queued
        // first. For the same reason the references that it captures stay valid.
        QTimer::singleShot(0, [&] {
            auto& menu = dynamic_cast<QMenu&>(*QApplication::activePopupWidget());
            visit(menu);
            menu.close();
        });
        click(widget("exprlabel"));
    }
    void chooseFromMenu(const std::vector<QString>& titles) const
    {
        inMenu([&](QMenu& top) {
            QMenu* menu = &top;
            for (const QString& title : titles) {
                const QList<QAction*> actions = menu->actions();
                QAction* const action = *std::ranges::find(actions, title, &QAction::text);
                // Return triggers the active action of the innermost menu, so each level is
                // activated on the way down.
                menu->setActiveAction(action);
                if (action->menu())
                    menu = action->menu();
            }
            QTest::keyClick(menu, Qt::Key_Return);
        });
    }

    // Declared before root and therefore destroyed after it.
    QWidget lastWindow; // a dialog that closes when no other window is open ends the program
    TestRoot root;
    PKAthleteDocument* ann;
    std::string ride;
    PKChartDocument* document = nullptr;
    // Becomes null when the dialog is destroyed, which is how tests see that it has ended.
    PKWeakPointer<PKDialogFrameBase> dialog;
};
