#include "athlete/expressions/LateProgress.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"

LateProgress::LateProgress(std::string_view title, size_t steps, Clock::duration patience)
    : _nextReport(Clock::now() + patience)
{
    _hint.title = title;
    _hint.minimum = _hint.value = 0;
    _hint.maximum = double(steps);
}

LateProgress::~LateProgress()
{
    const bool hasReported = !_hint.message.empty();
    if (!hasReported)
        return;
    _hint.removalDelay = 0;
    PKApp::current()->postProgressHint(_hint);
}

void LateProgress::step()
{
    constexpr std::chrono::milliseconds betweenReports(200);
    const std::lock_guard lock(_mutex);
    ++_hint.value;
    if (Clock::now() < _nextReport)
        return;
    _nextReport = Clock::now() + betweenReports;
    _hint.message = formatString("%.0f/%.0f", _hint.value, _hint.maximum);
    PKApp::current()->postProgressHint(_hint);
}
