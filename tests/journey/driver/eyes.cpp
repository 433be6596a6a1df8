/*
 * Answers what the screen shows by walking the widgets of the program; only colorsIn() looks at
 * pixels. shownWidgets() collects what is visible, shownWidget() picks from that by name, and the
 * functions for rows, texts and spots start from such a widget. Nothing is kept between calls, so
 * an answer holds only until the event loop runs again. Texts are brought to single blanks first,
 * which is what says() relies on to compare whole words.
 */
#include "journey/driver/eyes.h"

#include "core/text/formatString.h"
#include "mainwindow/lists/PKExplorerListWidget.h"
#include "platform/controls/grids/PAGridWindow.h"
#include "platform/controls/menus/PATabStrip.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/qtTexts.h"

#include <QApplication>
#include <QMenu>
#include <QMessageBox>

#include <algorithm>

namespace {

// Null for a window of another class, such as a plain Qt dialog, and for a null window.
PKWidgetBase* ownerOf(const QWidget* window)
{
    const auto* drawn = dynamic_cast<const PACustomWindow*>(window);
    return drawn ? drawn->owner() : nullptr;
}

bool fitsPath(const PKWidgetBase* widget, const QStringList& names)
{
    const auto hasName = [&](const QString& name) { return toQString(widget->name()) == name; };
    if (!hasName(names.back()))
        return false;
    // Goes through the names from right to left and up through the parents. Ancestors without a
    // match are passed over: "a/c" fits a c in a b in an a. Each name takes at least one step up,
    // so "a/a" needs two widgets.
    for (auto name = names.rbegin() + 1; name != names.rend(); ++name) {
        do
            widget = widget->parent();
        while (widget && !hasName(*name));
        if (!widget)
            return false;
    }
    return true;
}

std::string asWords(const std::string& text)
{
    return toQString(text).simplified().toStdString();
}

std::vector<std::string> rowTexts(PKVirtualGridWidget& grid)
{
    // A list of cards gets its text from the content of each row, other grids from their cells.
    auto* const cards = dynamic_cast<PKExplorerListWidget*>(&grid);
    std::vector<std::string> rows;
    for (int row = 0; row < grid.shownRowCount(); ++row) {
        std::string text = cards ? textOf(*cards->rowContent(row)) : std::string();
        // Column 0 is left out, and the first empty key ends the columns.
        for (int column = 1; !cards && !grid.columnKey(column).empty(); ++column)
            text += ' ' + grid.cellText(row, grid.columnKey(column));
        rows.push_back(asWords(text));
    }
    return rows;
}

// The special kinds come first, as the last line would treat them like ordinary widgets. The
// children are not included; textOf() adds those.
std::string ownTextOf(PKWidgetBase& widget)
{
    if (auto* grid = dynamic_cast<PKVirtualGridWidget*>(&widget))
        return joinStrings(" | ", rowTexts(*grid));
    if (const auto* strip = dynamic_cast<PATabStrip*>(windowOf(widget))) {
        std::vector<std::string> labels;
        std::ranges::transform(strip->tabs(), std::back_inserter(labels), &PATabStrip::Tab::label);
        return joinStrings(" | ", labels);
    }
    const auto* drawn = dynamic_cast<PKCustomWidget*>(&widget);
    return drawn && drawn->rootContent() ? textOf(*drawn->rootContent()) : asWords(widget.text());
}

// Looks at a content before its children and takes the first whose whole title is equal, so a part
// of a title finds nothing.
const PKContent* contentTitled(const PKContent& content, const std::string& title)
{
    if (content.title() == title)
        return &content;
    for (const PKContent* child : content.children()) {
        if (const PKContent* const found = contentTitled(*child, title))
            return found;
    }
    return nullptr;
}

} // namespace

std::vector<PKWidgetBase*> shownWidgetsIn(PKWidgetBase& top)
{
    // A hidden widget ends the walk here, so its children are not even asked.
    if (!windowOf(top) || !windowOf(top)->isVisible())
        return {};
    std::vector<PKWidgetBase*> widgets { &top };
    if (const auto* parent = dynamic_cast<PKCustomWidget*>(&top)) {
        for (PKWidgetBase* child : parent->children())
            std::ranges::copy(shownWidgetsIn(*child), std::back_inserter(widgets));
    }
    return widgets;
}

std::vector<PKWidgetBase*> shownWidgets()
{
    // A dialog that is not drawn by the program, such as a message box, gives an empty list, and
    // the widgets behind it are not found either.
    if (const QWidget* const modal = QApplication::activeModalWidget())
        return ownerOf(modal) ? shownWidgetsIn(*ownerOf(modal)) : std::vector<PKWidgetBase*>();
    std::vector<PKWidgetBase*> widgets;
    for (const QWidget* window : QApplication::topLevelWidgets()) {
        // The main window is only a frame of Qt's, so its central widget is asked for the owner. A
        // widget with a parent is skipped because the walk from that parent may list it already.
        PKWidgetBase* const top = ownerOf(window == mainWindow() ? mainWindow()->centralWidget() : window);
        if (top && !top->parent())
            std::ranges::copy(shownWidgetsIn(*top), std::back_inserter(widgets));
    }
    return widgets;
}

