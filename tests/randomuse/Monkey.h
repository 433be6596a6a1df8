#pragma once

#include <QObject>
#include <QPoint>

#include <random>

class QMenu;
class QUrl;
class QWidget;

// Uses whatever is on the screen with mouse and keys, and prints what it does. It never ends the program,
// opens no other one, picks no file, and deletes only athletes who have no name yet.
class Monkey : public QObject {
    Q_OBJECT
public:
    explicit Monkey(unsigned seed);
    ~Monkey() override;
    // A step that opens a dialog or a menu returns when later ones, called meanwhile, have closed it.
    void step();
    bool happensOnceIn(int times) { return below(times) == 0; }

private Q_SLOTS:
    void ignoreUrl(const QUrl&) { }

private:
    int below(int limit) { return int(_random() % unsigned(std::max(limit, 1))); }
    template <class List> auto oneOf(const List& list)
    {
        return std::begin(list)[below(int(std::size(list)))];
    }
    QPoint pointIn(const QWidget&);
    QWidget* anyWidgetIn(QWidget& window);
    QString anyText();

    void useMenu(QMenu&);
    void useWindow(QWidget&);
    void useWidget(QWidget&);
    void typeInto(QWidget&);
    void drag(QWidget&);
    void goAnywhere();
    void dropRide();

    std::mt19937 _random;
};
