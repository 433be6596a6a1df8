#pragma once

#include <QObject>

// Has nothing dragged in the lists of Qt's own file dialog: a slip of the mouse would move a folder into the
// one beside it, without a question.
class PAFileDialogFilter : public QObject {
public:
    PAFileDialogFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;
};
