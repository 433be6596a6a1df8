/*
 * Shows a row of titles and pictures as a one-row table inside the root content, and turns a press
 * on that row into "clicked". setTitle and setImage end in showCell, which lays the table out
 * again and refreshes. A refresh recolours the texts each time, but reloads the pictures only when
 * the palette's text colour differs from the last one used. Hovering changes the colour of the
 * texts alone.
 */
#include "widgets/PKGroupBoxWidget.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

namespace {
PKTableContent& makeTitles(PKCustomWidget& widget)
{
    // The root has to exist first, because the table is made inside it. _titles stays bound to
    // that table, so the root content must not be replaced later.
    widget.setRootContent(std::make_unique<PKContent>());
    return PKContent::make<PKTableContent>(*widget.rootContent());
}
} // namespace

PKGroupBoxWidget::PKGroupBoxWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _titles(makeTitles(*this))
{
}

void PKGroupBoxWidget::setTitle(int column, std::string_view title)
{
    PKContent& cell = _titles.cell(0, column);
    cell.setTitle(title);
    cell.setInsets({});
    cell.setFont(PKApp::current()->headingFont(column == 0 ? "h1" : "default"));
    showCell(cell);
}

// The picture is as high as a line of the titles beside it.
void PKGroupBoxWidget::setImage(int column, std::string_view name)
{
    PKImageContent& picture = _titles.setCellImage(0, column, name);
    _imageNames[column] = name;
    const PKEdges beside = _titles.cell(0, 1).insets();
    const float space = 1.5f * PKApp::current()->standardFont()->averageCharacterWidth();
    picture.setInsets({ space, beside.top, space, beside.bottom });
    // The height test also guards the division below. An image of 32 by 16 with a line height of
    // 20 and a space of 6 gets a width of 32 * 20 / 16 + 12 = 52.
    if (const PKImage* image = picture.image(); image && image->height() > 0) {
        const float height = picture.font()->lineHeight();
        picture.setFrame(PKRect(picture.frame().origin(),
            { image->width() * height / image->height() + 2 * space, beside.top + height + beside.bottom }));
    }
    showCell(picture);
}

// The refresh at the end gives the titles their normal colour again, even while the pointer is on
// them.
void PKGroupBoxWidget::showCell(PKContent& cell)
{
    cell.setVisible(true);
    _titles.layout();
    refresh();
}

void PKGroupBoxWidget::alignFirstColumnRight()
{
    _titles.cell(0, 0).setHorizontalAlignment(HorizontalAlignment::Right);
}

void PKGroupBoxWidget::setFrame(const PKRect& frame)
{
    PKCustomWidget::setFrame(frame);
    _titles.layout();
}

void PKGroupBoxWidget::refresh()
{
    PKCustomWidget::refresh();
    colorTitles(InterfaceColor::text);
    const PKColor tint = PKApp::current()->paletteColor(InterfaceColor::text);
    if (tint.compareObjects(_imageTint))
        return;
    _imageTint = tint;
    for (const auto& [column, name] : _imageNames) {
        // Names are never taken out of the map, so the cast checks that the cell still holds a
        // picture.
        if (auto* picture = dynamic_cast<PKImageContent*>(&_titles.cell(0, column)))
            picture->loadNamedImage(name, tint);
    }
}

void PKGroupBoxWidget::colorTitles(int color)
{
    _titles.setTextColor(PKApp::current()->paletteColor(color));
    invalidateContent(&_titles);
}

bool PKGroupBoxWidget::isTitle(const PKContent& content) const
{
    return &content == &_titles || _titles.isAncestorOf(content);
}

bool PKGroupBoxWidget::mouseDown(PKPoint point, unsigned modifiers)
{
    const PKContent* const content = rootContent()->hitTest(point);
    // A press with a modifier key raises nothing, yet counts as handled. No member may be used
    // after raise, since a handler may delete the widget.
    if (!modifiers && content && isTitle(*content))
        raise("clicked");
    return true;
}

void PKGroupBoxWidget::highlightContent(PKContent& content)
{
    if (isTitle(content))
        colorTitles(InterfaceColor::hoverText);
}

void PKGroupBoxWidget::unhighlightContent(PKContent& content)
{
    if (isTitle(content))
        colorTitles(InterfaceColor::text);
}
