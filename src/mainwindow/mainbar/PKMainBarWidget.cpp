/*
 * Lays out the bar's buttons, logo and athlete tiles, and holds the shown athlete's document open.
 * setDocument swaps the document and then refills the tiles; onUpdate refills them when a notice
 * concerns this document, the tile limits or the units. Layout keeps one rectangle of free room,
 * from which each widget and gap takes its part at the left or right end, and the tiles get what
 * is left.
 */
#include "mainwindow/mainbar/PKMainBarWidget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKNotices.h"
#include "core/graphics/colorConstants.h"
#include "mainwindow/lineHeights.h"
#include "mainwindow/mainbar/PKAthleteInfoWidget.h"
#include "panels/panelNotices.h"
#include "widgets/contents/PKBevelContent.h"
#include "widgets/contents/PKFont.h"
#include "widgets/PKStaticWidget.h"

namespace {
constexpr PKSize logoSize { 112, 56 };

enum class BarEnd { Left, Right };

// Both ends lose width, but only the left one moves the origin. From x 10 and width 100, a gap of
// 20 gives x 30 and width 80 on the left, x 10 and width 80 on the right.
void leaveGap(PKRect& free, BarEnd end, float width)
{
    if (end == BarEnd::Left)
        free.x += width;
    free.setWidth(free.width - width);
}

// Places a widget a little above the middle, where the eye sees the middle, or hides it for lack of room.
void placeAtEnd(PKWidgetBase& widget, PKSize size, BarEnd end, PKRect& free)
{
    const bool fits = size.width <= free.width;
    widget.setVisible(fits);
    // A hidden widget takes no room itself, though the caller still leaves the gap after it.
    if (!fits)
        return;
    const float left = end == BarEnd::Left ? free.x : free.right() - size.width;
    widget.setSize(PKRect({ std::round(left), std::round((free.height - size.height) / 2.2f) }, size));
    leaveGap(free, end, size.width);
}
} // namespace

PKMainBarWidget::PKMainBarWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _backButton(makeButton("backbutton", "BackButton", ButtonStyle::Push))
    , _athleteInfo(make<PKAthleteInfoWidget>("athleteinfo"))
    , _productButton(make<PKStaticWidget>("zeq4button"))
    , _burgerButton(makeButton("burgerbutton", "SettingsButton", ButtonStyle::Push))
    , _splitRightButton(makeButton("splitright", "SplitRight", ButtonStyle::Toggle))
    , _splitBottomButton(makeButton("splitbottom", "SplitBottom", ButtonStyle::Toggle))
    , _splitLeftButton(makeButton("splitleft", "SplitLeft", ButtonStyle::Toggle))
{
    setRootContent(std::make_unique<PKBevelContent>());
    _productButton.setImageNamed("branding", Colors::clear);
    _backButton.setVisible(false);
}

PKMainBarWidget::~PKMainBarWidget() = default;

PKButtonWidget& PKMainBarWidget::makeButton(std::string_view name, std::string_view image, ButtonStyle style)
{
    auto& button = make<PKButtonWidget>(name);
    button.setColors({ .background = InterfaceColor::bar });
    button.setImage(image);
    button.nativeWidget()->setButtonStyle(style);
    button.nativeWidget()->setBorderEdges(0);
    return button;
}

PKAthleteDocument* PKMainBarWidget::document() const
{
    return _document ? &**_document : nullptr;
}

void PKMainBarWidget::setDocument(PKAthleteDocument* athlete, bool showBack)
{
    // Opens the new document first: it may be the old one, held by nobody else.
    using Opened = OpenedDocument<PKAthleteDocument>;
    Opened opened = athlete ? Opened(athlete->path()) : Opened();
    // Also runs when the new document could not be opened, so the bar then ends up with no athlete
    // and no way back.
    releaseDocument();
    if (opened) {
        _document.emplace(std::move(opened));
        // Must follow releaseDocument, which resets it.
        _showsBack = showBack;
    }
    updateAthleteInfo();
    relayout();
}

void PKMainBarWidget::releaseDocument()
{
    _document.reset();
    _showsBack = false;
}

void PKMainBarWidget::updateAthleteInfo()
{
    if (_document)
        _athleteInfo.showAthlete(*document());
    else
        _athleteInfo.clearTiles();
}

void PKMainBarWidget::unhighlightTiles()
{
    _athleteInfo.mouseExit();
}

void PKMainBarWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    // Drops a notice from another thread entirely, the base class's part included, so widgets are
    // touched on the main thread alone.
    if (!PKApp::current()->isMainThread())
        return;
    PKCustomWidget::onUpdate(noticeFlags, hint);
    if (isChangeOfDocument(noticeFlags, hint, document())
        || noticeFlags & (Notice::tilesChanged | Notice::unitsOrWeekChanged))
        updateAthleteInfo();
}

void PKMainBarWidget::layoutContent()
{
    PKCustomWidget::layoutContent();
    const float line = std::ceil(lineHeights(1));
    const float margin = line / 2 + 1.5f * std::ceil(characterWidths(1));
    const float side = std::round(PKApp::current()->font(140, false, false, false)->lineHeight());
    const PKSize buttonSize { side, side };

    PKRect free = bounds();
    // The order of the calls is the order from the edge inwards, and an earlier widget claims its
    // room first. On the right the burger button is outermost, then the split buttons for right,
    // bottom and left, then the logo.
    const auto place = [&](PKWidgetBase& widget, PKSize size, BarEnd end, float gapAfter) {
        placeAtEnd(widget, size, end, free);
        leaveGap(free, end, gapAfter);
    };
    leaveGap(free, BarEnd::Left, margin);
    leaveGap(free, BarEnd::Right, margin);
    // Without a way back the button takes neither room nor gap, and the tiles begin at the margin.
    if (_showsBack)
        place(_backButton, buttonSize, BarEnd::Left, line);
    else
        _backButton.setVisible(false);
    place(_burgerButton, buttonSize, BarEnd::Right, 1.5f * line);
    for (PKButtonWidget* button : { &_splitRightButton, &_splitBottomButton, &_splitLeftButton })
        place(*button, buttonSize, BarEnd::Right, line);
    place(_productButton, logoSize, BarEnd::Right, line);

    // Comes last, as only now is it known what the buttons have left.
    _athleteInfo.setFrame(free);
    _athleteInfo.setVisible(free.width > 0);
}
