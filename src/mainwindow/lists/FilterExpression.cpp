#include "mainwindow/lists/FilterExpression.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/OpenedDocument.h"

bool hasComparison(std::string_view filter)
{
    return filter.find_first_of("<=>") != filter.npos;
}

class FilterExpression::Worker : public PKThread {
public:
    Worker(const PKAthleteDocument& athlete, std::shared_ptr<Inquiry> inquiry, std::function<void()> answered)
        : PKThread("Workout filter")
        , _athlete(athlete.path())
        , _inquiry(std::move(inquiry))
        , _answered(std::move(answered))
    {
    }

    void run() override
    {
        // The athlete is let go as soon as the work is done, however long this object lives.
        if (const auto athlete = std::move(_athlete))
            answer(*athlete);
        if (shouldQuit())
            return;
        _inquiry->isAnswered = true;
        _answered();
    }

private:
    void answer(PKAthleteDocument& athlete)
    {
        const auto listed = athlete.findRange(RangeId::all);
        if (!listed)
            return;
        // Follows the workouts itself, as her next update may come later.
        PKAthleteRangeItem everything(dynamic_cast<const PKAthleteRangeItem&>(*listed));
        everything.updateDates(athlete);
        // Looks for a decimal comma first: in the brackets below, the decimals would be a value of their own.
        const std::string& condition = _inquiry->question.text;
        PKAthleteExpressionParser parser(this);
        const auto units = parser.evaluateUnits(condition, &athlete, &everything);
        if (hasComparison(condition) || parser.errorText() == PKExpressionParser::decimalComma)
            _inquiry->error = parser.errorText();
        // A title may be an expression, too: "30/30" is 1, but says nothing about any workout.
        if (!units || unitsText(*units, "unitsx") != UnitsKey::date)
            return;

        const auto result = athlete.evaluateExpression(
            this, &everything, {}, formatString("if((%s)=1,filepath)", condition));
        const PKVector* const selected = result ? result->findVector("y") : nullptr;
        if (!selected || !selected->isText())
            return;
        for (uint32_t index = 0; index < selected->count(); ++index) {
            // Empty where the condition is false
            if (std::string path = selected->textAt(index); !path.empty())
                _inquiry->paths.insert(std::move(path));
        }
    }

    OpenedDocument<PKAthleteDocument> _athlete;
    std::shared_ptr<Inquiry> _inquiry;
    std::function<void()> _answered;
};

FilterExpression::FilterExpression(std::function<void()> answered)
    : _answered(std::move(answered))
{
}

void FilterExpression::update(const PKAthleteDocument& athlete, std::string_view text)
{
    if (_running && _running->isAnswered)
        _answer = std::move(_running);
    if ((_answer && _answer->question.text != text) || (_running && _running->question.text != text))
        clear();

    // Lets a running worker finish: while rides come in, one that began anew each time would never answer.
    const PKHomeDocument& home = *PKApp::current()->homeDocument();
    Question question { std::string(text), athlete.contentStamp(), PKDate::today(), home.unitSystem(),
        home.weekStart() };
    if (_running || (_answer && _answer->question == question))
        return;
    _running = std::make_shared<Inquiry>();
    _running->question = std::move(question);
    _worker.reset(std::make_unique<Worker>(athlete, _running, _answered).release());
    _worker->start();
}

void FilterExpression::clear()
{
    _worker.reset();
    _running.reset();
    _answer.reset();
}

const FilterExpression::Paths* FilterExpression::paths() const
{
    return _answer ? &_answer->paths : nullptr;
}

std::string FilterExpression::error() const
{
    return _answer ? _answer->error : std::string();
}
