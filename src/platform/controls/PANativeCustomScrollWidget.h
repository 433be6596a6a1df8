#pragma once

#include "platform/controls/PALineScroller.h"
#include "platform/controls/PANativeCustomWidget.h"

#include <QAbstractScrollArea>

class PANativeCustomScrollWidget;

// Shows a part of a canvas. The widget paints the canvas in its own coordinates and never knows what is in
// view.
class PAScrollWindow : public QAbstractScrollArea {
public:
    PAScrollWindow(PANativeCustomScrollWidget&, QWidget* parent);
    QWidget* canvas() const { return _canvas; }
    void setCanvasSize(QSize);
    void updateLayout(); // also while nobody sees it
    void scrollTo(const QRect& place); // no further than needed
    void scrollToEntry(QRect entry); // with the label at its left

protected:
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent*) override;
    void wheelEvent(QWheelEvent*) override;
    void paintEvent(QPaintEvent*) override;
    bool viewportEvent(QEvent*) override;

private:
    void updateBars();
    void tellSize();

    PAPeerPointer<PANativeCustomScrollWidget> _peer;
    QWidget* _canvas;
    PALineScroller _scroller;
    bool _updating = false;
};

// Scrolls every page around an entry, so that the part of it can be seen.
void scrollIntoView(const QWidget& entry, const QRect& part);
// The same for an entry that the user has just come to.
void scrollToEntry(const QWidget& entry);
// What is written into a field stays in sight, also where the field reaches beyond the pane.
void followCaret(QLineEdit&);

class PANativeCustomScrollWidget : public PANativeCustomWidget {
public:
    QWidget* canvas() const override { return area() ? area()->canvas() : nullptr; }
    QWidget* visibleArea() const override { return area() ? area()->viewport() : nullptr; }
    void setFrame(const PKRect&) override;
    PKSize size() const override; // without the bars
    PKSize contentSize() const override;
    void setContentSize(PKSize) override;
    PKPoint scrollOffset() const override;
    void setScrollOffset(PKPoint) override;

protected:
    QWidget* makeWindow(QWidget& parent) override { return new PAScrollWindow(*this, &parent); }

private:
    PAScrollWindow* area() const { return static_cast<PAScrollWindow*>(control()); }
};
