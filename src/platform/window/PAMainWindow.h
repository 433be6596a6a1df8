#pragma once

#include "platform/window/PACloseBoxFilter.h"

#include <memory>
#include <QDeadlineTimer>
#include <QMainWindow>

class PKRootWidget;

// The program's window: a menu bar above one pane. It wants the settings and the home document to be open.
class PAMainWindow : public QMainWindow {
public:
    PAMainWindow(); // hidden, at the place where the last one was
    ~PAMainWindow() override;

    void storeState() const;
    void leaveDocuments(); // the pane lets go of everything that it shows
    // Whether a key was pressed a moment ago, here or in a dialog that leaves the window usable
    bool isTypedIn() const { return !_typing.hasExpired(); }

protected:
    void closeEvent(QCloseEvent*) override;
    bool event(QEvent*) override;
    bool eventFilter(QObject*, QEvent*) override;
    bool focusNextPrevChild(bool next) override;

private:
    void restorePlace();
    void showTitle();
    void focusRows(); // of the explorer
    void countUseOfField(const QObject* receiver);

    std::unique_ptr<PKRootWidget> _root;
    PACloseBoxFilter _closeBox { *this };
    // The size that a start without a monitor gave the window. Until she changes it, her own place stays
    // stored.
    QSize _sizeWithoutMonitor;
    QDeadlineTimer _typing;
};
