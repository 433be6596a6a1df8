/*
 * Shows a message in the overlay at once, and a turning spinner when the "busytimer" action finds
 * the overlay without content. The spinner's thread does not draw: it moves the step on and posts
 * "redraw" to the overlay, whose repaint then reads the step. The step is atomic because both
 * sides use it. The spinner owns the thread and waits for its end before its own fields go.
 */
#include "widgets/PKBusyWidget.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

#include <numbers>

namespace {
// Makes a step about ten times a second, so twelve spokes take some 1.2 seconds for a turn. The
// request to quit is looked at once a round, after the sleep and the step.
class PKSpinThread : public PKThread {
public:
    explicit PKSpinThread(PKSpinContent& spinner)
        : PKThread("spin")
        , _spinner(spinner)
    {
    }

    void run() override
    {
        while (!shouldQuit()) {
            PKApp::current()->sleepSeconds(0.1f);
            _spinner.advance();
        }
    }

private:
    PKSpinContent& _spinner;
};
} // namespace

PKBusyWidget::PKBusyWidget(PKCustomWidget* busyWidget)
    : PKCustomWidget("PANativeBusyWidget", busyWidget)
{
    // advance() addresses its "redraw" by the widget's name.
    setName("busy");
    showMessage();
}

PKBusyWidget::~PKBusyWidget()
{
    PKApp::current()->stopTimer("busytimer");
}

const PKActionMap& PKBusyWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "busytimer", actionHandler<&PKBusyWidget::showSpinner> },
    };
    // Linked to the parent's map, which holds the "redraw" entry that the spinner relies on.
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKBusyWidget::showMessage()
{
    PKApp* const app = PKApp::current();
    auto message = std::make_unique<PKContent>();
    message->setFillColor(app->paletteColor(InterfaceColor::view));
    message->setTitle("Working on it...");
    message->setHorizontalAlignment(HorizontalAlignment::Center);
    message->setVerticalAlignment(VerticalAlignment::Middle);
    message->setTextColor(app->paletteColor(InterfaceColor::busyText));
    setRootContent(std::move(message));
    layoutContent();
}

// Makes the message large, but shrinks it for a narrow pane.
void PKBusyWidget::layoutContent()
{
    if (rootContent()) {
        // Goes from large to small and stops at the first size that fits. If even 100 is too wide,
        // 100 stays.
        for (const float size : { 200, 150, 100 }) {
            rootContent()->setFont(PKApp::current()->font(size, false, false, false));
            if (rootContent()->titleSize(unlimitedSize).width <= bounds().width)
                break;
        }
    }
    PKCustomWidget::layoutContent();
}

void PKBusyWidget::showSpinner(std::string_view)
{
    // Leaves a message or a running spinner alone, so a further timer action does not start a
    // second thread.
    if (rootContent())
        return;
    setRootContent(std::make_unique<PKSpinContent>(*this));
    // Must come before the invalidation, which ignores content whose area is still empty.
    layoutContent();
    invalidateContent(rootContent());
}

void PKBusyWidget::refresh()
{
    if (rootContent()) {
        rootContent()->setFillColor(PKApp::current()->paletteColor(InterfaceColor::view));
        rootContent()->setTextColor(PKApp::current()->paletteColor(InterfaceColor::busyText));
    }
    PKCustomWidget::refresh();
}

PKSpinContent::PKSpinContent(PKWidgetBase& widget)
    : _widget(widget)
    , _spokeColor(PKApp::current()->paletteColor(InterfaceColor::text))
    , _thread(std::make_unique<PKSpinThread>(*this))
{
    const PKColor veil = PKApp::current()->paletteColor(InterfaceColor::view);
    // Half opaque, so that the waiting widget shows through.
    setFillColor(PKColor(veil.red(), veil.green(), veil.blue(), 0.5f));
    // Started last, when the fields that advance() uses are all set.
    _thread->start();
}

PKSpinContent::~PKSpinContent()
{
    _thread->quitAndWait();
}

void PKSpinContent::advance()
{
    // Reading and writing are two separate operations here, which is enough while a single thread
    // calls this.
    _step = (_step + 1) % spokeCount;
    _widget.postAction(_widget.name(), "redraw", {});
}

// Every spoke is the same line turned about the centre. The one at the current step is the brightest, those
// behind it fade.
void PKSpinContent::draw(PKDrawingContext& context)
{
    constexpr float size = 32;
    constexpr float fading = 0.8f;
    PKContent::draw(context);

    // Read once, so that all spokes of one picture belong to the same step even if the thread
    // moves on meanwhile.
    const unsigned step = _step;
    const PKPoint center { frame().width / 2, frame().height / 2 };
    context.setLineWidth(0.09f * size);
    for (unsigned spoke = 0; spoke < spokeCount; ++spoke) {
        // The count is added first to keep the unsigned difference from wrapping. At step 2, spoke
        // 11 has the age (2 + 12 - 11) % 12 = 3 and so 0.8³, about half, of the full opacity.
        const unsigned age = (step + spokeCount - spoke) % spokeCount;
        context.setStrokeColor(PKColor(_spokeColor.red(), _spokeColor.green(), _spokeColor.blue(),
            _spokeColor.alpha() * std::pow(fading, float(age))));
        const float angle = 2 * std::numbers::pi_v<float> * float(spoke + 1) / spokeCount;
        // The y axis points down, hence the minus. Spoke 2 has a quarter turn and points right,
        // spoke 11 a full turn and points up.
        const PKPoint up { std::sin(angle), -std::cos(angle) };
        context.drawLine(center.x + 0.3f * size * up.x, center.y + 0.3f * size * up.y,
            center.x + 0.5f * size * up.x, center.y + 0.5f * size * up.y);
    }
}
