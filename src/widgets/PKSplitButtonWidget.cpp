#include "widgets/PKSplitButtonWidget.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"

#include <algorithm>

PKSplitButtonWidget::PKSplitButtonWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeSplitButtonWidget", parent)
    , _primary(makeButton("primary"))
    , _secondary(makeButton("secondary"))
{
    _secondary.setImage("PullDown");
    _secondary.setVisible(false);
    relayout();
}

PKButtonWidget& PKSplitButtonWidget::makeButton(std::string_view name)
{
    auto& button = make<PKButtonWidget>(name);
    if (auto* peer = button.nativeWidget())
        peer->setBorderEdges(0);
    return button;
}

bool PKSplitButtonWidget::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    if (action == "clicked" && sender != name() && descendantNamed(sender))
        return raise(sender == _primary.name() ? "clicked" : "altclicked");
    return PKCustomWidget::sendAction(sender, action, argument);
}

void PKSplitButtonWidget::layoutContent()
{
    const PKRect area = _lastBounds;
    auto* arrow = _secondary.nativeWidget();
    if (area.width <= 0 || area.height <= 0 || !arrow)
        return;

    const PKImage* image = arrow->image();
    if (image && image->height() > 0) {
        const float height = PKApp::current()->standardFont()->lineHeight();
        arrow->setImageSize({ height * image->width() / image->height(), height });
    }
    _secondary.sizeToFit(area.height);

    const float arrowWidth = std::max(_secondary.frame().width + 6, 0.0f);
    const float primaryWidth = std::max(area.width - arrowWidth, 0.0f);
    const auto place = [&](PKButtonWidget& button, float x, float width) {
        button.setSize(PKRect(x, area.y + 1, std::max(width - 1, 0.0f), std::max(area.height - 2, 0.0f)));
    };
    place(_primary, area.x + 1, primaryWidth);
    place(_secondary, area.x + primaryWidth, area.width - primaryWidth);
}

void PKSplitButtonWidget::drawContent(PKDrawingContext& context)
{
    const PKRect area = bounds();
    context.setFillColor(PKApp::current()->paletteColor(_fillColor));
    context.fillRect(area);
    context.setStrokeColor(PKApp::current()->paletteColor(InterfaceColor::text));
    const auto width = [this](int edge) { return _borderEdges & edge ? 1.0f : 0.0f; };
    context.strokeEdges(area, width(BorderEdge::left), width(BorderEdge::top), width(BorderEdge::right),
        width(BorderEdge::bottom));
}

void PKSplitButtonWidget::setEnabled(bool enabled)
{
    _enabled = enabled;
    for (PKWidgetBase* child : children())
        child->setEnabled(enabled);
}

bool PKSplitButtonWidget::mouseEnter(PKPoint)
{
    _secondary.setVisible(true);
    return true;
}

bool PKSplitButtonWidget::mouseExit()
{
    _secondary.setVisible(false);
    return true;
}

void PKSplitButtonWidget::sizeToFit(float height)
{
    _primary.sizeToFit(height);
    const PKRect primary = _primary.frame();
    const PKRect arrow = _secondary.frame();
    PKRect fitted(frame().origin(), {});
    fitted.setWidth(primary.width + arrow.width);
    fitted.setHeight(std::max(primary.bottom(), arrow.bottom()) - std::min(primary.y, arrow.y));
    setSize(fitted);
    relayout();
}

PKRect PKSplitButtonWidget::arrowFrame() const
{
    if (!_secondary.nativeWidget())
        return {};
    PKRect arrow = _secondary.frame();
    arrow.x += frame().x;
    arrow.y += frame().y;
    return arrow;
}
