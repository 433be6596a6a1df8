#pragma once

#include "widgets/PKCustomWidget.h"

#include <optional>
#include <QMainWindow>
#include <QPointer>
#include <set>

// What is to be seen on the screen now. For the thread of the user interface.

// All that is shown, parents first. While a dialog holds the program up, only what is in it.
std::vector<PKWidgetBase*> shownWidgets();
std::vector<PKWidgetBase*> shownWidgetsIn(PKWidgetBase&); // itself too
// By its name, after those of any of its ancestors: "explorerwidget/gridadd". Null when none is shown.
PKWidgetBase* shownWidget(std::string_view path);
template <class Widget> Widget* shown(std::string_view path)
{
    return dynamic_cast<Widget*>(shownWidget(path));
}
QMainWindow* mainWindow(); // null when there is none

// Words with one blank between them
std::string textOf(const PKContent&);
std::string textOf(PKWidgetBase&); // with all that is in it
std::vector<std::string> rowsOf(std::string_view list);
bool says(const std::string& text, const std::string& phrase); // in whole words: "1 h" is not in "11 h"
std::string describeScreen();

std::set<QRgb> colorsIn(QWidget&, const QRect&); // as it is painted

// A place that the mouse can go to.
struct Spot {
    QPointer<QWidget> widget;
    QPoint point;
};
using FoundSpot = std::optional<Spot>;
FoundSpot middleOf(const PKWidgetBase*);
FoundSpot middleOf(const PKCustomWidget&, const PKContent*);
FoundSpot spotOfText(const PKCustomWidget*, const std::string& text);
FoundSpot spotOfRow(std::string_view list, const std::string& phrase); // in its last column
