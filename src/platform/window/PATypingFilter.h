#pragma once

#include <QDeadlineTimer>
#include <QObject>

// Keeps the keys from a box that comes by itself, until nobody has typed for a second. The box takes the
// keyboard from whoever is writing in another program, and her next blank would press its button. One is made
// before the box, and goes after it.
class PATypingFilter : public QObject {
public:
    PATypingFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    void wait();

    QDeadlineTimer _pause;
};
