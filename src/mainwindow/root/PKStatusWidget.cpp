/*
 * Shows what a background job reports as a line with a title, a bar, a message and a button.
 * showHint takes over the state and the texts of a hint, and arrange works out from them where the
 * parts go. The height from heightFor and the frames that layoutContent sets both come from
 * arrange, so that they agree. A click on the button is only raised again under the line's own
 * name; stopping the job and removing the line are left to the owner.
 */
#include "mainwindow/root/PKStatusWidget.h"

#include "core/app/PKNotices.h"
#include "mainwindow/lineHeights.h"
#include "widgets/contents/PKBevelContent.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>

namespace {
const PKFont* statusTitleFont(bool isLarge)
{
    return PKApp::current()->font(isLarge ? 120 : 100, false, false, false);
}

PKButtonWidget& makeStatusButton(PKCustomWidget& line)
{
    auto& button = line.make<PKButtonWidget>("statusbutton");
    button.setImage("cancel");
    button.setColors({ .background = InterfaceColor::bar });
    if (auto* peer = button.nativeWidget())
        peer->setBorderEdges(0);
    return button;
}
} // namespace

PKStatusProgressWidget::PKStatusProgressWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
{
    setRootContent(std::make_unique<PKContent>());
    rootContent()->setMargins({ 1, 1, 1, 1 });
    _bar = &PKContent::make<PKContent>(*rootContent());
}

void PKStatusProgressWidget::setProgress(double minimum, double maximum, double value)
{
    // The limits are taken over even when the value is not, so the kept value can lie outside
    // them. After 50 in 0 to 100, a call with 0, 40 and -1 keeps the 50, which layoutContent
    // clamps to a full bar.
    _minimum = minimum;
    _maximum = maximum;
    if (minimum <= value && value <= maximum)
        _value = value;
    relayout();
}

void PKStatusProgressWidget::layoutContent()
{
    PKCustomWidget::layoutContent();
    // Without a range the division below could be by zero, and std::clamp could get its limits in
    // the wrong order.
    if (!hasRange())
        return;
    PKRect filled = bounds();
    // A value of 50 in 0 to 200 fills 75 of a width of 300.
    filled.width *= float((std::clamp(_value, _minimum, _maximum) - _minimum) / (_maximum - _minimum));
    _bar->setFrame(filled);
}

void PKStatusProgressWidget::refresh()
{
    const PKColor color = PKApp::current()->paletteColor(InterfaceColor::text);
    rootContent()->setStrokeColor(color);
    _bar->setFillColor(color);
    PKCustomWidget::refresh();
}

PKStatusWidget::PKStatusWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _title(make<PKStaticWidget>("title"))
    , _progress(make<PKStatusProgressWidget>("progress"))
    , _button(makeStatusButton(*this))
    , _message(make<PKStaticWidget>("message"))
{
    setRootContent(std::make_unique<PKBevelContent>());
    _title.setFont(statusTitleFont(true));
    _title.rootContent()->setTextWrap(TextWrap::Ellipsis);
    refresh();
}

const PKActionMap& PKStatusWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "statusbutton", "clicked", actionHandler<&PKStatusWidget::onStatusButtonClicked> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKStatusWidget::showHint(const PKProgressHint& hint)
{
    // A line that goes soon must not stop its job, which may have gone on to something else.
    _job = hint.removalDelay == missingFloat ? hint.reportingThread : nullptr;
    _isError = !hint.error.empty();
    // With a thread and no delay the job can be stopped; with a delay the line is to go by itself;
    // with neither, this hint is the last word.
    _isLastWord = !hint.reportingThread && hint.removalDelay == missingFloat;
    _recurringTask = hint.recurringTask;
    _title.setText(_isError ? "An error occurred." : hint.title);
    _title.setValid(!_isError);
    _message.setText(_isError ? hint.error : hint.message);
    _message.setValid(!_isError);
    _progress.setProgress(hint.minimum, hint.maximum, hint.value);
}

bool PKStatusWidget::isOutdatedBy(const PKProgressHint& hint) const
{
    // Without the test for an empty task, two unrelated lines that name no task would settle each
    // other.
    const bool isSettled = _isLastWord && !_recurringTask.empty() && _recurringTask == hint.recurringTask;
    const bool isRepeated = _isError && _message.text() == hint.error;
    // A hint of the same name is this line's own next state and never outdates it.
    return name() != hint.name() && (isSettled || isRepeated);
}

std::shared_ptr<PKThreadControl> PKStatusWidget::stopJob()
{
    if (_job)
        _job->requestQuit();
    return _job;
}

PKStatusWidget::Frames PKStatusWidget::arrange(float width, float limit) const
{
    // The large font sets the row's height and the button's side even when layoutContent falls
    // back on the small one, so the title's length does not change the height of the line.
    const PKFont& titleFont = *statusTitleFont(true);
    const float left = std::round(characterWidths(3)) / 2;
    const float innerWidth = std::max(0.f, width - 2 * left);
    const float side = titleFont.lineHeight();

    Frames frames;
    frames.title = { left, std::round(lineHeights(2)) / 2, 0, side };
    frames.title.setWidth(innerWidth - side - titleFont.averageCharacterWidth());
    frames.button = { left + innerWidth - side, frames.title.y, side, side };
    frames.bottom = frames.title.bottom();
    if (showsProgress()) {
        frames.progress = { left, frames.bottom + lineHeights(0.8f), innerWidth, lineHeights(0.8f) };
        frames.bottom = frames.progress.bottom();
    }
    if (const std::string text = _message.text(); !text.empty()) {
        frames.message = { left, frames.bottom + lineHeights(0.5f), innerWidth, lineHeights(3) };
        // While a job runs the message keeps a height of three lines, so the line does not jump
        // with each new text.
        if (!_job) {
            const float needed
                = _message.rootContent()->measureText({ innerWidth, missingFloat }, text).height
                + lineHeights(1);
            // With the message at 60, a limit of 200 and 180 needed, it gets 140. Three lines are
            // granted even when the limit leaves less, so the bottom can lie beyond it.
            frames.message.height
                = std::max(frames.message.height, std::min(needed, limit - frames.message.y));
        }
        frames.bottom = frames.message.bottom();
    }
    return frames;
}

float PKStatusWidget::heightFor(float width, float limit) const
{
    return std::round(arrange(width, limit).bottom);
}

void PKStatusWidget::layoutContent()
{
    const Frames frames = arrange(size().width, size().height);
    // Shrinks a title before it is cut: at the pane's usual width the large font has no room for the sync's.
    _title.setFont(statusTitleFont(true));
    // Needs the large font set just before: measured in the small one left by an earlier layout, a
    // title could pass as fitting and never get the large font back.
    if (_title.rootContent()->measureText({ missingFloat, missingFloat }, _title.text()).width
        > frames.title.width)
        _title.setFont(statusTitleFont(false));
    _title.setFrame(frames.title);
    _button.setSize(frames.button);
    _progress.setVisible(showsProgress());
    _progress.setFrame(frames.progress);
    _message.setFrame(frames.message);
    PKCustomWidget::layoutContent();
}
