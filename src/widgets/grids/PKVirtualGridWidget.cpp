/*
 * Shows the rows of a data source in a native grid, with a bar of buttons below it. The peer holds
 * the selection and the columns, the source the texts; after a change of the source reloadData()
 * has to bring the peer up to date. Bar and buttons are children of the grid's parent, so the grid
 * hands them its frame, visibility and colours and deletes them itself. Their clicks come back
 * through sendAction() and leave as actions of the grid. PKGridWidget fills a default source and
 * reloads after each change.
 */
#include "widgets/grids/PKVirtualGridWidget.h"

#include "core/app/PKApp.h"
#include "core/text/plainNumbers.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <algorithm>

// Counts a double click as one: many people double-click whatever there is, and a second row deleted would be
// gone for good.
bool PKGridButtonWidget::mouseDoubleClick(PKPoint, unsigned)
{
    return name() == "gridadd" || name() == "griddelete";
}

PKGridButtonBarWidget::PKGridButtonBarWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
{
    auto strip = std::make_unique<PKContent>();
    // Starting colours only: the grid's refresh() replaces both through setBarColors().
    strip->setFillColor(PKColor(1, 1, 1, 1));
    strip->setMargins({ .top = 1 });
    strip->setStrokeColor(PKApp::current()->paletteColor(InterfaceColor::text));
    setRootContent(std::move(strip));
}

PKVirtualGridWidget::PKVirtualGridWidget(PKCustomWidget* parent)
    : PKWidgetBase("PANativeGridWidget", parent)
    , _dataSource(std::make_unique<PKGridDefaultDataSource>())
    , _font(PKApp::current()->standardFont())
{
    if (auto* peer = nativeWidget())
        peer->setFont(_font);
    setEmptyText("This table is empty.");
    // The parameter hides the method parent(), hence this->. The bar stays hidden until
    // enableGridButton() or setVisible() shows it.
    if (this->parent()) {
        _buttonBar = &parent->make<PKGridButtonBarWidget>("gridbar");
        _buttonBar->setVisible(false);
    }
    // Comes after the bar is made, so that setBarColors() reaches it.
    refresh();
}

PKVirtualGridWidget::~PKVirtualGridWidget()
{
    deletePeer(); // it would ask for rows
    // They belong to the parent and would outlive the grid, which is their forward target.
    // parent() needs no check here, because without a parent neither buttons nor a bar are made.
    forEachButton([this](PKGridButtonWidget& button) { parent()->deleteChild(button); });
    if (_buttonBar)
        parent()->deleteChild(*_buttonBar.get());
}

void PKVirtualGridWidget::setDataSource(std::unique_ptr<PKGridDataSource> source)
{
    // Destroys the old source, so pointers to it that were taken earlier are dead from here on. A
    // null source is allowed and shows no rows.
    _dataSource = std::move(source);
    reloadData();
}

void PKVirtualGridWidget::reloadData()
{
    auto* peer = nativeWidget();
    if (!peer)
        return;
    // A selection can run handlers, and one of them may delete this grid and its peer. The watch
    // then turns false and the peer is not touched again.
    const auto alive = life().watch();
    peer->setRowCount(_dataSource ? _dataSource->rowCount() : 0); // may select the first row
    if (alive)
        peer->reloadData();
}

void PKVirtualGridWidget::addColumn(
    std::string_view key, ColumnKind kind, std::string_view title, float widthInCharacters)
{
    // With an average character of 7, a width of 12 characters becomes 84. Without a font the
    // number is passed on as it is.
    if (auto* peer = nativeWidget())
        peer->addColumn(key, kind, title, widthInCharacters * (_font ? _font->averageCharacterWidth() : 1));
}

void PKVirtualGridWidget::setColumnWidth(std::string_view key, float width)
{
    if (auto* peer = nativeWidget())
        peer->setColumnWidth(key, width);
}

std::string PKVirtualGridWidget::columnTitle(std::string_view key) const
{
    return nativeWidget() ? nativeWidget()->columnTitle(key) : std::string();
}

std::string PKVirtualGridWidget::columnKey(int index) const
{
    return nativeWidget() ? nativeWidget()->columnKey(index) : std::string();
}

void PKVirtualGridWidget::setHeaderVisible(bool visible)
{
    if (auto* peer = nativeWidget())
        peer->setHeaderVisible(visible);
}

void PKVirtualGridWidget::setEmptyText(std::string_view text)
{
    if (auto* peer = nativeWidget())
        peer->setEmptyText(text);
}

int PKVirtualGridWidget::shownRowCount() const
{
    return nativeWidget() ? nativeWidget()->rowCount() : 0;
}

int PKVirtualGridWidget::selectedRow() const
{
    return nativeWidget() ? nativeWidget()->selectedRow() : -1;
}

