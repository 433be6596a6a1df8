#pragma once

#include "platform/drawing/PAImage.h"

#include <QComboBox>
#include <QTimer>

// The window of combos and pull-downs: flat like the text fields beside them.
class PAListWindow : public QComboBox {
public:
    explicit PAListWindow(QWidget* parent);
    void showPopup() override;
    // Whether the next click selects the whole text: a user who clicks into an editable box, or again after
    // Return or a look at the list, mostly wants to type over it.
    void selectAtNextClick(bool selects) { _selectsAtNextClick = selects; }

protected:
    bool eventFilter(QObject*, QEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    void findPlaceOfText();

    PAImage _arrow;
    QColor _arrowColor;
    QTimer _fitting; // runs while items come into the open list
    bool _selectsAtNextClick = false;
};
