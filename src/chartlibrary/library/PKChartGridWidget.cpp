/*
 * Draws each chart of the library as one custom cell in a grid with a single column. drawCell
 * fetches the chart from the data source, paints the background, then the picture, the texts
 * beside it and last the ribbon. Each part is placed from the one before: the picture's corner
 * sets the texts, and the ribbon's left edge limits the title. The colors of the grid itself come
 * from refresh, which has to run again when the palette changes.
 */
#include "chartlibrary/library/PKChartGridWidget.h"

#include "chartlibrary/library/libraryRules.h"
#include "core/app/PKApp.h"
#include "core/graphics/colorConstants.h"
#include "core/objects/PKClassRegistry.h"
#include "widgets/contents/PKDrawingContext.h"
#include "widgets/contents/PKFont.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr PKSize pictureSize { 192, 108 };
constexpr float stackStep = 6;

const PKFont& rowFont(float percent = 100, bool bold = false)
{
    return *PKApp::current()->font(percent, bold, false, false);
}

// Draws the picture, on a stack if charts are linked, and answers its corner.
PKPoint drawPicture(PKDrawingContext& context, PKPoint corner, const ChartPreview& preview)
{
    if (preview.hasLinkedCharts) {
        // Goes from back to front, each filled frame covering part of the one below. A corner at
        // (30, 20) gives frames at (24, 14), (30, 20) and (36, 26); the picture goes on the last,
        // so that corner is returned.
        for (const float offset : { -stackStep, 0.0f, stackStep }) {
            context.fillRect(corner.x + offset, corner.y + offset, pictureSize.width, pictureSize.height);
            context.strokeRect(corner.x + offset, corner.y + offset, pictureSize.width, pictureSize.height);
        }
        corner = { corner.x + stackStep, corner.y + stackStep };
    }
    // Without a thumbnail the frame is still drawn, and the layout stays the same.
    if (preview.thumbnail)
        context.drawImage(*preview.thumbnail, corner.x, corner.y, pictureSize.width, pictureSize.height);
    context.strokeRect(corner.x, corner.y, pictureSize.width, pictureSize.height);
    return corner;
}

// Needs the preview to be loaded. Only the title is kept clear of the ribbon; the lines below it
// use the full width.
void drawTexts(
    PKDrawingContext& context, const PKRect& area, float titleWidth, const PKChartLibraryItemEx& chart)
{
    const float gap = rowFont().lineHeight() / 4;
    float top = area.y;
    const auto drawLine = [&](const PKFont& font, float width, std::string_view text) {
        const float height = font.lineHeight() + gap;
        context.setFont(&font);
        context.drawText({ area.x, top, width, height }, text);
        top += height;
    };
    context.setHorizontalTextAlignment(HorizontalAlignment::Left);
    context.setVerticalTextAlignment(VerticalAlignment::Top);
    context.setTextWrap(TextWrap::Ellipsis);
    drawLine(rowFont(120), titleWidth, chart.title);
    if (!chart.author.empty())
        drawLine(rowFont(100, true), area.width, "By " + chart.author);
    top += gap;

    const PKFont& font = rowFont(95);
    // Rounds down so that no line is cut through the middle: 50 units of height with lines of 15
    // leave room for 3 lines, thus 45.
    const float wholeLines = std::floor((area.bottom() - top) / font.lineHeight());
    context.setFont(&font);
    context.setTextWrap(TextWrap::Words);
    context.drawText({ area.x, top, area.width, wholeLines * font.lineHeight() }, chart.preview->description);
}

} // namespace