bool PKVirtualGridWidget::selectRow(int row, bool notifyAgain)
{
    auto* peer = nativeWidget();
    if (!peer)
        return false;
    if (row != peer->selectedRow())
        return peer->selectRow(row);
    // The row is selected already, so the peer would have nothing to change; notifyAgain is for
    // callers that need the handlers to run all the same. Row -1 also ends here, with true, when
    // nothing is selected.
    if (notifyAgain)
        peer->sendSelectionChanged();
    return true;
}

int PKVirtualGridWidget::rowWithDate(std::string_view date) const
{
    const int count = shownRowCount();
    for (int row = 0; row < count; ++row) {
        // Compares the value in the source, not the text as it is shown. The first match from the
        // top wins.
        if (cellValue(row, "date") == date)
            return row;
    }
    return -1;
}

void PKVirtualGridWidget::editCell(int row, std::string_view column)
{
    if (auto* peer = nativeWidget())
        peer->editCell(row, column);
}

std::string PKVirtualGridWidget::cellText(int row, std::string_view column) const
{
    return _dataSource ? _dataSource->cellText(row, column) : std::string();
}

std::string PKVirtualGridWidget::cellValue(int row, std::string_view column) const
{
    return _dataSource ? _dataSource->rowValue(row, column) : std::string();
}

bool PKVirtualGridWidget::isColumnEditable(int row, std::string_view column) const
{
    return _dataSource && _dataSource->isCellEditable(row, column);
}

bool PKVirtualGridWidget::setCellValue(int row, std::string_view column, std::string_view text)
{
    if (!_dataSource || !_dataSource->setCellValue(row, column, text))
        return false;
    // Raised only once the source has accepted the text, so a refused edit stays silent.
    raise("completed");
    return true;
}

bool PKVirtualGridWidget::mouseDown(PKPoint, unsigned modifiers)
{
    if (isVisible())
        raise("clicked", std::to_string(modifiers));
    return true;
}

bool PKVirtualGridWidget::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    static constexpr std::string_view buttons[]
        = { "gridadd", "griddelete", "gridmenu", "gridup", "griddown" };
    // Only clicks of the grid's own buttons are translated; everything else takes the usual way
    // through the base class.
    if (action != "clicked" || std::ranges::find(buttons, sender) == std::end(buttons))
        return PKWidgetBase::sendAction(sender, action, argument);

    if (auto* peer = nativeWidget())
        peer->activate(); // the next keys are for its rows
    const int row = selectedRow();
    // The selection is the peer's and the count is the source's, and the two can disagree until
    // reloadData() has run.
    const bool exists = _dataSource && row >= 0 && row < _dataSource->rowCount();
    // The button's name becomes the action: "griddelete" clicked on a row tagged "a7" raises
    // "griddelete" with "a7". Without a valid row the argument is empty.
    return raise(sender, exists ? _dataSource->rowValue(row, tagColumn) : std::string());
}

template <class Operation> void PKVirtualGridWidget::forEachButton(Operation operation)
{
    for (const auto& button : _buttons) {
        // An entry turns empty when its button is deleted elsewhere; it stays in the list and is
        // skipped.
        if (button)
            operation(*button.get());
    }
}

// Also the way a button comes into being: the first call with a name makes it, later ones only
// change its state. The order of the first calls is the order from left to right.
void PKVirtualGridWidget::enableGridButton(std::string_view name, bool enabled)
{
    if (!parent())
        return;
    const auto known = std::ranges::find_if(
        _buttons, [&](const auto& button) { return button && button->name() == name; });
    PKGridButtonWidget& button = known != _buttons.end() ? *known->get() : makeButton(name);
    button.setEnabled(enabled);
    if (_buttonBar)
        _buttonBar->setVisible(isVisible());
    // The bar and the button are siblings that overlap, so the button has to be raised above the
    // bar.
    if (auto* peer = button.nativeWidget())
        peer->bringToFront();
}

PKGridButtonWidget& PKVirtualGridWidget::makeButton(std::string_view name)
{
    auto& button = parent()->make<PKGridButtonWidget>(name);
    // Listed before setFrame() and refresh() below, which find the buttons through this list.
    _buttons.emplace_back(&button);
    button.setForwardTarget(this);
    // The button's name is also its image's. layoutButtons() derives the width from the image and
    // passes over a button without one, so this must precede setFrame().
    button.setImage(name);
    button.setVisible(isVisible());
    if (auto* peer = button.nativeWidget())
        peer->setBorderEdges(BorderEdge::top | BorderEdge::right);
    setFrame(_frame);
    refresh();
    return button;
}

void PKVirtualGridWidget::setFrame(const PKRect& frame)
{
    // Keeps the whole area, bar included, because the base class gets only the part for the rows.
    // Laying out again from that part would shrink the grid by one bar each time.
    _frame = frame;
    PKRect rows = frame;
    PKRect bar = frame;
    bar.setHeight(std::round(_font->lineHeight() * 1.65f));
    // With a line height of 20 the bar is 33 high: a frame of 300 leaves 267 for the rows. A frame
    // of 33 or less goes to the rows entirely, and the bar gets no height.
    if (frame.height > bar.height) {
        rows.height -= bar.height;
        bar.y = rows.bottom();
    } else
        bar.height = 0;

    if (_buttonBar) {
        _buttonBar->setFrame(bar);
        _buttonBar->relayout();
    }
    layoutButtons(bar);
    PKWidgetBase::setFrame(rows);
}

