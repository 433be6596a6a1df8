#pragma once

#include "core/objects/PKThread.h"
#include "core/time/PKDate.h"

#include <functional>
#include <unordered_set>

class PKAthleteDocument;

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
    // Whether the text is no condition because a number in it has a decimal comma, as the lists may write it.
    bool hasDecimalComma() const;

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
        bool hasDecimalComma = false;
        std::atomic<bool> isAnswered { false };
    };

    std::function<void()> _answered;
    std::shared_ptr<Inquiry> _answer;
    std::shared_ptr<Inquiry> _running;
    PKRunningThread _worker;
};
