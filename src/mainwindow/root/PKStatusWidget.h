#pragma once

#include "widgets/PKCustomWidget.h"

class PKProgressHint;
class PKStaticWidget;
struct PKThreadControl;

// A box that fills from the left.
class PKStatusProgressWidget : public PKCustomWidget {
public:
    explicit PKStatusProgressWidget(PKCustomWidget* parent);
    void setProgress(double minimum, double maximum, double value); // a value outside the two is ignored
    bool hasRange() const { return _maximum > _minimum; }
    void layoutContent() override;
    void refresh() override;

private:
    PKContent* _bar;
    double _minimum = 0;
    double _maximum = 100;
    double _value = 0;
};

// What one background job has to say, below the explorer. Its button raises "clicked" under the line's name.
class PKStatusWidget : public PKCustomWidget {
public:
    explicit PKStatusWidget(PKCustomWidget* parent);

    void showHint(const PKProgressHint&);
    bool isError() const { return _isError; }
    // Whether another line's hint tells the same error, or is of the task whose last word this one shows.
    bool isOutdatedBy(const PKProgressHint&) const;
    const std::string& recurringTask() const { return _recurringTask; }
    std::shared_ptr<PKThreadControl> stopJob(); // null when it shows none that runs
    // With room for the whole message once its job has ended, as far as the limit lets it.
    float heightFor(float width, float limit) const;

    const PKActionMap& actionMap() const override;
    void layoutContent() override;
    void onUpdate(int, const PKObject*) override { }

private:
    struct Frames {
        PKRect title, button, progress, message;
        float bottom = 0;
    };
    Frames arrange(float width, float limit) const;
    bool showsProgress() const { return !_isError && _progress.hasRange(); }
    void onStatusButtonClicked(std::string_view) { raise("clicked"); }

    PKStaticWidget& _title;
    PKStatusProgressWidget& _progress;
    PKWidgetBase& _button;
    PKStaticWidget& _message;
    std::shared_ptr<PKThreadControl> _job;
    bool _isError = false;
    bool _isLastWord = false; // the line has neither a job to stop nor a time to go by itself
    std::string _recurringTask;
};
