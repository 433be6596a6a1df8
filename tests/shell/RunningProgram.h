/*
 * Runs the program with its main window inside a test. Construction adds an athlete and starts a
 * timer, start() opens the window and returns once it is free and no thread is queued, and end()
 * closes it and quits the background threads. The window lives on the test's own thread, so it
 * gets on only while runUntil() or another event loop handles events. The timer ticks in nested
 * loops too, and so answers a message box or dialog while the code that opened it still waits.
 */
#pragma once

#include "mainwindow/root/PKRootWidget.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "registerRooms.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QMainWindow>
#include <QMenuBar>
#include <QMessageBox>
#include <QTimer>

template <class Condition> bool runUntil(Condition condition)
{
    return waitUntil([&] {
        QCoreApplication::processEvents();
        return bool(condition());
    });
}

// The real main window on a library with Ann Smith in it. Message boxes are read and answered with their
// last button.
class RunningProgram : public testing::Test {
protected:
    RunningProgram()
    {
        registerRooms();
        ann = library.addAthlete("Smith", "Ann");
        QObject::connect(&_clicker, &QTimer::timeout, [this] { answerOpenDialog(); });
        _clicker.start(5);
    }
    ~RunningProgram() override { end(); }

    void start()
    {
        app.newMainWindow();
        bool isReady = false;
        app.whenWindowIsFree([&] { isReady = true; });
        EXPECT_TRUE(runUntil([&] { return isReady && !app.hasQueuedThreads(); }));
    }
    // A test may call this itself, and the destructor then calls it once more.
    void end()
    {
        app.closeWindows();
        EXPECT_TRUE(runUntil([&] { return app.quitBackgroundThreads(); }));
    }
    PKRootWidget& root() const { return *app.rootWidget(); }
    QMainWindow& window() const { return dynamic_cast<QMainWindow&>(*windowOf(root())->window()); }
    // What the menu "Edit" offers when it opens
    std::string offeredEdits() const
    {
        // popup() lets the menu fill itself and returns at once, where exec() would wait for a
        // choice.
        QMenu& menu = *window().menuBar()->actions().at(1)->menu();
        menu.popup({});
        QStringList offered;
        for (const QAction* action : menu.actions()) {
            if (action->isEnabled() && !action->isSeparator())
                offered << action->text().section('\t', 0, 0).remove('&');
        }
        menu.close();
        return offered.join(' ').toStdString();
    }
    std::string logText() const
    {
        // An unreadable log gives the error instead, so that a failed expectation shows it.
        std::string text, error;
        return app.readFile(app.joinPath(app.dataFolder(), "zeq4.log"), text, error) ? text : error;
    }
    void write(const std::string& path, std::string_view bytes) const
    {
        std::string error;
        EXPECT_TRUE(app.makeFolder(app.parentFolder(path), error) && app.writeFile(path, bytes, error))
            << error;
    }

    PAApp& app = *PAApp::current();
    TestLibrary library;
    PKAthleteDocument* ann;
    std::vector<std::string> boxes;
    std::function<void(PKDialogPageBase&)> inNextDialog; // called once, with the dialog open

private:
    void answerOpenDialog()
    {
        QWidget* const modal = QApplication::activeModalWidget();
        if (auto* box = qobject_cast<QMessageBox*>(modal)) {
            boxes.push_back(box->text().toStdString());
            box->escapeButton()->click();
        } else if (auto* drawn = dynamic_cast<PACustomWindow*>(modal); drawn && inNextDialog) {
            // Emptied before the call, as the timer ticks on while the function handles events and
            // would call it again.
            std::exchange(inNextDialog, nullptr)(*drawn->owner()->dialogFrame()->currentPage());
        }
    }

    QTimer _clicker;
};