PKWidgetBase* shownWidget(std::string_view path)
{
    const QStringList names = toQString(path).split('/');
    const auto widgets = shownWidgets();
    // Parents come first in the list, so of several widgets that fit, an outer one wins over those
    // inside it.
    const auto found = std::ranges::find_if(widgets, [&](auto* widget) { return fitsPath(widget, names); });
    return found != widgets.end() ? *found : nullptr;
}

QMainWindow* mainWindow()
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (auto* main = qobject_cast<QMainWindow*>(window); main && main->isVisible())
            return main;
    }
    return nullptr;
}

std::string textOf(const PKContent& content)
{
    // What is inside an invisible content is left out with it.
    if (!content.isVisible())
        return {};
    std::string text = content.title();
    for (const PKContent* child : content.children())
        text += ' ' + textOf(*child);
    return asWords(text);
}

std::string textOf(PKWidgetBase& top)
{
    std::string text;
    for (PKWidgetBase* widget : shownWidgetsIn(top))
        text += ' ' + ownTextOf(*widget);
    return asWords(text);
}

std::vector<std::string> rowsOf(std::string_view list)
{
    auto* const grid = shown<PKVirtualGridWidget>(list);
    // Empty for a list that is not shown as well as for one without rows. Who needs the difference
    // must ask shownWidget() too.
    return grid ? rowTexts(*grid) : std::vector<std::string>();
}

bool says(const std::string& text, const std::string& phrase)
{
    // The added blanks let a phrase match at either end of the text, while "Lap 1" is still not
    // found in "Lap 12".
    return (' ' + text + ' ').find(' ' + phrase + ' ') != std::string::npos;
}

std::string describeScreen()
{
    constexpr size_t longestText = 600;
    std::string lines;
    if (const auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        lines += "  a box: " + (box->text() + ' ' + box->informativeText()).toStdString() + '\n';
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
        for (const QAction* item : menu->actions())
            lines += "  in a menu: " + item->text().toStdString() + '\n';
    }
    for (PKWidgetBase* widget : shownWidgets()) {
        // A busy widget is listed even without a text, since it may be what the story is waiting
        // for.
        if (const std::string text = ownTextOf(*widget); !text.empty() || widget->isBusy())
            lines += formatString(
                "  %s: %s\n", widget->name(), widget->isBusy() ? "busy" : text.substr(0, longestText));
    }
    return lines;
}

std::set<QRgb> colorsIn(QWidget& window, const QRect& area)
{
    // This format has one QRgb to a pixel, which the cast below depends on.
    const QImage picture = window.grab(area).toImage().convertedTo(QImage::Format_RGB32);
    std::set<QRgb> colors;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* const line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        // Skips runs of one colour, which spares the set most of its insertions on flat areas.
        std::unique_copy(line, line + picture.width(), std::inserter(colors, colors.end()));
    }
    return colors;
}

FoundSpot middleOf(const PKWidgetBase* widget)
{
    if (!widget)
        return std::nullopt;
    return Spot { windowOf(*widget), windowOf(*widget)->rect().center() };
}

FoundSpot middleOf(const PKCustomWidget& widget, const PKContent* content)
{
    if (!content)
        return std::nullopt;
    // The frame is converted to the coordinates of the root content before it becomes pixels of
    // the window.
    const PKRect frame = content->convertRectToAncestor(widget.rootContent(), content->frame());
    return Spot { windowOf(widget), pixelRect(frame).center() };
}

FoundSpot spotOfText(const PKCustomWidget* widget, const std::string& text)
{
    // No spot while the widget is busy, so a click waits for the content to be ready.
    if (!widget || !widget->rootContent() || widget->isBusy())
        return std::nullopt;
    return middleOf(*widget, contentTitled(*widget->rootContent(), text));
}

FoundSpot spotOfRow(std::string_view list, const std::string& phrase)
{
    const std::vector<std::string> rows = rowsOf(list);
    const auto row = std::ranges::find_if(rows, [&](const std::string& text) { return says(text, phrase); });
    if (row == rows.end())
        return std::nullopt;
    // The reference cast throws when the list is not such a window. The widget itself can't be
    // null, as its rows have just been read.
    auto& table = dynamic_cast<PAGridWindow&>(*windowOf(*shownWidget(list)));
    const QModelIndex cell = table.rows().index(int(row - rows.begin()), table.rows().columnCount() - 1);
    // Must come before visualRect(), which depends on how far the table is scrolled. Of a cell
    // that is partly hidden, the middle of the visible part is taken.
    table.showRow(cell.row());
    return Spot { table.viewport(), (table.visualRect(cell) & table.viewport()->rect()).center() };
}
