/*
 * Builds known workouts for explorer tests and wraps one explorer for them to work on. addWorkout
 * fills a workout, by recordSteadily or by the test's own edit, saves it and waits until the
 * athlete's update has ended. TestExplorer reads rows and selection straight from the widget,
 * while what the widget raises gathers in window.actions. takeChanges and waitForExpression both
 * empty that log, so changes have to be taken before a search, or they are lost.
 */
#pragma once

#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"
#include "widgets/entries/PKComboWidget.h"

#include <gtest/gtest.h>
#include <QLineEdit>
#include <QTest>

#include <algorithm>

using Texts = std::vector<std::string>;
using WorkoutEdit = std::function<void(PKWorkoutDocument&)>;

// Ten minutes, with each channel at one value.
inline void recordSteadily(PKWorkoutDocument& workout, const std::map<std::string_view, double>& channels)
{
    constexpr uint32_t count = 600;
    auto frame = std::make_unique<PKDataFrame>();
    const auto add = [&](std::string_view name, double first, double step) {
        std::vector<double> values(count);
        for (uint32_t row = 0; row < count; ++row)
            values[row] = first + step * row;
        frame->createVector(name, count, count)->setValues(values);
    };
    // Elapsed time runs from 1 to 600, one row a second.
    add(Channel::elapsedtime, 1, 1);
    for (const auto& [name, value] : channels)
        add(name, value, 0);
    // Distance follows from the speed per hour: at 30 each row adds 30 / 3600, and the last of the
    // 600 rows holds 5.
    if (const auto speed = channels.find(Channel::speed); speed != channels.end())
        add(Channel::elapseddistance, speed->second / 3600, speed->second / 3600);
    EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
    workout.addEntireWorkoutRange();
}

inline void waitForUpdate(PKAthleteDocument& athlete)
{
    // Saves come first, so that the update finds the finished files.
    PKApp::current()->finishSaves();
    athlete.startUpdateDocument();
    EXPECT_TRUE(waitUntil([&] { return !athlete.isUpdating(); }));
}

// Answers its key in the list. Without an edit it is a ride of 200 W.
inline std::string addWorkout(
    PKAthleteDocument& athlete, const PKDate& day, std::string_view title, const WorkoutEdit& edit = {})
{
    PKWorkoutDocument& workout = *athlete.newWorkoutDocument({ day, PKTime(9, 0, 0) });
    workout.setTitle(title);
    workout.setSportType(Sport::roadBike);
    if (edit)
        edit(workout);
    else
        recordSteadily(workout, { { Channel::power, 200 }, { Channel::speed, 30 } });
    workout.updateDocument(nullptr);
    std::string handle;
    EXPECT_TRUE(workout.saveDocumentAsNew(handle));
    // Copied while the handle still holds the document; after closeDocument the reference may
    // point to nothing.
    const std::string key = workout.relativePath();
    workout.closeDocument(handle);
    waitForUpdate(athlete);
    return key;
}

// An explorer alone in a window. It hears only the notices that a test gives it.
class TestExplorer {
public:
    explicit TestExplorer(PKExplorerWidget::Kind kind, PKSize size = { 320, 600 })
        : window(size)
        , _explorer(window.make<PKExplorerWidget>(
              kind == PKExplorerWidget::Kind::Ranges ? "filterexplorer" : "explorerwidget", kind))
    {
        _explorer.setFrame(window.bounds());
        window.relayout();
    }
    PKExplorerWidget* operator->() const { return &_explorer; }
    PKExplorerListWidget& list() const { return *_explorer.visibleList(); }
    PKComboWidget& box() const { return dynamic_cast<PKComboWidget&>(*_explorer.childNamed("filterwidget")); }

    Texts names() const
    {
        Texts names;
        for (int row = 0; row < _explorer.rowCount(); ++row)
            names.push_back(list().itemAt(row)->displayName());
        return names;
    }
    std::string selectedNames() const
    {
        Texts names;
        for (const auto& item : _explorer.selectedItems())
            names.push_back(item->displayName());
        return joinStrings(", ", names);
    }
    // The arguments of its "changed" since the last call
    Texts takeChanges()
    {
        const std::string changed = _explorer.name() + " changed";
        Texts changes;
        // Takes the whole log, so actions of other senders are dropped as well.
        for (const std::string& action : std::exchange(window.actions, {})) {
            // What follows the blank is the argument: "explorerwidget changed all" gives "all".
            // Without an argument the action ends before that place, and min turns the start into
            // the end of the text, which gives an empty string where substr would throw.
            if (action.starts_with(changed))
                changes.push_back(action.substr(std::min(action.size(), changed.size() + 1)));
        }
        return changes;
    }
    void announce(const PKDocumentBase& document)
    {
        // Lives only as long as the call, which goes straight to this explorer.
        const PKStringObject path(document.path());
        _explorer.onUpdate(Notice::documentChanged, &path);
    }
    // Real key strokes, as opposed to filter, which sets the whole text at once. The old text is
    // selected first, so the first key replaces it.
    void type(const char* text) const
    {
        auto* const field = windowOf(box())->findChild<QLineEdit*>();
        field->selectAll();
        field->setFocus();
        QTest::keyClicks(field, text);
    }
    void filter(std::string_view text) const
    {
        box().setText(text);
        QCoreApplication::processEvents(); // the list follows after the click that may have ended the typing
    }
    // For a text that is no range's name: returns when the worker has had its say.
    void search(std::string_view text)
    {
        box().setText(text);
        waitForExpression();
    }
    void waitForExpression()
    {
        // Old answers must not count, so only one that arrives from here on ends the wait.
        window.actions.clear();
        EXPECT_TRUE(waitUntil([&] {
            QCoreApplication::processEvents();
            return std::ranges::count(window.actions, " expressionanswered") > 0;
        }));
    }

    // Declared before the explorer, which the constructor makes inside it.
    ShownWindow window;

private:
    PKExplorerWidget& _explorer;
};