PKChartGridWidget::PKChartGridWidget(PKCustomWidget* parent)
    : PKVirtualGridWidget(parent)
    , _newRibbon(createByName<PKImage>("PAImage"))
    , _updatedRibbon(createByName<PKImage>("PAImage"))
{
    if (_newRibbon && _updatedRibbon) {
        _newRibbon->loadNamedImage("NewChart", Colors::clear);
        _updatedRibbon->loadNamedImage("ChartUpdated", Colors::clear);
    }
    if (auto* peer = nativeWidget()) {
        // With a line height of 16 a row is 2 * 16 + 108 = 140 high, which leaves 16 above and
        // below a centered picture.
        peer->setRowHeight(2 * rowFont().lineHeight() + pictureSize.height);
        peer->setMultipleSelection(false);
    }
    setHeaderVisible(false);
    addColumn("col0", ColumnKind::Custom, {}, 1); // the only column takes the grid's width
    // charts() casts to this type without a check, so the grid must not be given another kind of
    // source.
    setDataSource(std::make_unique<PKChartGridSource>());
    // Named with its class, because a constructor does not reach the override of a derived class.
    PKChartGridWidget::refresh();
}

void PKChartGridWidget::refresh()
{
    PKVirtualGridWidget::refresh();
    auto* peer = nativeWidget();
    if (!peer)
        return;
    const auto& app = *PKApp::current();
    const PKColor background = app.paletteColor(InterfaceColor::dialog);
    peer->setTextColor(app.paletteColor(InterfaceColor::text));
    peer->setBackgroundColor(background);
    peer->setAlternateBackgroundColor(background);
    // The grid's own selection color matches the background, since drawCell paints the selection
    // itself.
    peer->setSelectedBackgroundColor(background);
}

// Null means no ribbon, whether the chart is not news or the image could not be created, so
// callers must test it.
const PKImage* PKChartGridWidget::ribbonFor(const PKChartLibraryItem& item) const
{
    const ChartNews news = ribbonOf(item, PKApp::current()->utcNow());
    if (news == ChartNews::None)
        return nullptr;
    return (news == ChartNews::New ? _newRibbon : _updatedRibbon).get();
}

void PKChartGridWidget::drawCell(PKDrawingContext& context, int row, std::string_view, bool selected)
{
    // The grid may ask for a row that no longer exists, and chartAt requires one that does.
    if (row >= charts().rowCount())
        return;
    const auto& app = *PKApp::current();
    // May read the chart's file the first time; afterwards the preview is there for the functions
    // below.
    const PKChartLibraryItemEx& chart = charts().chartAt(row);
    const PKRect cell = context.bounds;
    context.setStrokeColor(app.paletteColor(InterfaceColor::text));
    context.setTextColor(app.paletteColor(InterfaceColor::text));
    context.setFillColor(app.paletteColor(selected ? InterfaceColor::selection : InterfaceColor::dialog));
    context.fillRect(cell);

    const float unit = rowFont().averageCharacterWidth();
    const PKPoint picture = drawPicture(context,
        { cell.x + 3 * unit, std::round(cell.y + (cell.height - pictureSize.height) / 2) }, *chart.preview);
    // The 8 character widths are 3 to the left of the picture, 2 after it and 3 at the right edge.
    // A cell of 600 with a unit of 7 leaves 600 - 56 - 192 = 352 for the texts, and a very narrow
    // cell leaves 0.
    const PKRect texts(picture.x + pictureSize.width + 2 * unit, picture.y,
        std::max(cell.width - 8 * unit - pictureSize.width, 0.0f), cell.bottom() - picture.y);

    const PKImage* const ribbon = ribbonFor(chart);
    // Without a ribbon this is the cell's right edge, and the clamp gives the title the full text
    // width. In a cell of 600 that starts at 0, with texts from 227 on, a ribbon of 60 starts at
    // 540 and leaves 313 for the title.
    const float ribbonLeft = cell.right() - (ribbon ? ribbon->width() : 0);
    drawTexts(context, texts, std::clamp(ribbonLeft - texts.x, 0.0f, texts.width), chart);
    if (ribbon)
        context.drawImage(*ribbon, ribbonLeft, cell.y, ribbon->width(), ribbon->height());
}