void PKVirtualGridWidget::layoutButtons(const PKRect& bar)
{
    // Leaves the top 1 of the bar free for the strip's margin; for a bar without height the result
    // is 0 and not -1.
    const float height = std::max(bar.height - 1, 0.0f);
    float left = bar.x + _font->averageCharacterWidth() * 1.5f;
    forEachButton([&](PKGridButtonWidget& button) {
        const PKImage* image = button.nativeWidget() ? button.nativeWidget()->image() : nullptr;
        if (!image || image->height() <= 0)
            return;
        // Keeps the image's proportions: at a height of 32, an image of 48 by 24 becomes 64 wide.
        const float width = height * image->width() / image->height();
        button.setSize({ left, bar.y + 1, width, height });
        left += width + std::round(_font->lineHeight() * 0.3f);
    });
}

void PKVirtualGridWidget::setVisible(bool visible)
{
    PKWidgetBase::setVisible(visible);
    if (_buttonBar)
        _buttonBar->setVisible(visible);
    forEachButton([&](PKGridButtonWidget& button) { button.setVisible(visible); });
}

void PKVirtualGridWidget::refresh()
{
    using namespace InterfaceColor;
    const auto color = [](int index) { return PKApp::current()->paletteColor(index); };
    if (auto* peer = nativeWidget()) {
        peer->setHeaderTextColor(color(fieldText));
        peer->setHeaderBackgroundColor(color(field));
        peer->setHeaderLineColor(color(rule));
        peer->setTextColor(color(fieldText));
        peer->setBackgroundColor(color(field));
        // The same as the plain background, so the rows show no stripes.
        peer->setAlternateBackgroundColor(color(field));
        peer->setSelectedTextColor(color(selectedFieldText));
        peer->setSelectedBackgroundColor(color(selectedField));
    }
    setBarColors(color(field), color(fieldText));
    // Not the field colours 10 and 11, which are the same in both appearances: in the dark a button would
    // look enabled when it is not, and vanish under the pointer.
    setButtonColors({ fieldText, selectedFieldText, disabledText, InterfaceColor::text, field, selection });
}

void PKVirtualGridWidget::setBarColors(const PKColor& fill, const PKColor& line)
{
    if (!_buttonBar)
        return;
    _buttonBar->rootContent()->setFillColor(fill);
    _buttonBar->rootContent()->setStrokeColor(line);
    _buttonBar->refresh();
}

// refresh() passes palette indexes here, but colours already looked up to setBarColors().
void PKVirtualGridWidget::setButtonColors(const PKButtonColors& colors)
{
    forEachButton([&](PKGridButtonWidget& button) { button.setColors(colors); });
}

// Copies the whole table, whatever is selected: a line of titles, then every row with its texts as
// shown, tabs between the cells and a newline after each line.
void PKVirtualGridWidget::copySelection()
{
    const auto* peer = nativeWidget();
    if (!peer)
        return;
    std::vector<std::string> keys;
    // The peer counts its columns from 1, but its rows from 0.
    for (int column = 1; column <= peer->columnCount(); ++column)
        keys.push_back(peer->columnKey(column));

    std::string text;
    const auto appendLine = [&](auto cell) {
        for (const std::string& key : keys) {
            // Compares addresses, not texts, so that only the first key goes without a tab before
            // it.
            if (&key != keys.data())
                text += '\t';
            text += cell(key);
        }
        text += '\n';
    };
    appendLine([&](const std::string& key) { return columnTitle(key); });
    const int count = peer->rowCount();
    for (int row = 0; row < count; ++row)
        appendLine([&](const std::string& key) { return cellText(row, key); });
    PKApp::current()->copyTextToClipboard(withPlainNumbers(text));
}

PKGridDefaultDataSource* PKGridWidget::dataSource() const
{
    // Null when a source of another kind has been set: addRow() then returns -1, setCellText()
    // false, and removeAllRows() removes nothing.
    return dynamic_cast<PKGridDefaultDataSource*>(PKVirtualGridWidget::dataSource());
}

int PKGridWidget::addRow(std::string_view tag)
{
    const int row = dataSource() ? dataSource()->addRow(tag) : -1;
    // Runs for each added row, and may run a handler that deletes this grid; after it only the
    // local row is used.
    reloadData();
    return row;
}

bool PKGridWidget::setCellText(int row, std::string_view column, std::string_view text)
{
    const bool exists = dataSource() && dataSource()->setCellText(row, column, text);
    reloadData();
    return exists;
}

void PKGridWidget::removeAllRows()
{
    if (dataSource())
        dataSource()->removeAllRows();
    reloadData();
}
