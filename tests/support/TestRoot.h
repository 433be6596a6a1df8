#pragma once

#include "mainwindow/root/PKRootWidget.h"
#include "support/TestLibrary.h"

#include <deque>
#include <QTimer>

class PKPanelConfig;

// Answers the message boxes that open while it lives. One that nobody planned for gets its last button.
class TestAnswers {
public:
    TestAnswers();
    std::vector<std::string> takeAsked() { return std::exchange(_asked, {}); } // each as "title: text"

    std::deque<std::string> buttons; // to press, by title
    std::function<void()> whileAsking; // runs once, under the next box

private:
    void answer();
    std::vector<std::string> _asked;
    QTimer _timer;
};

// A whole pane on the invisible screen, over a library of its own. Fill the library, then open the pane:
//
//     TestRoot root;
//     const std::string ride = root.addRide(root.addAthlete("Ann"), 1);
//     root.open();
//     root.showWorkout(ride);
//     root->mainView()->...
//
// Wants registerRooms to have been called.
class TestRoot {
public:
    enum class Charts { None, Default }; // in My Charts
    explicit TestRoot(Charts = Charts::None);
    ~TestRoot();

    // Athletes get the charts that My Charts has when they are added.
    void addLibraryChart(std::string_view kind, std::string_view title, const PKPanelConfig&);
    PKAthleteDocument& addAthlete(
        std::string_view firstName); // her last name is "Smith"; open until a restart
    // Its path. A ride at about 200 W that she has not looked at yet.
    static std::string addRide(PKAthleteDocument&, int daysAgo, unsigned seconds = 300);

    void open(PKSize = { 1280, 800 }); // at the stored place, and settled
    void close(); // as the exit does
    void restart(); // the library too
    PKRootWidget* operator->() const { return _root.get(); }
    PKRootWidget& operator*() const { return *_root; }

    static void settle(); // delivers what was posted
    void showAthlete(const PKAthleteDocument&); // in the list of athletes
    void showWorkout(std::string_view path);
    std::string shownPath() const; // empty when no document is shown
    std::string message() const; // in place of the views; empty while they are there
    std::vector<std::string> tabs() const; // labels, of the main view
    std::vector<std::string> lowerTabs() const;

    TestLibrary library;
    TestAnswers answers;

private:
    std::unique_ptr<PKRootWidget> _root;
};
