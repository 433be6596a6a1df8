#pragma once

#include <QDeadlineTimer>
#include <QObject>

// Keeps the keys from each box that comes by itself, until it has had the keyboard for a second in which
// nobody typed, or is clicked. The box takes the keyboard from whoever is writing in another program, and her
// next blank would press its button. One is made before the first box, and goes after the last.
class PATypingFilter : public QObject {
public:
    PATypingFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    void wait();

    QDeadlineTimer _pause; // over once the open box takes keys
};
