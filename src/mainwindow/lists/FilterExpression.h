#pragma once

#include "core/objects/PKThread.h"
#include "core/time/PKDate.h"

#include <functional>
#include <unordered_set>

class PKAthleteDocument;

// Whether the user may have meant the filter as a condition. A title can have such a sign, too.
bool hasComparison(std::string_view filter);

// Reads a filter's text as a condition over an athlete's workouts. The text is one if it has a value for each
// workout and is true for some. Finding out may open them all, so a worker does it, and its answer is kept
// while it holds.
class FilterExpression {
public:
    using Paths = std::unordered_set<std::string>;

    // Called on the worker, perhaps after this object has gone, when update has something new to take.
    explicit FilterExpression(std::function<void()> answered);

    // Takes an answer that has come, and asks again when the text or the workouts have changed since.
    void update(const PKAthleteDocument&, std::string_view text);
    void clear();
    // Null until there is an answer for this text, which may be about the workouts before a change. Empty for
    // a text that is no condition.
    const Paths* paths() const;
    // What is wrong with a text that seems to be meant as a condition: it compares something, or a number in
    // it has a decimal comma, as the lists may write it. Empty for any other text.
    std::string error() const;

private:
    class Worker;
    struct Question {
        std::string text;
        uint64_t contentStamp = 0;
        PKDate day; // a condition may name "today"
        int unitSystem = 0;
        int weekStart = 0;
        bool operator==(const Question&) const = default;
    };
    struct Inquiry {
        Question question;
        // Only the worker uses these until isAnswered
        Paths paths;
        std::string error;
        std::atomic<bool> isAnswered { false };
    };

    std::function<void()> _answered;
    std::shared_ptr<Inquiry> _answer;
    std::shared_ptr<Inquiry> _running;
    PKRunningThread _worker;
};
