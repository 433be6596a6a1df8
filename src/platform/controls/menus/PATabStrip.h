#pragma once

#include "platform/drawing/PAImage.h"

#include <QWidget>

#include <functional>
#include <string>
#include <vector>

// Tabs with labels of one or two lines. The user selects them, drags them to another place, and opens the
// menu of the one under the mouse by its arrow. Where they do not fit, arrows at the right end scroll them.
class PATabStrip : public QWidget {
public:
    struct Tab {
        std::string key;
        std::string label;
        QStringList lines;
        int width = 0;
    };
    struct Colors {
        QColor separator = Qt::white;
        QColor selectedText = Qt::black;
        QColor selectedBackground = Qt::black;
        QColor text = Qt::white;
        QColor background = Qt::white;
    };

    explicit PATabStrip(QWidget* parent);

    const std::vector<Tab>& tabs() const { return _tabs; }
    int current() const { return _current; }
    void addTab(std::string_view key, std::string_view label);
    void removeAllTabs();
    void setKey(int index, std::string_view key) { _tabs[index].key = key; }
    void setLabel(int index, std::string_view label);
    void select(int index); // calls "selected" when it is another one
    const Colors& colors() const { return _colors; }
    void setColors(const Colors&);

    // Handlers of the mouse call these last of all, as a listener may delete the strip.
    std::function<void()> selected = [] {};
    std::function<void()> reordered = [] {};
    std::function<void(int index, QPoint)> menuRequested = [](int, QPoint) {};

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;
    void changeEvent(QEvent*) override;
    void resizeEvent(QResizeEvent*) override;

private:
    void layOut(Tab&) const;
    QSize arrowSize() const;
    int room() const; // for the tabs
    bool overflows() const;
    int lastScroll() const;
    void scroll(int first);
    void showTab(int index);
    void keepSelectedInSight(); // whenever the width of a tab or of the row has changed
    QRect tabRect(int index) const;
    QRect arrowRect(const QRect& tab) const;
    int tabAt(QPoint) const; // -1 beside them
    int gapAt(int x) const; // between the tabs, from 0 to their number
    void setHot(int index);
    void paintTab(QPainter&, int index) const;
    void paintScrollArrows(QPainter&) const;

    std::vector<Tab> _tabs;
    int _current = -1;
    int _first = 0; // the tab at the left edge
    int _hot = -1; // under the mouse
    int _pressed = -1;
    QPoint _pressPoint;
    bool _isArrowPressed = false;
    int _gap = -1; // where a dragged tab would go
    Colors _colors;
    PAImage _arrow;
    PAImage _selectedArrow;
};
