#pragma once

#include "platform/drawing/PAImage.h"

#include <QComboBox>

// The window of combos and pull-downs: flat like the text fields beside them.
class PAListWindow : public QComboBox {
public:
    explicit PAListWindow(QWidget* parent);
    void showPopup() override;

protected:
    bool eventFilter(QObject*, QEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    PAImage _arrow;
    QColor _arrowColor;
    bool _isClickedInto = false; // by the click that gives it the focus
};
